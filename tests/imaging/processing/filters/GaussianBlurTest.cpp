#include "imaging/processing/filters/GaussianBlur.h"

#include "tests/support/Pictures.h"

#include <cmath>

namespace {

TIEBitmap PlainPass(const TIEBitmap& source, double radius, int dx, int dy)
{
    double total = 0;
    for (int i = -100; i <= 100; ++i)
        total += std::exp(-i * i / (2 * radius * radius));
    std::vector<int> weights;
    for (int i = -100; i <= 100; ++i)
        weights.push_back(int(std::lrint(std::exp(-i * i / (2 * radius * radius)) * 65536 / total)));
    TIEBitmap result = source;
    const int step = source.ChannelCount();
    for (int y = 0; y < source.Height(); ++y)
        for (int byte = 0; byte < source.Width() * step; ++byte) {
            int sum = 0x8000;
            for (int i = -100; i <= 100; ++i) {
                const int x = std::clamp(byte / step + i * dx, 0, source.Width() - 1);
                sum += weights[size_t(i + 100)]
                    * source.Scanline(std::clamp(y + i * dy, 0, source.Height() - 1))[x * step + byte % step];
            }
            result.Scanline(y)[byte] = uint8_t(sum >> 16);
        }
    return result;
}

} // namespace

TEST(GaussianBlur, GivesTheNumbersOfThePlainSums)
{
    for (const TIEPixelFormat format : { ie8g, ie24RGB })
        for (const double radius : { 0.1, 0.3, 0.7, 1.0, 3.0, 50.0 }) {
            TIEBitmap bitmap = NoisyPicture(45, 11, format);
            const TIEBitmap expected = PlainPass(PlainPass(bitmap, radius, 1, 0), radius, 0, 1);
            IEGaussianBlur(bitmap, radius);
            EXPECT_TRUE(SamePicture(bitmap, expected)) << radius;
        }
}

TEST(GaussianBlur, ARectangleSeesNothingAroundIt)
{
    TIEBitmap plane = NoisyPicture(50, 20, ie8g), expected = plane, part = plane;
    part.Crop(5, 3, 49, 12);
    IEGaussianBlur(part, 2);
    part.CopyRectTo(expected, 0, 0, 5, 3, 45, 10);
    IEGaussianBlurRect8(plane, 5, 3, 70, 12, 2);
    EXPECT_TRUE(SamePicture(plane, expected));
}
