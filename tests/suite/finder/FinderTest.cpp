#include "suite/finder/FindFile.h"
#include "suite/finder/Masks.h"

#include <QDir>
#include <QTemporaryDir>
#include <QTest>

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/xattr.h>

namespace {

class Finder : public testing::Test
{
protected:
    Finder() { fFinder.Criteria.Files.Location = fFolder.path(); }

    QByteArray Put(const QString& name, const QByteArray& content = {})
    {
        QFile file(fFolder.filePath(name));
        QDir().mkpath(QFileInfo(file).path());
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
        return QFile::encodeName(file.fileName());
    }

    std::string Found(bool sorted = true)
    {
        QStringList names;
        fFinder.OnFileMatch = [&](const TFileDetails& file) {
            names.append((file.Location + file.Name).mid(fFolder.path().size() + 1));
        };
        fFinder.Execute();
        if (sorted)
            names.sort();
        return names.join(' ').toStdString();
    }

    QTemporaryDir fFolder;
    TFindFile fFinder;
};

TEST(Masks, FitTextsAndNames)
{
    for (auto [text, mask, fits] : std::initializer_list<std::tuple<QString, QString, bool>> { { "abc", "a?c", true },
             { "abc", "A*", true }, { "ab", "ab?", true }, { "a.txt", "*?.txt", true }, { "abc", "ab", false },
             { "Ärger", "är*R", true }, { "İZMİR ISPARTA", "izmir ısparta", true }, { "abab", "*ab", true },
             { "A\u0308pfel", "äpfel", true }, { "カ\u3099レー\u30B7\u3099", "ガレージ", true },
             { "\u1112\u1161\u11AB국", "한*", true }, { "آلة", "\u0627\u0653*", true }, { "カ", "ガ", false },
             { "a", "", false }, { QString(300, 'a'), "*a*a*a*a*a*a*a*a*a*b", false } })
        EXPECT_EQ(WildcardMatch(text, mask), fits) << qPrintable(mask);
    EXPECT_TRUE(NameFitsMask(u"README", u"read*.*"));
    EXPECT_TRUE(NameFitsMask(u"README", u"*."));
    EXPECT_FALSE(NameFitsMask(u"README.txt", u"*."));
}

TEST(Criteria, PlanTheWalk)
{
    TFileCriteria files;
    files.FileName = "*.jpg; *.png;*.JPG";
    files.Subfolders = false;
    files.Location = "/a;/a/; 2-4>/A ;x-3>/b>c;" + LocationOfFolder("/odd;\"name\" ");
    files.Paths = QStringList { " ", ">/a/*.gif" };
    QStringList plan;
    for (const TTargetPath& t : files.TargetPaths().Items)
        plan << QString("%1 %2 %3 %4-%5")
                    .arg(t.Folder, t.FileMasks.join(','))
                    .arg(t.Recursive)
                    .arg(t.MinLevel)
                    .arg(t.MaxLevel);
    EXPECT_EQ(plan.join('|').toStdString(),
        "/a/ *.jpg,*.png,*.gif 1 0-0|/A/ *.jpg,*.png 1 2-4|/b>c/ *.jpg,*.png 1 0-3|/odd;\"name\" / *.jpg,*.png 0 0-0");
}

TEST(Criteria, TheFirstFilterThatFitsDecides)
{
    TFileCriteria files;
    files.Filters = QStringList { "", ">*keep*", "<*.tmp", "*." };
    EXPECT_TRUE(files.Matches("/keep/", "x.tmp"));
    EXPECT_FALSE(files.Matches("/", "y.TMP"));
    EXPECT_TRUE(files.Matches("/", "z.jpg"));
    EXPECT_FALSE(files.Matches("/a.b/", "README"));
}

TEST(Criteria, JudgeAttributesAndTimes)
{
    TAttributesCriteria attributes;
    EXPECT_FALSE(attributes.Matches(0x22));
    attributes.SetAttributeStatus(faHidden, fsAnySet);
    attributes.SetAttributeStatus(faSystem, fsAnySet);
    EXPECT_TRUE(attributes.Matches(0x22));
    EXPECT_FALSE(attributes.Matches(0x20));

    TDateTimeCriteria times;
    auto matches = [&](int day, QTime time) {
        return times.Matches(0, QDateTime(QDate(2020, 7, day), time).toMSecsSinceEpoch(), 0);
    };
    times.ModifiedBefore = EncodeDateTime(QDate(2020, 7, 5), {});
    EXPECT_TRUE(matches(5, QTime(23, 59)));
    EXPECT_FALSE(matches(6, QTime(0, 0)));
    times.ModifiedAfter = EncodeDateTime({}, QTime(12, 10));
    EXPECT_TRUE(matches(2, QTime(12, 10)));
    EXPECT_FALSE(matches(3, QTime(11, 0)));
}

TEST_F(Finder, FindsPhrases)
{
    struct TCase
    {
        QByteArray Content;
        QString Phrase;
        TContentSearchOptions Options;
        bool Found;
    };
    std::vector<TCase> cases = { { "aab", "ab", {}, true }, { "abc", "ABC", {}, true },
        { "abc", "ABC", csoCaseSensitive, false }, { "", "a", {}, false },
        { "\xEF\xBB"
          "A",
            "ï»a", {}, true },
        { "cats cat's", "cat", csoWholeWord, true }, { "cats concatenate", "cat", csoWholeWord, false },
        { "écat caté", "cat", csoWholeWord, false },
        { "\xEF\xBB\xBF"
          "cat—",
            "cat", csoWholeWord, true },
        { "CAF\xC9", "café", {}, true }, { "café", "café", {}, true },
        { QByteArray("\xFF\xFE\xC4\0b\0", 6), "äB", csoWholeWord, true },
        { QByteArray("\xFE\xFF\0a\0b\0", 7), "ab", csoWholeWord, true },
        { QByteArray("\xFE\xFF"
                     "a\0b\0",
              6),
            "b", {}, false } };
    for (int before = 61'410; before < 61'445; before++) {
        cases.push_back({ QByteArray(before, ' ') + "cat", "cat", csoWholeWord, true });
        cases.push_back({ QByteArray(before, ' ') + "cats scat" + QByteArray(40, ' '), "cat", csoWholeWord, false });
    }
    for (const TCase& one : cases)
        EXPECT_EQ(FileContainsPhrase(Put("file", one.Content), BuildPhraseVariants(one.Phrase), one.Options), one.Found)
            << one.Content.trimmed().toStdString() << one.Content.size();

    Put("file", "cat");
    ASSERT_EQ(mkfifo(qPrintable(fFolder.filePath("pipe")), 0600), 0);
    fFinder.Criteria.Content.SetPhrase("cat");
    EXPECT_EQ(Found(), "file");
}

TEST_F(Finder, WalksInOrderAndWithinLevels)
{
    for (const char* name : { "a.png", "b.JPG", "s/c.jpg", "s/t/d.jpg", ".hidden/e.jpg", "s/t/f.txt" })
        Put(name);
    QFile::link(fFolder.path(), fFolder.filePath("s/up"));
    fFinder.Criteria.Files.FileName = "*.jpg;*.png;b*";
    EXPECT_EQ(Found(false), "b.JPG a.png s/c.jpg s/t/d.jpg");

    fFinder.OnFolderChange = [&](const QString& folder, TFolderIgnore& ignore) {
        fFinder.Execute();
        if (folder.endsWith("/s/"))
            ignore = fiJustThis;
    };
    EXPECT_EQ(Found(), "a.png b.JPG s/t/d.jpg");

    fFinder.OnFolderChange = nullptr;
    fFinder.Criteria.Files.Location = "2-2>" + fFolder.path();
    fFinder.Criteria.Attributes.SetAttributeStatus(faHidden, fsIgnore);
    EXPECT_EQ(Found(), ".hidden/e.jpg s/c.jpg");
}

TEST_F(Finder, ReadsAFolderOnceThatLinksLeadTo)
{
    Put("photos/a.jpg");
    QFile::link(fFolder.filePath("photos"), fFolder.filePath("favorites"));
    Put("albums/b.jpg");
    QFile::link(fFolder.filePath("photos"), fFolder.filePath("albums/2026"));
    fFinder.Criteria.Files.FileName = "*.jpg";
    const QString found = QString::fromStdString(Found());
    EXPECT_TRUE(found.count(u"a.jpg") == 1 && found.count(u"b.jpg") == 1) << qPrintable(found);
}

TEST_F(Finder, StaysOutOfTheKernelsFolders)
{
    Put("a");
    QFile::link("/proc/sys/kernel", fFolder.filePath("proc"));
    if (QFile::exists("/sys/kernel"))
        QFile::link("/sys/kernel", fFolder.filePath("sys"));
    fFinder.Criteria.Files.MaxLevel = 3;
    EXPECT_EQ(Found(), "a");
}

TEST_F(Finder, ReadsAttributesFromTheDisk)
{
    chmod(Put("locked").constData(), 0444);
    QFile::resize(Put("sparse"), 1 << 20);
    QFile::link("locked", fFolder.filePath("link"));
    auto with = [&](TFileAttribute attribute) {
        fFinder.Criteria.Attributes.Clear();
        fFinder.Criteria.Attributes.SetAttributeStatus(attribute, fsSet);
        return Found();
    };
    EXPECT_EQ(with(faReadonly), "link locked");
    EXPECT_EQ(with(faSparseFile), "sparse");
    EXPECT_EQ(with(faReparsePoint), "link");
    if (setxattr(Put("system").constData(), "user.DOSATTRIB", "0x4", 3, 0) == 0) {
        EXPECT_EQ(with(faSystem), "system");
        EXPECT_EQ(with(faArchive), "link locked sparse");
    }
}

TEST_F(Finder, EndsAfterAStopAFailureOrItsOwnEnd)
{
    for (int i = 0; i < 300; i++)
        Put(QString("%1/%2").arg(i % 7).arg(i));
    int matches = 0, ends = 0;
    fFinder.OnSearchFinish = [&] { ends++; };
    fFinder.OnFileMatch = [&](const TFileDetails&) { matches++, fFinder.Abort(); };
    fFinder.Execute();
    EXPECT_EQ(matches, 1);
    EXPECT_TRUE(fFinder.Aborted());

    fFinder.AcceptFile = [](const TFileDetails&) -> bool { throw std::runtime_error("No."); };
    EXPECT_THROW(fFinder.Execute(), std::runtime_error);
    EXPECT_EQ(ends, 2);

    QString reason;
    fFinder.Threaded = true;
    fFinder.OnFailure = [&](const QString& text) { reason = text; };
    fFinder.Execute();
    EXPECT_TRUE(QTest::qWaitFor([&] { return ends == 3; }, 60000));
    EXPECT_EQ(reason, "No.");

    auto doomed = std::make_unique<TFindFile>();
    doomed->Criteria = fFinder.Criteria;
    doomed->Threaded = true;
    doomed->OnSearchFinish = [&] { ends++; };
    doomed->Execute();
    doomed.reset();
    QCoreApplication::processEvents();
    EXPECT_EQ(ends, 3);
}

} // namespace
