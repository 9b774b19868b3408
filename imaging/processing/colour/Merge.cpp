#include "imaging/processing/colour/Merge.h"

#include "imaging/bitmap/HueModels.h"
#include "imaging/bitmap/Mask.h"
#include "imaging/processing/pixels/NearLevel.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/resample/Resample.h"

#include <algorithm>
#include <vector>

namespace {

// What shows of each picture counts by its share: half a picture and half a hole are half transparent.
void MixWithAlpha(TIEBitmap& bitmap, const TIEArea& area, const TIEBitmap& other, int percentKept)
{
    TIEMask share;
    IECheckMemory(share.AllocateBits(bitmap.Width(), bitmap.Height(), 8));
    share.DrawRectangle({ area.x1, area.y1, area.Width(), area.Height() }, (255 * (100 - percentKept) + 50) / 100);
    if (!share.IsEmpty())
        share.CopyIEBitmap(bitmap, other, false, true, true);
}

} // namespace

void IEMerge(TIEBitmap& bitmap, const TIEArea& area, const TIEBitmap& source, int percentKept,
    const TIEProgressEvent& onProgress)
{
    const TIEArea part = area.ClippedTo(bitmap);
    if (part.IsEmpty() || source.IsEmpty() || !bitmap.CheckFormat_Exception({ ie24RGB })
        || !source.CheckFormat_Exception({ ie24RGB }))
        return;
    TIEBitmap stretched;
    if (source.Width() != part.Width() || source.Height() != part.Height()) {
        stretched = IEWorkBitmap(part.Width(), part.Height(), ie24RGB);
        IEResampleBitmapInto(source, stretched, rfNone);
    }
    const TIEBitmap& other = stretched.IsEmpty() ? source : stretched;
    if (percentKept >= 0 && percentKept <= 100 && (bitmap.HasAlphaChannel(true) || other.HasAlphaChannel(true)))
        return MixWithAlpha(bitmap, part, other, percentKept);
    const auto mixRows = [&](auto mixed) {
        IEForRows(part, onProgress, [&](int y) {
            IERunVectorised([mixed, own = bitmap.Scanline(y) + 3 * part.x1, in = other.Scanline(y - part.y1),
                                length = 3 * part.Width()] { std::transform(own, own + length, in, own, mixed); });
        });
    };
    if (percentKept >= 0 && percentKept <= 100)
        mixRows([kept = uint8_t(percentKept), taken = uint8_t(100 - percentKept)](
                    uint8_t own, uint8_t in) { return uint8_t(IEHundredths(own * kept + in * taken)); });
    else
        mixRows([kept = std::clamp(percentKept, -25600, 25600)](uint8_t own, uint8_t in) { // more changes nothing
            return uint8_t(IEHundredths(std::clamp(in * 100 + (own - in) * kept, 0, 25500)));
        });
}

void IEMergeWithMask(TIEBitmap& bitmap, const TIEArea& area, const TIEBitmap& source, const TIEBitmap& mask)
{
    constexpr int Diagnostic = 6060010;
    const auto fits = [&](const TIEBitmap& other, TIEPixelFormat format) {
        return other.CheckFormat_Exception({ format }, Diagnostic, true) && other.Width() == bitmap.Width()
            && other.Height() == bitmap.Height();
    };
    const bool fitting[] = { fits(bitmap, ie24RGB), fits(source, ie24RGB), fits(mask, ie8g) };
    if (std::ranges::count(fitting, false) > 0)
        return;
    const TIEArea part = area.ClippedTo(bitmap);
    const bool hides = source.HasAlphaChannel(true);
    IEForRows(part, {}, [&](int y) {
        std::vector<uint8_t> shares(mask.Scanline(y), mask.Scanline(y) + mask.Width()), alpha(shares.size(), 255);
        if (hides) {
            source.CopyAlphaRow(y, alpha.data());
            std::ranges::transform(
                shares, alpha, shares.begin(), [](int share, int a) { return uint8_t(share * a / 255); });
        }
        IERunVectorised([part, own = bitmap.Scanline<TRGB>(y), in = source.Scanline<TRGB>(y), shares = shares.data()] {
            for (int x = part.x1; x < part.x2; ++x) {
                // In whole numbers: in doubles, two equal levels could mix to the one below.
                const auto mixed = [share = shares[x]](uint8_t a, uint8_t b) {
                    return uint8_t(uint16_t(a * (255 - share) + b * share) / uint16_t(255));
                };
                own[x] = { mixed(own[x].b, in[x].b), mixed(own[x].g, in[x].g), mixed(own[x].r, in[x].r) };
            }
        });
    });
}
