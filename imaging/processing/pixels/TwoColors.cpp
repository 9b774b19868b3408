#include "imaging/processing/pixels/TwoColors.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/processing/pixels/BitRows.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>
#include <cstdlib>
#include <utility>
#include <vector>

namespace {

int RoundedGray(TRGB c)
{
    const auto& settings = IEGlobalSettings();
    const int sum = c.r * settings.RedToGrayCoef + c.g * settings.GreenToGrayCoef + c.b * settings.BlueToGrayCoef;
    return uint8_t(std::lrint(sum / 100.0));
}

std::unique_ptr<TIEBitmap> CopyOfTwoColorBits(const TIEBitmap& bitmap, TRGB& color0, TRGB& color1)
{
    if (bitmap.IsBlank()) {
        color0 = bitmap.GetPixels(0, 0);
        return nullptr;
    }
    color0 = { 0, 0, 0 };
    color1 = { 255, 255, 255 };
    auto result = std::make_unique<TIEBitmap>(bitmap.Width(), bitmap.Height(), ie1g);
    for (int y = 0; y < bitmap.Height(); ++y)
        std::copy_n(bitmap.Scanline(y), bitmap.RowLen(), result->Scanline(y));
    return result;
}

} // namespace

std::unique_ptr<TIEBitmap> IEGetTwoColorBitmap(const TIEBitmap& bitmap, TRGB& color0, TRGB& color1)
{
    if (bitmap.IsEmpty())
        return nullptr;
    if (bitmap.PixelFormat() == ie1g)
        return CopyOfTwoColorBits(bitmap, color0, color1);

    auto result = std::make_unique<TIEBitmap>(bitmap.Width(), bitmap.Height(), ie1g);
    color0 = bitmap.GetPixels(0, 0);
    bool haveSecond = false;
    std::vector<TRGB> colors(size_t(bitmap.Width()));
    for (int y = 0; y < bitmap.Height(); ++y) {
        bitmap.CopyColorRow(y, colors.data());
        auto* row = result->Scanline(y);
        for (int x = 0; x < bitmap.Width(); ++x) {
            const TRGB color = colors[size_t(x)];
            if (color == color0)
                continue;
            if (!haveSecond) {
                color1 = color;
                haveSecond = true;
            } else if (color != color1)
                return nullptr;
            IESetBit(row, size_t(x), true);
        }
    }
    if (!haveSecond)
        return nullptr;
    if (RoundedGray(color1) < RoundedGray(color0)) {
        IEInvertGray16(*result);
        std::swap(color0, color1);
    }
    return result;
}

std::unique_ptr<TIEBitmap> IEMake1BitBitmap(const TIEBitmap& bitmap, TRGB& color0, TRGB& color1, bool forceConversion)
{
    if (auto result = IEGetTwoColorBitmap(bitmap, color0, color1))
        return result;
    auto result = std::make_unique<TIEBitmap>();
    result->DitherMethod = bitmap.DitherMethod;
    if (forceConversion) {
        result->AssignEx(bitmap);
        result->SetPixelFormat(ie1g);
    } else {
        IECheckMemory(result->Allocate(bitmap.Width(), bitmap.Height(), ie1g) || bitmap.IsEmpty());
        result->CopyAndConvertFormat(bitmap);
    }
    return result;
}

int IEFindNearestColor(std::span<const TRGB> palette, TRGB color)
{
    int best = 0;
    int smallest = 1000;
    for (size_t i = 0; i < palette.size() && smallest > 0; ++i) {
        const TRGB entry = palette[i];
        const int distance = std::abs(entry.r - color.r) + std::abs(entry.g - color.g) + std::abs(entry.b - color.b);
        if (distance < smallest) {
            smallest = distance;
            best = int(i);
        }
    }
    return best;
}

bool IEHasPartialAlpha(const TIEBitmap& bitmap)
{
    if (!bitmap.AlphaChannelOpt() && bitmap.PixelFormat() != ie32RGB)
        return false;
    std::vector<uint8_t> row(size_t(bitmap.Width()));
    for (int y = 0; y < bitmap.Height(); ++y) {
        bitmap.CopyAlphaRow(y, row.data());
        for (const uint8_t alpha : row)
            if (alpha != 0 && alpha != 255)
                return true;
    }
    return false;
}
