// Operations that keep a part of the image.
#include "imaging/processing/engine/Proc.h"

#include "imaging/drawing/Points.h"
#include "imaging/processing/engine/ProcView.h"
#include "imaging/processing/geometry/ContentBounds.h"
#include "imaging/processing/geometry/Crop.h"
#include "imaging/processing/geometry/ShapeMask.h"
#include "imaging/processing/pixels/AlphaPlane.h"
#include "imaging/processing/pixels/ColorRows.h"

#include <QScopedValueRollback>
#include <QTransform>

namespace {

constexpr char CropCaption[] = "Crop Image";

} // namespace

void TZidarUdProc::Crop(int x1, int y1, int x2, int y2, TColor fillColor)
{
    Crop(QRect(QPoint(x1, y1), QPoint(x2, y2)), fillColor);
}

void TZidarUdProc::Crop(const QRect& rect, TColor fillColor)
{
    CheckNotChannel();
    if (!PrepareBitmap({}, true) || !rect.isValid() || rect == QRect(0, 0, fIEBitmap->Width(), fIEBitmap->Height()))
        return;
    ProcessWholeImage(CropCaption, ieopCrop, ietUnknown, [&](TIEBitmap& bitmap) {
        IECropRect(bitmap, rect, OrBackground(fillColor));
        TellPictureMoved(QTransform::fromTranslate(-double(rect.x()), -double(rect.y())));
    });
}

void TZidarUdProc::Crop(const QRect& rect, double rotation, TIEAntialiasMode mode)
{
    if (rect.isValid())
        ProcessWholeImage(CropCaption, ieopCrop, ietUnknown,
            [&](TIEBitmap& bitmap) { IECropRotatedRect(bitmap, rect, mode, rotation); });
}

void TZidarUdProc::Crop(int x1, int y1, int x2, int y2, TIEShape shape, TColor fillColor, bool adjustAspectRatio,
    int angle, int shapeModifier, bool antiAlias)
{
    CheckNotChannel();
    if (!PrepareBitmap({}, true) || x2 < x1 || y2 < y1)
        return;
    const TIEMask mask = IEShapeMask({ fIEBitmap->Width(), fIEBitmap->Height() }, { QPoint(x1, y1), QPoint(x2, y2) },
        shape, adjustAspectRatio, angle, shapeModifier, antiAlias);
    if (mask.IsEmpty())
        return;
    ProcessWholeImage(CropCaption, ieopCrop, ietUnknown, [&](TIEBitmap& bitmap) {
        IECropToMask(bitmap, mask, Background(), fillColor);
        TellPictureMoved(QTransform::fromTranslate(-mask.X1(), -mask.Y1()));
        if (fZidarUdView)
            fZidarUdView->Deselect();
    });
}

void TZidarUdProc::Crop(const std::vector<TDPoint>& quadrilateral)
{
    TIEQuadrilateral corners;
    if (quadrilateral.size() < corners.size())
        return;
    std::transform(quadrilateral.begin(), quadrilateral.begin() + 4, corners.begin(), std::mem_fn(&TDPoint::ToQPointF));
    ProcessWholeImage(CropCaption, ieopCrop, ietUnknown, IEPerspectiveCropFormats,
        [&](TIEBitmap& bitmap) { IEPerspectiveCrop(bitmap, corners); });
}

QRect TZidarUdProc::AutoCrop(int tolerance, TRGB background, bool doCrop, bool innerCrop, double cropThreshold)
{
    CheckNotChannel();
    if (!PrepareBitmap({}, true))
        return {};
    TIEBitmap copy;
    const QRect content = (innerCrop ? IEInnerCropRect : IEAutoCropRect)(
        IEOnWhite(*fIEBitmap, copy), tolerance, background, cropThreshold);
    if (doCrop)
        Crop(content);
    return content;
}

QRect TZidarUdProc::AutoCrop(int tolerance, TColor background, bool doCrop, bool innerCrop, double cropThreshold)
{
    if (!PrepareBitmap({}, true))
        return {};
    TIEBitmap copy;
    const TRGB color =
        background == clNone ? IEEstimateBackgroundColor(IEOnWhite(*fIEBitmap, copy)) : IEResolvedRGB(background);
    return AutoCrop(tolerance, color, doCrop, innerCrop, cropThreshold);
}

QRect TZidarUdProc::AutoCrop2(double borderRate, bool doCrop)
{
    CheckNotChannel();
    if (!PrepareBitmap({}, true) || !(borderRate > 0))
        return {};
    TIEBitmap copy;
    const QRect content = IEAutoCrop2Rect(IEOnWhite(*fIEBitmap, copy), borderRate);
    if (doCrop)
        Crop(content);
    return content;
}

QRect TZidarUdProc::CropTransparentBorder()
{
    if (!PrepareBitmap({}, true))
        return {};
    const QRect visible = IEFindAlphaBounds(*fIEBitmap, 0);
    if (!visible.isValid())
        return { QPoint(0, 0), QPoint(fIEBitmap->Width(), fIEBitmap->Height()) };
    const QScopedValueRollback withoutUndo(AutoUndo, false);
    Crop(visible);
    return visible;
}
