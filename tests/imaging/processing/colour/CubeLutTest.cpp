#include "imaging/processing/colour/CubeLut.h"

#include "imaging/bitmap/Exception.h"
#include "tests/support/Pictures.h"

namespace {

const QString Identity =
    "TITLE \"Same\"\n# LUT_3D_SIZE follows\n LUT_3D_SIZE 2\nDOMAIN_MIN 0 0 0\nDOMAIN_MAX 1.0 1.0 1.0\n\n"
    "1e-05 0 -0.0\n1.0\t0 0\n0 1 0\n1 1 0\n# blue\n0 0 1\n1 0 1\n0 1 1\n1 1 1\n9 9 9";

} // namespace

TEST(CubeLut, IsReadWithRedChangingFastestAndApplied)
{
    const TIE3DLutArray lut = IEParseCubeLUT(Identity.split('\n'));
    EXPECT_EQ(lut.At(0, 0, 0).R, 1e-5);
    EXPECT_EQ(lut.At(1, 0, 0).R, 1);
    const TIEBitmap source = NoisyPicture(20, 20);
    TIEBitmap bitmap = source;
    IEApplyCubeLUT(bitmap, TIEArea::Of(bitmap), lut, true);
    IEApplyCubeLUT(bitmap, TIEArea::Of(bitmap), {}, true);
    EXPECT_TRUE(SamePicture(bitmap, source));
    IEApplyCubeLUT(bitmap, TIEArea::Of(bitmap), lut, false);
    EXPECT_TRUE(SamePicture(
        bitmap, PictureOfLevels(20, 20, [&](int x, int y, int c) { return LevelAt(source, x, y, c) / 128 * 255; })));
}

TEST(CubeLut, SaysWhatItCannotRead)
{
    const char* const cases[][3] = {
        { "LUT_3D_SIZE 2", "LUT_1D_SIZE 2", "1D Cube files are unsupported" },
        { "1.0 1.0 1.0", "255 255 255", "Variable range Cube files are unsupported" },
        { "SIZE 2", "SIZE 3", "Invalid Cube File" },
        { "SIZE 2", "SIZE 1", "Invalid Cube File" },
        { "SIZE 2", "SIZE 2000000", "Invalid Cube File" },
        { "SIZE 2", "SIZE two", "Invalid Cube File" },
        { "0 1 0", "0  1 0", "Not a float" },
        { "0 1 0", "0 1", "Not a float" },
    };
    for (const auto& [good, bad, message] : cases) {
        try {
            ADD_FAILURE() << bad << " gives size "
                          << IEParseCubeLUT(QString(Identity).replace(good, bad).split('\n')).Size;
        } catch (const EIEException& error) {
            EXPECT_STREQ(error.what(), message);
        }
    }
    EXPECT_THROW((void)IELoadCubeLUT("no such file.cube"), EIEException);
}
