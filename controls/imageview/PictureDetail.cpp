#include "controls/imageview/PictureDetail.h"

#include "imaging/bitmap/Bitmap.h"

void TIEPictureDetail::SetSource(TSource source)
{
    fWork.Abandon();
    fSource = std::move(source);
}

void TIEPictureDetail::Ask(const TReceiver& receiver)
{
    if (!fSource)
        return;
    fWork.OnFailure = [](const QString&) {}; // the reduced picture has to do
    fWork.Start([source = std::exchange(fSource, {})](TWorker& worker) { return source(worker.StopFlag()); },
        [receiver](std::unique_ptr<TIEBitmap> detail) {
            if (detail)
                receiver(std::move(detail));
        });
}
