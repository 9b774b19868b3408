#include "imaging/io/params/ParamTexts.h"

#include "imaging/io/params/IOParams.h"

TEST(ParamTexts, FormatAndSize)
{
    TIOParams params;
    EXPECT_EQ(FileTypeStr(params), "");
    EXPECT_EQ(ImageInfoStr(params), "");
    params.FileType = ioTIFF;
    params.TIFF_Compression = ioTIFF_LZW;
    EXPECT_EQ(FileTypeStr(params), "TIFF Image (TIFF LZW)");
    params.FileType = ioGIF;
    EXPECT_EQ(FileTypeStr(params), "GIF Image (GIF)");

    params.OriginalWidth = 4000;
    params.OriginalHeight = 3000;
    struct
    {
        int Samples, Bits;
        const char* Expected;
    } const cases[] = {
        { 3, 8, "4000 x 3000 pixels, 16M Colors" },
        { 4, 8, "4000 x 3000 pixels, 16M Colors" },
        { 1, 8, "4000 x 3000 pixels, 256 Colors" },
        { 3, 16, "4000 x 3000 pixels, 48 bit Colors" },
        { 3, 32, "4000 x 3000 pixels, RGB HDR" },
    };
    for (const auto& c : cases) {
        params.SamplesPerPixel = c.Samples;
        params.BitsPerSample = c.Bits;
        EXPECT_EQ(ImageInfoStr(params), c.Expected);
    }
}
