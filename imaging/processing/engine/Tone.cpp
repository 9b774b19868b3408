// Operations that change how light or dark the pixels are.
#include "imaging/processing/engine/Proc.h"

#include "imaging/processing/tone/Negative.h"

void TZidarUdProc::Negative(TIEChannels channels)
{
    // A palette belongs to the whole image: a part of it can't be negative alone.
    const TIEPixelFormats anyWithoutPalette = { ie1g, ie8g, ie16g, ie24RGB, ie32f, ieCMYK, ie48RGB, ieCIELab, ie32RGB };
    ProcessSelection("Negative", ieopNegative, Selected() ? anyWithoutPalette : TIEPixelFormats(),
        [&](TIEBitmap& bitmap, const TIEArea& area) {
            IENegative(bitmap, area.x1, area.y1, area.x2, area.y2, channels, OnProgress);
        });
}
