#include "imaging/io/annotations/ImagingAnnot.h"
#include "imaging/io/annotations/ZidarUdAnnot.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/params/Resolution.h"
#include "imaging/io/printing/ImagePage.h"
#include "imaging/io/printing/PrintJob.h"
#include "imaging/layers/LayerMerging.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <QScopeGuard>

const TIEBitmap& TZidarUdIO::BitmapToPrint(TIEBitmap& copy, bool withLayers, bool withAnnotations) const
{
    const TIELayerList* const layers = withLayers && fView ? fView->IOLayers() : nullptr;
    const bool merges = layers && !IEIsOnePicture(*layers);
    TIOParams& params = Params();
    withAnnotations &= !params.ZidarUdAnnot->IsEmpty() || params.ImagingAnnot().ObjectsCount() > 0;
    if (!merges && !withAnnotations)
        return CheckAttachedBitmap(true);
    if (merges)
        copy = IEMergeLayers(*layers);
    else
        copy = CheckAttachedBitmap(true);
    IECheckMemory(!copy.IsEmpty() && copy.SetPixelFormat(ie24RGB));
    if (withAnnotations) {
        params.ImagingAnnot().DrawToBitmap(copy, true);
        if (!params.ZidarUdAnnot->IsEmpty() && !params.ZidarUdAnnot->HasVectorialObjects())
            params.ZidarUdAnnot->DrawToBitmap(copy, true);
    }
    return copy;
}

void TZidarUdIO::Print(const TIEPrintCanvas* canvas, const std::function<void(const TIEPrintCanvas&)>& print)
{
    SetProgressTask(ietPrinting);
    fAborting = false;
    const auto finish = qScopeGuard([this] { DoFinishWork(ieftAfterOther); });
    IEPrintPages(canvas, 1, [&](const TIEPrintCanvas& target, int) { return print(target), !fAborting; });
}

void TZidarUdIO::PrintImage(
    const TIEPrintCanvas* canvas, const TIEPageSettings& page, const TIEImagePage& image, int pageNo, int frameIndex)
{
    TIEBitmap copy;
    const TIEBitmap& bitmap = BitmapToPrint(copy, image.PrintLayers, image.PrintAnnotations);
    Print(canvas, [&](const TIEPrintCanvas& target) {
        QRectF area = target.Within(page.Margins);
        area.setTop(area.top() + 1.25 * IEPrintHeading(target, page, pageNo, frameIndex, false, *this));
        IEPrintImageIn(target, area, bitmap, IEResolutionAfter(bitmap.Change, Params()), image, *this);
    });
}

void TZidarUdIO::PrintImagePos(const TIEPrintCanvas* canvas, const QRectF& place, double gamma, bool printAnnotations)
{
    TIEBitmap copy;
    const TIEBitmap& bitmap = BitmapToPrint(copy, true, printAnnotations);
    Print(canvas,
        [&](const TIEPrintCanvas& target) { PrintImagePosEx(bitmap, target, place, gamma, PrintingMaintainAR); });
}

void TZidarUdIO::PrintImagePosEx(
    const TIEBitmap& bitmap, const TIEPrintCanvas& canvas, const QRectF& place, double gamma, bool maintainAR) const
{
    const QRectF fitted = maintainAR ? IEFittedInto(QSizeF(bitmap.Width(), bitmap.Height()), place) : place;
    IEPrintBitmap(canvas.Painter, bitmap, QTransform::fromScale(canvas.DpiX, canvas.DpiY).mapRect(fitted), gamma,
        PrintingFilterOnSubsampling);
}
