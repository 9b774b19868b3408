#include "imaging/processing/colour/Channels.h"

#include "imaging/bitmap/ConvertRowColors.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/HueModels.h"
#include "imaging/processing/pixels/ColorRows.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/resample/Resample.h"

namespace {

using TComponents = std::array<uint8_t, 4>;
using TPictures = std::array<TIEBitmap*, 4>;

// `split(pixels, count, components)` fills a row of components. Answers each one's sum.
template <typename Split>
std::array<int64_t, 4> SplitImage(const TIEBitmap& image, const TPictures& pictures, TIEPixelFormat format,
    const TIEProgressEvent& onProgress, const Split& split)
{
    std::array<TIEBitmap, 4> made; // aside, since a picture may be the image itself
    for (size_t i = 0; i < 4; ++i)
        if (pictures[i])
            made[i] = IEWorkBitmap(image.Width(), image.Height(), format == ie8g ? ie8g : ie24RGB);
    std::array<std::atomic<int64_t>, 4> sums = {};
    IEForColorRows(image, TIEArea::Of(image), onProgress, [&](const auto* pixels, int count, int y) {
        std::vector<TComponents> row(static_cast<size_t>(count));
        split(pixels, count, row.data());
        for (size_t i = 0; i < 4; ++i) {
            const auto level = [i](const TComponents& components) { return components[i]; };
            int64_t sum = 0;
            for (const TComponents& components : row)
                sum += level(components);
            sums[i] += sum;
            if (pictures[i] && format == ie8g)
                std::ranges::transform(row, made[i].Scanline(y), level);
            else if (pictures[i])
                std::ranges::transform(
                    row, made[i].Scanline<TRGB>(y),
                    [](uint8_t v) {
                        return TRGB { v, v, v };
                    },
                    level);
        }
    });
    for (size_t i = 0; i < 4; ++i)
        if (pictures[i])
            pictures[i]->SwitchTo(made[i]);
    return { sums[0], sums[1], sums[2], sums[3] };
}

template <typename Formula> auto EachPixel(Formula formula)
{
    return [formula](const auto* pixels, int count, TComponents* components) {
        IERunVectorised([=] { std::transform(pixels, pixels + count, components, formula); });
    };
}

TComponents BytesOf(TRGB pixel)
{
    return { pixel.r, pixel.g, pixel.b, 0 };
}

TComponents BytesOf(TRGBA pixel)
{
    return { pixel.r, pixel.g, pixel.b, pixel.a };
}

size_t IndexOf(TIEChannel channel)
{
    return channel == iecRed ? 0 : channel == iecGreen ? 1 : 2;
}

// `make(pictures)` with one picture only.
template <typename Make> std::unique_ptr<TIEBitmap> OnePicture(size_t index, const Make& make)
{
    auto picture = std::make_unique<TIEBitmap>();
    TPictures pictures = {};
    pictures[index] = picture.get();
    return make(pictures) ? std::move(picture) : nullptr;
}

// Fills the target's channels from those of the three pictures that are there.
void Join(TIEBitmap& target, const std::array<const TIEBitmap*, 3>& pictures, const TIEProgressEvent& onProgress)
{
    if (!target.CheckFormat(IEColorFormats, true))
        IERaiseNoMemory();
    IEForColorRows(target, TIEArea::Of(target), onProgress, [&]<typename Pixel>(Pixel* pixels, int count, int y) {
        constexpr uint8_t Pixel::*Channels[] = { &Pixel::r, &Pixel::g, &Pixel::b };
        std::vector<TRGB> row(static_cast<size_t>(count));
        for (size_t i = 0; i < 3; ++i) {
            if (!pictures[i])
                continue;
            pictures[i]->CopyColorRow(y, row.data());
            for (size_t x = 0; x < row.size(); ++x)
                pixels[x].*Channels[i] = uint8_t((row[x].b + row[x].g + row[x].r) / 3);
        }
    });
}

bool SameSize(const TIEBitmap& a, const TIEBitmap& b)
{
    return a.Width() == b.Width() && a.Height() == b.Height();
}

void CheckSameSize(const TIEBitmap& a, const TIEBitmap& b)
{
    if (!SameSize(a, b))
        throw EIEException("Bitmaps are not same size");
}

void CheckSource(const TIEBitmap& image)
{
    if (image.IsEmpty())
        throw EIEException("Invalid Source");
}

} // namespace

std::array<double, 4> IEGetRGBChannels(const TIEBitmap& image, TIEBitmap* red, TIEBitmap* green, TIEBitmap* blue,
    TIEBitmap* alpha, TIEPixelFormat format, const TIEProgressEvent& onProgress)
{
    CheckSource(image);
    const double width = image.Width(), height = image.Height();
    TIEBitmap copy;
    const auto sums = SplitImage(image.PixelFormat() == ie32RGB ? image : IEBitmapAs24(image, copy),
        { red, green, blue, alpha }, format, onProgress, EachPixel([](auto pixel) { return BytesOf(pixel); }));
    std::array<double, 4> percent;
    std::ranges::transform(sums, percent.begin(), [&](int64_t sum) { return double(sum) / width / height / 2.55; });
    return percent;
}

std::unique_ptr<TIEBitmap> IEGetRGBChannel(const TIEBitmap& image, TIEChannel channel, double& percent,
    TIEPixelFormat format, const TIEProgressEvent& onProgress)
{
    return OnePicture(IndexOf(channel), [&](const TPictures& p) {
        percent = IEGetRGBChannels(image, p[0], p[1], p[2], nullptr, format, onProgress)[IndexOf(channel)];
        return true;
    });
}

bool IEGetHSVChannels(
    const TIEBitmap& image, TIEBitmap* hue, TIEBitmap* saturation, TIEBitmap* value, const TIEProgressEvent& onProgress)
{
    if (!image.CheckFormat_Exception(IEColorFormats))
        return false;
    SplitImage(image, { hue, saturation, value, nullptr }, ie24RGB, onProgress, EachPixel([](auto pixel) {
        const THSV c = IEToHSV({ pixel.b, pixel.g, pixel.r });
        return TComponents { uint8_t(c.h * 255 / 359), uint8_t(c.s * 255 / 99), uint8_t(c.v * 255 / 99), 0 };
    }));
    return true;
}

std::unique_ptr<TIEBitmap> IEGetHSVChannel(const TIEBitmap& image, int channel, const TIEProgressEvent& onProgress)
{
    return OnePicture(channel == 1 || channel == 2 ? size_t(channel) : 0,
        [&](const TPictures& p) { return IEGetHSVChannels(image, p[0], p[1], p[2], onProgress); });
}

bool IEGetCMYKChannels(
    const TIEBitmap& image, TIEBitmap* c, TIEBitmap* m, TIEBitmap* y, TIEBitmap* k, const TIEProgressEvent& onProgress)
{
    if (!image.CheckFormat_Exception(IEColorFormats))
        return false;
    TIEBitmap copy;
    SplitImage(IEBitmapAs24(image, copy), { c, m, y, k }, ie24RGB, onProgress,
        [](const void* pixels, int count, TComponents* inks) {
            IEConvertRowColors(pixels, iecmsBGR, inks, iecmsCMYK, count);
        });
    return true;
}

std::unique_ptr<TIEBitmap> IEGetCMYKChannel(const TIEBitmap& image, int channel, const TIEProgressEvent& onProgress)
{
    return OnePicture(std::min<size_t>(size_t(channel), 3),
        [&](const TPictures& p) { return IEGetCMYKChannels(image, p[0], p[1], p[2], p[3], onProgress); });
}

void IESetFromRGBChannels(TIEBitmap& target, const TIEBitmap& red, const TIEBitmap& green, const TIEBitmap& blue,
    const TIEProgressEvent& onProgress)
{
    CheckSameSize(red, green);
    CheckSameSize(red, blue);
    CheckSource(red);
    if (!SameSize(target, red)) {
        TIEBitmap sized = IEWorkBitmap(red.Width(), red.Height(), target.PixelFormat() == ie32RGB ? ie32RGB : ie24RGB);
        target.SwitchTo(sized);
    }
    Join(target, { &red, &green, &blue }, onProgress);
}

void IESetRGBChannel(
    TIEBitmap& target, TIEChannel channel, const TIEBitmap& picture, bool resample, const TIEProgressEvent& onProgress)
{
    CheckSource(target);
    TIEBitmap resampled;
    if (resample && !SameSize(target, picture)) {
        resampled = picture;
        IEResampleBitmapInPlace(resampled, IEGlobalSettings().DefaultResampleFilter, target.Width(), target.Height());
    }
    std::array<const TIEBitmap*, 3> pictures = {};
    pictures[IndexOf(channel)] = resampled.IsEmpty() ? &picture : &resampled;
    CheckSameSize(target, *pictures[IndexOf(channel)]);
    Join(target, pictures, onProgress);
}
