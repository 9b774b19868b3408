// Operations that mirror, turn and invert.
#include "imaging/processing/engine/Proc.h"

#include <cmath>

void TZidarUdProc::Flip(TFlipDir direction)
{
    const QString name = direction == fdHorizontal ? "Flip Horizontal" : direction == fdVertical ? "Flip Vertical" : "";
    ProcessWholeImage(name, direction == fdHorizontal ? 48 : 49, ietUnknown,
        [direction](TIEBitmap& bitmap) { IEFlipBitmap(bitmap, direction); });
}

void TZidarUdProc::Rotate(double angle, TIEAntialiasMode mode, TColor background)
{
    if (angle == 0)
        return;
    // Users read a turn to the right as positive, from -180 to 180.
    const double shown = std::remainder(-angle, 360);
    const QString name = QStringLiteral("Rotate %1°").arg(int(shown));
    ProcessWholeImage(name, 84, ietRotating, [&](TIEBitmap& bitmap) {
        IERotateEx(bitmap, angle, mode, background == -1 ? Background() : background, OnProgress);
    });
}

void TZidarUdProc::Negative(TIEChannels channels)
{
    TIEProcArea area;
    // A palette belongs to the whole image: a part of it can't be negative alone.
    const TIEPixelFormats anyWithoutPalette = { ie1g, ie8g, ie16g, ie24RGB, ie32f, ieCMYK, ie48RGB, ieCIELab, ie32RGB };
    if (!BeginImageProcessing(Selected() ? anyWithoutPalette : TIEPixelFormats(), area, "Negative", 68))
        return;
    IENegative(*area.Bitmap, area.x1, area.y1, area.x2, area.y2, channels, OnProgress);
    EndImageProcessing(area);
    FinishWork();
}
