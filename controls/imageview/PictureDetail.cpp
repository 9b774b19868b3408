#include "controls/imageview/PictureDetail.h"

#include "imaging/bitmap/Bitmap.h"

#include <QThreadPool>

void TIEPictureDetail::SetSource(TSource source)
{
    if (fDropped)
        *fDropped = true;
    fDropped.reset();
    fResult = {};
    fSource = std::move(source);
}

void TIEPictureDetail::Ask()
{
    if (!fSource)
        return;
    fDropped = std::make_shared<std::atomic<bool>>(false);
    auto task = std::make_shared<std::packaged_task<std::unique_ptr<TIEBitmap>()>>(
        [source = std::exchange(fSource, {}), dropped = fDropped] { return source(*dropped); });
    fResult = task->get_future();
    QThreadPool::globalInstance()->start([task] { (*task)(); }); // which the program waits for when it ends
}

std::unique_ptr<TIEBitmap> TIEPictureDetail::TakeResult()
{
    if (!fResult.valid() || fResult.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
        return nullptr;
    try {
        return fResult.get();
    } catch (const std::exception&) { // the reduced picture has to do
        return nullptr;
    }
}
