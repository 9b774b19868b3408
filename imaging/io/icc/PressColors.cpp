#include "imaging/io/icc/PressColors.h"

#include "imaging/io/icc/ColorEngine.h"

#include <array>
#include <vector>

namespace {

constexpr uint32_t Steps = 16; // of each ink between two and two nodes
constexpr uint32_t Nodes = Steps + 1;
constexpr uint32_t One = 1 << 15; // a full weight
constexpr uint32_t PerLevel = 128; // steps of a node's colours

// Where a level lies between its two nodes: the node, and in one number the weight of the next node (upper half) and
// the way to it (lower half). So the four inks of a pixel are sorted by weight with their ways.
struct TPlace
{
    uint32_t Node;
    uint32_t WeightAndWay;
};

constexpr std::array<TPlace, 256> Places(uint32_t way)
{
    std::array<TPlace, 256> places = {};
    for (uint32_t level = 0; level < 256; ++level) {
        const uint32_t node = std::min(level * Steps / 255, Steps - 1);
        const uint32_t weight = ((level * Steps - node * 255) * One + 127) / 255;
        places[level] = { node * way, weight << 16 | way };
    }
    return places;
}

constexpr uint32_t WayC = 1, WayM = Nodes, WayY = Nodes * Nodes, WayK = Nodes * Nodes * Nodes;
constexpr auto PlacesC = Places(WayC), PlacesM = Places(WayM), PlacesY = Places(WayY), PlacesK = Places(WayK);

void SortPair(uint32_t& larger, uint32_t& smaller)
{
    const uint32_t a = larger, b = smaller;
    larger = std::max(a, b);
    smaller = std::min(a, b);
}

} // namespace

TIEPressToScreen::TIEPressToScreen(const TIEColorTransform& transform)
    : fNodes(new TNode[Nodes * WayK])
{
    std::vector<TCMYK> inks;
    inks.reserve(Nodes * WayK);
    const auto level = [](uint32_t node) { return uint8_t((node * 255 + Steps / 2) / Steps); };
    for (uint32_t k = 0; k < Nodes; ++k)
        for (uint32_t y = 0; y < Nodes; ++y)
            for (uint32_t m = 0; m < Nodes; ++m)
                for (uint32_t c = 0; c < Nodes; ++c)
                    inks.push_back({ level(c), level(m), level(y), level(k) });
    std::vector<TRGB48> colors(inks.size());
    transform.Convert(inks.data(), colors.data(), int(inks.size()));
    const auto scaled = [](uint16_t word) { return uint16_t((word * 255U * PerLevel + 32767) / 65535); };
    for (size_t i = 0; i < colors.size(); ++i)
        fNodes[i] = { scaled(colors[i].b), scaled(colors[i].g), scaled(colors[i].r), 0 };
}

// Each pixel lies in one of the simplices that its cell of the table is cut into: five nodes, reached from the cell's
// first one by going along the inks in the order of their weights.
void TIEPressToScreen::Convert(const TCMYK* input, TRGB* output, int count) const
{
    for (int i = 0; i < count; ++i) {
        const TPlace c = PlacesC[input[i].c], m = PlacesM[input[i].m], y = PlacesY[input[i].y], k = PlacesK[input[i].k];
        uint32_t first = c.WeightAndWay, second = m.WeightAndWay, third = y.WeightAndWay, last = k.WeightAndWay;
        SortPair(first, second);
        SortPair(third, last);
        SortPair(first, third);
        SortPair(second, last);
        SortPair(second, third);

        const TNode* node = &fNodes[c.Node + m.Node + y.Node + k.Node];
        uint32_t weight = One - (first >> 16);
        constexpr uint32_t Half = One * PerLevel / 2;
        uint32_t b = Half + node->b * weight, g = Half + node->g * weight, r = Half + node->r * weight;
        const auto add = [&](uint32_t way, uint32_t nodeWeight) {
            node += way & 0xFFFF;
            b += node->b * nodeWeight;
            g += node->g * nodeWeight;
            r += node->r * nodeWeight;
        };
        add(first, (first >> 16) - (second >> 16));
        add(second, (second >> 16) - (third >> 16));
        add(third, (third >> 16) - (last >> 16));
        add(last, last >> 16);
        output[i] = { uint8_t(b / (One * PerLevel)), uint8_t(g / (One * PerLevel)), uint8_t(r / (One * PerLevel)) };
    }
}
