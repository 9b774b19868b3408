#include "imaging/processing/pixels/PixelMaps.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/NoMemory.h"

void IEMapLevels(TIEBitmap& bitmap, const TIEArea& area, const TIELevelTable& red, const TIELevelTable& green,
    const TIELevelTable& blue, const TIEProgressEvent& onProgress)
{
    IEForColorRows(bitmap, area, onProgress, [&](auto* pixels, int count, int) {
        const uint8_t *reds = red.data(), *greens = green.data(), *blues = blue.data();
#pragma GCC unroll 4
        for (int x = 0; x < count; ++x) {
            const uint8_t b = blues[pixels[x].b], g = greens[pixels[x].g], r = reds[pixels[x].r];
            pixels[x].b = b;
            pixels[x].g = g;
            pixels[x].r = r;
        }
    });
}

void IEMapLevels(TIEBitmap& bitmap, const TIEArea& area, const TIELevelTable& table, const TIEProgressEvent& onProgress,
    TIEChannels channels)
{
    if (bitmap.BitCount() == 8) {
        const TIEArea part = area.ClippedTo(bitmap);
        IEForRows(part, onProgress, [&](int row) {
            uint8_t* levels = bitmap.Scanline(row) + part.x1;
            std::transform(levels, levels + part.Width(), levels, [&table](uint8_t level) { return table[level]; });
        });
        return;
    }
    static const TIELevelTable same = IEMakeLevelTable([](int level) { return level; });
    const auto tableOf = [&](TIEChannel channel) { return !channels || channels & channel ? table : same; };
    IEMapLevels(bitmap, area, tableOf(iecRed), tableOf(iecGreen), tableOf(iecBlue), onProgress);
}

TIEGrayWeights::TIEGrayWeights()
    : fRed(uint16_t(IEGlobalSettings().RedToGrayCoef))
    , fGreen(uint16_t(IEGlobalSettings().GreenToGrayCoef))
    , fBlue(uint16_t(IEGlobalSettings().BlueToGrayCoef))
{ }

void IERaiseNoMemory()
{
    throw EIENoMemory();
}

TIEBitmap IEWorkBitmap(int width, int height, TIEPixelFormat format)
{
    TIEBitmap bitmap;
    if (!bitmap.Allocate(width, height, format) && width > 0 && height > 0)
        IERaiseNoMemory();
    return bitmap;
}

void IECheckMemory(bool succeeded)
{
    if (!succeeded)
        IERaiseNoMemory();
}

TIEBitmap IEWorkBitmapLike(const TIEBitmap& model, int width, int height)
{
    TIEBitmap bitmap = IEWorkBitmap(width, height, model.PixelFormat());
    model.CopyPaletteTo(bitmap);
    bitmap.BlackValue = model.BlackValue;
    bitmap.WhiteValue = model.WhiteValue;
    return bitmap;
}

TIEBitmap IECopyOfArea(const TIEBitmap& bitmap, const TIEArea& area, bool withAlpha)
{
    TIEBitmap copy = IEWorkBitmapLike(bitmap, area.Width(), area.Height());
    bitmap.CopyRectTo(copy, area.x1, area.y1, 0, 0, area.Width(), area.Height(), withAlpha);
    return copy;
}
