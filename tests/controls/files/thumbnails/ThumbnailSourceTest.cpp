#include "controls/files/thumbnails/ThumbnailSource.h"

#include "imaging/io/hub/IO.h"

#include "tests/controls/files/Fixture.h"
#include "tests/support/TimeZone.h"

namespace {

// A red photo whose small picture inside is green, so that one sees which of the two was taken.
QString WritePhoto(const TTestFolder& folder, QSize size, int orientation, QSize thumbnail)
{
    QImage image(size, QImage::Format_RGB32);
    image.fill(Qt::red);
    QImage small(thumbnail, QImage::Format_RGB32);
    small.fill(Qt::green);
    TZidarUdIO io;
    io.IEBitmap()->FromQImage(image);
    io.Params().EXIF_Bitmap = std::make_unique<TIEBitmap>(small);
    io.Params().EXIF_Model = "Camera ";
    io.Params().EXIF_DateTimeOriginal = "2024:03:31 02:30:09";
    io.Params().EXIF_XPRating = 3;
    io.Params().SetOrientation(orientation);
    io.Params().EXIF_HasEXIFData = true;
    EXPECT_TRUE(io.SaveToFile(folder.Path("photo.jpg")));
    return folder.Path("photo.jpg");
}

TThumbnail Read(const TThumbnailRequest& request)
{
    const std::atomic<bool> never = false;
    return ReadThumbnail(request, never);
}

} // namespace

TEST(ThumbnailSource, TakesTheSmallPictureInsideOnlyWhereItIsGoodEnough)
{
    const TInTimeZone withoutThatHour(BerlinTime);
    struct
    {
        const char* Case;
        QSize Photo;
        int Orientation;
        QSize Inside;
        int Box;
        bool UseExifThumbnail;
        bool UseExifOrientation;
        bool TakesInside;
        QSize Result;
        QSize Upright;
    } const cases[] = {
        { "fits", { 1200, 900 }, 1, { 160, 120 }, 160, true, true, true, { 160, 120 }, { 1200, 900 } },
        { "black bars are cut off", { 1200, 800 }, 1, { 160, 120 }, 160, true, true, true, { 160, 107 },
            { 1200, 800 } },
        { "too coarse", { 1200, 900 }, 1, { 160, 120 }, 320, true, true, false, { 320, 240 }, { 1200, 900 } },
        { "switched off", { 1200, 900 }, 1, { 160, 120 }, 160, false, true, false, { 160, 120 }, { 1200, 900 } },
        { "turned", { 1200, 900 }, 6, { 120, 160 }, 160, true, true, true, { 120, 160 }, { 900, 1200 } },
        { "left as it lies", { 1200, 900 }, 6, { 120, 160 }, 160, true, false, false, { 160, 120 }, { 1200, 900 } },
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.Case);
        TTestFolder folder;
        QString path = WritePhoto(folder, one.Photo, one.Orientation, one.Inside);
        TThumbnail made = Read({ path, { one.Box, one.Box }, true, one.UseExifThumbnail, one.UseExifOrientation });
        EXPECT_EQ(made.Error, QString());
        ASSERT_FALSE(made.Image.isNull());
        EXPECT_LE(std::abs(made.Image.width() - one.Result.width()), 1);
        EXPECT_LE(std::abs(made.Image.height() - one.Result.height()), 1);
        EXPECT_EQ(made.Image.pixelColor(60, 60).green() > 128, one.TakesInside);
        EXPECT_EQ(made.Facts.Size, one.Upright);
        EXPECT_EQ(made.Facts.Camera, "Camera");
        EXPECT_EQ(made.Facts.Rating, 3);
        EXPECT_EQ(made.Facts.Taken, QDateTime({ 2024, 3, 31 }, { 2, 30, 9 }, Qt::UTC));
    }
}

TEST(ThumbnailSource, ReducesPicturesWithTransparencyAndOfAnyDepth)
{
    const TTestFolder folder;
    const QString path = folder.Path("a.png");
    QImage clear(999, 600, QImage::Format_ARGB32);
    clear.fill(QColor(0, 255, 0, 0)); // a colour that nobody should see
    for (int y = 0; y < 600; ++y)
        std::fill_n(reinterpret_cast<QRgb*>(clear.scanLine(y)) + 505, 494, qRgba(255, 0, 0, 255));
    ASSERT_TRUE(clear.save(path));
    const QImage reduced = Read({ path, { 100, 100 } }).Image;
    ASSERT_EQ(reduced.size(), QSize(100, 60));
    EXPECT_EQ(reduced.pixelColor(20, 30).alpha(), 0);
    EXPECT_EQ(reduced.pixelColor(80, 30), QColor(Qt::red));
    EXPECT_EQ(reduced.pixelColor(50, 30).green(), 0); // where both meet

    for (const QImage::Format format : { QImage::Format_Mono, QImage::Format_Indexed8, QImage::Format_Grayscale16 }) {
        QImage stripes(1000, 1000, QImage::Format_RGB32);
        for (int y = 0; y < 1000; ++y)
            std::fill_n(
                reinterpret_cast<QRgb*>(stripes.scanLine(y)), 1000, y % 2 ? qRgb(255, 255, 255) : qRgb(0, 0, 0));
        ASSERT_TRUE(stripes.convertToFormat(format).save(path));
        EXPECT_NEAR(qGray(Read({ path, { 100, 100 } }).Image.pixel(50, 50)), 128, 4) << format;
    }
}

TEST(ThumbnailSource, AFaxHasItsShape)
{
    const TTestFolder folder;
    const QString path = folder.Path("fax.tif");
    const struct
    {
        QSize Stored, Shown;
    } cases[] = { { { 1728, 1145 }, { 116, 160 } }, { { 40, 20 }, { 40, 41 } }, { { 500'000, 30 }, { 160, 1 } } };
    for (const auto& [stored, shown] : cases) {
        TIEBitmap bitmap(stored.width(), stored.height(), ie1g);
        TZidarUdIO io(bitmap);
        io.Params().UpdateDpi(204, 98);
        io.Params().TIFF_Compression = ioTIFF_G4FAX;
        ASSERT_TRUE(io.SaveToFile(path));
        EXPECT_EQ(Read({ path, { 160, 160 } }).Image.size(), shown);
    }
}
