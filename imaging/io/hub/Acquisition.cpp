#include "imaging/io/hub/IOWork.h"

bool TZidarUdIO::Acquire(bool resetParams, const TIEAcquirer& acquirer)
{
    if (!acquirer) {
        // The source and its settings are those of this moment, whenever the worker's turn comes.
        const TIEAcquirer device = [params = AcquireParams](
                                       const TIEAcquireParams&, auto&&... rest) { IEAcquire(params, rest...); };
        const auto work = [=, this] { return Acquire(resetParams, device); };
        return (WantsWorker() && StartWorker(work)) || work();
    }
    const TIEIOOperation operation(*this);
    CheckAttachedBitmap(false);
    const TIEIOWork work(*this, ieftBeforeAcquire);
    const auto take = [&](TIEBitmap&& page) {
        const std::shared_ptr<const TIOParams> record = page.Params;
        const TIOParams& arrived = *record;
        if (OnAcquireBitmap && OnAcquireBitmap(page, arrived.DpiX, arrived.DpiY))
            return;
        TIEBitmap& bitmap = CheckAttachedBitmap(false);
        bitmap = std::move(page);
        if (resetParams) {
            Params().Assign(arrived);
        } else {
            Params().Width = bitmap.Width();
            Params().Height = bitmap.Height();
            Params().UpdateDpi(arrived.DpiX, arrived.DpiY);
        }
        if (AutoAdjustDPI)
            AdjustDPI();
        bitmap.Modified = true;
        Update();
    };
    TProgressRec progress = Progress();
    return IERunGuarded(progress, [&] { acquirer(AcquireParams, true, progress, take); });
}
