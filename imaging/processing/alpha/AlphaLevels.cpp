#include "imaging/processing/alpha/AlphaLevels.h"

#include "imaging/processing/pixels/AlphaPlane.h"

void IEChangeAlpha(TIEBitmap& bitmap, const std::function<void(TIEBitmap& alpha)>& change)
{
    if (bitmap.HasAlphaChannel())
        IEEditAlpha(bitmap, change);
}

void IEAlphaRangeCast(TIEBitmap& alpha, const TIEArea& area, int beginAlpha, int endAlpha, int castAlpha,
    int outerValue, const TIEProgressEvent& onProgress)
{
    const auto cast = [&](int value) {
        return value >= beginAlpha && value <= endAlpha ? castAlpha : outerValue >= 0 ? outerValue : value;
    };
    if (alpha.CheckFormat_Exception({ ie8p, ie8g }, 6060149))
        IEMapLevels(alpha, area, IEMakeLevelTable(cast), onProgress);
}
