// Operations that clear the image, or cut it along the selection.
#include "imaging/processing/engine/Proc.h"

#include "imaging/bitmap/Mask.h"
#include "imaging/processing/colour/ColorRanges.h"
#include "imaging/processing/engine/ProcView.h"
#include "imaging/processing/fills/PenMarker.h"
#include "imaging/processing/geometry/Crop.h"
#include "imaging/processing/pixels/ColorRows.h"
#include "imaging/processing/pixels/MaskedFill.h"
#include "platform/ColorText.h"

#include <QTransform>

void TZidarUdProc::Clear()
{
    ProcessWholeImage("Clear", ieopClear, ietUnknown, [&](TIEBitmap& bitmap) { bitmap.Fill(Background()); });
}

void TZidarUdProc::ClearSel(bool clearAlpha, uint8_t alpha)
{
    const auto clear = [&](TIEBitmap& bitmap, const TIEProcArea& area) {
        if (area.Mask)
            IEFillMaskedRegion(bitmap, *area.Mask, Background(), clearAlpha ? std::optional(alpha) : std::nullopt);
    };
    ProcessSelection("Clear Selection", ieopClearSel, {}, clear, false);
}

void TZidarUdProc::CropSel(bool transparencyOnly, TColor fillColor)
{
    ProcessWholeImage("Crop to Selection", ieopCropSel, ietUnknown, [&](TIEBitmap& bitmap) {
        TIEProcArea area;
        SelectArea(area, false, false);
        if (!area.Mask || area.Mask->IsEmpty())
            return;
        const TIEMask& mask = *area.Mask;
        const QPointF corner = mask.Bounds().topLeft();
        if (transparencyOnly) {
            IEMaskToAlpha(bitmap, mask);
        } else {
            IECropToMask(
                bitmap, mask, IEResolveColor(Background()), fillColor == clNone ? clNone : IEResolveColor(fillColor));
            TellPictureMoved(QTransform::fromTranslate(-corner.x(), -corner.y()));
        }
        if (fZidarUdView)
            fZidarUdView->Deselect();
        fSelected = false;
    });
}

void TZidarUdProc::PaintPenMarker(int x, int y, int width, TColor color, TColor background, int tolerance)
{
    if (!PrepareBitmap({ ie24RGB }, true))
        return;
    IEPaintPenMarker(IEBitmap(), { x, y }, width, IEResolvedRGB(color), IEResolvedRGB(background), tolerance);
    Update();
}
