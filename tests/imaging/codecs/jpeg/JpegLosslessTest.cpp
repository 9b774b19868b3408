#include "imaging/codecs/jpeg/JpegLossless.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/jpeg/JpegCodec.h"
#include "imaging/codecs/jpeg/JpegMetadata.h"
#include "imaging/io/params/ExifValues.h"
#include "imaging/io/params/IOParams.h"
#include "platform/Streams.h"

#include <gtest/gtest.h>

namespace {

// Nothing in it is symmetric.
TIEBitmap SmoothPicture(int width, int height)
{
    TIEBitmap bitmap(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            bitmap.Scanline<TRGB>(
                y)[x] = { uint8_t(x * 255 / width), uint8_t(y * 255 / height), uint8_t((x * y) / 40) };
    return bitmap;
}

QByteArray WriteSampled(const TIEBitmap& bitmap, TIOJPEGCromaSubsampling sampling, bool progressive)
{
    TIOParams params;
    params.JPEG_CromaSubsampling = sampling;
    params.JPEG_Progressive = progressive;
    params.JPEG_Quality = 95;
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    TIEMemoryStream stream;
    WriteJpegStream(stream, bitmap, params, progress);
    return stream.data();
}

TIEBitmap ReadPixels(const QByteArray& file)
{
    TIOParams params;
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    TIEBlockStream stream(file);
    TIEBitmap bitmap;
    ReadJpegStream(stream, bitmap, params, progress);
    EXPECT_FALSE(aborting);
    return bitmap;
}

QByteArray Transform(const QByteArray& file, const TJpegLosslessOptions& options, bool* succeeded = nullptr)
{
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    TIEBlockStream input(file);
    TIEMemoryStream output;
    IEJpegTransformStream(input, output, progress, options);
    if (succeeded)
        *succeeded = !aborting;
    else
        EXPECT_FALSE(aborting);
    return output.data();
}

QByteArray Transform(const QByteArray& file, TIEJpegTransform transform)
{
    TJpegLosslessOptions options;
    options.Transform = transform;
    return Transform(file, options);
}

int LargestDifference(const TIEBitmap& a, const TIEBitmap& b)
{
    int largest = a.Width() == b.Width() && a.Height() == b.Height() ? 0 : 1000;
    for (int y = 0; y < a.Height() && largest < 1000; ++y)
        for (int x = 0; x < a.Width() * 3; ++x)
            largest = std::max(largest, std::abs(a.Scanline(y)[x] - b.Scanline(y)[x]));
    return largest;
}

} // namespace

TEST(JpegLossless, MovesPixelsAndComesBack)
{
    struct TCase
    {
        TIEJpegTransform Transform, Back;
        int Angle; // the same in two steps
        bool MirrorX, MirrorY;
    };
    const TCase cases[] = {
        { iejtNone, iejtNone, 0, false, false },
        { iejtFlipHorz, iejtFlipHorz, 0, true, false },
        { iejtFlipVert, iejtFlipVert, 0, false, true },
        { iejtTranspose, iejtTranspose, 90, true, false },
        { iejtTransverse, iejtTransverse, 90, false, true },
        { iejtRotate90, iejtRotate270, 90, false, false },
        { iejtRotate180, iejtRotate180, 180, false, false },
        { iejtRotate270, iejtRotate90, 270, false, false },
    };
    for (const TIOJPEGCromaSubsampling sampling : { ioJPEG_NONE, ioJPEG_MEDIUM, ioJPEG_HIGH }) {
        const QByteArray file = WriteSampled(SmoothPicture(96, 64), sampling, sampling == ioJPEG_NONE);
        const TIEBitmap original = ReadPixels(file);
        for (const TCase& c : cases) {
            SCOPED_TRACE(int(c.Transform));
            const QByteArray moved = Transform(file, c.Transform);
            const QImage turned = original.ToQImage().transformed(QTransform().rotate(c.Angle));
            const TIEBitmap expected(turned.mirrored(c.MirrorX, c.MirrorY));
            // The decoder smooths the halved colours a little differently after a turn.
            EXPECT_LE(LargestDifference(ReadPixels(moved), expected), sampling == ioJPEG_NONE ? 4 : 12);
            EXPECT_EQ(LargestDifference(ReadPixels(Transform(moved, c.Back)), original), 0);
        }
    }
}

TEST(JpegLossless, IncompleteBlocksAreCutOff)
{
    const QByteArray file = WriteSampled(SmoothPicture(100, 70), ioJPEG_HIGH, false);
    const auto size = [&](TIEJpegTransform transform) {
        const TIEBitmap bitmap = ReadPixels(Transform(file, transform));
        return QSize(bitmap.Width(), bitmap.Height());
    };
    EXPECT_EQ(size(iejtNone), QSize(100, 70));
    EXPECT_EQ(size(iejtFlipHorz), QSize(96, 70));
    EXPECT_EQ(size(iejtTranspose), QSize(70, 100));
    EXPECT_EQ(size(iejtRotate90), QSize(64, 100));
    EXPECT_EQ(size(iejtRotate180), QSize(96, 64));

    bool succeeded = true;
    TJpegLosslessOptions flip;
    flip.Transform = iejtFlipHorz;
    Transform(WriteSampled(SmoothPicture(10, 10), ioJPEG_HIGH, false), flip, &succeeded);
    EXPECT_FALSE(succeeded); // nothing would be left
}

TEST(JpegLossless, CutKeepsAllOfTheRectangle)
{
    const QByteArray file = WriteSampled(SmoothPicture(100, 70), ioJPEG_NONE, false);
    TJpegLosslessOptions options;
    options.Transform = iejtCut;
    options.Cut = QRect(20, 9, 37, 200);
    const TIEBitmap cut = ReadPixels(Transform(file, options));
    TIEBitmap expected = ReadPixels(file);
    ASSERT_TRUE(expected.Crop(16, 8, 56, 69));
    EXPECT_EQ(LargestDifference(cut, expected), 0);

    options.ForceGrayscale = true;
    EXPECT_TRUE(ReadPixels(Transform(file, options)).IsGrayScale());

    bool succeeded = true;
    options.Cut = QRect(100, 0, 10, 10);
    Transform(file, options, &succeeded);
    EXPECT_FALSE(succeeded);
}

TEST(JpegLossless, EXIFFollowsTheImage)
{
    TIOParams params;
    params.EXIF_HasEXIFData = true;
    params.SetOrientation(6);
    params.UpdateDpi(204, 98);
    params.EXIF_XPRating = 5;
    IESetExifNumber(params, &TIOParams::EXIF_ExifImageWidth, 320);
    IESetExifNumber(params, &TIOParams::EXIF_ExifImageHeight, 160);
    ASSERT_TRUE(IEJpegUpdateMarkers(params));
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    TIEMemoryStream file;
    WriteJpegStream(file, SmoothPicture(320, 160), params, progress);

    for (const TIEJpegTransform transform : { iejtRotate90, iejtCut }) {
        TJpegLosslessOptions options;
        options.Transform = transform;
        options.Cut = QRect(0, 0, 160, 80);
        options.UpdateEXIF = true;
        const QByteArray changed = Transform(file.data(), options);
        TIEBlockStream stream(changed);
        TIOParams read;
        TIEBitmap bitmap;
        ReadJpegStream(stream, bitmap, read, progress, true);
        EXPECT_EQ(read.EXIF_XPRating, 5);
        EXPECT_EQ(read.EXIF_Orientation, transform == iejtCut ? 6 : 1);
        EXPECT_EQ(read.EXIF_ExifImageWidth, 160);
        EXPECT_EQ(read.DpiX, transform == iejtCut ? 204 : 98);
        EXPECT_EQ(read.EXIF_XResolution, read.DpiX);
        ASSERT_TRUE(read.EXIF_Bitmap);
        EXPECT_EQ(std::max(read.EXIF_Bitmap->Width(), read.EXIF_Bitmap->Height()), 160);
        EXPECT_EQ(changed.count("Exif"), 1);
    }
}
