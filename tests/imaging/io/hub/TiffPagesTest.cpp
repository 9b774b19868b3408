#include "imaging/io/hub/IO.h"
#include "imaging/io/tiff/TiffHandler.h"
#include "platform/SafeFile.h"
#include "platform/Streams.h"
#include "tests/support/Codecs.h"
#include "tests/support/TiffFiles.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

TIEBitmap PageOf(const QString& path, int page)
{
    TIEBitmap bitmap;
    TIETIFFHandler(path).GetPageBitmap(bitmap, page);
    return bitmap;
}

} // namespace

class ImagesAsPages : public ::testing::TestWithParam<TTiffLayout>
{ };
INSTANTIATE_TEST_SUITE_P(Layouts, ImagesAsPages,
    ::testing::Values(TTiffLayout { std::endian::little, false }, TTiffLayout { std::endian::big, false },
        TTiffLayout { std::endian::little, true }, TTiffLayout { std::endian::big, true }));

TEST_P(ImagesAsPages, LeaveTheOthersAsTheyAre)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("pages.tif");
    const QByteArray file = MakeTiff(GetParam(), 2);
    ASSERT_TRUE(IEReplaceFile(path, file));

    TZidarUdIO io;
    *io.IEBitmap() = Rainbow(30, 20);
    io.Params().TIFF_Compression = ioTIFF_LZW;
    io.Params().SetImageIndex(1);
    ASSERT_EQ(io.InsertToFileTIFF(path), 3) << io.Error().toStdString();
    EXPECT_EQ(CountDifferent(PageOf(path, 1), Rainbow(30, 20)), 0);
    TIETIFFHandler pages(path);
    ASSERT_TRUE(pages.DeletePage(1));
    TIEMemoryStream others;
    ASSERT_TRUE(pages.WriteStream(others));
    EXPECT_EQ(DescribeTiff(others.data()), DescribeTiff(file));

    *io.IEBitmap() = Rainbow(8, 9);
    io.Params().SetImageIndex(2);
    ASSERT_EQ(io.ReplaceFileTIFF(path), 3) << io.Error().toStdString();
    EXPECT_EQ(CountDifferent(PageOf(path, 2), Rainbow(8, 9)), 0);
    EXPECT_EQ(CountDifferent(PageOf(path, 1), Rainbow(30, 20)), 0);
}

TEST(ImagesAsPagesOfFiles, MayBeDeepInEitherByteOrder)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("pages.tif");
    const QByteArray file = MakeTiff({ std::endian::big, false }, 2);
    ASSERT_TRUE(IEReplaceFile(path, file));
    TZidarUdIO io;
    *io.IEBitmap() = Rainbow(5, 5);
    ASSERT_TRUE(io.IEBitmap()->SetPixelFormat(ie48RGB));
    EXPECT_EQ(io.InsertToFileTIFF(path), 3) << io.Error().toStdString();
    EXPECT_EQ(CountDifferent(PageOf(path, 0), Rainbow(5, 5)), 0);
    EXPECT_EQ(io.InsertToFileTIFF(folder.filePath("missing.tif")), 0);
}
