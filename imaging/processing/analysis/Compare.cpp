#include "imaging/processing/analysis/Compare.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>
#include <mutex>
#include <numeric>

namespace {

// A row's pixels with their alpha, which is opaque unless it is asked for.
class TRowReader
{
public:
    TRowReader(const TIEBitmap& bitmap, QPoint origin, bool withAlpha)
        : fBitmap(bitmap)
        , fOrigin(origin)
        , fWithAlpha(withAlpha)
        , fColors(size_t(bitmap.Width()))
        , fAlpha(fColors.size(), 255)
    { }

    void Read(int y)
    {
        fBitmap.CopyColorRow(fOrigin.y() + y, fColors.data());
        if (fWithAlpha)
            fBitmap.CopyAlphaRow(fOrigin.y() + y, fAlpha.data());
    }

    TRGBA operator[](int x) const
    {
        const auto i = size_t(fOrigin.x() + x);
        return { fColors[i].b, fColors[i].g, fColors[i].r, fAlpha[i] };
    }

private:
    const TIEBitmap& fBitmap;
    QPoint fOrigin;
    bool fWithAlpha;
    std::vector<TRGB> fColors;
    std::vector<uint8_t> fAlpha;
};

int OnWhite(int level, int alpha)
{
    return level + ((255 - alpha) * (255 - level) + 127) / 255;
}

double GrayDistance(TRGBA a, TRGBA b, const TIEGrayWeights& gray)
{
    return std::abs(OnWhite(gray(a), a.a) - OnWhite(gray(b), b.a)) / 255.0;
}

// Weighs red more among reddish colours and blue more among the others, as the eye does.
double ColorDistance(TRGBA a, TRGBA b, bool checkAlpha)
{
    constexpr double BlackToWhite = 764.834;
    const int redA = OnWhite(a.r, a.a), redB = OnWhite(b.r, b.a), dr = redA - redB;
    const int dg = OnWhite(a.g, a.a) - OnWhite(b.g, b.a), db = OnWhite(a.b, a.a) - OnWhite(b.b, b.a);
    const double meanRed = (redA + redB) / 2.0, red = checkAlpha ? IERound(meanRed) : meanRed;
    const double squared = (2 + red / 256) * dr * dr + 4 * dg * dg + (2 + (255 - red) / 256) * db * db;
    return std::min(std::sqrt(squared) / BlackToWhite, 1.0);
}

// Only one direction is thinned.
QPoint SamplingSteps(QSize size, double coverage)
{
    const double step = coverage > 0 && coverage <= 1 ? 1 / coverage : 1;
    if (size.width() < size.height() && step < size.height())
        return { 1, int(std::ceil(step)) };
    return { step < size.width() ? int(std::ceil(step)) : 1, 1 };
}

bool IsDeep(const TIEBitmap& bitmap)
{
    constexpr TIEPixelFormats Deep(ie16g, ie32f, ie48RGB);
    return Deep.Contains(bitmap.PixelFormat());
}

bool HaveSameRows(const TIEBitmap& first, const TIEBitmap& second, auto copyRow, auto row)
{
    auto other = row;
    for (int y = 0; y < first.Height(); ++y) {
        copyRow(first, y, row.data());
        copyRow(second, y, other.data());
        if (row != other)
            return false;
    }
    return true;
}

void PrepareMap(TIEBitmap& map, QSize size)
{
    const int used = map.PaletteUsed();
    if (!map.Allocate(size.width(), size.height(), map.PixelFormat() == ie8p ? ie8p : ie8g))
        IERaiseNoMemory();
    map.SetPaletteUsed(used);
    for (int y = 0; y < size.height(); ++y)
        std::fill_n(map.Scanline(y), size.width(), 255);
}

struct TChannelError
{
    int64_t Sum = 0, Squares = 0;
    int Peak = 0;

    void Add(const TChannelError& other)
    {
        *this = { Sum + other.Sum, Squares + other.Squares, std::max(Peak, other.Peak) };
    }
};

void Widen(TIEImageEquality::TRange& range, double value)
{
    range = { std::min(range.Min, value), std::max(range.Max, value) };
}

} // namespace

double IECompareBitmaps(const TIEBitmap& first, const QRect& firstRect, const TIEBitmap& second,
    const QRect& secondRect, const TIECompareOptions& options)
{
    const QRect a = firstRect & QRect(0, 0, first.Width(), first.Height());
    const QRect b = secondRect & QRect(0, 0, second.Width(), second.Height());
    const QSize size = a.size().boundedTo(b.size());
    if (size.isEmpty())
        return a.isEmpty() && b.isEmpty() && firstRect.size() == secondRect.size() ? 1 : 0;
    if (options.DiffBitmap)
        PrepareMap(*options.DiffBitmap, size);

    const QPoint step = SamplingSteps(size, options.Coverage);
    const TIEArea samples = { 0, 0, (size.width() - 1) / step.x() + 1, (size.height() - 1) / step.y() + 1 };
    const int mapStep = first.PixelFormat() == ie24RGB && second.PixelFormat() == ie24RGB ? step.x() : 1;
    const TIEGrayWeights gray;
    std::vector<double> sums(size_t(samples.Height()));
    IEForStripes(samples, {}, [&](int firstRow, int end, const TIERowDone& rowDone) {
        TRowReader rowA(first, a.topLeft(), options.CheckAlpha), rowB(second, b.topLeft(), options.CheckAlpha);
        for (int row = firstRow; row < end; ++row) {
            const int y = row * step.y();
            rowA.Read(y);
            rowB.Read(y);
            double sum = 0;
            for (int column = 0; column < samples.Width(); ++column) {
                const TRGBA one = rowA[column * step.x()], other = rowB[column * step.x()];
                const double distance = options.Method == iecwGrayScale ? GrayDistance(one, other, gray)
                                                                        : ColorDistance(one, other, options.CheckAlpha);
                sum += distance;
                if (options.DiffBitmap)
                    options.DiffBitmap->Scanline(y)[column * mapStep] = uint8_t(IERound(distance * 255));
            }
            sums[size_t(row)] = sum;
            rowDone(row);
        }
    });
    return 1 - std::accumulate(sums.begin(), sums.end(), 0.0) / (double(samples.Width()) * samples.Height());
}

double IECompareImages(const TIEBitmap& first, const TIEBitmap& second, const TIECompareOptions& options)
{
    return IECompareBitmaps(
        first, { 0, 0, first.Width(), first.Height() }, second, { 0, 0, second.Width(), second.Height() }, options);
}

double IECompareImageRects(const TIEBitmap& first, const QRect& firstRect, const TIEBitmap& second,
    const QRect& secondRect, TIECompareOptions options)
{
    options.CheckAlpha = false;
    return IECompareBitmaps(first, firstRect, second, secondRect, options);
}

bool IEIsSamePicture(const TIEBitmap& first, const TIEBitmap& second)
{
    if (first.Width() != second.Width() || first.Height() != second.Height())
        return false;
    const auto width = size_t(first.Width());
    const auto copyAlpha = [](const TIEBitmap& bitmap, int y, uint8_t* row) { bitmap.CopyAlphaRow(y, row); };
    if (!HaveSameRows(first, second, copyAlpha, std::vector<uint8_t>(width)))
        return false;
    if (!IsDeep(first) && !IsDeep(second)) {
        const auto copyColors = [](const TIEBitmap& bitmap, int y, TRGB* row) { bitmap.CopyColorRow(y, row); };
        return HaveSameRows(first, second, copyColors, std::vector<TRGB>(width));
    }
    TIEBitmap one = first, other = second;
    IECheckMemory(one.SetPixelFormat(ie48RGB) && other.SetPixelFormat(ie48RGB));
    const auto copyWords = [=](const TIEBitmap& bitmap, int y, uint16_t* row) {
        std::copy_n(bitmap.Scanline<uint16_t>(y), width * 3, row);
    };
    return HaveSameRows(one, other, copyWords, std::vector<uint16_t>(width * 3));
}

TIEImageEquality IEComputeImageEquality(const TIEBitmap& first, const TIEBitmap& second)
{
    TIEImageEquality result;
    if (!IEColorFormats.Contains(first.PixelFormat()) || !IEColorFormats.Contains(second.PixelFormat())
        || first.Width() != second.Width() || first.Height() != second.Height())
        return result;
    std::array<TChannelError, 3> errors;
    std::mutex mutex;
    const int firstStep = first.BitCount() / 8, secondStep = second.BitCount() / 8, width = first.Width();
    IEForRows(TIEArea::Of(first), {}, [&](int y) {
        for (size_t channel = 0; channel < 3; ++channel) {
            const uint8_t *a = first.Scanline(y) + channel, *b = second.Scanline(y) + channel;
            TChannelError row;
            for (int x = 0; x < width; ++x) {
                const int error = std::abs(a[x * firstStep] - b[x * secondStep]);
                row.Add({ error, error * error, error });
            }
            const std::lock_guard lock(mutex);
            errors[channel].Add(row);
        }
    });
    const double pixels = std::max(double(width) * first.Height(), 1.0);
    for (const TChannelError& error : errors) {
        const double squared = double(error.Squares) / pixels;
        Widen(result.PSNR, squared == 0 ? 0 : 20 * std::log10(255 / std::sqrt(squared)));
        Widen(result.MSE, squared);
        Widen(result.RMSE, std::sqrt(squared));
        Widen(result.PAE, error.Peak);
        Widen(result.MAE, double(error.Sum) / pixels);
    }
    result.Equal = result.PAE.Max == 0;
    return result;
}
