#include "editor/batch/Conversion.h"

#include "controls/commands/FollowedFiles.h"
#include "editor/document/FileRoom.h"
#include "editor/files/CopyOfFile.h"
#include "editor/files/FileContents.h"
#include "imaging/io/hub/FormatRules.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/libjpeg/JpegWarnings.h"
#include "imaging/io/metadata/MetadataBlocks.h"
#include "imaging/io/multiframe/MultiFrameIO.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/registry/FrameCount.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "imaging/processing/engine/Proc.h"
#include "platform/CopyRange.h"
#include "platform/Failure.h"
#include "platform/SafeFile.h"

#include <QDir>
#include <QFileInfo>
#include <QSet>

#include <numeric>

namespace {

// The same for all paths that lead to one file, whether it is there or not.
QString Identity(const QString& path)
{
    const QFileInfo file(path);
    if (file.exists())
        return file.canonicalFilePath();
    return file.dir().exists() ? file.dir().canonicalPath() + u'/' + file.fileName() : path;
}

QString Numbered(const QString& path, int number)
{
    return QString(path).insert(path.lastIndexOf(u'/') + 1, QString::number(number) + u'_');
}

bool HasSameContent(QIODevice& made, const QString& path)
{
    constexpr qint64 Part = 1 << 20; // bytes
    QFile file(path);
    if (!IEOpenForReading(file) || file.size() != made.size() || !made.seek(0))
        return false;
    while (!file.atEnd())
        if (file.read(Part) != made.read(Part))
            return false;
    return true;
}

// By an earlier run, beside its source.
bool IsMadeAlready(QIODevice& made, TConversionTarget& target)
{
    for (const QString& path : target.Taken)
        if (HasSameContent(made, path)) {
            target.Path = path;
            target.Written = { IEStampOfFile(path), {} };
            target.IsRenamed = false;
            return true;
        }
    return false;
}

void RequireNoLoss(const QStringList& losses, const QString& target)
{
    if (!losses.isEmpty())
        Fail(QObject::tr("%1 isn't replaced. %2").arg(target, losses.join(' ')));
}

// Of the sizes of an icon.
int LargestSizeIn(const QString& icon)
{
    TZidarUdMIO sizes;
    if (!sizes.ParamsFromFile(icon, true))
        return 0;
    const auto weight = [&](int index) {
        const TIOParams& size = *sizes.Params(index);
        return std::pair(size.Width * size.Height, size.BitsPerSample * size.SamplesPerPixel);
    };
    int largest = 0;
    for (int index = 1; index < sizes.ParamsCount(); ++index)
        if (weight(index) > weight(largest))
            largest = index;
    return largest;
}

// What has the wanted format keeps its name beside itself, as photo.JPG or photo.jpeg.
QString NameOfTarget(const QFileInfo& source, const QDir& folder, const QString& extension)
{
    const QString name = source.fileName();
    const QString own = IEIsUnnamedDICOM(source.absoluteFilePath()) ? QString() : IEExtractFileExt(name);
    const bool staysThere = folder.canonicalPath() == source.dir().canonicalPath();
    return staysThere && IEFileTypeToSave(own) == IEFileTypeToSave(extension) ? name
                                                                              : name.chopped(own.size()) + extension;
}

// Where several want one name, who is called so already gets it, else who has the format, as photo.jpeg.
std::vector<qsizetype> InOrderOfNaming(const QStringList& sources, const QString& extension)
{
    std::vector<qsizetype> order(size_t(sources.size()));
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](qsizetype index) {
        const QString own = IEExtractFileExt(sources[index]);
        return std::pair(own != extension, IEFileTypeToSave(own) != IEFileTypeToSave(extension));
    });
    return order;
}

} // namespace

std::vector<TConversionTarget> ConversionTargets(
    const QStringList& sources, const TBatchOutput& output, const QStringList& lost)
{
    QSet<QString> read, written; // the former in small letters: on a card, photo.jpg is photo.JPG
    for (const QString& source : sources)
        read += Identity(source).toLower();
    std::vector<TConversionTarget> targets(size_t(sources.size()));
    for (const qsizetype index : InOrderOfNaming(sources, output.Extension)) {
        const QString& source = sources[index];
        const QFileInfo file(source);
        const QDir folder(output.Folder.isEmpty() ? file.path() : output.Folder);
        const QString name = NameOfTarget(file, folder, output.Extension);
        const auto belongsToAnother = [&](const QString& path) {
            const QString identity = Identity(path);
            return written.contains(identity)
                || (read.contains(identity.toLower()) && (identity != Identity(source) || lost.contains(source)));
        };
        TConversionTarget target = { folder.filePath(name), belongsToAnother(folder.filePath(name)) };
        const auto isKept = [&] { return output.KeepOriginalFile && QFileInfo::exists(target.Path); };
        if (target.IsRenamed || isKept()) {
            int number = output.KeepOriginalFile ? output.BatchIncNumbering : 1; // the next run replaces this one's
            do {
                if (!output.KeepOriginalFile && read.contains(Identity(target.Path).toLower()))
                    target.Taken += target.Path;
                target.Path = Numbered(folder.filePath(name), number++);
            } while (isKept() || belongsToAnother(target.Path));
        }
        target.Replaced = IEStampOfFile(target.Path);
        written += Identity(target.Path);
        targets[size_t(index)] = target;
    }
    return targets;
}

bool KeepsAllFrames(const QString& source, const TBatchOutput& output)
{
    const QString& type = output.Extension;
    const QString own = IEExtractFileExt(source);
    return type == u".tif" || type == u".pdf" || (type == u".ico" && own == type)
        || (type == u".gif" && (own == type || own == u".webp"));
}

bool LosesDrawings(const QString& source, const QString& target)
{
    return Identity(source) == Identity(target) && IEFileTypeOfFile(source, ieftContentFirst) == ioPDF;
}

void CheckKeepsDrawings(const QString& source, const QString& target)
{
    if (LosesDrawings(source, target))
        Fail(QObject::tr("Its text and drawings would become pixels, so it isn't replaced."));
}

TConversion::TConversion(const TBatchJob& job, const std::atomic<bool>& stop)
    : fJob(job)
    , fStop(stop)
{ }

template <typename THub, typename TWork> void TConversion::Attempt(THub& hub, const TWork& work) const
{
    hub.OnProgress = [&](int) {
        if (fStop)
            hub.Abort();
    };
    if (!fStop && work())
        return;
    if (hub.Failure().Kind == iefkNoMemory)
        throw std::bad_alloc(); // it is tried again
    Fail(hub.Error());
}

void TConversion::SaveAs(TConversionTarget& target, const std::function<void(TSafeFile&)>& write) const
{
    const QString planned = target.Path;
    for (int number = fJob.Output->BatchIncNumbering;; ++number) {
        TSafeFile file(target.Path, target.Replaced);
        if (file.Open()) {
            write(file);
            if (fJob.Steps.empty() && file.Error().isEmpty() && IsMadeAlready(file.Device(), target))
                return;
        }
        if (IECommit(file, target.Written)) // after a failed write it says why
            return;
        if (target.Replaces() || !QFileInfo::exists(target.Path))
            Fail(file.Error());
        target.Path = Numbered(planned, number);
        target.IsRenamed = true;
    }
}

template <typename THub> void TConversion::SaveAs(THub& hub, TConversionTarget& target) const
{
    SaveAs(target, [&](TSafeFile& file) {
        Attempt(hub,
            [&] { return hub.SaveToStream(file.Device(), IEFileTypeToSave(target.Path)) || !file.Error().isEmpty(); });
    });
}

// A picture that isn't changed keeps all that its file holds, where it would get the options that it has.
bool TConversion::Copy(const QString& source, TIOParams& record, TConversionTarget& target) const
{
    if (!fJob.Steps.empty() || !IsSavedByCopying(source, target.Path, record, fJob.Output->SetCompression))
        return false;
    if (Identity(source) != Identity(target.Path))
        SaveAs(target, [&](TSafeFile& file) {
            QFile original(source);
            if (!IEOpenForReading(original))
                Fail(original.errorString());
            if (!IECopyRange(original, 0, file.Device(), original.size()) && file.Error().isEmpty())
                Fail(QObject::tr("It can't be read to its end."));
        });
    return true;
}

bool TConversion::Keeps(const QString& source, const TConversionTarget& target) const
{
    TIOParams record(source);
    return fJob.Steps.empty() && Identity(source) == Identity(target.Path)
        && IsSavedByCopying(source, target.Path, record, fJob.Output->SetCompression);
}

void TConversion::ApplySteps(TZidarUdIO& image) const
{
    TIEBitmap& bitmap = *image.IEBitmap();
    if (!LeavesPixels() && image.Params().OrientationOf(bitmap) > 1) // pages are read as they are stored
        IETurnUpright(bitmap, image.Params());
    TZidarUdProc proc(bitmap);
    for (const TBatchStep& step : fJob.Steps)
        if (!fStop)
            step.Run(proc, image.Params());
}

QString TConversion::OtherCompression(const QString& target) const
{
    TIOParams chosen;
    fJob.Output->SetCompression(chosen);
    return LostCompression(chosen.TIFF_Compression, target);
}

bool TConversion::LeavesPixels() const
{
    return std::ranges::none_of(fJob.Steps, &TBatchStep::ChangesPixels);
}

QString TConversion::Convert(TConversionSource& source, TConversionTarget& target) const
{
    if (source.Image && !source.File.isEmpty() && LeavesPixels())
        if (auto stored = std::make_unique<TZidarUdIO>();
            LoadAsStored(*stored, source.File, IEFileTypeToSave(target.Path), *source.Image))
            source.Image = std::move(stored);
    return source.Frames ? ConvertFrames(*source.Frames, target)
        : source.Image   ? ConvertImage(*source.Image, source.FrameCount, target)
                         : ConvertFile(source.File, target);
}

QString TConversion::ConvertFile(const QString& source, TConversionTarget& target) const
{
    if (!QFileInfo(source).isFile())
        Fail(WhyMissing(source));
    CheckKeepsDrawings(source, target.Path);
    const int type = IEFileTypeOfFile(source, ieftContentFirst);
    const bool isIcon = type == ioICO || type == ioCUR;
    const int count = FramesIn(source);
    if (KeepsAllFrames(source, *fJob.Output) && count > 1 && type != ioPNG) {
        TZidarUdMIO frames;
        frames.NativePixelFormat = LeavesPixels() && type == ioTIFF;
        frames.LoadsOnDemand = fJob.Steps.empty(); // a scan of many pages may be larger than the memory
        Attempt(frames, [&] { return frames.LoadFromFileAuto(source); });
        return Copy(source, *frames.Params(0), target) ? QString() : ConvertFrames(*frames.IEMBitmap(), target);
    }
    const bool replacesItself = Identity(source) == Identity(target.Path);
    if (replacesItself && count > 1)
        Fail(QObject::tr("Only its first frame would be kept, so it isn't replaced."));
    TZidarUdIO image;
    if (isIcon)
        image.Params().SetImageIndex(LargestSizeIn(source));
    if (!LeavesPixels() || !LoadAsStored(image, source, IEFileTypeToSave(target.Path)))
        Attempt(image, [&] { return image.LoadFromFile(source, true); });
    const bool isSound = !IEJpegPixelsAreMissing(image.Params().JPEG_WarningCode);
    if (!isSound && replacesItself)
        Fail(QObject::tr("The image is damaged, so it isn't replaced."));
    if (isSound && count <= 1 && Copy(source, image.Params(), target))
        return {};
    const QString remark = ConvertImage(image, isIcon ? 1 : count, target);
    return isSound ? remark : QObject::tr("The image is damaged; what could be read is saved as %1").arg(target.Path);
}

QString TConversion::ConvertFrames(TIEMultiBitmap& frames, TConversionTarget& target) const
{
    if (target.Replaces())
        RequireNoLoss(ContentsOfFile(target.Path, { .Pages = EditedPages(frames) }).LossesOfPages, target.Path);
    TZidarUdMIO hub(frames);
    for (int index = 0; index < frames.Count(); ++index) {
        TIOParams& record = *hub.Params(index);
        if (!fJob.Steps.empty()) {
            TZidarUdIO page(*frames.Frame(index).Bitmap);
            if (page.IEBitmap()->IsEmpty())
                Fail(QObject::tr("Image %1 can't be read from its file.").arg(index + 1));
            page.AssignParams(record);
            ApplySteps(page);
            record.Assign(page.Params());
            if (record.FileType == ioPDF && page.IEBitmap()->IsGrayScale()) // all stay in memory until they are written
                page.IEBitmap()->SetPixelFormat(ie8g);
        }
        fJob.Output->SetCompression(record);
    }
    SaveAs(hub, target);
    return OtherCompression(target.Path);
}

QString TConversion::ConvertImage(TZidarUdIO& image, int frameCount, TConversionTarget& target) const
{
    ApplySteps(image);
    if (target.Replaces())
        RequireNoLoss(ContentsOfFile(target.Path).Colors.Losses(TColorDepth(*image.IEBitmap())), target.Path);
    fJob.Output->SetCompression(image.Params());
    SaveAs(image, target);
    if (frameCount > 1)
        return QObject::tr("Only one of its %1 pages or frames is in %2").arg(frameCount).arg(target.Path);
    const QString compression = OtherCompression(target.Path);
    return compression.isEmpty() ? LostFields(image.Params(), target.Path) : compression;
}
