#include "imaging/io/icc/LabRows.h"

#include <array>
#include <cmath>
#include <memory>

namespace {

constexpr float WhiteX = 0.95047f, WhiteZ = 1.08883f;
constexpr double Epsilon = 216.0 / 24389.0, Kappa = 24389.0 / 27.0;
constexpr int CubeRootSteps = 4096;
constexpr int LevelSteps = 65535;

struct TTables
{
    std::array<float, 256> Linear; // of an sRGB level
    std::array<uint8_t, LevelSteps + 1> Level; // of a linear value
    std::array<float, CubeRootSteps + 2> Root; // the function between XYZ and L*a*b*

    TTables()
    {
        for (size_t i = 0; i < Linear.size(); ++i) {
            const double v = double(i) / 255;
            Linear[i] = float(v <= 0.04045 ? v / 12.92 : std::pow((v + 0.055) / 1.055, 2.4));
        }
        for (size_t i = 0; i < Level.size(); ++i) {
            const double v = double(i) / LevelSteps;
            const double level = v <= 0.0031308 ? v * 12.92 : 1.055 * std::pow(v, 1 / 2.4) - 0.055;
            Level[i] = IELimit255(int(std::lround(level * 255)));
        }
        for (size_t i = 0; i < Root.size(); ++i) {
            const double t = double(i) / CubeRootSteps;
            Root[i] = float(t > Epsilon ? std::cbrt(t) : (Kappa * t + 16) / 116);
        }
    }

    float RootOf(float t) const
    {
        const float place = std::min(t, 1.0f) * CubeRootSteps;
        const auto step = size_t(place);
        return Root[step] + (Root[step + 1] - Root[step]) * (place - float(step));
    }
    uint8_t LevelOf(float linear) const { return Level[size_t(std::clamp(linear, 0.0f, 1.0f) * LevelSteps + 0.5f)]; }
};

const TTables& Tables()
{
    static const auto tables = std::make_unique<TTables>();
    return *tables;
}

int Rounded(float v)
{
    return int(std::floor(v + 0.5f));
}

float InverseRoot(float f)
{
    const float cube = f * f * f;
    return cube > float(Epsilon) ? cube : (116 * f - 16) / float(Kappa);
}

} // namespace

void IERGBRowToCIELab(const TRGB* input, TCIELab* output, int count)
{
    const TTables& tables = Tables();
    for (int i = 0; i < count; ++i) {
        const float r = tables.Linear[input[i].r], g = tables.Linear[input[i].g], b = tables.Linear[input[i].b];
        const float fx = tables.RootOf((0.4124564f * r + 0.3575761f * g + 0.1804375f * b) / WhiteX);
        const float fy = tables.RootOf(0.2126729f * r + 0.7151522f * g + 0.0721750f * b);
        const float fz = tables.RootOf((0.0193339f * r + 0.1191920f * g + 0.9503041f * b) / WhiteZ);
        output[i].l = IELimit255(Rounded((116 * fy - 16) * 2.55f));
        output[i].a = int8_t(std::clamp(Rounded(500 * (fx - fy)), -128, 127));
        output[i].b = int8_t(std::clamp(Rounded(200 * (fy - fz)), -128, 127));
    }
}

void IECIELabRowToRGB(const TCIELab* input, TRGB* output, int count)
{
    const TTables& tables = Tables();
    for (int i = 0; i < count; ++i) {
        const float fy = (float(input[i].l) / 2.55f + 16) / 116;
        const float x = InverseRoot(fy + float(input[i].a) / 500) * WhiteX;
        const float y = InverseRoot(fy);
        const float z = InverseRoot(fy - float(input[i].b) / 200) * WhiteZ;
        output[i].r = tables.LevelOf(3.2404542f * x - 1.5371385f * y - 0.4985314f * z);
        output[i].g = tables.LevelOf(-0.9692660f * x + 1.8760108f * y + 0.0415560f * z);
        output[i].b = tables.LevelOf(0.0556434f * x - 0.2040259f * y + 1.0572252f * z);
    }
}
