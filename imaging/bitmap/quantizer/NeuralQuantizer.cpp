#include "imaging/bitmap/quantizer/NeuralQuantizer.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Vectorise.h"

#include <cmath>

namespace {

constexpr int ColorShift = 4; // neurons hold colours in sixteenths
constexpr int RadiusShift = 6;
constexpr int FirstAlpha = 1 << 10; // how strongly neurons move towards a sample
constexpr int RadiusPowerScale = 1 << 8;

// Neurons in columns, so that all of them compete at once.
struct TNeurons
{
    explicit TNeurons(int count)
        : Count(count)
    {
        for (int i = 0; i < count; ++i) {
            Blue[i] = Green[i] = Red[i] = i * 4096 / count;
            Frequency[i] = 65536 / count;
        }
    }

    const int Count;
    int Blue[256] = {}, Green[256] = {}, Red[256] = {};
    int Frequency[256] = {}, Bias[256] = {};

    void Move(int neuron, int b, int g, int r, int weight, int scale)
    {
        Blue[neuron] -= (Blue[neuron] - b) * weight / scale;
        Green[neuron] -= (Green[neuron] - g) * weight / scale;
        Red[neuron] -= (Red[neuron] - r) * weight / scale;
    }
};

// The neuron that is to learn this colour. Those that won often give way to others.
IE_VECTORISED int CompeteForColor(TNeurons& neurons, int b, int g, int r)
{
    constexpr int Places = 256; // a score above the neuron's number: the first of the smallest wins
    const int count = neurons.Count;
    int nearest = INT32_MAX, winner = INT32_MAX;
    for (int i = 0; i < count; ++i) {
        const int distance =
            std::abs(neurons.Blue[i] - b) + std::abs(neurons.Green[i] - g) + std::abs(neurons.Red[i] - r);
        const int biased = distance - (neurons.Bias[i] >> 12);
        nearest = std::min(nearest, distance * Places + i);
        winner = std::min(winner, biased * Places + i);
        const int loss = neurons.Frequency[i] >> 10;
        neurons.Frequency[i] -= loss;
        neurons.Bias[i] += loss << 10;
    }
    nearest &= Places - 1;
    neurons.Frequency[nearest] += 64;
    neurons.Bias[nearest] -= 65536;
    return winner & (Places - 1);
}

// Pixels between two samples: a prime that doesn't divide the image's size, so that all of it is visited.
int SampleStep(int64_t bytes)
{
    for (const int prime : { 499, 491, 487 }) {
        if (bytes % prime != 0)
            return prime;
    }
    return 503;
}

void Learn(TNeurons& neurons, const TIEBitmap& image, int samplingFactor)
{
    const int64_t pixels = int64_t(image.Width()) * image.Height();
    const int64_t samples = pixels / samplingFactor;
    const int64_t samplesPerCycle = std::max<int64_t>(samples / 100, 1);
    const int step = SampleStep(pixels * 3);
    const int alphaDecrement = 30 + (samplingFactor - 1) / 3;

    int alpha = FirstAlpha;
    int radius = (neurons.Count / 8) << RadiusShift;
    int reach = 0;
    int powers[256];
    const auto setPowers = [&] {
        reach = radius >> RadiusShift;
        if (reach < 2)
            reach = 0;
        for (int i = 0; i < reach; ++i)
            powers[i] = alpha * ((reach * reach - i * i) * RadiusPowerScale / (reach * reach));
    };
    setPowers();

    int64_t position = 0;
    for (int64_t sample = 1; sample <= samples; ++sample) {
        const TRGB color = image.Scanline<TRGB>(int(position / image.Width()))[position % image.Width()];
        const int b = color.b << ColorShift, g = color.g << ColorShift, r = color.r << ColorShift;
        const int winner = CompeteForColor(neurons, b, g, r);
        neurons.Move(winner, b, g, r, alpha, FirstAlpha);
        for (int k = 1; k < reach; ++k) {
            for (const int neighbour : { winner - k, winner + k }) {
                if (neighbour >= 0 && neighbour < neurons.Count)
                    neurons.Move(neighbour, b, g, r, powers[k], FirstAlpha * RadiusPowerScale);
            }
        }
        position = (position + step) % pixels;
        if (sample % samplesPerCycle == 0) {
            alpha -= alpha / alphaDecrement;
            radius -= radius / 30;
            setPowers();
        }
    }
}

} // namespace

int TIENeuralQuantizer::SamplingFactor(int64_t pixels, int quality)
{
    if (quality >= 0)
        return (100 - std::min(quality, 100)) * 29 / 100 + 1;
    if (pixels < 2000)
        return 1;
    return int(std::clamp(std::nearbyint(double(pixels - 2000) * 13 / 148000 + 2), 1.0, 30.0));
}

TIENeuralQuantizer::TIENeuralQuantizer(const TIEBitmap& image, std::span<TRGB> colorMap, int quality)
{
    TNeurons neurons(int(colorMap.size()));
    Learn(neurons, image, SamplingFactor(int64_t(image.Width()) * image.Height(), quality));
    const auto level = [](int value) { return IELimit255((value + 8) >> ColorShift); };
    for (size_t i = 0; i < colorMap.size(); ++i)
        colorMap[i] = { level(neurons.Blue[i]), level(neurons.Green[i]), level(neurons.Red[i]) };
    SortByGreen(colorMap);
}

void TIENeuralQuantizer::SortByGreen(std::span<const TRGB> colors)
{
    for (size_t i = 0; i < colors.size(); ++i)
        fEntries.push_back({ colors[i], uint8_t(i) });
    std::stable_sort(
        fEntries.begin(), fEntries.end(), [](const TEntry& a, const TEntry& b) { return a.Color.g < b.Color.g; });

    // In the middle of the entries of a level, and between the runs for levels that have none.
    const int last = int(fEntries.size()) - 1;
    size_t begin = 0;
    for (int green = 0; green < 256; ++green) {
        size_t end = begin;
        while (end < fEntries.size() && fEntries[end].Color.g == green)
            ++end;
        fStart[green] = std::min(int(begin + end) / 2, last);
        begin = end;
    }
}

// Walks up and down from the colour's own green level, in each direction until green alone is too far away.
int TIENeuralQuantizer::Find(TRGB color) const
{
    int best = 0, bestDistance = 1000;
    const auto compare = [&](const TEntry& entry) {
        const int green = std::abs(entry.Color.g - color.g);
        if (green >= bestDistance)
            return false;
        const int distance = green + std::abs(entry.Color.b - color.b) + std::abs(entry.Color.r - color.r);
        if (distance < bestDistance) {
            bestDistance = distance;
            best = entry.Index;
        }
        return true;
    };
    const int count = int(fEntries.size());
    int up = fStart[color.g], down = up - 1;
    while (up < count || down >= 0) {
        if (up < count)
            up = compare(fEntries[size_t(up)]) ? up + 1 : count;
        if (down >= 0)
            down = compare(fEntries[size_t(down)]) ? down - 1 : -1;
    }
    return best;
}
