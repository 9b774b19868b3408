#include "imaging/processing/geometry/ShapeMask.h"

#include "imaging/drawing/Canvas.h"
#include "imaging/processing/pixels/PixelMaps.h"

TIEMask IEShapeMask(
    QSize size, QRect box, TIEShape shape, bool adjustAspectRatio, int angle, int shapeModifier, bool antiAlias)
{
    if (adjustAspectRatio)
        IEAdjustRectToShapeAspect(box, shape, iesaWherePreferred, angle);
    TIEBitmap plane = IEWorkBitmap(size.width(), size.height(), ie8g);
    TIECanvas canvas(plane, antiAlias, false);
    canvas.Pen = { .Color = clNone };
    canvas.Brush = { .Color = clWhite };
    // One more each way: the outline runs around the box's last pixels, not through them.
    canvas.PolygonD(IEGetShapePoints(
        shape, box.x(), box.y(), box.width() + 1, box.height() + 1, angle, adjustAspectRatio, shapeModifier));
    TIEMask mask;
    mask.CopyFromAlpha(plane);
    return mask;
}
