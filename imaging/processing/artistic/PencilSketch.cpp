#include "imaging/processing/artistic/PencilSketch.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/artistic/Hatching.h"
#include "imaging/processing/pixels/NearLevel.h"
#include "imaging/processing/pixels/Stages.h"

#include <cmath>
#include <numbers>

namespace {

constexpr int MostSteps = 64;
constexpr size_t MostTextureBytes = size_t(1) << 30;

using TChannels = float __attribute__((vector_size(16))); // blue, green, red and one unused

// The grid of colours, with a margin of one node on every side.
class TColorGrid
{
public:
    // The first of the three nodes around a level, and their shares of it.
    struct TPlace
    {
        int Node;
        std::array<float, 3> Weights;
    };

    explicit TColorGrid(int steps)
        : fSteps(steps)
    {
        for (size_t level = 0; level < fPlaces.size(); ++level) {
            const double exact = double(level) / 255 * (steps - 1);
            const int nearest = IERound(exact);
            const auto weight = [&](int offset) { return 0.75 - std::abs(nearest + offset - exact) / 2; };
            const double all = weight(-1) + weight(0) + weight(1);
            fPlaces[level] = { nearest, { float(weight(-1) / all), float(weight(0) / all), float(weight(1) / all) } };
        }
    }

    int Steps() const { return fSteps; }
    int Side() const { return fSteps + 2; }
    size_t NodeCount() const { return size_t(Side() * Side() * Side()); }
    const TPlace& PlaceOf(uint8_t level) const { return fPlaces[level]; }
    int Node(int red, int green, int blue) const { return (red * Side() + green) * Side() + blue; }
    int FirstNodeOf(TRGB c) const { return Node(fPlaces[c.r].Node, fPlaces[c.g].Node, fPlaces[c.b].Node); }

    std::array<double, 3> ColorOf(int node) const // red, green, blue
    {
        const auto level = [&](int index) {
            return std::clamp((index % Side() - 1) * 255.0 / (fSteps - 1), 0.0, 255.0);
        };
        return { level(node / Side() / Side()), level(node / Side()), level(node) };
    }

    std::vector<int> NodesFor(const std::vector<TRGB>& colors) const
    {
        std::vector<uint8_t> isFirst(NodeCount()), isNeeded(NodeCount());
        for (const TRGB color : colors)
            isFirst[size_t(FirstNodeOf(color))] = true;
        std::vector<int> nodes;
        for (size_t first = 0; first < NodeCount(); ++first) {
            for (int i = 0; isFirst[first] && i < 27; ++i)
                isNeeded[first + size_t(Node(i / 9, i / 3 % 3, i % 3))] = true;
            if (isNeeded[first])
                nodes.push_back(int(first));
        }
        return nodes;
    }

private:
    int fSteps;
    std::array<TPlace, 256> fPlaces;
};

std::vector<TRGB> ColorsOf(const TIEBitmap& bitmap)
{
    std::vector<bool> seen(1 << 24);
    std::vector<TRGB> colors;
    for (int y = 0; y < bitmap.Height(); ++y) {
        for (const TRGB color : std::span(bitmap.Scanline<TRGB>(y), size_t(bitmap.Width()))) {
            if (auto wasSeen = seen[size_t(TRGB2TColor(color))]; !wasSeen) {
                wasSeen = true;
                colors.push_back(color);
            }
        }
    }
    return colors;
}

// How far the colours in the window around each pixel of a row spread: the root of the channels' summed variances.
std::vector<float> EdgesOf(
    const TIEBitmap& source, const std::vector<std::pair<int, int>>& spans, std::pair<int, int> rows)
{
    struct TSums
    {
        int64_t b = 0, g = 0, r = 0, Squares = 0;
    };
    std::vector<TSums> upTo(spans.size());
    TSums sums;
    for (size_t x = 0; x < spans.size(); ++x) {
        for (int y = rows.first + 1; y <= rows.second; ++y) {
            const auto [b, g, r] = source.Scanline<TRGB>(y)[x];
            sums = { sums.b + b, sums.g + g, sums.r + r, sums.Squares + b * b + g * g + r * r };
        }
        upTo[x] = sums;
    }
    std::vector<float> edges;
    edges.reserve(spans.size());
    for (const auto& [left, right] : spans) {
        const TSums &from = upTo[size_t(left)], &to = upTo[size_t(right)];
        const double share = 1 / std::max(1.0, double(right - left) * (rows.second - rows.first));
        const double b = double(to.b - from.b) * share, g = double(to.g - from.g) * share,
                     r = double(to.r - from.r) * share;
        edges.push_back(
            std::sqrt(std::max(0.f, float(double(to.Squares - from.Squares) * share - b * b - g * g - r * r))));
    }
    return edges;
}

class TIEPencilSketch
{
public:
    TIEPencilSketch(TIEBitmap& bitmap, const TIEPencilStyle& style)
        : fBitmap(bitmap)
        , fStyle(style)
        , fSize(bitmap.Width(), bitmap.Height())
        , fGrid(std::min(style.LevelSteps, MostSteps))
    { }

    void Run(const TIEProgressEvent& onProgress)
    {
        TIEStages stages(onProgress);
        DrawTextures(ChooseGrid(), stages.Between(0, 50));
        Compose(stages.Between(50, 100));
    }

private:
    struct TTexture
    {
        TChannels Absorbed; // by the ink, for each level that the paper has lost
        TIEHatching Hatching;
    };

    std::vector<int> ChooseGrid()
    {
        const std::vector<TRGB> colors = ColorsOf(fBitmap);
        const size_t most =
            std::min(size_t(std::max(fStyle.MaxTextures, 0)), MostTextureBytes / TIEHatching::BytesFor(fSize));
        for (;; fGrid = TColorGrid(fGrid.Steps() - 1)) {
            std::vector<int> nodes = fGrid.NodesFor(colors);
            if (nodes.size() <= most || fGrid.Steps() < 3)
                return nodes;
        }
    }

    TTexture TextureOf(int node) const
    {
        const auto [r, g, b] = fGrid.ColorOf(node);
        const double lowest = std::min({ r, g, b }), darkness = 1 - lowest / 255;
        const double strength = darkness > 0 ? std::pow(1 / darkness, 1 / fStyle.Lightness) : 1;
        const auto absorbed = [&](double level) {
            return 1
                - float(IELimit255(IERound((1 - fStyle.DarkeningFactor) * (255 - strength * (255 - level))))) / 255;
        };
        const bool hasHue = std::abs(g - b) > 0.1 || std::abs(2 * r - g - b) > 0.1;
        const double hue = hasHue ? std::atan2((g - b) * std::numbers::sqrt3, 2 * r - g - b) : 0;
        const double saturation = hasHue ? (std::max({ r, g, b }) - lowest) / (255 - lowest) : 0;
        const TIEStrokes strokes = { .Length = std::sqrt(double(fSize.width()) * fSize.height()) * 0.2,
            .Thickness = fStyle.LineThickness,
            .Alpha = fStyle.LineAlpha,
            .Antialiased = fStyle.AntialiasedLines,
            .Coverage = darkness * 2 * fStyle.LineDensity,
            .Angle = hue / 2 + 0.3 * std::numbers::pi,
            .Spread = (std::pow(1 - saturation, 3) * 0.9 + 0.1) * std::numbers::pi };
        return { TChannels { absorbed(b), absorbed(g), absorbed(r), 0 }, { fSize, strokes, uint32_t(node) } };
    }

    void DrawTextures(const std::vector<int>& nodes, const TIEProgressEvent& onProgress)
    {
        fTextures.resize(fGrid.NodeCount());
        IEForRows({ 0, 0, int(TIEHatching::BytesFor(fSize)), int(nodes.size()) }, onProgress,
            [&](int i) { fTextures[size_t(nodes[size_t(i)])] = TextureOf(nodes[size_t(i)]); });
    }

    TChannels Hatched(TRGB color, size_t place) const
    {
        const TTexture* first = &fTextures[size_t(fGrid.FirstNodeOf(color))];
        const auto &reds = fGrid.PlaceOf(color.r).Weights, &greens = fGrid.PlaceOf(color.g).Weights,
                   &blues = fGrid.PlaceOf(color.b).Weights;
        TChannels lost = {};
        for (size_t r = 0; r < 3; ++r) {
            for (size_t g = 0; g < 3; ++g) {
                const TTexture* textures = first + fGrid.Node(int(r), int(g), 0);
                const auto ink = [&](size_t b) {
                    return textures[b].Absorbed * (blues[b] * float(255 - textures[b].Hatching.Paper()[place]));
                };
                lost += (ink(0) + ink(1) + ink(2)) * (reds[r] * greens[g]);
            }
        }
        return (255 - lost) * (1 + 0.25f / float(fGrid.Steps()));
    }

    TRGB Finished(TChannels hatched, double edge) const
    {
        TRGB color = { IERoundLevel(hatched[0]), IERoundLevel(hatched[1]), IERoundLevel(hatched[2]) };
        if (fStyle.GrayScale)
            color.b = color.g = color.r = uint8_t((color.r + color.g + color.b + 1) / 3);
        const double root = std::max(1 - IEBoundedFactor(fStyle.EdgeAmount / 255) * edge, 0.0);
        const double kept = std::clamp(root * root, 0.5, 1.0);
        return { IERoundLevel(color.b * kept), IERoundLevel(color.g * kept), IERoundLevel(color.r * kept) };
    }

    // The edge window along one axis: its first pixel, which doesn't count, and its last.
    std::pair<int, int> SpanAround(int middle, int size) const
    {
        const double half = std::max(fStyle.EdgeBlurAmount, 0) / 2.0;
        return { std::max(0, IERound(middle - half)), std::min(size - 1, IERound(middle + half)) };
    }

    void Compose(const TIEProgressEvent& onProgress)
    {
        const TIEBitmap source = IECopyOfArea(fBitmap, TIEArea::Of(fBitmap));
        std::vector<std::pair<int, int>> spans;
        for (int x = 0; x < fSize.width(); ++x)
            spans.push_back(SpanAround(x, fSize.width()));
        IEForRows(TIEArea::Of(fBitmap), onProgress, [&](int y) {
            const std::vector<float> edges = EdgesOf(source, spans, SpanAround(y, fSize.height()));
            TRGB* pixels = fBitmap.Scanline<TRGB>(y);
            IERunVectorised([&] {
                for (int x = 0; x < fSize.width(); ++x)
                    pixels[x] = Finished(Hatched(pixels[x], TIEHatching::PlaceOf(fSize, x, y)), edges[size_t(x)]);
            });
        });
    }

    TIEBitmap& fBitmap;
    TIEPencilStyle fStyle;
    QSize fSize;
    TColorGrid fGrid;
    std::vector<TTexture> fTextures; // by node; only those needed are drawn
};

} // namespace

void IEPencilSketch(TIEBitmap& bitmap, const TIEPencilStyle& style, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception(ie24RGB, 6060130) || bitmap.Width() < 2 || bitmap.Height() < 2)
        return;
    if (style.LevelSteps < 2)
        throw EIEException("Invalid steps value");
    TIEPencilSketch(bitmap, style).Run(onProgress);
}
