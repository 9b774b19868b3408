#include "imaging/io/icc/ColorEngine.h"

#include <QFile>
#include <QStandardPaths>

#include <lcms2.h>

#include <array>

namespace {

constexpr uint32_t LabOf8Bits = COLORSPACE_SH(PT_Lab) | CHANNELS_SH(3) | BYTES_SH(1);
constexpr uint32_t InkOf6Bytes = COLORSPACE_SH(PT_CMYK) | CHANNELS_SH(4) | EXTRA_SH(2) | BYTES_SH(1);
constexpr uint32_t YCbCrOf8Bits = COLORSPACE_SH(PT_YCbCr) | CHANNELS_SH(3) | BYTES_SH(1);

// In the order of TIECMSColorSpace.
constexpr std::array<uint32_t, 10> InputFormats = { TYPE_RGB_8, TYPE_BGR_8, TYPE_CMYK_8_REV, InkOf6Bytes, LabOf8Bits,
    TYPE_GRAY_8, TYPE_GRAY_16, TYPE_RGB_16, TYPE_RGB_16_SE, YCbCrOf8Bits };

// 0: not an output format.
constexpr std::array<uint32_t, 10> OutputFormats = { 0, TYPE_BGR_8, TYPE_CMYK_8_REV, 0, LabOf8Bits, TYPE_GRAY_8,
    TYPE_GRAY_16, TYPE_RGB_16, 0, 0 };

constexpr int BlockWidth = 1024; // pixels that are converted at a time, so that they stay in the cache

// Signed bytes a and b count from -128 in the engine.
void CenterLab(const uint8_t* lab, uint8_t* output, int width)
{
    for (int i = 0; i < width * 3; i += 3) {
        output[i] = lab[i];
        output[i + 1] = lab[i + 1] ^ 0x80;
        output[i + 2] = lab[i + 2] ^ 0x80;
    }
}

struct TRGBSpace
{
    const char* Description;
    cmsCIExyYTRIPLE Primaries;
    std::array<double, 5> Curve; // gamma, then the other parameters of a curve with a linear start
};

QByteArray BytesOf(const std::shared_ptr<void>& profile)
{
    cmsUInt32Number size = 0;
    if (!profile || !cmsSaveProfileToMem(profile.get(), nullptr, &size))
        return {};
    QByteArray data(qsizetype(size), '\0');
    return cmsSaveProfileToMem(profile.get(), data.data(), &size) ? data : QByteArray();
}

void Describe(const std::shared_ptr<void>& profile, const char* text)
{
    cmsSetProfileVersion(profile.get(), 2.1);
    const std::shared_ptr<cmsMLU> description(cmsMLUalloc(nullptr, 1), cmsMLUfree);
    cmsMLUsetASCII(description.get(), "en", "US", text);
    cmsWriteTag(profile.get(), cmsSigProfileDescriptionTag, description.get());
}

QByteArray MakeRGBProfile(const TRGBSpace& space)
{
    // The curve is stored as a table: version 2 profiles, which every program reads, know no parameters.
    constexpr int TableSize = 1024;
    const std::shared_ptr<cmsToneCurve> exact(
        cmsBuildParametricToneCurve(nullptr, space.Curve[1] == 0 ? 1 : 4, space.Curve.data()), cmsFreeToneCurve);
    std::array<uint16_t, TableSize> levels;
    for (size_t i = 0; i < levels.size(); ++i)
        levels[i] = cmsEvalToneCurve16(exact.get(), uint16_t((i * 65535 + TableSize / 2) / (TableSize - 1)));
    const std::shared_ptr<cmsToneCurve> table(
        cmsBuildTabulatedToneCurve16(nullptr, TableSize, levels.data()), cmsFreeToneCurve);
    cmsToneCurve* curve = space.Curve[1] == 0 ? exact.get() : table.get();
    cmsToneCurve* const curves[3] = { curve, curve, curve };

    const cmsCIExyY white = { 0.3127, 0.3290, 1 };
    const std::shared_ptr<void> profile(cmsCreateRGBProfile(&white, &space.Primaries, curves), cmsCloseProfile);
    Describe(profile, space.Description);
    QByteArray data = BytesOf(profile);
    constexpr char Date[12] = { 0x07, char(0xD0), 0, 1, 0, 1 }; // the same bytes on every day
    std::copy_n(Date, sizeof(Date), data.data() + 24);
    return data;
}

} // namespace

TIEColorProfile::TIEColorProfile(const QByteArray& data)
{
    if (const cmsHPROFILE profile = cmsOpenProfileFromMem(data.constData(), cmsUInt32Number(data.size())))
        fHandle.reset(profile, cmsCloseProfile);
}

TIEColorTransform::TIEColorTransform(
    const TIEColorProfile& from, TIECMSColorSpace input, const TIEColorProfile& to, TIECMSColorSpace output)
    : fInput(input)
    , fOutput(output)
{
    if (!from.IsOpen() || !to.IsOpen() || !OutputFormats[output])
        return;
    if (const cmsHTRANSFORM transform = cmsCreateTransform(from.fHandle.get(), InputFormats[input], to.fHandle.get(),
            OutputFormats[output], INTENT_PERCEPTUAL, cmsFLAGS_NOCACHE | cmsFLAGS_BLACKPOINTCOMPENSATION))
        fHandle.reset(transform, cmsDeleteTransform);
}

void TIEColorTransform::Convert(const void* input, void* output, int width) const
{
    const auto* from = static_cast<const uint8_t*>(input);
    auto* to = static_cast<uint8_t*>(output);
    std::array<uint8_t, BlockWidth * 3> lab;

    for (int left = width; left > 0; left -= BlockWidth) {
        const int count = std::min(left, BlockWidth);
        const void* block = from;
        if (fInput == iecmsCIELab) {
            CenterLab(from, lab.data(), count);
            block = lab.data();
        }
        cmsDoTransform(fHandle.get(), block, to, cmsUInt32Number(count));
        if (fOutput == iecmsCIELab)
            CenterLab(to, to, count);
        from += IERowPixelSize(fInput) * count;
        to += IERowPixelSize(fOutput) * count;
    }
}

const QByteArray& IEsRGBProfileData()
{
    static const QByteArray data =
        MakeRGBProfile({ "sRGB IEC61966-2.1", { { 0.64, 0.33, 1 }, { 0.30, 0.60, 1 }, { 0.15, 0.06, 1 } },
            { 2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045 } });
    return data;
}

const QByteArray& IEAdobeRGBProfileData()
{
    static const QByteArray data = MakeRGBProfile(
        { "Adobe RGB (1998)", { { 0.64, 0.33, 1 }, { 0.21, 0.71, 1 }, { 0.15, 0.06, 1 } }, { 563 / 256.0 } });
    return data;
}

const QByteArray& IECMYKProfileData()
{
    // Of offset printing on coated paper, in the folders where the system's packages put profiles. Tests give the same
    // colours on every machine.
    static const QByteArray data = [] {
        if (QStandardPaths::isTestModeEnabled())
            return QByteArray();
        for (const char* name : { "FOGRA27L_coated.icc", "colord/FOGRA27L_coated.icc", "ISOcoated_v2_300_eci.icc",
                 "colord/FOGRA39L_coated.icc", "ghostscript/default_cmyk.icc" }) {
            QFile file(QStandardPaths::locate(
                QStandardPaths::GenericDataLocation, QLatin1String("color/icc/") + QLatin1String(name)));
            if (!file.fileName().isEmpty() && file.open(QIODevice::ReadOnly))
                return file.readAll();
        }
        return QByteArray();
    }();
    return data;
}

QByteArray IEMakeProfile(const TIEMeasuredColors& colors, bool isGray)
{
    const std::shared_ptr<cmsToneCurve> curve(cmsBuildGamma(nullptr, colors.Gamma), cmsFreeToneCurve);
    cmsToneCurve* const curves[3] = { curve.get(), curve.get(), curve.get() };
    const auto point = [&](int index) { return cmsCIExyY { colors.Points[index].x(), colors.Points[index].y(), 1 }; };
    const cmsCIExyY white = point(0);
    const cmsCIExyYTRIPLE primaries = { point(1), point(2), point(3) };
    const std::shared_ptr<void> profile(
        isGray ? cmsCreateGrayProfile(&white, curve.get()) : cmsCreateRGBProfile(&white, &primaries, curves),
        [](void* opened) { opened&& cmsCloseProfile(opened); });
    if (profile)
        Describe(profile, "Colors measured by the file");
    return BytesOf(profile);
}

QByteArray IECleanProfile(const QByteArray& data)
{
    const std::shared_ptr<void> profile(cmsOpenProfileFromMem(data.constData(), cmsUInt32Number(data.size())),
        [](void* opened) { opened&& cmsCloseProfile(opened); });
    return BytesOf(profile);
}
