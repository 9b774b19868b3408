#include "suite/metadata/PictureFile.h"

#include "suite/metadata/MetadataEdit.h"
#include "tests/controls/files/Fixture.h"

#include <QImage>
#include <QRandomGenerator>

TEST(PictureFile, IsKnownByMoreThanItsName)
{
    const struct
    {
        const char* Case;
        std::function<void(const TTestFolder& folder)> Change; // of "2.jpg", beside "3.jpg"
        QString Found; // empty: nowhere
        bool IsUntouched = false;
    } cases[] = {
        { "nothing happened", [](const TTestFolder&) {}, "2.jpg", true },
        { "its metadata were written",
            [](const TTestFolder& folder) {
                EXPECT_EQ(WriteMetadata(folder.Path("2.jpg"), { { "Artist", "me" }, { "City", "Rome" } }), "");
            },
            "2.jpg" },
        { "another program renumbered the files",
            [](const TTestFolder& folder) {
                QFile::rename(folder.Path("2.jpg"), folder.Path("1.jpg"));
                QFile::rename(folder.Path("3.jpg"), folder.Path("2.jpg"));
            },
            "1.jpg", true },
        { "another picture was saved over it",
            [](const TTestFolder& folder) { folder.Write("2.jpg", folder.Read("3.jpg")); }, "" },
        { "it was deleted", [](const TTestFolder& folder) { QFile::remove(folder.Path("2.jpg")); }, "" },
    };
    for (const auto& [name, change, found, isUntouched] : cases) {
        SCOPED_TRACE(name);
        const TTestFolder folder;
        TPictureFile file(folder.WritePicture("2.jpg", { 40, 30 }, Qt::green));
        folder.WritePicture("3.jpg", { 40, 30 }, Qt::blue);
        change(folder);
        EXPECT_EQ(file.Find(), !found.isEmpty());
        EXPECT_EQ(file.IsUntouched(), isUntouched);
        EXPECT_EQ(file.Path(), folder.Path(found.isEmpty() ? "2.jpg" : found));
    }
}

TEST(PictureFile, OneThatWasReadHalfTakesMetadataOnceItIsWhole)
{
    const TTestFolder folder;
    const auto makePhoto = [&folder](quint32 seed) {
        QRandomGenerator random(seed);
        QImage noise(800, 600, QImage::Format_RGB32);
        random.fillRange(reinterpret_cast<quint32*>(noise.bits()), 800 * 600);
        EXPECT_TRUE(noise.save(folder.Path("made.jpg")));
        return folder.Read("made.jpg");
    };
    const QByteArray photo = makePhoto(1), other = makePhoto(2);
    const QString path = folder.Write("a.jpg", photo.first(photo.size() / 2));
    TPictureFile half(path);
    folder.Write("a.jpg", other);
    EXPECT_FALSE(half.FindForMetadata());
    folder.Write("a.jpg", photo);
    EXPECT_EQ(WriteMetadata(path, { { "Artist", "me" } }), "");
    EXPECT_TRUE(half.FindForMetadata());
    EXPECT_FALSE(half.Find()); // its pixels are others

    folder.Write("a.jpg", photo.first(photo.size() / 20)); // other photos may begin so, too
    TPictureFile begun(path);
    folder.Write("a.jpg", photo);
    EXPECT_FALSE(begun.FindForMetadata());
}

TEST(PictureFile, IsTheOneThatWasReadThoughOthersExchangeNames)
{
    const TTestFolder folder;
    const QString one = folder.WritePicture("1.png", { 40, 30 }, Qt::green),
                  other = folder.WritePicture("2.png", { 40, 30 }, Qt::blue);
    for (int i = 0; i < 10; ++i) {
        QImage picture;
        TPictureFile file;
        {
            const TExchange names(one, other);
            file = TPictureFile::With(one, [&] {
                QFile opened(one);
                EXPECT_TRUE(opened.open(QIODevice::ReadOnly) && picture.load(&opened, "png"));
                return IEStampOfFile(opened.handle());
            });
        }
        if (file.Find()) // so many moves may be forgotten
            ASSERT_EQ(picture.pixelColor(5, 5), QImage(file.Path()).pixelColor(5, 5)) << i;
    }
}

TEST(PictureFile, FollowsOnlyMovesThatCameAfterItWasRead)
{
    const TTestFolder folder;
    const QString one = folder.Path("1.jpg"), two = folder.WritePicture("2.jpg", { 40, 30 }, Qt::green),
                  three = folder.WritePicture("3.jpg", { 40, 30 }, Qt::blue);
    TPictureFile before(two);
    QFile::rename(two, one);
    QFile::rename(three, two);
    TPictureFile after(two);
    folder.WritePicture("2.jpg", { 40, 30 }, Qt::red); // before anybody is told
    const QObject windows;
    QObject::connect(&MovedFiles(), &TMovedFiles::Moved, &windows, [&](const TFileMoves& moves) {
        EXPECT_TRUE(before.Follow(moves));
        EXPECT_FALSE(after.Follow(moves));
    });
    MovedFiles().Tell({});
    EXPECT_EQ(before.Path(), one);
    EXPECT_EQ(after.Path(), two);
}
