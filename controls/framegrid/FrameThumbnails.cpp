#include "controls/framegrid/FrameThumbnails.h"

#include "imaging/bitmap/Progress.h"
#include "imaging/io/streams/MemoryTurn.h"

#include <QElapsedTimer>

#include <cmath>

namespace {

constexpr int TurnMilliseconds = 12;
constexpr qsizetype CacheBytes = 96 << 20;
constexpr double MostSamples = 600'000;
constexpr double MostSamplesASide = 5; // for one pixel of the result

int AlphaAt(const TIEBitmap& bitmap, int x, int y)
{
    if (bitmap.AlphaLocation() == iaRGBA)
        return bitmap.Scanline(y)[4 * x + 3];
    const TIEBitmap* plane = bitmap.AlphaChannelOpt();
    return plane ? plane->Scanline(y)[x] : 255;
}

QImage Sampled(const TIEBitmap& bitmap, QSize size)
{
    QImage image(size, bitmap.HasAlphaChannel() ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    const auto spread = [](int step, int steps, int length) {
        return int((2 * int64_t(step) + 1) * length / (2 * steps));
    };
    std::vector<int> columns;
    for (int x = 0; x < image.width(); ++x)
        columns.push_back(spread(x, image.width(), bitmap.Width()));
    for (int y = 0; y < image.height(); ++y) {
        const int row = spread(y, image.height(), bitmap.Height());
        auto* out = reinterpret_cast<QRgb*>(image.scanLine(y));
        for (const int column : columns) {
            const TRGB color = bitmap.GetPixels(column, row);
            *out++ = qRgba(color.r, color.g, color.b, AlphaAt(bitmap, column, row));
        }
    }
    return image;
}

double AreaOf(QSize size)
{
    return double(size.width()) * size.height();
}

} // namespace

QImage ReducedImage(const TIEBitmap& bitmap, QSize box, bool stretchSmall)
{
    if (bitmap.IsEmpty() || box.isEmpty())
        return {};
    const QSize whole(bitmap.Width(), bitmap.Height());
    QSize size = whole.scaled(box, Qt::KeepAspectRatio).expandedTo({ 1, 1 });
    if (!stretchSmall)
        size = size.boundedTo(whole);
    const QSize samples = size * std::clamp(std::sqrt(MostSamples / AreaOf(size)), 1.5, MostSamplesASide);
    const QImage image =
        samples.width() < whole.width() ? Sampled(bitmap, samples.boundedTo(whole)) : bitmap.ToQImage();
    return image.size() == size ? image.copy() : image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

TFrameThumbnails::TFrameThumbnails(const TIEMultiBitmap& frames)
    : fFrames(frames)
    , fMade(CacheBytes)
{ }

void TFrameThumbnails::Want(const std::vector<int>& indexes, QSize box)
{
    // What is in view must fit, or its pictures would push each other out for ever.
    fMade.setMaxCost(std::max(CacheBytes, qsizetype(8 * AreaOf(box) * double(indexes.size()))));
    for (TLane& lane : fLanes)
        if (std::none_of(indexes.begin(), indexes.end(), [&](int index) { return fFrames.Peek(index).Id == lane.Id; }))
            lane.Work.Stop();

    QElapsedTimer turn;
    turn.start();
    fHasMore = false;
    for (const int index : indexes) {
        const TIEMultiBitmap::TFrame& frame = fFrames.Peek(index);
        if (const TPicture* made = Find(frame.Id); made && made->Box == box)
            continue;
        if (frame.Source)
            StartReading(frame, box);
        else if (turn.elapsed() < TurnMilliseconds)
            Keep(frame.Id, { frame.Bitmap ? ReducedImage(*frame.Bitmap, box, StretchSmall) : QImage(), {}, box });
        else
            fHasMore = true;
    }
    if (fHasMore)
        OnMore();
}

void TFrameThumbnails::StartReading(const TIEMultiBitmap::TFrame& frame, QSize box)
{
    const auto lane = std::ranges::find_if(fLanes, [](const TLane& any) { return !any.Work.Running(); });
    const auto isAtIt = [&](const TLane& any) { return any.Work.Running() && any.Id == frame.Id; };
    if (lane == fLanes.end() || std::ranges::any_of(fLanes, isAtIt))
        return;
    lane->Id = frame.Id;
    lane->Work.Start(
        [source = frame.Source, box, stretch = StretchSmall](TWorker& worker) {
            const TIEMemoryTurn turn(worker.StopFlag());
            TIEFailure failure;
            TProgressRec progress(worker.StopFlag());
            progress.Failure = &failure;
            TIEBitmap bitmap;
            IERunGuarded(progress, [&] { source->Read(bitmap, progress, box); });
            if (progress.Aborted() && failure.Reason.isEmpty())
                return TPicture();
            return TPicture { ReducedImage(bitmap, box, stretch), failure.Reason, box, source->ReadSize() };
        },
        [this, lane](TPicture picture) {
            if (lane->Id && picture.Box.isValid())
                Keep(lane->Id, std::move(picture));
            OnMore();
        });
}

void TFrameThumbnails::Keep(uint64_t id, TPicture picture)
{
    const qsizetype cost = picture.Image.sizeInBytes() + qsizetype(sizeof picture);
    fMade.insert(id, new TPicture(std::move(picture)), cost);
}

bool TFrameThumbnails::Busy() const
{
    return fHasMore || std::ranges::any_of(fLanes, [](const TLane& lane) { return lane.Work.Running(); });
}

void TFrameThumbnails::Forget(uint64_t id)
{
    fMade.remove(id);
    for (TLane& lane : fLanes)
        if (lane.Id == id)
            lane.Id = 0;
}

void TFrameThumbnails::Clear()
{
    fMade.clear();
    for (TLane& lane : fLanes) {
        lane.Id = 0;
        lane.Work.Stop();
    }
}
