#include "controls/files/thumbnails/ThumbnailMaker.h"

#include "tests/controls/files/Fixture.h"

#include <QDirIterator>

#include <semaphore>

namespace {

QStringList StoredFiles(const TTestFolder& folder)
{
    QStringList files;
    for (QDirIterator found(folder.Path(), QDir::Files, QDirIterator::Subdirectories); found.hasNext();)
        files.push_back(found.next());
    return files;
}

TThumbnail Picture(QColor color, int edge = 100)
{
    TThumbnail thumbnail;
    thumbnail.Image = QImage(edge, edge, QImage::Format_RGB32);
    thumbnail.Image.fill(color);
    thumbnail.Facts.Size = { 4000, 3000 };
    thumbnail.Facts.Camera = "Camera";
    thumbnail.Facts.Rating = 4;
    return thumbnail;
}

TThumbnailCache::TKey Key(const QString& path, qint64 modified = 1, qint64 created = 7)
{
    return { path, modified, 10, created, 160 };
}

} // namespace

TEST(ThumbnailCache, GivesBackWhatWasSavedUnlessAnythingDiffers)
{
    TTestFolder folder;
    TThumbnailCache cache(folder.Path());
    cache.Save(Key("/a.jpg"), Picture(Qt::blue));
    TThumbnail loaded;
    ASSERT_TRUE(TThumbnailCache(folder.Path()).Load(Key("/a.jpg"), loaded));
    EXPECT_EQ(loaded.Image.size(), QSize(100, 100));
    EXPECT_GT(loaded.Image.pixelColor(50, 50).blue(), 240);
    EXPECT_EQ(loaded.Facts.Size, QSize(4000, 3000));
    EXPECT_EQ(loaded.Facts.Rating, 4);
    EXPECT_FALSE(cache.Load(Key("/a.jpg", 2), loaded));
    EXPECT_FALSE(cache.Load(Key("/a.jpg", 1, 8), loaded)); // another file has its name now
    EXPECT_FALSE(cache.Load(Key("/b.jpg"), loaded));
    cache.Save(Key("/a.jpg", 2), Picture(Qt::green)); // it was cropped, say
    EXPECT_EQ(StoredFiles(folder).size(), 1);
    cache.Save(Key("/b.jpg"), Picture(Qt::green));
    cache.Forget("/a.jpg");
    EXPECT_FALSE(cache.Load(Key("/a.jpg", 2), loaded));
    EXPECT_TRUE(cache.Load(Key("/b.jpg"), loaded));
    TThumbnailCache().Forget("/b.jpg");
}

TEST(ThumbnailCache, IgnoresDamagedFiles)
{
    TTestFolder folder;
    TThumbnailCache cache(folder.Path());
    cache.Save(Key("/a.jpg"), Picture(Qt::blue));
    QStringList files = StoredFiles(folder);
    ASSERT_EQ(files.size(), 1);
    QFile file(files[0]);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    QByteArray whole = file.readAll();
    TThumbnail loaded;
    for (qsizetype size : { whole.size() / 2, qsizetype(7), qsizetype(0) }) {
        ASSERT_TRUE(file.resize(size));
        EXPECT_FALSE(cache.Load(Key("/a.jpg"), loaded)) << size;
    }
}

TEST(ThumbnailCache, StaysBelowItsLimitAndClearsOnlyItsOwn)
{
    TTestFolder folder;
    folder.Write("notes.txt");
    folder.Write("ab/mine.txt");
    folder.Write("album/old.thumbnail"); // older than all of the cache
    TThumbnailCache cache(folder.Path(), 20000);
    for (int i = 0; i < 40; ++i)
        cache.Save(Key(QString::number(i)), Picture(QColor::fromHsv(i * 9, 255, 255), 200));
    EXPECT_EQ(StoredFiles(folder).size(), 43);
    // A new start looks at what has gathered.
    TThumbnailCache again(folder.Path(), 20000);
    again.Save(Key("one more"), Picture(Qt::blue));
    qint64 total = 0;
    for (const QString& file : StoredFiles(folder))
        total += QFileInfo(file).size();
    EXPECT_LE(total, 20000);
    again.Clear();
    EXPECT_EQ(StoredFiles(folder).size(), 3);
}

TEST(ThumbnailMaker, MakesTheFirstFirstAndDropsWhatIsNoLongerWanted)
{
    TThumbnailMaker maker;
    std::mutex lock;
    QStringList made;
    std::counting_semaphore<> gate(0);
    maker.SetSource([&](const TThumbnailRequest& request, const std::atomic<bool>&) {
        gate.acquire();
        std::lock_guard guard(lock);
        made.push_back(request.Path);
        return Picture(Qt::green);
    });
    maker.SetBox({ 100, 100 });
    std::vector<TThumbnailMaker::TWish> many;
    for (int i = 0; i < 100; ++i)
        many.push_back({ QStringLiteral("far%1").arg(i), 1, 1 });
    maker.SetWishes(many);
    // Every thread waits for the gate now; then the user scrolls elsewhere.
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    maker.SetWishes({ { "near0", 1, 1 }, { "near1", 1, 1 } });
    gate.release(200);
    ASSERT_TRUE(WaitFor([&] { return maker.Idle(); }));
    EXPECT_NE(maker.Find({ "near0", 1, 1 }), nullptr);
    EXPECT_NE(maker.Find({ "near1", 1, 1 }), nullptr);
    EXPECT_LE(made.size(), 10 + 2); // those under way, and the two
}

TEST(ThumbnailMaker, AnOldThumbnailServesForTheSamePictureOnly)
{
    TThumbnailMaker maker;
    maker.SetSource([](const TThumbnailRequest&, const std::atomic<bool>&) { return Picture(Qt::green); });
    maker.SetBox({ 100, 100 });
    maker.SetWishes({ { "a", 1, 1, 7, 1 } });
    ASSERT_TRUE(WaitFor([&] { return maker.Idle(); }));
    EXPECT_TRUE(maker.Find({ "a", 2, 2, 7, 2 }));
    EXPECT_FALSE(maker.Find({ "a", 1, 1, 8, 1 })); // another one has got the name
}

TEST(ThumbnailMaker, AnotherFileIsNeverReadForTheOneThatIsMeant)
{
    TTestFolder folder, cache;
    const QString path = folder.WritePicture("a.png", { 40, 20 });
    const quint64 number = IEIdOfFile(path).Number;
    TThumbnailMaker maker;
    maker.SetManager({ .StorageRepositoryFolder = cache.Path() });
    maker.SetBox({ 100, 100 });
    int outdated = 0;
    QObject::connect(&maker, &TThumbnailMaker::Outdated, &maker, [&outdated] { ++outdated; });
    for (const quint64 wanted : { number + 1, number }) {
        maker.SetWishes({ { path, 1, 1, wanted, 1, false, wanted } });
        ASSERT_TRUE(WaitFor([&] { return maker.Idle() && outdated == 1; }));
        EXPECT_EQ(maker.Find({ path, 1, 1, wanted }) != nullptr, wanted == number);
        EXPECT_EQ(StoredFiles(cache).size(), wanted == number);
    }
}

TEST(ThumbnailMaker, IsNotMisledByThoseWhoExchangeNames)
{
    TTestFolder folder;
    const QString red = folder.WritePicture("a.png", { 40, 20 }),
                  green = folder.WritePicture("b.png", { 40, 20 }, Qt::green);
    const quint64 number = IEIdOfFile(red).Number;
    TThumbnailMaker maker;
    maker.SetBox({ 100, 100 });
    const TExchange other(red, green);
    int made = 0;
    for (int i = 0; i < 300; ++i) {
        const TThumbnailMaker::TWish wish { red, i, 1, number, 1, false, number };
        maker.SetWishes({ wish });
        ASSERT_TRUE(WaitFor([&] { return maker.Idle(); }));
        if (const TThumbnail* one = maker.Find(wish)) {
            ++made;
            ASSERT_EQ(one->Image.pixelColor(5, 5), QColor(Qt::red)) << i;
        }
    }
    EXPECT_GT(made, 0);
}

TEST(ThumbnailMaker, ADamagedFileDoesNotStopTheOthers)
{
    TTestFolder folder;
    TTestFolder cache;
    QString good = folder.WritePicture("good.png", { 400, 200 });
    QString cut = folder.Write("cut.png", folder.Read("good.png").left(60));
    QString text = folder.Write("notes.txt");
    TThumbnailMaker maker;
    maker.SetManager({ .StorageRepositoryFolder = cache.Path() });
    maker.SetBox({ 100, 100 });
    maker.SetWishes({ { cut, 1, 1 }, { text, 1, 1 }, { good, 1, 1 } });
    ASSERT_TRUE(WaitFor([&] { return maker.Idle(); }));
    const TThumbnail* made = maker.Find({ good, 1, 1 });
    ASSERT_TRUE(made);
    EXPECT_EQ(made->Image.size(), QSize(100, 50));
    EXPECT_EQ(made->Facts.Size, QSize(400, 200));
    EXPECT_TRUE(maker.Find({ cut, 1, 1 })->Image.isNull());
    EXPECT_FALSE(maker.Find({ cut, 1, 1 })->Error.isEmpty());
    EXPECT_TRUE(maker.Find({ text, 1, 1 })->Error.isEmpty()); // no picture at all, so no damaged one
    EXPECT_EQ(StoredFiles(cache).size(), 1);
}
