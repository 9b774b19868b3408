#include "imaging/io/icc/PressColors.h"
#include "imaging/io/icc/ColorEngine.h"

#include <gtest/gtest.h>

#include <lcms2.h>

namespace {

// Lightness falls with each ink, cyan and magenta pull the hue.
int SampleInk(const cmsUInt16Number in[], cmsUInt16Number out[], void*)
{
    const double c = in[0] / 65535.0, m = in[1] / 65535.0, y = in[2] / 65535.0, k = in[3] / 65535.0;
    const cmsCIELab lab = { 100 * (1 - k) * (1 - 0.4 * c) * (1 - 0.4 * m) * (1 - 0.1 * y), 50 * (m - c) * (1 - k),
        60 * (y - c) * (1 - k) };
    cmsFloat2LabEncodedV2(out, &lab);
    return 1;
}

QByteArray MakePressProfile()
{
    const cmsHPROFILE profile = cmsCreateProfilePlaceholder(nullptr);
    cmsSetProfileVersion(profile, 2.1);
    cmsSetDeviceClass(profile, cmsSigOutputClass);
    cmsSetColorSpace(profile, cmsSigCmykData);
    cmsSetPCS(profile, cmsSigLabData);
    cmsPipeline* const table = cmsPipelineAlloc(nullptr, 4, 3);
    cmsStage* const stage = cmsStageAllocCLut16bit(nullptr, 9, 4, 3, nullptr);
    cmsStageSampleCLut16bit(stage, SampleInk, nullptr, 0);
    cmsPipelineInsertStage(table, cmsAT_BEGIN, stage);
    cmsWriteTag(profile, cmsSigAToB0Tag, table);
    cmsPipelineFree(table);
    cmsUInt32Number size = 0;
    cmsSaveProfileToMem(profile, nullptr, &size);
    QByteArray data(qsizetype(size), '\0');
    cmsSaveProfileToMem(profile, data.data(), &size);
    cmsCloseProfile(profile);
    return data;
}

} // namespace

TEST(PressColors, TableFollowsTheColorEngine)
{
    const TIEColorProfile press(MakePressProfile()), screen(IEsRGBProfileData());
    const TIEColorTransform words(press, iecmsCMYK, screen, iecmsRGB48), bytes(press, iecmsCMYK, screen, iecmsBGR);
    ASSERT_TRUE(words.IsReady() && bytes.IsReady());

    std::vector<TCMYK> inks = { {}, { 0, 0, 0, 0 }, { 255, 255, 255, 0 }, { 0, 255, 255, 255 } };
    for (uint32_t i = 1; i < 5000; ++i) {
        const uint32_t random = i * 2654435761u;
        inks.push_back(
            { uint8_t(random >> 24), uint8_t(random >> 16), uint8_t(random >> 8), uint8_t(random * 7 >> 9) });
    }
    std::vector<TRGB> expected(inks.size()), made(inks.size());
    bytes.Convert(inks.data(), expected.data(), int(inks.size()));
    TIEPressToScreen(words).Convert(inks.data(), made.data(), int(inks.size()));
    EXPECT_EQ(made[0], (TRGB { 255, 255, 255 }));
    int largest = 0;
    for (size_t i = 0; i < inks.size(); ++i)
        largest = std::max({ largest, std::abs(made[i].r - expected[i].r), std::abs(made[i].g - expected[i].g),
            std::abs(made[i].b - expected[i].b) });
    EXPECT_LE(largest, 8);
}
