#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/hub/IO.h"

#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

QByteArray ContentOf(const QString& path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

} // namespace

TEST(Injection, RatingOfAJpegWithoutEXIF)
{
    QTemporaryDir folder;
    const QString path = folder.filePath("photo.jpg");
    TIEBitmap bitmap(64, 48);
    EXPECT_TRUE(TZidarUdIO(bitmap).SaveToFile(path));
    const QByteArray before = ContentOf(path);
    constexpr qsizetype BehindJFIF = 20;

    TZidarUdIO io;
    ASSERT_TRUE(io.ParamsFromFile(path));
    io.Params().EXIF_XPRating = 4;
    io.Params().EXIF_HasEXIFData = true;
    ASSERT_TRUE(io.InjectJpegEXIF(path)) << io.Error().toStdString();
    const QByteArray after = ContentOf(path);
    const qsizetype added = after.size() - before.size();
    ASSERT_GT(added, 10);
    EXPECT_EQ(after.first(BehindJFIF), before.first(BehindJFIF));
    EXPECT_EQ(after.sliced(BehindJFIF, 2), "\xFF\xE1");
    EXPECT_EQ(after.sliced(BehindJFIF + added), before.sliced(BehindJFIF));

    TZidarUdIO again;
    ASSERT_TRUE(again.ParamsFromFile(path));
    EXPECT_EQ(again.Params().EXIF_XPRating, 4);
}

TEST(Injection, FailureLeavesTheFileAlone)
{
    QTemporaryDir folder;
    const QString path = folder.filePath("broken.jpg");
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(QByteArray("\xFF\xD8\xFF\xE0\0\4ab\xFF\x05 and more", 19));
    file.close();
    const QByteArray before = ContentOf(path);

    TZidarUdIO io;
    int ends = 0;
    io.OnFinishWork = [&] { ++ends; };
    io.Params().IPTC_Info->AddStringItem(2, 25, "keyword");
    EXPECT_FALSE(io.InjectJpegIPTC(path));
    EXPECT_FALSE(io.Error().isEmpty());
    EXPECT_EQ(ends, 1);
    EXPECT_FALSE(io.InjectJpegIPTC(folder.filePath("missing.jpg"), path));
    EXPECT_EQ(ContentOf(path), before);
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files | QDir::Hidden), QStringList("broken.jpg"));
}
