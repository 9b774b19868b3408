#include "Files.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/registry/FrameCount.h"
#include "imaging/io/settings/IOSettings.h"
#include "tests/support/Setting.h"

#include <QDataStream>

#include <zlib.h>

namespace {

struct TMember
{
    QByteArray Name, Content;
    quint32 Mode = 0100644;
};

// Stored, after PKWARE's APPNOTE.
QByteArray Zip(const std::vector<TMember>& members)
{
    TIEMemoryStream files, directory;
    const auto put = [](QIODevice& device, auto... numbers) {
        QDataStream stream(&device);
        stream.setByteOrder(QDataStream::LittleEndian);
        (stream << ... << numbers);
    };
    for (const auto& [name, content, mode] : members) {
        const auto size = quint32(content.size());
        const auto common = [&](QIODevice& device) {
            put(device, quint16(10), quint16(0x800), quint16(0), 0x58210000u,
                quint32(crc32(0, reinterpret_cast<const Bytef*>(content.data()), size)), size, size,
                quint16(name.size()), quint16(0));
        };
        put(directory, 0x02014B50u, quint16(0x031E));
        common(directory);
        put(directory, quint16(0), 0u, mode << 16, quint32(files.pos()));
        directory.write(name);
        put(files, 0x04034B50u);
        common(files);
        files.write(name + content);
    }
    const auto count = quint16(members.size());
    put(directory, 0x06054B50u, 0u, count, count, quint32(directory.size()), quint32(files.size()), quint16(0));
    return files.data() + directory.data();
}

QByteArray Album()
{
    return Zip({ { "a.png", FileOfWidth(1) }, { "sub/", "", 040755 }, { "sub/bär.gif", FileOfWidth(2, ioGIF) },
        { "c.txt", "words" } });
}

// One page of a directory, and files that aren't compressed.
QByteArray Chm(const std::vector<TMember>& members, int32_t nextPage = -1)
{
    constexpr int PageSize = 4096, Start = 0x78, HeaderSize = 0x54;
    QByteArray entries, contents;
    const auto number = [](qsizetype value) {
        return QByteArray().append(char(0x80 | value >> 14)).append(char(0x80 | value >> 7)).append(char(value & 0x7F));
    };
    for (const auto& [name, content, mode] : members) {
        entries += char(name.size()) + name + '\0' + number(contents.size()) + number(content.size());
        contents += content;
    }
    QByteArray file;
    QDataStream stream(&file, QIODevice::WriteOnly);
    stream.setByteOrder(QDataStream::LittleEndian);
    const auto skip = [&](int count) { stream.writeRawData(QByteArray(count, '\0').constData(), count); };
    stream.writeRawData("ITSF", 4);
    stream << 3 << 0x60 << 1;
    skip(0x28);
    stream << qint64(0x60) << qint64(0x18) << qint64(Start) << qint64(HeaderSize + PageSize)
           << qint64(Start + HeaderSize + PageSize);
    skip(0x18);
    stream.writeRawData("ITSP", 4);
    stream << 1 << HeaderSize << 10 << PageSize << 2 << 1 << -1 << 0 << 0 << 1;
    skip(0x28);
    stream.writeRawData("PMGL", 4);
    stream << int(PageSize - 20 - entries.size()) << 0 << -1 << nextPage;
    return file + entries + QByteArray(PageSize - 20 - entries.size(), '\0') + contents;
}

using Archive = TFilesTest;

TEST_F(Archive, CompiledHelpFilesAreArchivesToo)
{
    const std::vector<TMember> members = { { "/#SYSTEM", "x" }, { "/a.png", FileOfWidth(1) },
        { "/sub/b.gif", FileOfWidth(2, ioGIF) } };
    const QString file = Write("a.chm", Chm(members));
    ASSERT_TRUE(IO.LoadFromFile(file + "/sub/b.gif")) << IO.Error().toStdString();
    EXPECT_EQ(Width(), 2);
    EXPECT_EQ(IO.Params().ImageCount, 2);
    EXPECT_TRUE(IO.LoadFromFileZIP(file, 0));
    EXPECT_EQ(Width(), 1);

    for (const int size : { 4, 0x60, 0x100, 4500 }) // cut anywhere
        EXPECT_FALSE(IO.LoadFromFileZIP(Write("b.chm", Chm(members).first(size)), 1));
    EXPECT_FALSE(IO.LoadFromFileZIP(Write("b.chm", Chm(members, 0)), 0)); // the page follows itself
}

TEST_F(Archive, EntriesLoadByIndexOrPath)
{
    const QString file = Write("a.zip", Album());
    EXPECT_EQ(IEGetFileFramesCount(file), 3);
    EXPECT_FALSE(IsKnownImageFormat(file));
    for (const char* entry : { "::1", "/sub/bär.gif", "\\sub\\bär.gif" }) {
        IO.Params().ImageIndex = 0;
        ASSERT_TRUE(IO.LoadFromFile(file + entry)) << IO.Error().toStdString();
        EXPECT_EQ(Width(), 2);
        EXPECT_EQ(IO.Params().FileType, ioGIF);
        EXPECT_EQ(IO.Params().ImageCount, 3);
    }
    EXPECT_EQ(IO.Seek(ieioSeekPrior), 0);
    EXPECT_EQ(Width(), 1);
    EXPECT_FALSE(IO.LoadFromFile(file + "/absent.png"));
    EXPECT_FALSE(IO.LoadFromFileZIP(file, 2));
    EXPECT_FALSE(IO.ParamsFromFile(file + "/a.png"));

    ASSERT_TRUE(IO.LoadFromFileZIP(file, 0));
    Write("a.zip", Zip({ { "a.png", FileOfWidth(9) } }));
    ASSERT_TRUE(IO.LoadFromFileZIP(file, 0));
    EXPECT_EQ(Width(), 9);
    EXPECT_FALSE(IO.LoadFromBuffer(Zip({ { "inner.zip", Album() } })));
    EXPECT_FALSE(IO.LoadFromFileZIP(Write("b.zip", "no archive")));
}

TEST_F(Archive, APictureWithoutABackgroundLeavesThatOfTheHub)
{
    qputenv("XDG_CACHE_HOME", Path("cache").toUtf8());
    QImage image(200, 100, QImage::Format_RGB32);
    image.fill(Qt::red);
    ASSERT_TRUE(image.save(Path("a.png")));
    const QString file = Write("a.zip", Zip({ { "a.png", Read("a.png") } }));
    IO.SetBackground(clWhite);
    ASSERT_TRUE(IO.LoadFromFileZIP(file, 0));
    EXPECT_EQ(IO.Background(), clWhite);
    ASSERT_TRUE(IO.LoadThumbnailFromExplorer(Path("a.png"), 100, 100));
    EXPECT_EQ(IO.Background(), clWhite);
}

TEST_F(Archive, FramesEndAtWhatIsNoImage)
{
    EXPECT_FALSE(MIO.LoadFromBuffer(Album()));
    ASSERT_EQ(MIO.IEMBitmap()->Count(), 2);
    EXPECT_EQ(MIO.Params(1)->Filename, "sub/bär.gif");
    EXPECT_EQ(MIO.IEMBitmap()->Frame(1).Entry.EditDate.date(), QDate(2024, 1, 1));

    struct TGrid : TIEIOMView
    {
        TIEMultiBitmap Frames;
        TIEMultiBitmap& IOFrames() override { return Frames; }
        std::vector<int> IOSelectedImages() const override { return { 0 }; }
    } grid;
    TZidarUdMIO hub(grid);
    hub.LoadFromFile(Write("a.zip", Album()));
    grid.Frames.Move(1, 0);
    ASSERT_TRUE(hub.ExtractFromFileZIP(Path("a.zip"), hub.SelectedEntries(), Path("out"), false));
    EXPECT_EQ(QDir(Path("out")).entryList(QDir::Files), QStringList("bär.gif"));
}

TEST_F(Archive, NothingIsExtractedOutsideTheFolder)
{
    ASSERT_TRUE(IO.ExtractFromFileZIP(Write("a.zip", Album()), -1, Path("out")));
    EXPECT_EQ(Read("out/sub/bär.gif"), FileOfWidth(2, ioGIF));
    ASSERT_TRUE(QFile::link(Path(""), Path("out/up")));
    for (const TMember& evil : { TMember { "../x", "x" }, { "sub\\..\\..\\x", "x" }, { Path("x").toUtf8(), "x" },
             { "up/x", "x" }, { "link", "..", 0120777 } }) {
        EXPECT_FALSE(IO.ExtractFromFileZIP(Write("b.zip", Zip({ { "first", "1" }, evil })), -1, Path("out")))
            << evil.Name.constData();
        EXPECT_FALSE(QFile::exists(Path("x")) || QFile::exists(Path("out/first")));
    }
    QByteArray damaged = Zip({ { "c.txt", "other" } });
    EXPECT_FALSE(IO.ExtractFromFileZIP(Write("b.zip", damaged.replace("other", "OTHER")), 0, Path("out")));
    EXPECT_EQ(Read("out/c.txt"), "words");
}

TEST_F(Archive, AnEntryIsHeldToTheBudget)
{
    const auto base = WithSetting(IEIOSettings().DecodingBudgetBase, 1000);
    const auto share = WithSetting(IEIOSettings().DecodingBudgetPerByte, 0);
    EXPECT_FALSE(IO.LoadFromBuffer(Zip({ { "a.png", FileOfWidth(1) + QByteArray(2000, 0) } })));
    EXPECT_EQ(IO.Failure().Kind, iefkOverBudget);
}

} // namespace
