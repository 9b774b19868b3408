#include "imaging/bitmap/quantizer/Quantizer.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/Quantize.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/bitmap/quantizer/BoxQuantizer.h"
#include "imaging/bitmap/quantizer/NeuralQuantizer.h"

namespace {

// A photo has hundreds of thousands of colours, and to find one takes long.
int KnownBits(const TIEBitmap& image)
{
    constexpr int64_t Photo = 1'000'000; // pixels
    return int64_t(image.Width()) * image.Height() < Photo ? 14 : 18;
}

constexpr uint32_t Packed(TRGB color)
{
    return uint32_t(color.b | color.g << 8 | color.r << 16);
}

// Spreads colours over a table of 2^bits places.
constexpr size_t Place(uint32_t packed, int bits)
{
    return size_t((packed * 0x9E3779B1u) >> (32 - bits));
}

// Colours as they are.
class TColorList : public TIEColorSearch
{
public:
    explicit TColorList(std::span<const TRGB> colors)
        : fColors(colors.begin(), colors.end())
    { }
    int Find(TRGB color) const override
    {
        int best = 0, bestDistance = INT32_MAX;
        for (size_t i = 0; i < fColors.size() && bestDistance > 0; ++i) {
            const int b = fColors[i].b - color.b, g = fColors[i].g - color.g, r = fColors[i].r - color.r;
            const int distance = b * b + g * g + r * r;
            if (distance < bestDistance) {
                best = int(i);
                bestDistance = distance;
            }
        }
        return best;
    }

private:
    std::vector<TRGB> fColors;
};

class TGrayRamp : public TIEColorSearch
{
public:
    explicit TGrayRamp(int colors)
        : fColors(colors)
    { }
    int Find(TRGB color) const override { return color.r * fColors / 256; }

private:
    int fColors;
};

// The colours of an ie24RGB image in order of appearance; empty if there are more than that.
std::vector<TRGB> DistinctColors(const TIEBitmap& image, size_t atMost)
{
    constexpr int Bits = 11;
    constexpr uint32_t None = 0xFFFFFFFF;
    std::vector<uint32_t> seen(size_t(1) << Bits, None);
    std::vector<TRGB> colors;
    uint32_t last = None;
    for (int y = 0; y < image.Height(); ++y) {
        const TRGB* row = image.Scanline<TRGB>(y);
        for (int x = 0; x < image.Width(); ++x) {
            const uint32_t color = Packed(row[x]);
            if (color == last)
                continue;
            last = color;
            size_t place = Place(color, Bits);
            while (seen[place] != None && seen[place] != color)
                place = (place + 1) % seen.size();
            if (seen[place] == color)
                continue;
            if (colors.size() == atMost)
                return {};
            seen[place] = color;
            colors.push_back(row[x]);
        }
    }
    return colors;
}

bool UsesBoxes(int colors)
{
    const int algorithm = IEGlobalSettings().ColorReductionAlgorithm;
    return algorithm == 1 || colors > 256 || (algorithm == -1 && colors < 128);
}

} // namespace

TIEQuantizer::TIEQuantizer(const TIEBitmap& source, std::span<TRGB> colorMap, int nCol, bool alwaysSubSample)
    : fFoundColors(std::clamp(nCol, 1, int(std::min<size_t>(colorMap.size(), MostColors))))
    , fKnownBits(KnownBits(source))
    , fKnown(size_t(1) << fKnownBits)
{
    fGrayScale = source.PixelFormat() != ie8p && !alwaysSubSample && source.IsGrayScale();
    if (fGrayScale || source.PixelFormat() == ie8p)
        fFoundColors = std::min(fFoundColors, 256);
    colorMap = colorMap.first(size_t(fFoundColors));
    if (source.PixelFormat() == ie8p) {
        std::copy_n(source.Palette().begin(), colorMap.size(), colorMap.begin());
        fSearch = std::make_unique<TColorList>(colorMap);
    } else if (fGrayScale) {
        const int last = std::max(fFoundColors - 1, 1);
        for (int i = 0; i < fFoundColors; ++i) {
            const auto level = uint8_t((i * 255 * 2 + last) / (2 * last));
            colorMap[size_t(i)] = { level, level, level };
        }
        fSearch = std::make_unique<TGrayRamp>(fFoundColors);
    } else {
        TIEBitmap converted;
        if (source.PixelFormat() != ie24RGB) {
            converted = source;
            converted.SetPixelFormat(ie24RGB);
        }
        const TIEBitmap& image = source.PixelFormat() == ie24RGB ? source : converted;
        const std::vector<TRGB> colors = DistinctColors(image, colorMap.size());
        if (!colors.empty()) {
            std::copy(colors.begin(), colors.end(), colorMap.begin());
            fFoundColors = int(colors.size());
            fSearch = std::make_unique<TColorList>(colors);
        } else if (UsesBoxes(fFoundColors)) {
            fSearch = std::make_unique<TIEBoxQuantizer>(image, colorMap);
        } else {
            fSearch = std::make_unique<TIENeuralQuantizer>(image, colorMap, IEGlobalSettings().ColorReductionQuality);
        }
    }
    // Black's answer is true wherever it stands.
    const uint64_t black = uint64_t(fSearch->Find({})) << 24;
    for (std::atomic<uint64_t>& known : fKnown)
        known.store(black, std::memory_order_relaxed);
}

TIEQuantizer::~TIEQuantizer() = default;

int TIEQuantizer::GetRGBIndex(TRGB color) const
{
    const uint32_t packed = Packed(color);
    std::atomic<uint64_t>& known = fKnown[Place(packed, fKnownBits)];
    const uint64_t answer = known.load(std::memory_order_relaxed);
    if ((answer & 0xFFFFFF) == packed)
        return int(answer >> 24);
    const int index = fSearch->Find(color);
    known.store(packed | uint64_t(index) << 24, std::memory_order_relaxed);
    return index;
}

void TIEQuantizer::GetRGBIndexes(const TRGB* colors, uint8_t* indexes, int count) const
{
    for (int i = 0; i < count; ++i)
        indexes[i] = uint8_t(GetRGBIndex(colors[i]));
}

void IEReduceToPalette(const TIEBitmap& source, TIEBitmap& target)
{
    std::array<TRGB, 256> palette;
    const TIEQuantizer quantizer(source, palette, 256, true);
    target.SetPalette(std::span(palette).first(size_t(quantizer.FoundColors())));
    const int threads = IEGlobalSettings().ImageProcThreads(int64_t(source.Width()) * source.Height());
    TIEThreadPool::RunStripes(source.Height(), threads, [&](int first, int end, int) {
        for (int y = first; y < end; ++y)
            quantizer.GetRGBIndexes(source.Scanline<TRGB>(y), target.Scanline(y), source.Width());
    });
}
