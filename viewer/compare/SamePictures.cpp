#include "viewer/compare/SamePictures.h"

#include "imaging/io/hub/IO.h"
#include "imaging/io/icc/PictureColors.h"
#include "imaging/io/registry/FrameCount.h"
#include "imaging/processing/analysis/Compare.h"
#include "platform/BackgroundWork.h"

namespace {

class TFrames
{
public:
    TFrames(const QString& path, bool upright, const TWorker& worker)
        : fPath(path)
    {
        TIOParams& params = fIO.Params();
        params.NativePixelFormat = true;
        params.SetEnableAdjustOrientation(upright);
        fIO.OnProgress = [&](int) {
            if (worker.Stopped())
                fIO.Abort();
        };
    }

    const TIEBitmap* Read(int number)
    {
        fIO.Params().SetImageIndex(number);
        if (!fIO.LoadFromFileAuto(fPath))
            return nullptr;
        IEMatchColors(*fIO.IEBitmap(), {}); // numbers say nothing without their profile
        return fIO.IEBitmap();
    }
    int Delay() const { return fIO.Params().ImageDelayTime(); }
    int Orientation() const { return std::max(fIO.Params().TIFF_Orientation, 1); } // in which it is to be turned yet

private:
    const QString fPath;
    TZidarUdIO fIO;
};

} // namespace

bool HoldSamePictures(const QString& first, const QString& second, bool upright, const TWorker& worker)
{
    const int count = std::max(IEGetFileFramesCount(first), 1);
    if (count != std::max(IEGetFileFramesCount(second), 1))
        return false;
    TFrames one(first, upright, worker), other(second, upright, worker);
    for (int i = 0; i < count; ++i) {
        const TIEBitmap *a = one.Read(i), *b = a ? other.Read(i) : nullptr;
        if (worker.Stopped() || !b || !IEIsSamePicture(*a, *b) || one.Orientation() != other.Orientation()
            || (count > 1 && one.Delay() != other.Delay()))
            return false;
    }
    return true;
}
