// Takes the TIFF files of a folder apart and puts them together again; SAMPLE_IMAGES names it.
#include "imaging/io/hub/IO.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/tiff/TiffHandler.h"
#include "platform/Streams.h"

#include <QDirIterator>

#include <gtest/gtest.h>

namespace {

constexpr auto Refused = "tiff_wrong_bits_per_sample.tiff"; // claims more data than the file has

QStringList TiffSamples(const QString& folder)
{
    QStringList paths;
    QDirIterator files(qEnvironmentVariable("SAMPLE_IMAGES") + folder, QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        const QString path = files.next();
        if (IEFileTypeOfFile(path, ieftContent) == ioTIFF)
            paths.append(path);
    }
    return paths;
}

bool HaveSameRows(const TIEBitmap* first, const TIEBitmap* second)
{
    if (!first || !second || first->IsEmpty() || second->IsEmpty())
        return (first && !first->IsEmpty()) == (second && !second->IsEmpty());
    if (first->PixelFormat() != second->PixelFormat() || first->Width() != second->Width()
        || first->Height() != second->Height())
        return false;
    for (int y = 0; y < first->Height(); ++y)
        if (std::memcmp(first->Scanline(y), second->Scanline(y), first->RowLen()) != 0)
            return false;
    return HaveSameRows(first->AlphaChannelOpt(), second->AlphaChannelOpt());
}

// Page by page the same pictures. Those that can't be decoded count as the same when neither can.
bool LookTheSame(QIODevice& first, QIODevice& second, int pages)
{
    for (int page = 0; page < pages; ++page) {
        TZidarUdIO a, b;
        for (const auto& [io, stream] : { std::pair(&a, &first), std::pair(&b, &second) }) {
            stream->seek(0);
            io->Params().SetImageIndex(page);
            io->LoadFromStream(*stream, ioTIFF);
        }
        if (a.Aborting() != b.Aborting() || !HaveSameRows(a.IEBitmap(), b.IEBitmap()))
            return false;
    }
    return true;
}

class TiffSamplePages : public testing::Test
{
protected:
    void SetUp() override
    {
        if (qEnvironmentVariableIsEmpty("SAMPLE_IMAGES"))
            GTEST_SKIP() << "SAMPLE_IMAGES names no folder";
    }
};

} // namespace

TEST_F(TiffSamplePages, LookTheSameInANewFile)
{
    const auto samples = TiffSamples(QStringLiteral("/good"));
    ASSERT_FALSE(samples.empty());
    for (const QString& path : samples) {
        SCOPED_TRACE(path.toStdString());
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        TIETIFFHandler pages(path);
        TIEMemoryStream moved, rated;
        EXPECT_GT(pages.PageCount(), 0);
        const bool written = pages.WriteStream(moved);
        EXPECT_EQ(written, !path.endsWith(QLatin1StringView(Refused))) << pages.Error().toStdString();
        EXPECT_TRUE(!written || LookTheSame(file, moved, pages.PageCount()));

        TZidarUdIO io;
        ASSERT_TRUE(io.ParamsFromFile(path));
        io.Params().EXIF_XPRating = 3;
        file.seek(0);
        EXPECT_EQ(io.InjectTIFFEXIF(file, rated), written);
        if (!written)
            continue;
        EXPECT_TRUE(LookTheSame(file, rated, pages.PageCount()));
        rated.seek(0);
        TZidarUdIO again;
        EXPECT_TRUE(again.ParamsFromStream(rated));
        EXPECT_EQ(again.Params().EXIF_XPRating, 3);
    }
}

TEST_F(TiffSamplePages, OfOddFilesAreMovedOrRefused)
{
    for (const QString& path : TiffSamples(QStringLiteral("/odd"))) {
        TIETIFFHandler pages(path);
        TIEMemoryStream moved;
        if (!pages.WriteStream(moved)) {
            EXPECT_FALSE(pages.Error().isEmpty()) << path.toStdString();
        }
    }
}
