#include "imaging/bitmap/Blend.h"

#include "imaging/bitmap/ColorModels.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/Rounding.h"

#include <cmath>
#include <cstring>

namespace {

using TRowBlender = void (*)(const TRGB* source, TRGB* destination, int count, int row);

// ---- Operations that treat the three channels alike: s is the source's level, d the destination's.

constexpr int Add(int s, int d)
{
    return std::min(255, s + d);
}
constexpr int Sub(int s, int d)
{
    return s < d ? d - s : s - d;
}
constexpr int Div(int s, int d)
{
    return d / std::max(s, 1);
}
constexpr int Mul(int s, int d)
{
    return s * d / 256;
}
constexpr int Or(int s, int d)
{
    return s | d;
}
constexpr int And(int s, int d)
{
    return s & d;
}
constexpr int Xor(int s, int d)
{
    return s ^ d;
}
constexpr int Maximum(int s, int d)
{
    return std::max(s, d);
}
constexpr int Minimum(int s, int d)
{
    return std::min(s, d);
}
constexpr int Average(int s, int d)
{
    return (s + d) / 2;
}
constexpr int Screen(int s, int d)
{
    return 255 - ((255 - d) * (255 - s) + 254) / 255;
}
constexpr int Negation(int s, int d)
{
    return 255 - Sub(255 - s, d);
}
constexpr int Exclusion(int s, int d)
{
    return d + s - s * d / 128;
}
constexpr int HardLight(int s, int d)
{
    return s < 128 ? s * d / 128 : 255 - (255 - d) * (255 - s) / 128;
}
constexpr int Overlay(int s, int d)
{
    return HardLight(d, s);
}
int SoftLight(int s, int d)
{
    const double a = s / 255.0, b = d / 255.0;
    const double x = a < 0.5 ? (1 - 2 * a) * b * b + 2 * a * b : std::sqrt(b) * (2 * a - 1) + 2 * b * (1 - a);
    return int(255 * x + 1e-9); // whole numbers may come out a trace too small
}
constexpr int XFader(int s, int d)
{
    const int multiplied = s * d / 256;
    const int screened = 255 - (255 - d) * (255 - s) / 256;
    return multiplied + (screened - multiplied) * d / 256;
}
constexpr int ColorEdge(int s, int d)
{
    return s == 255 ? 255 : std::min(255, d * 256 / (255 - s));
}
constexpr int ColorBurn(int s, int d)
{
    return s == 0 ? 0 : std::max(0, 255 - (255 - d) * 256 / s);
}
constexpr int InverseColorDodge(int s, int d)
{
    return ColorEdge(d, s);
}
constexpr int InverseColorBurn(int s, int d)
{
    return ColorBurn(d, s);
}
constexpr int SoftDodge(int s, int d)
{
    if (s + d > 255)
        return std::max(0, 255 - (255 - s) * 128 / d);
    return s == 255 ? 255 : std::min(255, d * 128 / (255 - s));
}
constexpr int SoftBurn(int s, int d)
{
    return SoftDodge(d, s);
}
constexpr int Reflect(int s, int d)
{
    return s == 255 ? 255 : std::min(255, d * d / (255 - s));
}
constexpr int Glow(int s, int d)
{
    return Reflect(d, s);
}
constexpr int Freeze(int s, int d)
{
    return s == 0 ? 0 : std::max(0, 255 - (255 - d) * (255 - d) / s);
}
constexpr int Eat(int s, int d)
{
    return Freeze(d, s);
}
constexpr int Subtractive(int s, int d)
{
    return std::max(0, s + d - 256);
}
int Interpolation(int s, int d)
{
    const auto part = [](int level) { return IERound(64 - 64 * std::cos(level * M_PI / 255)); };
    return std::min(255, part(s) + part(d));
}
constexpr int Stamp(int s, int d)
{
    return std::clamp(d + 2 * s - 256, 0, 255);
}

template <int Operation(int, int)> void Channels(const TRGB* source, TRGB* destination, int count, int)
{
    const auto* s = reinterpret_cast<const uint8_t*>(source);
    auto* d = reinterpret_cast<uint8_t*>(destination);
    for (int i = 0; i < 3 * count; ++i)
        d[i] = uint8_t(Operation(s[i], d[i]));
}

// For operations that cost more than looking up their result.
template <int Operation(int, int)> void TabledChannels(const TRGB* source, TRGB* destination, int count, int)
{
    static const std::vector<uint8_t> results = [] {
        std::vector<uint8_t> table(65536);
        for (int i = 0; i < 65536; ++i)
            table[size_t(i)] = uint8_t(Operation(i >> 8, i & 255));
        return table;
    }();
    const auto* s = reinterpret_cast<const uint8_t*>(source);
    auto* d = reinterpret_cast<uint8_t*>(destination);
    for (int i = 0; i < 3 * count; ++i)
        d[i] = results[size_t(s[i] << 8 | d[i])];
}

// ---- Operations on whole colours

template <TRGB Operation(TRGB, TRGB)> void Colors(const TRGB* source, TRGB* destination, int count, int)
{
    for (int i = 0; i < count; ++i)
        destination[i] = Operation(source[i], destination[i]);
}

void Normal(const TRGB* source, TRGB* destination, int count, int)
{
    std::memcpy(destination, source, size_t(count) * sizeof(TRGB));
}

void EvenRows(const TRGB* source, TRGB* destination, int count, int row)
{
    if (row % 2 == 0)
        Normal(source, destination, count, row);
}

void OddRows(const TRGB* source, TRGB* destination, int count, int row)
{
    if (row % 2 != 0)
        Normal(source, destination, count, row);
}

TRGB Red(TRGB s, TRGB d)
{
    return { d.b, d.g, s.r };
}
TRGB Green(TRGB s, TRGB d)
{
    return { d.b, s.g, d.r };
}
TRGB Blue(TRGB s, TRGB d)
{
    return { s.b, d.g, d.r };
}

// Takes hue, saturation and lightness each from the source or the destination.
template <bool SourceHue, bool SourceSaturation, bool SourceLightness> TRGB HSL(TRGB s, TRGB d)
{
    double h[2], saturation[2], l[2];
    IEColorToHSL(d, h[0], saturation[0], l[0]);
    IEColorToHSL(s, h[1], saturation[1], l[1]);
    TRGB result;
    IEHSLToColor(result, h[SourceHue], saturation[SourceSaturation], l[SourceLightness]);
    return result;
}

void StereoBW(const TRGB* source, TRGB* destination, int count, int)
{
    const TIEGlobalSettings& settings = IEGlobalSettings();
    for (int i = 0; i < count; ++i) {
        const auto right = uint8_t(settings.RGBToGray(source[i]));
        destination[i] = { right, right, uint8_t(settings.RGBToGray(destination[i])) };
    }
}

TRGB StereoColor(TRGB s, TRGB d)
{
    return { s.b, s.g, d.r };
}

// The least-squares anaglyph of E. Dubois for red and cyan glasses.
TRGB StereoColorDubois(TRGB s, TRGB d)
{
    const auto level = [&](double dr, double dg, double db, double sr, double sg, double sb) {
        return IELimit255(IERound(d.r * dr + d.g * dg + d.b * db + s.r * sr + s.g * sg + s.b * sb));
    };
    return {
        level(-0.0152161, -0.0205971, -0.00546856, -0.0721527, -0.112961, 1.2264),
        level(-0.0400822, -0.0378246, -0.0157589, 0.378476, 0.73364, -0.0184503),
        level(0.4561, 0.500484, 0.176381, -0.0434706, -0.0879388, -0.00155529),
    };
}

TRGB StereoRedGreen(TRGB s, TRGB d)
{
    return { 0, s.g, d.r };
}

// The source's luminance with the destination's colour, in the YCbCr of JFIF.
TRGB Luminosity2(TRGB s, TRGB d)
{
    const int y = IELimit255(int(0.299 * s.r + 0.587 * s.g + 0.114 * s.b + 1e-9));
    const int cb = IELimit255(int(-0.16874 * d.r - 0.33126 * d.g + 0.5 * d.b + 128 + 1e-9)) - 128;
    const int cr = IELimit255(int(0.5 * d.r - 0.41869 * d.g - 0.08131 * d.b + 128 + 1e-9)) - 128;
    return { IELimit255(int(y + 1.772 * cb)), IELimit255(int(y - 0.34414 * cb - 0.71414 * cr)),
        IELimit255(int(y + 1.402 * cr)) };
}

constexpr TRowBlender Blenders[IERenderOperationCount] = {
    Normal,
    Channels<Add>,
    Channels<Sub>,
    TabledChannels<Div>,
    Channels<Mul>,
    Channels<Or>,
    Channels<And>,
    Channels<Xor>,
    Channels<Maximum>,
    Channels<Minimum>,
    Channels<Average>,
    TabledChannels<Screen>,
    Channels<Negation>,
    TabledChannels<Exclusion>,
    TabledChannels<Overlay>,
    TabledChannels<HardLight>,
    TabledChannels<SoftLight>,
    TabledChannels<XFader>,
    TabledChannels<ColorEdge>,
    TabledChannels<ColorBurn>,
    TabledChannels<InverseColorDodge>,
    TabledChannels<InverseColorBurn>,
    TabledChannels<SoftDodge>,
    TabledChannels<SoftBurn>,
    TabledChannels<Reflect>,
    TabledChannels<Glow>,
    TabledChannels<Freeze>,
    TabledChannels<Eat>,
    Channels<Subtractive>,
    TabledChannels<Interpolation>,
    Channels<Stamp>,
    Colors<Red>,
    Colors<Green>,
    Colors<Blue>,
    Colors<HSL<true, false, false>>,
    Colors<HSL<false, true, false>>,
    Colors<HSL<true, true, false>>,
    Colors<HSL<false, false, true>>,
    StereoBW,
    Colors<StereoColor>,
    Colors<StereoColorDubois>,
    EvenRows,
    OddRows,
    Colors<Luminosity2>,
    Colors<StereoRedGreen>,
};

} // namespace

void BlendPixel(const TRGB* source, TRGB* destination, TIERenderOperation operation, int row)
{
    IEBlendRow(source, destination, 1, operation, row);
}

void IEBlendRow(const TRGB* source, TRGB* destination, int count, TIERenderOperation operation, int row)
{
    Blenders[operation < IERenderOperationCount ? operation : ielNormal](source, destination, count, row);
}
