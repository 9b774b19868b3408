#include "imaging/processing/fourier/FtImage.h"

#include "imaging/bitmap/Mask.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/fourier/LineTransform.h"
#include "imaging/processing/pixels/Stages.h"
#include "imaging/processing/resample/Resample.h"

#include <bit>
#include <cmath>
#include <unistd.h>

namespace {

constexpr int Lanes = TIEComplexLanes::Count;

// The system promises more memory than it has, and ends the program that then uses it.
void CheckRoomFor(size_t spectra, int side)
{
    const double bytes = double(spectra) * 2 * sizeof(float) * side * side;
    if (bytes > 0.75 * double(sysconf(_SC_PHYS_PAGES)) * double(sysconf(_SC_PAGESIZE)))
        IERaiseNoMemory();
}

// `work(line, first, count)` for each bundle of the lines `first` to `end`, with room for one line.
template <typename Work> void ForBundles(int side, int first, int end, const TIEProgressEvent& onProgress, Work work)
{
    const TIEArea bundles = { 0, 0, side * Lanes, (end - first + Lanes - 1) / Lanes };
    IEForStripes(bundles, onProgress, [&](int firstBundle, int endBundle, const TIERowDone& bundleDone) {
        std::vector<TIEComplexLanes> line(static_cast<size_t>(side));
        for (int bundle = firstBundle; bundle < endBundle; ++bundle) {
            const int start = first + bundle * Lanes;
            IERunVectorised([&] { work(line.data(), start, std::min(Lanes, end - start)); });
            bundleDone(bundle);
        }
    });
}

// Rows of a spectrum lie a power of two apart and would push each other out of the cache, so they are visited a cache
// line at a time. `visit(row, x)`.
template <typename Visit> void ForTiles(int rows, int side, Visit visit)
{
    const int tile = std::min(Lanes, side);
    for (int left = 0; left < side; left += tile)
        for (int row = 0; row < rows; ++row)
            for (int x = left; x < left + tile; ++x)
                visit(row, x);
}

void TransformRows(const TIEPlane<float>& from, TIEPlane<float>& to, int first, int end,
    const TIELineTransform& transform, const TIEProgressEvent& onProgress)
{
    const int side = from.Height();
    ForBundles(side, first, end, onProgress, [&, side](TIEComplexLanes* line, int top, int rows) {
        ForTiles(rows, side, [&](int row, int x) {
            line[x].Real[size_t(row)] = from[top + row][x];
            line[x].Imag[size_t(row)] = from[top + row][side + x];
        });
        transform.Run(line);
        ForTiles(rows, side, [&, scale = transform.Scale()](int row, int x) {
            const TIEComplexLanes& value = line[transform.PlaceOf(x)];
            to[top + row][x] = value.Real[size_t(row)] * scale;
            to[top + row][side + x] = value.Imag[size_t(row)] * scale;
        });
    });
}

// `store(y, left, count, values)` gets the results.
template <typename Store>
void TransformColumns(
    const TIEPlane<float>& spectrum, const TIELineTransform& transform, const TIEProgressEvent& onProgress, Store store)
{
    constexpr int RowsAhead = 8;
    const int side = spectrum.Height();
    ForBundles(side, 0, side, onProgress, [&, side](TIEComplexLanes* line, int left, int columns) {
        for (int y = 0; y < side; ++y) {
            const float* ahead = spectrum[std::min(y + RowsAhead, side - 1)] + left;
            __builtin_prefetch(ahead);
            __builtin_prefetch(ahead + side);
            for (int lane = 0; lane < columns; ++lane) {
                line[y].Real[size_t(lane)] = spectrum[y][left + lane];
                line[y].Imag[size_t(lane)] = spectrum[y][side + left + lane];
            }
        }
        transform.Run(line);
        for (int y = 0; y < side; ++y)
            store(y, left, columns, line[transform.PlaceOf(y)]);
    });
}

// Into the real parts: the levels over their highest, every other one negated, which moves frequency zero to the
// middle.
template <typename LevelOf>
void Fill(TIEPlane<float>& spectrum, const TIEBitmap& bitmap, QPoint origin, LevelOf levelOf)
{
    const TIEArea all = TIEArea::Of(bitmap);
    std::vector<int> highest(size_t(all.y2), 1);
    IEForRows(all, {}, [&](int y) {
        int level = 1;
        for (const TRGB color : std::span(bitmap.Scanline<TRGB>(y), size_t(all.x2)))
            level = std::max<int>(level, levelOf(color));
        highest[size_t(y)] = level;
    });
    IEForRows(all, {}, [&, top = float(std::ranges::max(highest))](int y) {
        const TRGB* pixels = bitmap.Scanline<TRGB>(y);
        float* values = spectrum[origin.y() + y] + origin.x();
        for (int x = 0, odd = origin.x() + origin.y() + y; x < all.x2; ++x)
            values[x] = float(levelOf(pixels[x]) * (1 - 2 * ((x + odd) & 1))) / top;
    });
}

// The least and the greatest of the first `Height()` values of all rows.
std::pair<float, float> RangeOf(const TIEPlane<float>& frame)
{
    const auto side = size_t(frame.Height());
    std::vector<float> lows(side), highs(side);
    IEForRows({ 0, 0, int(side), int(side) }, {}, [&](int y) {
        const float* row = frame[y];
        const size_t lanes = std::min<size_t>(Lanes, side);
        std::array<float, Lanes> low, high;
        low.fill(row[0]);
        high.fill(row[0]);
        for (size_t x = 0; x < side; x += lanes) {
            for (size_t lane = 0; lane < lanes; ++lane) {
                low[lane] = std::min(low[lane], row[x + lane]);
                high[lane] = std::max(high[lane], row[x + lane]);
            }
        }
        lows[size_t(y)] = std::ranges::min(low);
        highs[size_t(y)] = std::ranges::max(high);
    });
    return { std::ranges::min(lows), std::ranges::max(highs) };
}

} // namespace

int TIEFtImage::CalcFFTImageSize(int imageWidth, int imageHeight)
{
    return int(std::bit_ceil(unsigned(std::clamp(std::max(imageWidth, imageHeight), 1, 1 << 30))));
}

QSize TIEFtImage::CalcSuitableSourceSize(int width, int height)
{
    const int longer = std::max({ width, height, 1 }), side = std::max(longer / 3, 128);
    return { int(int64_t(width) * side / longer), int(int64_t(height) * side / longer) };
}

void TIEFtImage::BuildFT(const TIEBitmap& bitmap, TIEFtImageType imageType)
{
    fSpectra.clear();
    fImageType = ieitUnknown;
    fSide = 0;
    if (!bitmap.CheckFormat_Exception(ie24RGB) || bitmap.IsEmpty())
        return;
    const int side = CalcFFTImageSize(bitmap.Width(), bitmap.Height());
    const size_t count = imageType == ieitRGB ? 3 : imageType == ieitGrayscale ? 1 : 0;
    CheckRoomFor(count + 1, side); // the way back needs one more
    const QRect image((side - bitmap.Width()) / 2, (side - bitmap.Height()) / 2, bitmap.Width(), bitmap.Height());
    const TIELineTransform forward(side, TIELineTransform::Forward);
    TIEStages stages(OnProgress);
    std::vector<TSpectrum> spectra;
    for (size_t i = 0; i < count; ++i) {
        TSpectrum& spectrum = spectra.emplace_back(2 * side, side);
        if (imageType == ieitRGB)
            Fill(spectrum, bitmap, image.topLeft(), [i](TRGB color) {
                return i == 0 ? color.r : i == 1 ? color.g : color.b;
            });
        else
            Fill(spectrum, bitmap, image.topLeft(), TIEGrayWeights());
        const double part = 100.0 / double(count), start = double(i) * part;
        TransformRows(
            spectrum, spectrum, image.top(), image.bottom() + 1, forward, stages.Between(start, start + part / 2));
        TransformColumns(spectrum, forward, stages.Between(start + part / 2, start + part),
            [&, scale = forward.Scale()](int y, int left, int columns, const TIEComplexLanes& values) {
                for (int lane = 0; lane < columns; ++lane) {
                    spectrum[y][left + lane] = values.Real[size_t(lane)] * scale;
                    spectrum[y][side + left + lane] = values.Imag[size_t(lane)] * scale;
                }
            });
    }
    fSpectra = std::move(spectra);
    fImageType = imageType;
    fSide = side;
    fImage = image;
}

void TIEFtImage::Assign(const TIEFtImage& source)
{
    std::vector<TSpectrum> spectra;
    for (const TSpectrum& spectrum : source.fSpectra)
        std::copy(spectrum[0], spectrum[source.fSide], spectra.emplace_back(spectrum.Width(), spectrum.Height())[0]);
    fSpectra = std::move(spectra);
    fImageType = source.fImageType;
    fSide = source.fSide;
    fImage = source.fImage;
    OnProgress = source.OnProgress;
}

// Writes the part of `frame` at `origin` into the bitmap's bytes that belong to this spectrum.
void TIEFtImage::Stretch(
    const TIEPlane<float>& frame, QPoint origin, float lowest, float highest, size_t spectrum, TIEBitmap& bitmap) const
{
    const double scale = highest > lowest ? 255 / (double(highest) - lowest) : 0;
    IEForRows(TIEArea::Of(bitmap), {}, [&, scale, lowest, spectrum, isGray = fSpectra.size() == 1](int y) {
        uint8_t* pixel = bitmap.Scanline(y);
        for (const double value : std::span(frame[origin.y() + y] + origin.x(), size_t(bitmap.Width()))) {
            const uint8_t level = IELimit255(IETrunc((value - lowest) * scale));
            pixel[2 - spectrum] = level;
            if (isGray)
                pixel[0] = pixel[1] = level;
            pixel += 3;
        }
    });
}

void TIEFtImage::GetFTImage(TIEBitmap& bitmap) const
{
    constexpr float AsGoodAsZero = 0.00001f;
    if (fSpectra.empty())
        return;
    TIEBitmap picture = IEWorkBitmap(fSide, fSide, ie24RGB);
    TIEPlane<float> frame(fSide, fSide);
    for (size_t i = 0; i < fSpectra.size(); ++i) {
        IEForRows(frame.Area(), {}, [&](int y) {
            const float* reals = fSpectra[i][y];
            std::transform(reals, reals + fSide, reals + fSide, frame[y], [](float real, float imaginary) {
                const float square = real * real + imaginary * imaginary;
                return square > 0 ? std::log(square) / 4 : 0;
            });
        });
        const auto [lowest, highest] = RangeOf(frame);
        const bool isFlat = lowest == highest;
        Stretch(frame, {}, !isFlat && std::abs(lowest) <= AsGoodAsZero ? 0 : lowest, highest, i, picture);
    }
    bitmap.AssignEx(picture);
}

void TIEFtImage::BuildBitmap(TIEBitmap& bitmap) const
{
    if (fSpectra.empty())
        return;
    TIEBitmap picture = IEWorkBitmap(fImage.width(), fImage.height(), ie24RGB);
    TIEPlane<float> frame(2 * fSide, fSide);
    const TIELineTransform inverse(fSide, TIELineTransform::Inverse);
    TIEStages stages(OnProgress);
    for (size_t i = 0; i < fSpectra.size(); ++i) {
        const double part = 100.0 / double(fSpectra.size()), start = double(i) * part;
        TransformRows(fSpectra[i], frame, 0, fSide, inverse, stages.Between(start, start + part / 2));
        TransformColumns(frame, inverse, stages.Between(start + part / 2, start + part),
            [&](int y, int left, int columns, const TIEComplexLanes& values) { // unscaled: the stretch follows
                for (size_t lane = 0; lane < size_t(columns); ++lane)
                    frame[y][size_t(left) + lane] =
                        std::sqrt(values.Real[lane] * values.Real[lane] + values.Imag[lane] * values.Imag[lane]);
            });
        const auto [lowest, highest] = RangeOf(frame);
        Stretch(frame, fImage.topLeft(), lowest, highest, i, picture);
    }
    if (bitmap.HasAlphaChannel()) {
        bitmap.SynchronizeRGBA(true);
        IEBmpStretchTo(bitmap.AlphaChannel(), picture.AlphaChannel());
        picture.AlphaChannel().SyncFull();
    }
    bitmap.AssignEx(picture);
}

TIEComplexColor TIEFtImage::GetComplexImage(int x, int y)
{
    if (fSpectra.empty() || x < 0 || y < 0 || x >= fSide || y >= fSide)
        return {};
    const auto real = [&](size_t spectrum) { return fSpectra[spectrum][y] + x; };
    if (fImageType == ieitGrayscale)
        return { .imag_gray = real(0) + fSide, .real_gray = real(0) };
    return { real(0), real(0) + fSide, real(2), real(2) + fSide, real(1), real(1) + fSide };
}

template <typename IsCleared>
void TIEFtImage::Clear(const QRect& zone, float real, float imaginary, IsCleared isCleared)
{
    const TIEArea part = { std::max(zone.left(), 0), std::max(zone.top(), 0), std::min(zone.right(), fSide - 1) + 1,
        std::min(zone.bottom(), fSide - 1) + 1 };
    IEForRows(part, {}, [&](int y) {
        for (int x = part.x1; x < part.x2; ++x) {
            if (!isCleared(x, y))
                continue;
            for (TSpectrum& spectrum : fSpectra) {
                spectrum[y][x] = real;
                spectrum[y][fSide + x] = imaginary;
            }
        }
    });
}

int TIEFtImage::DistanceFromMiddle(int x, int y) const
{
    const double dx = x - fSide / 2, dy = y - fSide / 2;
    return int(std::sqrt(dx * dx + dy * dy));
}

void TIEFtImage::HiPass(int radius)
{
    Clear({ 0, 0, fSide, fSide }, 0, 0, [&](int x, int y) { return DistanceFromMiddle(x, y) <= radius; });
}

void TIEFtImage::LoPass(int radius)
{
    Clear({ 0, 0, fSide, fSide }, 0, 0, [&](int x, int y) { return DistanceFromMiddle(x, y) > radius; });
}

void TIEFtImage::ClearZone(int x1, int y1, int x2, int y2, float real, float imaginary)
{
    Clear({ QPoint(x1, y1), QPoint(x2, y2) }, real, imaginary, [](int, int) { return true; });
}

void TIEFtImage::ClearZone(const TIEMask& mask, float real, float imaginary)
{
    Clear(mask.Bounds(), real, imaginary, [&](int x, int y) { return mask.GetPixel(x, y) > 0; });
}

void IEFTClearZone(
    TIEBitmap& bitmap, int x1, int y1, int x2, int y2, bool grayScale, const TIEProgressEvent& onProgress)
{
    TIEStages stages(onProgress);
    TIEFtImage transform;
    transform.OnProgress = stages.Between(0, 50);
    transform.BuildFT(bitmap, grayScale ? ieitGrayscale : ieitRGB);
    const QSize preview = TIEFtImage::CalcSuitableSourceSize(bitmap.Width(), bitmap.Height());
    const double scale =
        double(transform.ComplexWidth()) / TIEFtImage::CalcFFTImageSize(preview.width(), preview.height());
    if (x1 <= x2 && y1 <= y2)
        transform.ClearZone(IETrunc(x1 * scale), IETrunc(y1 * scale), IETrunc(x2 * scale), IETrunc(y2 * scale));
    transform.OnProgress = stages.Between(50, 100);
    transform.BuildBitmap(bitmap);
}
