#include "imaging/io/metadata/RowColors.h"

#include "imaging/bitmap/ConvertRowColors.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/Vectorise.h"
#include "imaging/io/icc/ColorEngine.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/icc/LabRows.h"
#include "imaging/io/icc/PressColors.h"
#include "imaging/io/params/IOParams.h"

#include <array>
#include <cstring>

namespace {

// Null: by formula.
const TIEPressToScreen* PressToScreen()
{
    if (!IEGlobalSettings().UseCMYKProfile)
        return nullptr;
    static const std::unique_ptr<const TIEPressToScreen> table = [] {
        const TIEColorTransform transform(
            TIEColorProfile(IECMYKProfileData()), iecmsCMYK, TIEColorProfile(IEsRGBProfileData()), iecmsRGB48);
        return transform.IsReady() ? std::make_unique<TIEPressToScreen>(transform) : nullptr;
    }();
    return table.get();
}

const TIEColorTransform* ScreenToPress()
{
    if (!IEGlobalSettings().UseCMYKProfile)
        return nullptr;
    static const TIEColorTransform transform(
        TIEColorProfile(IEsRGBProfileData()), iecmsBGR, TIEColorProfile(IECMYKProfileData()), iecmsCMYK);
    return transform.IsReady() ? &transform : nullptr;
}

IE_VECTORISED void CMYKToBGRByFormula(const uint8_t* input, uint8_t* output, int count)
{
    for (int i = 0; i < count; ++i) {
        const unsigned k = input[4 * i + 3];
        output[3 * i] = uint8_t(k * input[4 * i + 2] / 255);
        output[3 * i + 1] = uint8_t(k * input[4 * i + 1] / 255);
        output[3 * i + 2] = uint8_t(k * input[4 * i] / 255);
    }
}

// v * 255 / k as a multiplication: exact for every pair of bytes.
constexpr std::array<uint32_t, 256> Reciprocals = [] {
    std::array<uint32_t, 256> table = {};
    for (uint32_t k = 1; k < 256; ++k)
        table[k] = ((1u << 24) + k - 1) / k;
    return table;
}();

void BGRToCMYKByFormula(const TRGB* input, TCMYK* output, int count)
{
    for (int i = 0; i < count; ++i) {
        const TRGB p = input[i];
        const uint8_t k = std::max({ p.r, p.g, p.b });
        const uint64_t scale = uint64_t(255) * Reciprocals[k];
        output[i] = k ? TCMYK { uint8_t(p.r * scale >> 24), uint8_t(p.g * scale >> 24), uint8_t(p.b * scale >> 24), k }
                      : TCMYK { 255, 255, 255, 0 };
    }
}

IE_VECTORISED void SwapFirstAndThird(const uint8_t* input, uint8_t* output, int count)
{
    for (int i = 0; i < 3 * count; i += 3) {
        const uint8_t first = input[i];
        output[i] = input[i + 2];
        output[i + 1] = input[i + 1];
        output[i + 2] = first;
    }
}

// The first four of six bytes are amounts of ink.
void CMYK6ToBGR(const uint8_t* input, TRGB* output, int count)
{
    std::array<TCMYK, 1024> block;
    while (count > 0) {
        const int width = std::min(count, int(block.size()));
        for (int i = 0; i < width; ++i, input += 6)
            block[size_t(i)] = { uint8_t(~input[0]), uint8_t(~input[1]), uint8_t(~input[2]), uint8_t(~input[3]) };
        IECMYKRowToRGB(block.data(), output, width);
        output += width;
        count -= width;
    }
}

IE_VECTORISED void BGRToGray8(const uint8_t* input, uint8_t* output, int count, int red, int green, int blue)
{
    for (int i = 0; i < count; ++i)
        output[i] = uint8_t((input[3 * i + 2] * red + input[3 * i + 1] * green + input[3 * i] * blue) / 100);
}

void BGRToGray16(const TRGB* input, uint16_t* output, int count)
{
    const TIEGlobalSettings& settings = IEGlobalSettings();
    for (int i = 0; i < count; ++i)
        output[i] = uint16_t(settings.RGBToGray(input[i]) << 8);
}

// Takes one byte of every sample: the first channel's at `input`, the next one's `channel` bytes on.
template <int PixelSize, int Channel> void TakeRGB(const uint8_t* input, uint8_t* output, int count)
{
    for (int i = 0; i < count; ++i) {
        output[3 * i] = input[PixelSize * i + 2 * Channel];
        output[3 * i + 1] = input[PixelSize * i + Channel];
        output[3 * i + 2] = input[PixelSize * i];
    }
}

void YCbCrToBGR(const uint8_t* input, TRGB* output, int count)
{
    constexpr int One = 100000; // the factors have five decimals
    for (int i = 0; i < count; ++i, input += 3) {
        const int y = input[0] * One, cb = input[1] - 128, cr = input[2] - 128;
        output[i].r = IELimit255((y + 140200 * cr) / One);
        output[i].g = IELimit255((y - 34414 * cb - 71414 * cr) / One);
        output[i].b = IELimit255((y + 177200 * cb) / One);
    }
}

void ConvertToBGR(const void* input, TIECMSColorSpace space, void* output, int width)
{
    const auto* bytes = static_cast<const uint8_t*>(input);
    auto* bgr = static_cast<uint8_t*>(output);
    auto* colors = static_cast<TRGB*>(output);
    switch (space) {
    case iecmsRGB:
        SwapFirstAndThird(bytes, bgr, width);
        break;
    case iecmsBGR:
        std::memmove(output, input, size_t(width) * 3);
        break;
    case iecmsCMYK:
        IECMYKRowToRGB(static_cast<const TCMYK*>(input), colors, width);
        break;
    case iecmsCMYK6:
        CMYK6ToBGR(bytes, colors, width);
        break;
    case iecmsCIELab:
        IECIELabRowToRGB(static_cast<const TCIELab*>(input), colors, width);
        break;
    case iecmsGray8:
        TakeRGB<1, 0>(bytes, bgr, width);
        break;
    case iecmsGray16:
        TakeRGB<2, 0>(bytes + 1, bgr, width); // the high byte
        break;
    case iecmsRGB48:
        TakeRGB<6, 2>(bytes + 1, bgr, width);
        break;
    case iecmsRGB48_SE:
        TakeRGB<6, 2>(bytes, bgr, width);
        break;
    case iecmsYCBCR:
        YCbCrToBGR(bytes, colors, width);
        break;
    }
}

void ConvertFromBGR(const void* input, void* output, TIECMSColorSpace space, int width)
{
    const TIEGlobalSettings& settings = IEGlobalSettings();
    const auto* colors = static_cast<const TRGB*>(input);
    switch (space) {
    case iecmsCMYK:
        IERGBRowToCMYK(colors, static_cast<TCMYK*>(output), width);
        break;
    case iecmsCIELab:
        IERGBRowToCIELab(colors, static_cast<TCIELab*>(output), width);
        break;
    case iecmsGray8:
        BGRToGray8(static_cast<const uint8_t*>(input), static_cast<uint8_t*>(output), width, settings.RedToGrayCoef,
            settings.GreenToGrayCoef, settings.BlueToGrayCoef);
        break;
    case iecmsGray16:
        BGRToGray16(colors, static_cast<uint16_t*>(output), width);
        break;
    default:
        break;
    }
}

bool ConvertByProfile(const void* input, TIECMSColorSpace inputSpace, void* output, TIECMSColorSpace outputSpace,
    int width, TIOParams& params)
{
    TIEICC* const profile = IEProfileOfPicture(params);
    return profile && !profile->IsApplied() && profile->IsValid() && profile->CheckTransform(inputSpace)
        && profile->Transform(params.OutputICCProfile(), inputSpace, outputSpace, input, output, width);
}

} // namespace

constinit TIEConvertColorFunction ConvertColorFunction = IEDefaultConvertColorFunction;

void IEConvertRowColors(
    const void* input, TIECMSColorSpace inputSpace, void* output, TIECMSColorSpace outputSpace, int width)
{
    ConvertColorFunction(input, inputSpace, output, outputSpace, width, nullptr);
}

TIEICC* IEProfileOfPicture(TIOParams& params)
{
    const bool useDefault = params.DefaultICCProfile_Assigned()
        && !(params.InputICCProfile_Assigned() && params.InputICCProfile().IsValid());
    if (useDefault)
        return &params.DefaultICCProfile();
    return params.InputICCProfile_Assigned() ? &params.InputICCProfile() : nullptr;
}

void IEConvertDecodedRow(const void* row, TIECMSColorSpace space, TRGB* colors, int width, TIOParams& params)
{
    const bool areMixed = space == iecmsCMYK || space == iecmsCMYK6 || space == iecmsCIELab;
    ConvertColorFunction(row, space, colors, iecmsBGR, width, areMixed ? &params : nullptr);
}

TRGB IECMYKToColor(TCMYK color)
{
    TRGB result;
    IECMYKRowToRGB(&color, &result, 1);
    return result;
}

TCMYK IEColorToCMYK(TRGB color)
{
    TCMYK result;
    IERGBRowToCMYK(&color, &result, 1);
    return result;
}

void IERGBRowToCMYK(const TRGB* input, TCMYK* output, int count)
{
    if (const TIEColorTransform* press = ScreenToPress())
        press->Convert(input, output, count);
    else
        BGRToCMYKByFormula(input, output, count);
}

void IECMYKRowToRGB(const TCMYK* input, TRGB* output, int count, const int* weights)
{
    if (weights) {
        const auto moved = [](uint8_t from, uint8_t to, int weight) {
            return uint8_t(from + ((int64_t(to) - from) * weight >> 18));
        };
        std::array<TRGB, 1024> block;
        for (int start = 0; start < count; start += int(block.size())) {
            const int width = std::min(count - start, int(block.size()));
            IECMYKRowToRGB(input + start, block.data(), width);
            for (int i = 0; i < width; ++i) {
                TRGB& old = output[start + i];
                const TRGB color = block[size_t(i)];
                const int weight = weights[start + i];
                old = { moved(old.b, color.b, weight), moved(old.g, color.g, weight), moved(old.r, color.r, weight) };
            }
        }
        return;
    }
    if (const TIEPressToScreen* press = PressToScreen())
        press->Convert(input, output, count);
    else
        CMYKToBGRByFormula(reinterpret_cast<const uint8_t*>(input), reinterpret_cast<uint8_t*>(output), count);
}

void IEDefaultConvertColorFunction(const void* inputScanline, TIECMSColorSpace inputColorSpace, void* outputScanline,
    TIECMSColorSpace outputColorSpace, int imageWidth, TIOParams* ioParams)
{
    if (ioParams && ioParams->EnableCMS
        && ConvertByProfile(inputScanline, inputColorSpace, outputScanline, outputColorSpace, imageWidth, *ioParams))
        return;
    if (outputColorSpace == iecmsBGR)
        ConvertToBGR(inputScanline, inputColorSpace, outputScanline, imageWidth);
    else if (inputColorSpace == iecmsBGR)
        ConvertFromBGR(inputScanline, outputScanline, outputColorSpace, imageWidth);
}
