#include "imaging/io/multiframe/HeldAnimation.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"

#include <QFile>

namespace {

constexpr double MostDecoded = 256 << 20; // bytes of all frames of an animation that is kept decoded
constexpr double MostKept = 128 << 20; // of the states

std::unique_ptr<TIEAnimationReader> NewReader()
{
    return std::unique_ptr<TIEAnimationReader>(
        dynamic_cast<TIEAnimationReader*>(IECodecSlotsOf(ioGIF).MakeFrameReader().release()));
}

} // namespace

std::unique_ptr<TIEHeldAnimation> TIEHeldAnimation::Hold(QFile& file, int fileType)
{
    if (fileType != ioGIF)
        return nullptr;
    const qint64 start = file.pos();
    TIOParams params;
    std::atomic<bool> failed = false;
    TProgressRec progress(failed);
    auto records = NewReader();
    records->ReadRecord(file, params, progress);
    file.seek(start);
    const double frameBytes = 4.0 * params.Width * params.Height;
    if (failed || frameBytes * params.ImageCount <= MostDecoded)
        return nullptr;
    auto held = std::make_unique<TIEHeldAnimation>();
    held->fRecords = std::move(records);
    held->fInterval = std::max(1, int(params.ImageCount / std::max(MostKept / frameBytes, 1.0)));
    return held;
}

void TIEHeldAnimation::ReadRecord(QIODevice& file, TIOParams& params, TProgressRec& progress)
{
    const std::lock_guard lock(fRecordsMutex);
    fRecords->ReadRecord(file, params, progress);
}

void TIEHeldAnimation::Read(QIODevice& file, int number, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    const std::lock_guard lock(fMutex);
    if (progress.Aborted()) // meanwhile
        return;
    const auto later = fKept.upper_bound(number);
    const int kept = later == fKept.begin() ? 0 : std::prev(later)->first;
    if (!fReader || number < fNext || fNext < kept) {
        fReader = kept > 0 ? std::prev(later)->second->Copy() : NewReader();
        fNext = kept;
    }
    const auto draw = [&](int frame, TIEBitmap& picture) {
        params.SetImageIndex(frame);
        file.seek(0);
        fReader->Read(file, picture, params, progress);
        fNext = frame + 1;
        if (progress.Aborted())
            fReader.reset();
        else if (fNext % fInterval == 0 && !fKept.contains(fNext))
            fKept[fNext] = fReader->Copy();
    };
    for (int frame = fNext + fInterval - 1 - fNext % fInterval; frame < number && fReader; frame += fInterval) {
        TIEBitmap onTheWay;
        draw(frame, onTheWay);
    }
    if (fReader)
        draw(number, bitmap);
}
