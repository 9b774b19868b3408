#include "editor/files/CopyOfFile.h"

#include "controls/dialogs/formats/FormatOptions.h"
#include "controls/widgets/ProgressWindow.h"
#include "imaging/codecs/jpeg/JpegQuality.h"
#include "imaging/io/hub/FormatRules.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "platform/CopyRange.h"
#include "platform/SafeFile.h"

#include <QFile>

namespace {

// Files of these don't tell how much they were compressed.
constexpr int WithUnknownOptions[] = { ioPNG, ioWEBP, ioHEIF, ioHDP, ioJP2, ioJ2K };

} // namespace

bool IsSavedByCopying(const QString& file, const QString& target)
{
    const int fileType = IEFileTypeOfFile(file, ieftContentFirst);
    const bool tellsVariant = fileType == ioPSD || fileType == ioHEIF || fileType == ioPXM;
    return IEFileTypeToSave(target) == fileType
        && (!tellsVariant || IEExtractFileExt(target) == IEExtractFileExt(file));
}

bool IsSavedByCopying(
    const QString& file, const QString& target, TIOParams& record, const std::function<void(TIOParams&)>& choose)
{
    const int fileType = IEFileTypeOfFile(file, ieftContentFirst);
    if (!IsSavedByCopying(file, target) || std::ranges::count(WithUnknownOptions, fileType) > 0)
        return false;
    if (const int quality = fileType == ioJPEG ? EstimateJpegQualityOfFile(file) : 0; quality > 0)
        record.JPEG_Quality = quality;
    const std::vector<int> own = FormatOptionValues(fileType, record);
    choose(record);
    return FormatOptionValues(fileType, record) == own;
}

bool LoadAsStored(TZidarUdIO& io, const QString& path, int typeToSave)
{
    constexpr int Inks = 4;
    const TIOParams told(path);
    if ((told.BitsPerSample <= 8 && told.SamplesPerPixel < Inks)
        || told.FileType == ioDICOM) // whose levels aren't those that are seen
        return false;
    io.SetNativePixelFormat(true);
    const TIEPixelFormat format = io.LoadFromFile(path, true) ? io.IEBitmap()->PixelFormat() : ieNull;
    io.SetNativePixelFormat(false);
    const bool holdsMore = format == ie16g || format == ie48RGB || format == ieCMYK;
    return format == ie24RGB
        || (holdsMore && IEFormatsToWrite(typeToSave, io.Params(), *io.IEBitmap()).Accepts(format));
}

bool LoadAsStored(TZidarUdIO& io, const QString& path, int typeToSave, const TZidarUdIO& shown)
{
    if (!LoadAsStored(io, path, typeToSave) || io.IEBitmap()->PixelFormat() == ie24RGB)
        return false;
    const std::shared_ptr<const TIEICC> profile = io.IEBitmap()->ColorProfile;
    io.AssignParams(shown);
    io.IEBitmap()->Change = shown.IEBitmap()->Change; // since that record was read
    io.Params().FreeInputICCProfile();
    if (profile)
        io.Params().InputICCProfile() = *profile;
    return true;
}

std::optional<TIESavedFile> CopyBeside(QWidget* window, const QString& file, const QString& target, QString& error)
{
    constexpr qint64 Piece = 1 << 26;
    std::optional<TIESavedFile> written;
    const auto copy = [&](TWorker& worker) {
        QFile source(file);
        TSafeFile copied(target);
        bool goesOn = copied.Open() && IEOpenForReading(source);
        const qint64 size = source.size(); // else one that is cut off meanwhile would pass for whole
        for (qint64 at = 0; at < size && goesOn; at += Piece) {
            if (worker.Stopped())
                return;
            goesOn = IECopyRange(source, at, copied.Device(), std::min(Piece, size - at));
            worker.Report(int(at * 100 / size));
        }
        if (TIESavedFile saved; goesOn && IECommit(copied, saved))
            written = saved;
        else
            error = copied.Error().isEmpty() ? QObject::tr("Can't read %1").arg(file) : copied.Error();
    };
    std::ignore = WaitWithProgress(window, QObject::tr("Save As"), copy, FinishAtEnd);
    return written;
}
