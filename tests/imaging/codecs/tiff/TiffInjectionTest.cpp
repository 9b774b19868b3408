#include "imaging/codecs/tiff/TiffInjection.h"
#include "imaging/codecs/tiff/TiffPages.h"
#include "imaging/io/hub/IO.h"
#include "platform/SafeFile.h"
#include "platform/Streams.h"
#include "tests/support/TiffFiles.h"

#include <QFile>
#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

QByteArray Content(const QString& path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("missing");
}

// What an independent program finds in the file.
std::string Ask(const QString& program, const QStringList& arguments)
{
    QProcess process;
    process.start(program, arguments);
    process.waitForFinished();
    return process.readAllStandardOutput().toStdString();
}

} // namespace

class TiffInjection : public ::testing::TestWithParam<TTiffLayout>
{ };
INSTANTIATE_TEST_SUITE_P(Layouts, TiffInjection,
    ::testing::Values(TTiffLayout { std::endian::little, false }, TTiffLayout { std::endian::big, false },
        TTiffLayout { std::endian::little, true }, TTiffLayout { std::endian::big, true }));

TEST_P(TiffInjection, ARatingLeavesEverythingElseAsItWas)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("scan.tif");
    const QByteArray before = MakeTiff(GetParam(), 3);
    ASSERT_TRUE(IEReplaceFile(path, before));

    TZidarUdIO io;
    io.Params().SetImageIndex(1);
    ASSERT_TRUE(io.ParamsFromFile(path));
    io.Params().EXIF_XPRating = 4;
    ASSERT_TRUE(io.InjectTIFFEXIF(path, 1)) << io.Error().toStdString();

    const QByteArray after = Content(path);
    std::string expected = DescribeTiff(before);
    const std::string rating = GetParam().Order == std::endian::little ? "18246 3 %04%00\n" : "18246 3 %00%04\n";
    const size_t page = expected.find("This%20is%20page%201");
    expected.insert(expected.find("\n34665 ", page) + 1, rating);
    EXPECT_EQ(DescribeTiff(after), expected);

    // The same again changes nothing.
    ASSERT_TRUE(io.InjectTIFFEXIF(path, 1));
    EXPECT_EQ(Content(path), after);
    EXPECT_FALSE(io.InjectTIFFEXIF(path, 3));
    EXPECT_EQ(Content(path), after);
}

TEST_P(TiffInjection, ManyEditsOfOneStreamDontMakeItGrow)
{
    const QByteArray before = MakeTiff(GetParam(), 2);
    TIEMemoryStream file;
    file.write(before);
    TZidarUdIO io;
    qint64 size = 0;
    for (int i = 0; i <= 60; ++i) {
        file.seek(0);
        ASSERT_TRUE(io.ParamsFromStream(file));
        EXPECT_EQ(io.Params().EXIF_XPRating, i == 0 ? -1 : (i - 1) % 3 - 1);
        io.Params().EXIF_XPRating = i % 3 - 1;
        io.Params().EXIF_XPTitle = QString(i % 3 * 20, u'§');
        file.seek(0);
        ASSERT_TRUE(io.InjectTIFFEXIF(file, file));
        size = i == 6 ? file.size() : size;
    }
    EXPECT_EQ(file.size(), size);
    EXPECT_EQ(DescribeTiff(file.data()), DescribeTiff(before));
    EXPECT_FALSE(file.data().contains(QByteArray("\xA7\0\xA7\0", 4)));
}

TEST(TiffMetadata, AFileThatEndsInItsImageIsRefused)
{
    constexpr int StripByteCounts = 279, Width = 256;
    for (const int tag : { StripByteCounts, Width }) {
        QByteArray file = MakeTiff({}, 1);
        char* const entry = file.data() + FindTiffEntry(file, tag);
        IEStoreLE16(entry + 2, ttLong);
        IEStoreLE32(entry + 4, 1);
        IEStoreLE32(entry + 8, uint32_t(file.size()));
        TIEBlockStream input(file);
        TIEMemoryStream output;
        TZidarUdIO io;
        io.Params().EXIF_XPRating = 5;
        EXPECT_FALSE(io.InjectTIFFEXIF(input, output)) << tag;
        EXPECT_TRUE(io.Error().contains("damaged"));
    }
}

TEST(TiffMetadata, LeavesDamagedEntriesAsTheyAre)
{
    QByteArray file = MakeTiff({}, 2);
    IEStoreLE32(file.data() + FindTiffEntry(file, TiffTags::Description) + 4, 0x7FFFFFFF); // its length
    IEStoreLE32(file.data() + FindTiffEntry(file, TiffTags::GPSIFD) + 8, 0x7FFFFFFF); // its place
    const auto entry = [](const QByteArray& bytes, int tag) { return bytes.sliced(FindTiffEntry(bytes, tag), 12); };
    TIEBlockStream input(file);
    TIEMemoryStream output;
    TZidarUdIO io;
    io.Params().EXIF_XPRating = 5;
    ASSERT_TRUE(io.InjectTIFFEXIF(input, output));
    for (const int tag : { int(TiffTags::Description), int(TiffTags::GPSIFD) })
        EXPECT_EQ(entry(output.data(), tag), entry(file, tag)) << tag;
    EXPECT_EQ(entry(output.data(), 18246)[8], 5);
}

TEST(TiffMetadata, IsReadByOtherPrograms)
{
    if (QStandardPaths::findExecutable("exiftool").isEmpty() || QStandardPaths::findExecutable("tiffcmp").isEmpty())
        GTEST_SKIP() << "needs exiftool and tiffcmp";
    const QTemporaryDir folder;
    const QString before = folder.filePath("before.tif"), after = folder.filePath("after.tif");
    ASSERT_TRUE(IEReplaceFile(before, MakeTiff({ std::endian::big, false }, 3)));

    TZidarUdIO io;
    ASSERT_TRUE(io.ParamsFromFile(before));
    io.Params().EXIF_XPRating = 4;
    ASSERT_TRUE(io.InjectTIFFEXIF(before, after, 0));
    EXPECT_EQ(Ask("exiftool", { "-s3", "-IFD0:Rating", after }), "4\n");
    const auto tags = [](const QString& path) {
        QStringList lines =
            QString::fromStdString(Ask("exiftool", { "-a", "-G1", "-s", "-u", "-ee", path })).split('\n');
        const QStringList changing = { "File", "Directory", "StripOffsets", "Rating" };
        lines.removeIf([&](const QString& line) {
            return line.startsWith("[System]")
                || std::ranges::any_of(changing, [&](const QString& tag) { return line.contains(' ' + tag); });
        });
        return lines.join('\n').toStdString();
    };
    EXPECT_NE(tags(before).find("This is page 2"), std::string::npos);
    EXPECT_EQ(tags(after), tags(before));
    EXPECT_EQ(Ask("tiffcmp", { before, after }), "Directory 1:\nDirectory 2:\n"); // and no differing pixels
}

TEST(TiffPageFiles, AreDeletedInFiles)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("pages.tif");
    const QByteArray file = MakeTiff({ std::endian::big, false }, 4);
    ASSERT_TRUE(IEReplaceFile(path, file));
    EXPECT_EQ(IEDeleteTIFFPages(path, std::array { 1, 3, 9 }), 2);
    EXPECT_EQ(DescribeTiff(Content(path)), DescribeTiff(file, { 0, 2 }));
    EXPECT_EQ(IEDeleteTIFFPageFile(path, 2), 2);

    const QByteArray left = Content(path);
    EXPECT_EQ(IEDeleteTIFFPages(path, std::array { 0, 1 }), 0) << "a file needs a page";
    EXPECT_EQ(Content(path), left);
}
