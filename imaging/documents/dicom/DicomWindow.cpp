#include "imaging/documents/dicom/DicomWindow.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/settings/IOSettings.h"
#include "platform/ByteReader.h"

#include <cmath>

namespace {

template <typename Sample> std::span<Sample> SamplesOfRow(TIEBitmap& bitmap, int y)
{
    return { bitmap.Scanline<Sample>(y), size_t(bitmap.Width()) * size_t(bitmap.ChannelCount()) };
}

template <typename Sample> void WindowFromSamples(TIEBitmap& bitmap, TDicomImage& image)
{
    const auto mask = Sample((1 << image.BitsStored) - 1), sign = Sample(image.IsSigned() ? mask / 2 + 1 : 0);
    Sample least = mask, most = sign; // with the sign bit turned they are in order
    for (int y = 0; y < bitmap.Height(); ++y)
        for (const Sample sample : SamplesOfRow<Sample>(bitmap, y)) {
            const auto ordered = Sample((sample & mask) ^ sign);
            least = std::min(least, ordered);
            most = std::max(most, ordered);
        }
    const double first = image.RescaleIntercept + image.RescaleSlope * (least - sign);
    const double last = image.RescaleIntercept + image.RescaleSlope * (most - sign);
    image.WindowWidth = std::abs(last - first) + 1;
    image.WindowCenter = std::min(first, last) + image.WindowWidth / 2;
}

template <typename Sample> void ChooseWindow(TIEBitmap& bitmap, TDicomImage& image)
{
    const TIEDICOMWindowingStrategy strategy = IEIOSettings().DICOMWindowingStrategy;
    const bool isGiven =
        image.WindowWidth > 0 && image.WindowWidth != DicomNotGiven && image.WindowCenter != DicomNotGiven;
    if (isGiven && (sizeof(Sample) == 2 || strategy != iewsCalculateFromActualPixels))
        return;
    image.HasSigmoidWindow = false;
    const double smallest = image.SmallestImagePixelValue, largest = image.LargestImagePixelValue;
    const auto cover = [&](double first, double last) {
        image.WindowCenter = image.RescaleIntercept + (image.RescaleSlope * (first + last) + 1) / 2;
        image.WindowWidth = std::abs(image.RescaleSlope) * (last - first) + 1;
    };
    const int count = 1 << image.BitsStored, lowest = image.IsSigned() ? -count / 2 : 0;
    if (strategy == iewsUseProvidedPixelRanges && smallest < largest && largest != INT_MAX)
        cover(smallest, largest);
    else if (strategy == iewsCalculateFromBitsStored)
        cover(lowest, lowest + count - 1);
    else
        WindowFromSamples<Sample>(bitmap, image);
}

// `level` gives the new value of each sample that BitsStored allows.
template <typename Sample, typename Level> void MapSamples(TIEBitmap& bitmap, const TDicomImage& image, Level level)
{
    constexpr int Highest = std::numeric_limits<Sample>::max();
    std::vector<Sample> levels(size_t(1) << image.BitsStored);
    bool isSame = image.BitsStored == sizeof(Sample) * 8;
    for (size_t sample = 0; sample < levels.size(); ++sample) {
        levels[sample] = Sample(std::clamp(level(int(sample)), 0, Highest));
        isSame &= levels[sample] == sample;
    }
    const Sample* __restrict table = levels.data();
    const size_t mask = levels.size() - 1;
    for (int y = 0; y < bitmap.Height() && !isSame; ++y)
        for (Sample& sample : SamplesOfRow<Sample>(bitmap, y))
            sample = table[sample & mask];
}

struct TLevels
{
    double Low, High; // black up to the first, white above the second
};

// A window counts levels, its ends included: one of a single level is a threshold. Small fractions as those of PET have
// finer levels than 1.
TLevels LevelsOf(const TDicomImage& image)
{
    const double low = image.WindowCenter - image.WindowWidth / 2;
    return { low, low + image.WindowWidth - std::min(std::abs(image.RescaleSlope), 1.0) };
}

template <typename Sample> void Adjust(TIEBitmap& bitmap, const TDicomImage& image)
{
    constexpr int Highest = std::numeric_limits<Sample>::max();
    TLevels levels = LevelsOf(image);
    if (std::trunc(levels.Low) == 0 && image.WindowWidth == Highest) // as our writer states it, one too narrow
        levels = { 0, Highest };
    const auto [low, high] = levels;
    const double scale = high > low ? Highest / (high - low) : 0;
    const bool isInverted = image.IsInverted();
    MapSamples<Sample>(bitmap, image, [&, low = low, high = high](int sample) {
        const double value = double(image.ValueOf(sample)) * image.RescaleSlope + image.RescaleIntercept;
        const int level = image.HasSigmoidWindow // PS3.3, C.11.2.1.3.1
            ? IETrunc(Highest / (1 + std::exp(4 * (image.WindowCenter - value) / image.WindowWidth)))
            : value <= low     ? 0
                : value > high ? Highest
                               : IETrunc((value - low) * scale);
        return isInverted ? Highest - level : level;
    });
}

// The samples keep their range, signed ones moved to begin at 0; the window becomes the bitmap's levels.
template <typename Sample> void SetBlackAndWhite(TIEBitmap& bitmap, TDicomImage& image, TIOParams& params)
{
    const int half = 1 << (image.BitsStored - 1), offset = image.IsSigned() ? half : 0;
    const int inversion = image.IsInverted() ? 2 * half - 1 : 0;
    const int widening = sizeof(Sample) == 1 ? 1 << (8 - image.BitsStored) : 1;
    const double slope = image.RescaleSlope * widening;
    MapSamples<Sample>(bitmap, image, [&](int sample) { return IETrunc((sample ^ offset ^ inversion) * slope); });
    params.DICOM_RangeAdjusted = sizeof(Sample) == 1 || image.IsSigned() || image.RescaleSlope != 1;
    params.DICOM_WindowCenterOffset = offset * image.RescaleSlope - image.RescaleIntercept;
    image.WindowCenter += params.DICOM_WindowCenterOffset;
    const double center = inversion ? (inversion * image.RescaleSlope + 1) - image.WindowCenter : image.WindowCenter;
    bitmap.BlackValue = (center - image.WindowWidth / 2) * widening;
    bitmap.WhiteValue = (center + image.WindowWidth / 2 - 1) * widening;
}

template <typename Sample> void Window(TDicomFrame& frame, TIOParams& params)
{
    ChooseWindow<Sample>(frame.Bitmap, frame.Image);
    if (params.DICOM_Range == iedrAdjust)
        Adjust<Sample>(frame.Bitmap, frame.Image);
    else
        SetBlackAndWhite<Sample>(frame.Bitmap, frame.Image, params);
}

// Windows are for gray. Colours of fewer bits only get the range of a byte.
void WidenColors(TDicomFrame& frame)
{
    const int highest = (1 << frame.Image.BitsStored) - 1;
    MapSamples<uint8_t>(frame.Bitmap, frame.Image, [=](int sample) { return sample * 255 / highest; });
}

// Samples of 32 bits are integers, but for the floats of earlier versions, which have the window of 0 to 1. They are
// stretched, unless their window is the whole range, as that of our writer is.
void Normalize(TIEBitmap& bitmap, const TDicomImage& image)
{
    const bool areFloats = image.WindowCenter == 0.5 && image.WindowWidth == 1;
    const auto valueOf = [&](const float& sample) {
        return areFloats ? double(std::isfinite(sample) ? sample : 0)
                         : double(image.ValueOf(IELoad<uint32_t>(&sample, std::endian::native)));
    };
    const bool isWholeRange = image.ShowsAll32Bits();
    double least = isWholeRange ? 0 : std::numeric_limits<double>::max(), most = isWholeRange ? UINT32_MAX : 0;
    for (int y = 0; y < bitmap.Height() && !isWholeRange; ++y)
        for (const float& sample : SamplesOfRow<float>(bitmap, y)) {
            least = std::min(least, valueOf(sample));
            most = std::max(most, valueOf(sample));
        }
    const double range = most == least ? 2 : most - least;
    const bool isFalling = image.IsInverted() != (image.RescaleSlope < 0);
    for (int y = 0; y < bitmap.Height(); ++y)
        for (float& sample : SamplesOfRow<float>(bitmap, y))
            sample = float((isFalling ? most - valueOf(sample) : valueOf(sample) - least) / range);
}

void InvertBits(TIEBitmap& bitmap)
{
    for (int y = 0; y < bitmap.Height(); ++y)
        for (uint8_t& byte : std::span(bitmap.Scanline(y), size_t(bitmap.Width() + 7) / 8))
            byte = uint8_t(~byte);
}

} // namespace

void IEApplyDicomWindow(TDicomFrame& frame, TIOParams& params)
{
    const TIEPixelFormat format = frame.Bitmap.PixelFormat();
    params.DICOM_RangeAdjusted = format != ie1g || frame.Image.IsInverted();
    frame.Bitmap.BlackValue = frame.Bitmap.WhiteValue = 0;
    if (format == ie32f)
        Normalize(frame.Bitmap, frame.Image);
    else if (format == ie16g)
        Window<uint16_t>(frame, params);
    else if (frame.Image.SamplesPerPixel == 3)
        WidenColors(frame);
    else if (format != ie1g)
        Window<uint8_t>(frame, params);
    else if (frame.Image.IsInverted())
        InvertBits(frame.Bitmap);
}

void IEDicomYCbCrToRGB(TIEBitmap& bitmap)
{
    constexpr int One = 100'000;
    for (int y = 0; y < bitmap.Height(); ++y)
        for (TRGB& pixel : std::span(bitmap.Scanline<TRGB>(y), size_t(bitmap.Width()))) {
            const int luma = pixel.r * One, blue = pixel.g - 128, red = pixel.b - 128;
            pixel = { IELimit255((luma + 177'200 * blue) / One),
                IELimit255((luma - 34'414 * blue - 71'414 * red) / One), IELimit255((luma + 140'200 * red) / One) };
        }
}
