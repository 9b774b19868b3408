#include "Files.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/view/View.h"
#include "platform/ByteReader.h"
#include "tests/support/Pictures.h"

#include <QCryptographicHash>
#include <QScopeGuard>
#include <QStandardPaths>
#include <QUrl>

namespace {

// A program with one section at address 0x1000, which holds one resource of each type, numbered 7.
QByteArray Program(const std::vector<std::pair<int, QByteArray>>& resources)
{
    constexpr uint32_t Section = 512, Subdirectory = 0x80000000;
    QByteArray file(Section + 16 + 8 * qsizetype(resources.size()), 0);
    const auto put = [&](size_t at, size_t value) { IEStoreLE32(file.data() + at, uint32_t(value)); };
    put(0, 0x5A4D), put(0x3C, 64), put(64, 0x4550), put(70, 1), put(84, 224), put(88, 0x10B), put(200, 0x1000);
    put(Section + 12, resources.size() << 16);
    for (size_t entry = Section + 16; const auto& [type, data] : resources) {
        const size_t at = size_t(file.size()), offset = at - Section;
        file += QByteArray(64, 0) + data;
        put(entry, size_t(type)), put(entry + 4, Subdirectory | offset), entry += 8;
        put(at + 12, 1 << 16), put(at + 16, 7), put(at + 20, Subdirectory | (offset + 24));
        put(at + 36, 1 << 16), put(at + 44, offset + 48);
        put(at + 48, 0x1000 + offset + 64), put(at + 52, size_t(data.size()));
    }
    put(324, 0x1000), put(328, size_t(file.size()) - Section), put(332, Section);
    return file;
}

using OtherSources = TFilesTest;

TEST_F(OtherSources, Resources)
{
    const QByteArray group = QByteArray::fromHex("000001000100 0000000001002000 10000000 0700");
    const QByteArray program = Program(
        { { 2, FileOfWidth(2, ioBMP).mid(14) }, { 3, FileOfWidth(3) }, { 10, FileOfWidth(4, ioBMP) }, { 14, group } });
    const QString file = Write("a.exe", program);
    EXPECT_TRUE(IO.LoadFromResource(file, "Bitmap", "7", ioBMP) && Width() == 2);
    EXPECT_TRUE(IO.LoadFromResource(file, ietrGroupIcon, 0) && Width() == 3);
    EXPECT_TRUE(IO.LoadFromResource(file, "#10", "#7", ioBMP) && Width() == 4);
    EXPECT_FALSE(IO.Params().IsResource);
    EXPECT_FALSE(IO.LoadFromResource(file, ietrBitmap, 1));
    for (qsizetype i = 0; i < program.size(); ++i) {
        QByteArray damaged = program;
        damaged[i] = char(~damaged[i]);
        if (const TIEResourceExtractor all(damaged); const auto* found = all.Find(ietrGroupIcon, 0)) {
            EXPECT_LE(found->Data.size(), damaged.size());
        }
    }
}

TEST_F(OtherSources, TextForms)
{
    EXPECT_TRUE(IO.IEBitmap()->Allocate(16, 1, ie24RGB, clWhite));
    IO.IEBitmap()->SetPixels(0, 0, {});
    ASSERT_TRUE(IO.SaveToText(Path("logo.pas"), ioWBMP, ietfPascal));
    EXPECT_EQ(Read("logo.pas"),
        "const\r\n  logo_pas_Size = 6;\r\n  logo_pas : array [0..logo_pas_Size - 1] of byte = (\r\n"
        "    $00,$00,$10,$01,$7F,$FF);\r\n");
    ASSERT_TRUE(IO.SaveToText(Path("a"), ioWBMP, ietfHex));
    EXPECT_EQ(Read("a"), "\\\\ Size=6\r\n0x00,0x00,0x10,0x01,0x7F,0xFF\r\n");
    ASSERT_TRUE(IO.SaveToText(Path("a"), ioWBMP, ietfASCIIArt));
    EXPECT_FALSE(IO.SaveToText(Path("a"), ioCUR, ietfHex));
    EXPECT_EQ(Read("a"), "W" + QByteArray(15, ' ') + "\r\n");
    EXPECT_THROW(IO.LoadFromText(Path("a"), ietfHex), EIEException);

    *IO.IEBitmap() = NoisyPicture(9, 9);
    ASSERT_TRUE(IO.SaveToText(Path("a"), ioPNG, ietfHex));
    EXPECT_EQ(Read("a").split('\n')[1].size(), 15 * 5 + 1);
    ASSERT_TRUE(IO.SaveToText(Path("a"), ioPNG));
    EXPECT_EQ(Read("a").indexOf('\r'), 76);
    TZidarUdIO other;
    ASSERT_TRUE(other.LoadFromText(Path("a")));
    EXPECT_TRUE(SamePicture(*other.IEBitmap(), *IO.IEBitmap()));
}

TEST_F(OtherSources, SeekingLoadsOnlyAnotherPage)
{
    for (const int width : { 1, 2, 3 })
        MIO.IEMBitmap()->Add(NoisyPicture(width, 2));
    ASSERT_TRUE(MIO.SaveToFile(Path("a.tif")));
    TIEView view;
    int loads = 0;
    view.OnImageLoaded = [&] { ++loads; };
    EXPECT_EQ(view.IO().Seek(ieioSeekNext), -1);
    EXPECT_EQ(view.IO().Seek(ieioSeekFirst, Path("a.tif")), 0);
    for (const auto& [destination, index] :
        { std::pair(ieioSeekPrior, 0), { ieioSeekNext, 1 }, { ieioSeekLast, 2 }, { ieioSeekNext, 2 } }) {
        EXPECT_EQ(view.IO().Seek(destination), index);
        EXPECT_EQ(view.CurrentBitmap().Width(), index + 1);
    }
    EXPECT_EQ(loads, 3);
    view.OnImageSeek = [](auto, const QString&, int& index) { index = 1; };
    QFile file(Path("a.tif"));
    file.open(QIODevice::ReadOnly);
    EXPECT_EQ(view.IO().Seek(ieioSeekFirst, file), 1);
}

TEST_F(OtherSources, ThumbnailsComeFromTheDesktopElseFromTheFile)
{
    QStandardPaths::setTestModeEnabled(false);
    const auto restore = qScopeGuard([] { QStandardPaths::setTestModeEnabled(true); });
    qputenv("XDG_CACHE_HOME", Path("cache").toUtf8());
    *IO.IEBitmap() = NoisyPicture(400, 200);
    ASSERT_TRUE(IO.SaveToFile(Path("a.png")));
    ASSERT_TRUE(IO.LoadThumbnailFromExplorer(Path("a.png"), 10, 10));
    EXPECT_EQ(QSize(Width(), IO.IEBitmap()->Height()), QSize(98, 49));
    ASSERT_TRUE(IO.LoadThumbnailFromExplorer(Path("a.png"), 300, 300, iextCropToSquare | iextWantExactSize));
    EXPECT_EQ(QSize(Width(), IO.IEBitmap()->Height()), QSize(300, 300));

    const QString film = Write("a.wmv", "not even a video");
    EXPECT_FALSE(IO.LoadThumbnailFromExplorer(film, 128, 128));
    QImage stored(50, 40, QImage::Format_RGB32);
    stored.fill(Qt::red);
    stored.setText("Thumb::MTime", QString::number(QFileInfo(film).lastModified().toSecsSinceEpoch()));
    QDir().mkpath(Path("cache/thumbnails/normal"));
    const QByteArray hash = QCryptographicHash::hash(QUrl::fromLocalFile(film).toEncoded(), QCryptographicHash::Md5);
    ASSERT_TRUE(stored.save(Path("cache/thumbnails/normal/" + hash.toHex() + ".png")));
    ASSERT_TRUE(IO.LoadThumbnailFromExplorer(film, 128, 128));
    EXPECT_EQ(Width(), 50);
    EXPECT_EQ(IO.Params().FileType, ioWMV);
}

} // namespace
