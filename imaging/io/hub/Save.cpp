#include "imaging/io/hub/FormatRules.h"
#include "imaging/io/hub/IOWork.h"
#include "imaging/io/hub/StreamHeader.h"
#include "imaging/io/metadata/TrueRecord.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/streams/Rewrite.h"
#include "imaging/layers/LayerMerging.h"
#include "platform/SafeFile.h"

#include <QBuffer>
#include <QDir>

int IEFileTypeToSave(const QString& fileName)
{
    const QString extension = IEExtractFileExt(fileName);
    const int fileType = IEExtensionToFileType(fileName);
    const TIEFileFormatInfo* own = IEFileFormats().FindExtension(extension.mid(1));
    if (fileType == ioUnknown && QDir::isAbsolutePath(fileName))
        return IEFileTypeOfFile(fileName, ieftContent);
    return fileType == ioOtherWIC && own ? own->FileType : fileType; // the system's codecs only read
}

void IETakeVariantFromName(const QString& fileName, TIOParams& params)
{
    const QString extension = IEExtractFileExt(fileName);
    params.PSD_LargeDocumentFormat = extension == u".psb";
    params.HEIF_HEVCCompression = !extension.startsWith(u".avif");
}

bool TZidarUdIO::SaveToFile(const QString& fileName, int fileType)
{
    if (WantsWorker()
        && StartWorker([=, this] { std::ignore = SaveToFile(fileName, fileType); },
            fileType > 0 ? fileType : IEFileTypeToSave(fileName), ieftBeforeSave))
        return true;
    const TIEIOOperation operation(*this);
    if (fileName.isEmpty())
        return Progress().Abort(QStringLiteral("The file has no name."));
    if (fileType < 1 || fileType == ioOtherWIC)
        fileType = IEFileTypeToSave(fileName);
    if (fileType < 1)
        fileType = Params().FileType > 0 ? Params().FileType : int(ioJPEG);
    CheckAttachedBitmap(fileType != ioPDF && !LayersToSave(fileType));
    IETakeVariantFromName(fileName, Params());

    TSafeFile file(fileName, Replaced);
    if (!file.Open())
        return Refuse(file.Error());
    if (!Commit(file, Save(file.Device(), fileType, false)))
        return false;
    Params().Filename = fileName;
    ResetModified(IsViewsOwnFormat(fileType) || IECodecSlotsOf(fileType).WriteLayers);
    return true;
}

// Where the disk was full, that is the reason, whatever the codec made of it.
bool TZidarUdIO::Commit(TSafeFile& file, bool isWritten)
{
    if (isWritten)
        return IECommit(file, Written) || Refuse(file.Error());
    if (!file.Error().isEmpty())
        fFailure = { iefkOther, file.Error() };
    return false;
}

bool TZidarUdIO::SaveToStream(QIODevice& stream, int fileType)
{
    if (WantsWorker()
        && StartWorker([=, this, &stream] { std::ignore = SaveToStream(stream, fileType); }, fileType, ieftBeforeSave))
        return true;
    const TIEIOOperation operation(*this);
    if (fileType < 1)
        fileType = Params().FileType > 0 ? Params().FileType : int(ioJPEG);
    CheckAttachedBitmap(fileType != ioPDF && !LayersToSave(fileType));
    if (fileType != ioDCX)
        return Save(stream, fileType, StreamHeaders && IECanHaveStreamHeader(fileType));
    // Pages are added to a whole stream, so a new file is all that it holds.
    const auto write = [this](QIODevice&, QIODevice& output) { return Save(output, ioDCX, false); };
    stream.seek(0);
    return IERewriteStream(stream, Progress(), write) && stream.seek(stream.size());
}

bool TZidarUdIO::Save(QIODevice& stream, int fileType, bool withHeader)
{
    const TIEFileFormatInfo* format = IEFileFormatInfoOf(fileType);
    if (!format || !format->WriteFunction)
        return Refuse(QStringLiteral("Images can't be saved in this format."), iefkUnsupported);
    TIOParams& params = Params();
    if (IsViewsOwnFormat(fileType))
        return SaveViewsLayers(stream);
    const TIELayerList* const layers = LayersToSave(fileType);
    TIEBitmap merged, copy;
    const TIEBitmap* image = nullptr;
    RunCodec([&](TProgressRec& progress) {
        if (layers)
            merged = IEMergeLayers(*layers);
        image = IEPrepareToWrite(layers ? merged : *IEBitmap(), copy, fileType, params, AutoConvertFormat, progress);
    });
    if (!image)
        return Refuse();

    const TIEIOWork work(*this, ieftBeforeSave);
    const auto write = [&](QIODevice& output, TProgressRec& progress) {
        const std::unique_ptr<TIOParams> record = IETrueRecord(params, *image);
        if (layers)
            format->Slots.WriteLayers(output, *image, *record, progress, *layers);
        else
            format->WriteFunction(output, *image, *record, progress);
        params.BitsPerSample = record->BitsPerSample;
        params.SamplesPerPixel = record->SamplesPerPixel;
    };
    const bool saved = RunCodec([&](TProgressRec& progress) {
        if (!withHeader) {
            const qint64 start = stream.pos();
            write(stream, progress);
            if (stream.size() == start)
                IEAbortWriting(stream, progress);
            return;
        }
        QBuffer data;
        data.open(QIODevice::ReadWrite);
        write(data, progress);
        if (!progress.Aborted() && !IEWriteStreamHeader(stream, fileType, data.size()))
            IEAbortWriting(stream, progress);
        IECheckedWrite(stream, data.data().constData(), data.size(), progress);
    });
    if (saved)
        params.FileType = fileType;
    return saved;
}
