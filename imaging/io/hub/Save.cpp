#include "imaging/codecs/psd/PsdCodec.h"
#include "imaging/io/hub/FormatRules.h"
#include "imaging/io/hub/IOWork.h"
#include "imaging/io/hub/StreamHeader.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/settings/IOSettings.h"
#include "platform/SafeFile.h"

#include <QBuffer>

namespace {

// The type that a name asks for: what it can't be saved as counts too, so that no file says one thing and is another.
int FileTypeToSave(const QString& fileName)
{
    static const QString archives =
        QStringLiteral("*.7Z;*.TAR;*.ZIP;*.ZIPX;*.BZIP2;*.BZ2;*.GZIP;*.CAB;*.RAR;*.EPUB;*.ISO;*.CHM;*.LZH");
    constexpr int archive = 8292;
    const QString extension = IEExtractFileExt(fileName);
    if (IEMatchesPatterns(extension, archives))
        return archive;
    if (IEMatchesPatterns(extension, QStringLiteral("*.AVI")))
        return ioAVI;
    return IEFileTypeOfExtension(fileName);
}

// Formats that share a file type and differ by the extension.
void TakeVariantFromName(const QString& fileName, TIOParams& params)
{
    const QString extension = IEExtractFileExt(fileName);
    params.PSD_LargeDocumentFormat = extension == u".psb";
    params.HEIF_HEVCCompression = !extension.startsWith(u".avif");
}

} // namespace

bool TZidarUdIO::SaveToFile(const QString& fileName, int fileType)
{
    const TIEIOOperation operation(*this);
    if (fileName.isEmpty()) {
        fAborting = true;
        return false;
    }
    if (fileType < 1)
        fileType = FileTypeToSave(fileName);
    if (fileType < 1)
        fileType = Params().FileType > 0 ? Params().FileType : int(ioJPEG);
    CheckAttachedBitmap(true);
    TakeVariantFromName(fileName, Params());

    TSafeFile file(fileName);
    if (!file.Open())
        return Refuse(file.Error());
    if (!Save(file.Device(), fileType, false))
        return false;
    if (!file.Commit())
        return Refuse(file.Error());
    Params().Filename = fileName;
    ResetModified(fileType == ioPSD);
    return true;
}

bool TZidarUdIO::SaveToStream(QIODevice& stream, int fileType)
{
    const TIEIOOperation operation(*this);
    if (fileType < 1)
        fileType = Params().FileType > 0 ? Params().FileType : int(ioJPEG);
    CheckAttachedBitmap(true);
    return Save(stream, fileType, StreamHeaders && IECanHaveStreamHeader(fileType));
}

bool TZidarUdIO::Save(QIODevice& stream, int fileType, bool withHeader)
{
    const TIEFileFormatInfo* format = IEFileFormatInfoOf(fileType);
    if (!format || !format->WriteFunction)
        return Refuse(QStringLiteral("Images can't be saved in this format."));
    TIEBitmap* bitmap = IEBitmap();
    TIOParams& params = Params();
    const TIEFormatRules& rules = IEFormatRulesOf(fileType);
    const TIELayerList* const layers = LayersToSave(fileType);
    TIEBitmap merged;
    if (layers) {
        merged = IEMergeLayers(*layers);
        bitmap = &merged;
    }

    // The picture itself keeps its format; only what is written is converted.
    TIEBitmap converted;
    const TIEPixelFormats accepted = IEFormatsToWrite(fileType, params, *bitmap);
    if (!accepted.Accepts(bitmap->PixelFormat())) {
        converted.AssignEx(*bitmap);
        if (!AutoConvertFormat || !converted.CheckFormat(accepted, true))
            return Refuse(QStringLiteral("This format can't hold the image's kind of pixels."));
        bitmap = &converted;
    }
    if (rules.OptimizeAlpha && IEIOSettings().AutoOptimizeOnSave && bitmap->AlphaChannelOpt())
        bitmap->AlphaChannel().SyncFull();

    const TIEIOWork work(*this, ieftBeforeSave);
    if (IEIOSettings().AutoSetBitDepth)
        params.UpdateBitDepth(bitmap->PixelFormat(), fileType);
    const auto write = [&](QIODevice& output, TProgressRec& progress) {
        if (layers)
            WritePSDLayers(output, *bitmap, params, progress, *layers);
        else
            format->WriteFunction(output, *bitmap, params, progress);
    };
    RunCodec([&](TProgressRec& progress) {
        if (!withHeader) {
            const qint64 start = stream.pos();
            write(stream, progress);
            if (stream.size() == start)
                progress.Abort();
            return;
        }
        QBuffer data;
        data.open(QIODevice::ReadWrite);
        write(data, progress);
        if (!progress.Aborted() && !IEWriteStreamHeader(stream, fileType, data.size()))
            progress.Abort();
        IECheckedWrite(stream, data.data().constData(), data.size(), progress);
    });
    if (fAborting) {
        if (fError.isEmpty() && !fStopped)
            fError = QStringLiteral("The image could not be written completely.");
        return false;
    }
    params.FileType = fileType;
    return true;
}
