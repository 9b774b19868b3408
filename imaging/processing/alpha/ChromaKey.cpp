#include "imaging/processing/alpha/ChromaKey.h"

#include "imaging/processing/alpha/Transparency.h"
#include "imaging/processing/analysis/Averages.h"
#include "imaging/processing/morphology/KFill.h"
#include "imaging/processing/pixels/AlphaPlane.h"

#include <cmath>

namespace {

constexpr int Samples = 225;

struct TChroma
{
    double Cb, Cr;
};

// ITU-R BT.601, from 0 to 1.
TChroma IEColorToCbCr(TRGB c)
{
    return { -0.000661725490196 * c.r - 0.00129905882353 * c.g + 0.00196078431373 * c.b + 0.5,
        0.00196078431373 * c.r - 0.00164192156863 * c.g - 0.000318862745098 * c.b + 0.5 };
}

double Distance(TChroma key, TRGB color)
{
    const TChroma chroma = IEColorToCbCr(color);
    const double cb = chroma.Cb - key.Cb, cr = chroma.Cr - key.Cr;
    return std::sqrt(cb * cb / 2 + cr * cr / 2);
}

class TKeyTest
{
public:
    explicit TKeyTest(const TIEChromaKey& key)
        : fChroma(IEColorToCbCr(key.Color))
        , fTolerance(key.Tolerance)
    {
        constexpr int Pale = 20;
        (IEToHSV(key.Color).s > Pale ? fLeastSaturation : fMostSaturation) = key.Saturation;
    }

    // A byte for each pixel: 255 where it has the key's colour, else 0.
    template <typename Pixel> std::vector<uint8_t> Matches(const Pixel* pixels, int count) const
    {
        std::vector<uint8_t> matches(static_cast<size_t>(count));
        IERunVectorised([*this, pixels, count, out = matches.data()] {
            for (int x = 0; x < count; ++x) {
                const TRGB color = { pixels[x].b, pixels[x].g, pixels[x].r };
                const int saturation = IEToHSV(color).s;
                const int near = Distance(fChroma, color) * 3 <= fTolerance ? 255 : 0;
                out[x] = uint8_t(
                    near & (saturation >= fLeastSaturation ? 255 : 0) & (saturation <= fMostSaturation ? 255 : 0));
            }
        });
        return matches;
    }

private:
    TChroma fChroma;
    double fTolerance;
    int fLeastSaturation = 0, fMostSaturation = 99;
};

// Takes the more saturation away, the nearer a hue is to the key's. Hues count as a line here, not as a circle.
template <typename Pixel> void ReduceTint(Pixel* pixels, uint8_t* alpha, int count, int keyHue, int strength)
{
    const int power = strength == 1 ? 8 : strength == 2 ? 4 : 2;
    const double factor = strength <= 3 ? 1 : strength == 4 ? 2 : 3;
    IERunVectorised([=, use4 = double(power >= 4), use8 = double(power == 8)] {
        for (int x = 0; x < count; ++x) {
            const TRGB old = { pixels[x].b, pixels[x].g, pixels[x].r };
            THSV hsv = IEToHSV(old);
            const int turn = std::abs(hsv.h - keyHue);
            const double closeness = 1 - turn / 180.0;
            double weight = closeness * closeness;
            weight *= weight * use4 + (1 - use4);
            weight *= weight * use8 + (1 - use8);
            hsv.s -= int(weight * hsv.s * factor);
            const TRGB paler = IEFromHSV(hsv);
            const uint8_t tinted = turn < 180 ? 255 : 0;
            pixels[x].b = uint8_t((paler.b & tinted) | (old.b & ~tinted));
            pixels[x].g = uint8_t((paler.g & tinted) | (old.g & ~tinted));
            pixels[x].r = uint8_t((paler.r & tinted) | (old.r & ~tinted));
            alpha[x] |= tinted;
        }
    });
}

// One of three stretches that keep a tenth of their cell from the image's border.
std::pair<int, int> SampleStretch(int size, int third)
{
    const int cell = size / 3;
    const auto percent = [cell](int share) { return int((int64_t(cell) * share + 50) / 100); };
    const int length = percent(66);
    const int offsets[] = { percent(10), (cell - length) / 2, cell - percent(10) - length };
    return { third * cell + offsets[third], third * cell + offsets[third] + length };
}

bool InEllipse(const QRect& rect, int x, int y)
{
    const double rx = (rect.width() - 1) / 2.0, ry = (rect.height() - 1) / 2.0;
    const double dx = x - rect.left() - rx, dy = y - rect.top() - ry;
    return rx > 0 && ry > 0 && dx * dx / (rx * rx) + dy * dy / (ry * ry) <= 1;
}

TIEArea AreaOf(const QRect& rect)
{
    return { rect.left(), rect.top(), rect.right() + 1, rect.bottom() + 1 };
}

} // namespace

TIEChromaKey IEGuessChromaKeyColor(const TIEBitmap& bitmap, bool wantTolerance)
{
    if (!bitmap.CheckFormat_Exception(IEColorFormats) || bitmap.Width() < 3 || bitmap.Height() < 3)
        return {};
    TIEArea calmest;
    int leastSpread = INT32_MAX;
    for (int cell = 0; cell < 9; ++cell) {
        const auto [x1, x2] = SampleStretch(bitmap.Width(), cell % 3);
        const auto [y1, y2] = SampleStretch(bitmap.Height(), cell / 3);
        const int spread = IESampleAverageRGB(bitmap, {}, { x1, y1, x2, y2 }, Samples).HueSpread;
        if (spread < leastSpread) {
            leastSpread = spread;
            calmest = { x1, y1, x2, y2 };
        }
    }
    return IEMeasureChromaKey(bitmap, {}, calmest, wantTolerance);
}

TIEChromaKey IEMeasureChromaKey(
    const TIEBitmap& bitmap, const TIESelected& selected, const TIEArea& area, bool wantTolerance)
{
    TIEChromaKey key = { IESampleAverageRGB(bitmap, selected, area, Samples).Color };
    if (wantTolerance)
        key.Tolerance = IEChromaKeyTolerance(bitmap, selected, key.Color, area);
    return key;
}

double IEChromaKeyTolerance(const TIEBitmap& bitmap, const TIESelected& selected, TRGB key, const TIEArea& area)
{
    const int left = area.ClippedTo(bitmap).x1;
    const TChroma chroma = IEColorToCbCr(key);
    std::vector<double> farthest(size_t(bitmap.Height()) + 1);
    IEForColorRows(bitmap, area, {}, [&](const auto* pixels, int count, int y) {
        double most = 0;
        for (int x = 0; x < count; ++x)
            if (selected.Contains(left + x, y))
                most = std::max(most, Distance(chroma, { pixels[x].b, pixels[x].g, pixels[x].r }));
        farthest[size_t(y)] = most;
    });
    return std::ranges::max(farthest) * 3;
}

void IERemoveChromaKey(
    TIEBitmap& bitmap, const TIEChromaKey& key, const TIEChromaKeyFinish& finish, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception(IEColorFormats))
        return;
    const TKeyTest test(key);
    IEEditAlpha(bitmap, [&](TIEBitmap& plane) {
        IEForColorRows(bitmap, TIEArea::Of(bitmap), onProgress, [&](auto* pixels, int count, int y) {
            const std::vector<uint8_t> matches = test.Matches(pixels, count);
            uint8_t* alpha = plane.Scanline(y);
            if (finish.HueReduction > 0)
                ReduceTint(pixels, alpha, count, IEToHSV(key.Color).h, finish.HueReduction);
            IERunVectorised([=, backdrop = matches.data()] {
                for (int x = 0; x < count; ++x) {
                    const uint8_t gone = backdrop[x];
                    pixels[x].b |= gone;
                    pixels[x].g |= gone;
                    pixels[x].r |= gone;
                    alpha[x] &= uint8_t(~gone);
                }
            });
        });
        if (finish.RemoveNoise)
            IEKFill(plane, false, false, 6, 6, false);
    });
    if (finish.FeatherEdges > 0)
        IEFeatherAlphaEdges(bitmap, TIEArea::Of(bitmap), finish.FeatherEdges, true);
}

void IESelectChromaKey(const TIEBitmap& bitmap, TIEMask& mask, const TIEChromaKey& key, uint8_t maskValue, bool invert,
    const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception(IEColorFormats))
        return;
    const TKeyTest test(key);
    std::vector<std::vector<uint8_t>> rows(size_t(bitmap.Height()));
    IEForColorRows(bitmap, TIEArea::Of(bitmap), onProgress,
        [&](const auto* pixels, int count, int y) { rows[size_t(y)] = test.Matches(pixels, count); });
    for (size_t y = 0; y < rows.size(); ++y)
        for (size_t x = 0; x < rows[y].size(); ++x)
            if (bool(rows[y][x]) != invert)
                mask.SetPixel(int(x), int(y), maskValue);
}

void IEChromaKeyAlphaRect(
    TIEBitmap& bitmap, const QRect& rect, const TIEChromaKey& key, bool ellipse, int feather, uint8_t alphaValue)
{
    if (!bitmap.CheckFormat_Exception(IEColorFormats))
        return;
    const TKeyTest test(key);
    const TIEArea part = AreaOf(rect).ClippedTo(bitmap);
    IEEditAlpha(bitmap, [&](TIEBitmap& plane) {
        IEForColorRows(bitmap, part, {}, [&](const auto* pixels, int count, int y) {
            const std::vector<uint8_t> matches = test.Matches(pixels, count);
            for (int x = part.x1; x < part.x2; ++x)
                if (matches[size_t(x - part.x1)] && (!ellipse || InEllipse(rect, x, y)))
                    plane.Scanline(y)[x] = alphaValue;
        });
    });
    if (feather > 0)
        IEFeatherAlphaEdges(bitmap, AreaOf(rect.adjusted(-feather, -feather, feather, feather)), feather, false);
}
