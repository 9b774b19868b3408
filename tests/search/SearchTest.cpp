#include "search/main/SearchFilesForm.h"

#include "controls/commands/Occasion.h"
#include "controls/files/list/ListCommands.h"
#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/params/ExifValues.h"
#include "platform/DateTexts.h"
#include "platform/IniStore.h"
#include "platform/PlainDigits.h"
#include "search/options/Options.h"
#include "search/results/PreviewPanel.h"
#include "search/results/ResultList.h"
#include "search/rules/TypedDate.h"
#include "suite/launch/ListFiles.h"
#include "suite/metadata/ImageRecord.h"
#include "suite/picture/PictureView.h"
#include "tests/suite/Fixture.h"
#include "tests/support/Dialogs.h"
#include "tests/support/Messages.h"
#include "tests/support/Program.h"

#include <QComboBox>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QScrollBar>
#include <QTabWidget>
#include <QTest>

#include <sys/stat.h>

namespace {

class Search : public TSuiteTest
{
protected:
    Search()
    {
        TPictureView::Moment = 60000; // also on a busy machine, a small picture stands at once
        Options().Reset();
        Form = std::make_unique<TSearchFilesForm>();
        Form->Start({ Root });
    }

    template <typename TControl> TControl& Control(const char* name) { return *Form->findChild<TControl*>(name); }
    void Press(const char* button) { Control<QAbstractButton>(button).click(); }
    TResultList& List() { return Form->SearchResult(); }
    QString Put(const QString& name, const QByteArray& content = "x") { return Folder.Write("a;b/" + name, content); }

    QString Photo(const QString& name, const std::function<void(TIOParams&)>& describe = {})
    {
        const QString path = Folder.WritePicture("a;b/" + name, { 40, 30 });
        if (describe) {
            const TImageRecord record(path);
            record.Params().EXIF_HasEXIFData = true;
            describe(record.Params());
            EXPECT_TRUE(record.IO().InjectJpegEXIF(path) && record.IO().InjectJpegIPTC(path));
        }
        return path;
    }

    std::string Listed(bool sorted = true)
    {
        QStringList names;
        for (int row = 0; row < List().Count(); ++row)
            names += List().PathAt(row).mid(Root.size() + 1);
        if (sorted)
            names.sort();
        return names.join(' ').toStdString();
    }
    std::string Find()
    {
        Press("Button_Find");
        EXPECT_TRUE(WaitFor([&] { return !Form->Busy(); }));
        return Listed();
    }
    void ExpectSoon(const std::string& names)
    {
        WaitFor([&] { return Listed() == names; });
        EXPECT_EQ(Listed(), names);
    }
    void SetRule(size_t number, const QString& field, TRuleOperator test, const QString& value)
    {
        if (Options().Rules.PresentRows() == int(number))
            Press("AddRuleButton");
        TRuleOptions::TRow& row = Options().Rules.Rows[number];
        row.Field = int(RuleFieldLabels().indexOf(field));
        row.Operator = test;
        row.Value = value;
    }

    const QString Root = Folder.MakeFolder("a;b");
    std::unique_ptr<TSearchFilesForm> Form;
};

TEST_F(Search, FindsWhatThePagesSay)
{
    for (const char* name : { "a.jpg", "A.jpg", "note.txt", ".hidden.jpg", "film.mp4", "sub/c.png" })
        Put(name);
    QFile old(Put("sub/old.jpg", QByteArray(2048, 'x')));
    ASSERT_TRUE(old.open(QIODevice::Append));
    old.setFileTime(QDateTime(QDate(2020, 1, 1), QTime(23, 59)), QFile::FileModificationTime);
    EXPECT_EQ(Find(), "A.jpg a.jpg sub/c.png sub/old.jpg");
    EXPECT_TRUE(Control<QLabel>("StatusBar").text().startsWith("2 folder(s) searched and 4 file(s) found - "));
    EXPECT_EQ(List().SelectedRow(), 0);

    Options().Names.Location = Options().Names.Location.Value() + ';' + LocationOfFolder(Root + "/sub");
    Press("CheckBox_IncludeImagesOnly");
    Press("Hidden_attribute");
    Press("CheckBox_EnableFilters");
    Options().Names.Filters = QStringList { "*/a.*", "*.mp4" };
    EXPECT_EQ(Find(), ".hidden.jpg note.txt sub/c.png sub/old.jpg");

    Options().Names.Filename = "OL;c.png";
    EXPECT_EQ(Find(), "sub/c.png sub/old.jpg");
    Options().Names.Filename = "c.p";
    EXPECT_EQ(Find(), "sub/c.png");
    Options().Names.Filename = {};

    Options().DateSize.SizeMin = 2;
    EXPECT_EQ(Find(), "sub/old.jpg");
    Control<QTabWidget>("PageControl").setCurrentIndex(1);
    Press("Button_Reset");
    EXPECT_EQ(Find(), "note.txt sub/c.png sub/old.jpg");

    Press("RadioGroup_DateSelection1");
    Press("CheckBox_ToDate");
    auto& date = Control<QLineEdit>("DateTimePicker_ToDate");
    for (const char* typed : { "31 Dec 2019", "10 Feb 2020", "2020-01-01" }) {
        date.selectAll();
        QTest::keyClicks(&date, typed);
        EXPECT_EQ(Find(), *typed == '3' ? "" : "sub/old.jpg") << typed;
    }
    date.selectAll();
    QTest::keyClicks(&date, "31 Feb 2019"); // no older date is taken in its place
    Find();
    EXPECT_TRUE(Messages.Texts.join(' ').contains("31 Feb 2019")) << qPrintable(Messages.Texts.join(' '));
    date.selectAll();
    QTest::keyClicks(&date, "2020-01-01");
    Press("CheckBox_ToTime");
    auto& time = Control<QLineEdit>("DateTimePicker_ToTime");
    for (const char* typed : { "23:58", "11.59 pm", "9", "25:00" }) {
        time.selectAll();
        QTest::keyClicks(&time, typed);
        EXPECT_EQ(Find(), *typed == '1' ? "sub/old.jpg" : "") << typed;
    }
    EXPECT_TRUE(Messages.Texts.join(' ').contains("25:00"));
    Press("Button_Reset");
    EXPECT_NE(date.text(), "31 Feb 2019");
}

TEST_F(Search, ADicomFileWithoutASuffixIsAnImage)
{
    Put("IM0001", QByteArray(128, 0) + "DICM");
    Put("README", QByteArray(200, 'x'));
    EXPECT_EQ(Find(), "IM0001");
    Form->Commands().Run("SelectAllImages1");
    EXPECT_EQ(List().SelectedCount(), 1);
}

TEST_F(Search, SaysWhatElseKeepsFilesOut)
{
    Options().Names.Location = Options().Names.Location.Value() + ";/no/where";
    Find();
    EXPECT_EQ(List().Results().EmptyText(), "No files were found.\nThere is no folder /no/where");

    Put("a.jpg");
    EXPECT_EQ(Find(), "a.jpg");
    EXPECT_TRUE(Control<QLabel>("StatusBar").text().endsWith(" - There is no folder /no/where"));

    Options().Names.Filename = "a";
    Options().DateSize.SizeMin = 2;
    Find();
    EXPECT_TRUE(List().Results().EmptyText().contains("finds keywords"));
    EXPECT_TRUE(List().Results().EmptyText().endsWith(
        "/no/where\nThe page \"Date, Size & Attributes\" restricts the search too."));
}

TEST_F(Search, LeavesTheFieldToWhoTypesOnMeanwhile)
{
    Put("a.jpg");
    auto& name = Control<QComboBox>("Edit_Filename");
    for (const bool typesOn : { true, false }) {
        name.setFocus();
        Press("Button_Find");
        if (typesOn)
            const TOccasion key(TOccasion::Command);
        ASSERT_TRUE(WaitFor([&] { return !Form->Busy(); }));
        EXPECT_EQ(Form->focusWidget(), typesOn ? static_cast<QWidget*>(&name) : &List());
        EXPECT_EQ(List().SelectedCount(), 1);
    }
}

TEST_F(Search, GoesOnAfterADeletedResult)
{
    Put("a.jpg");
    Put("b.jpg");
    Find();
    const QString first = List().PathAt(0), next = List().PathAt(1);
    Form->Commands().Run("SelectAll1");
    Form->Commands().Run("Delete1");
    EXPECT_EQ(Messages.Texts.join('|'), "Move all 2 files that were found to the trash?");
    List().SelectRow(0);
    DeleteSelected(List());
    EXPECT_TRUE(WaitFor([&] { return List().SelectedPath() == next && !QFile::exists(first); }));
}

TEST_F(Search, MovesWhatWasChosenAndNamesWhatWasReplaced)
{
    const QString a = Put("a.jpg"), b = Put("b.jpg"), other = Folder.Write("other.jpg");
    const QString target = Folder.MakeFolder("target");
    Find();
    Form->Commands().Run("SelectAll1");
    WhenShown("QFileDialog", [&](QDialog& dialog) {
        EXPECT_TRUE(QFile::remove(a) && QFile::rename(other, a) && QFile::rename(b, Root + "/renamed.jpg"));
        ::Control<QLineEdit>(dialog, "fileNameEdit").setText(target);
        dialog.accept();
    });
    Form->Commands().Run("MoveTo1");
    ASSERT_TRUE(WaitFor([&] { return !Messages.Texts.isEmpty(); }));
    EXPECT_TRUE(Messages.Texts[0].contains("a.jpg")) << qPrintable(Messages.Texts[0]);
    EXPECT_EQ(QDir(target).entryList(QDir::Files), QStringList("renamed.jpg"));
    EXPECT_TRUE(QFile::exists(a));
}

TEST_F(Search, ASelectedResultGoesWithItsFile)
{
    const QString a = Photo("a.jpg"), b = Photo("b.jpg"), aside = Folder.Path("aside");
    Put("c.jpg");
    Find();
    List().SelectPath(Root + "/c.jpg");
    List().SelectPath(a);
    const auto& picture = Control<TPictureView>("PreviewImage");
    ASSERT_TRUE(WaitFor([&] { return picture.Path() == a; }));
    ASSERT_TRUE(QFile::rename(a, aside) && QFile::rename(b, a) && QFile::rename(aside, b));
    EXPECT_TRUE(WaitFor([&] { return List().SelectedPath() == b && picture.Path() == b; }));
    EXPECT_EQ(Listed(), "a.jpg b.jpg c.jpg");
    ASSERT_TRUE(QFile::rename(b, aside) && QFile::rename(a, b) && QFile::rename(aside, a));
    MovedFiles().BeginCommand();
    EXPECT_EQ(List().SelectedPath(), a);
    const QString renamed = Root + "/renamed.jpg";
    ASSERT_TRUE(QFile::rename(a, renamed));
    MovedFiles().BeginCommand();
    EXPECT_EQ(List().SelectedPath(), renamed);
}

TEST_F(Search, ResultsGoWithTheirFolder)
{
    Put("sub/a.jpg");
    Put("sub/b.jpg");
    EXPECT_EQ(Find(), "sub/a.jpg sub/b.jpg");
    List().SelectPath(Root + "/sub/b.jpg");
    ASSERT_TRUE(QDir().rename(Root + "/sub", Root + "/trip"));
    Put("sub/b.jpg", "another");
    MovedFiles().BeginCommand();
    EXPECT_NE(List().SelectedPath(), Root + "/sub/b.jpg");
    ExpectSoon("sub/b.jpg trip/a.jpg trip/b.jpg");
    EXPECT_EQ(List().SelectedPath(), Root + "/trip/b.jpg");

    const QString now = Folder.Path("a;c"); // as long as before
    ASSERT_TRUE(QDir().rename(Root, now));
    EXPECT_TRUE(WaitFor([&] { return List().SelectedPath() == now + "/trip/b.jpg"; }));
    WaitFor([] { return false; }, 700); // and all has been read again
    EXPECT_EQ(Listed(), "sub/b.jpg trip/a.jpg trip/b.jpg");
    EXPECT_TRUE(QFile::remove(now + "/trip/a.jpg"));
    ExpectSoon("sub/b.jpg trip/b.jpg");
}

TEST_F(Search, ResultsGoWithFilesAndFoldersThatAreRenamedAtOnce)
{
    for (const char* name : { "sub/a.jpg", "sub/b.jpg", "sub/c.txt" })
        Put(name);
    EXPECT_EQ(Find(), "sub/a.jpg sub/b.jpg");
    List().SelectPath(Root + "/sub/a.jpg");
    const auto rename = [this](const char* from, const char* to) { ASSERT_TRUE(QDir(Root).rename(from, to)); };
    rename("sub/b.jpg", "sub/b.txt"); // which the search wouldn't find
    rename("sub/a.jpg", "sub/b.jpg");
    rename("sub", "trip");
    ExpectSoon("trip/b.jpg trip/b.txt");
    EXPECT_EQ(List().SelectedPath(), Root + "/trip/b.jpg");
    rename("trip", "sub");
    rename("sub/b.txt", "sub/a.txt");
    ExpectSoon("sub/a.txt sub/b.jpg");
    EXPECT_EQ(List().SelectedPath(), Root + "/sub/b.jpg");
}

TEST(TypedDate, IsReadAsEveryLanguageShowsIt)
{
    const QLocale before;
    for (const QLocale& locale :
        QLocale::matchingLocales(QLocale::AnyLanguage, QLocale::AnyScript, QLocale::AnyCountry)) {
        QLocale::setDefault(locale);
        const QDate day(2026, 7, 25);
        const QString shown = locale.toString(day, ShownDateFormat()),
                      time = locale.toString(QTime(15, 4, 5), u"H:mm:ss");
        EXPECT_EQ(TypedDate(shown), day) << qPrintable(locale.name() + ' ' + shown);
        EXPECT_EQ(TypedDate(InPlainDigits(shown)), day) << qPrintable(locale.name() + ' ' + shown);
        const QString half = locale.toString(QTime(15, 4), u"h:mm AP");
        EXPECT_EQ(TypedTime(time), QTime(15, 4, 5)) << qPrintable(locale.name() + ' ' + time);
        EXPECT_EQ(TypedTime(half), QTime(15, 4)) << qPrintable(locale.name() + ' ' + half);
        const QString halfFirst = locale.toString(QTime(15, 4), u"AP h:mm");
        EXPECT_EQ(TypedTime(halfFirst), QTime(15, 4)) << qPrintable(locale.name() + ' ' + halfFirst);
        EXPECT_EQ(TypedTime("3.04 p.m."), QTime(15, 4)) << qPrintable(locale.name());
        EXPECT_EQ(TypedDate("July 25, 2026"), day) << qPrintable(locale.name());
    }
    for (const char* name : { "de_DE", "en_US", "en_GB", "es_ES", "fr_FR", "it_IT", "ja_JP", "ko_KR", "nl_NL", "pl_PL",
             "pt_BR", "ru_RU", "zh_CN" }) {
        QLocale::setDefault(QLocale(name));
        const QString written = QLocale().toString(QDate(2010, 7, 5), QLocale::LongFormat);
        EXPECT_EQ(TypedDate(written), QDate(2010, 7, 5)) << name << ' ' << qPrintable(written);
    }
    QLocale::setDefault(before);
    for (const char* time : { "15 Uhr", "15:00", "3 pm", "15時00分", "15 Uhr 00" })
        EXPECT_EQ(TypedTime(time), QTime(15, 0)) << time;
    EXPECT_EQ(TypedDate("5.7.1889"), QDate(1889, 7, 5));
    EXPECT_EQ(TypedDate("5. 7. 1889"), QDate(1889, 7, 5));
    for (const char* text : { "5.7.", "5. 7." })
        EXPECT_EQ(TypedDateDigits(text, true), "0705");
    EXPECT_EQ(TypedDateDigits("Dec. 31st 2025 11:59 pm", false), "202512312359");
    for (const char* text : { "Juuly 5, 2010", "July", "13.13.2010", "5 of 2010 pictures", "2010-13-05", "2010-02-30" })
        EXPECT_EQ(TypedDateDigits(text, false), "") << text;
}

TEST_F(Search, ADateInARuleStaysTheSameDayInAnotherLanguage)
{
    const QLocale before;
    const auto restore = qScopeGuard([&before] { QLocale::setDefault(before); });
    SetRule(0, "Date & Time Original", roIs, "");
    Control<QTabWidget>("PageControl").setCurrentIndex(2);
    auto& value = Control<QLineEdit>("MetadataRuleValue1");
    const std::tuple<const char*, const char*, const char*> cases[] = { { "en_US", "3/5/2024", "2024:03:05" },
        { "en_GB", "5/3/2024 14:30", "2024:03:05 14:30" }, { "de_DE", "5. März 2024", "2024:03:05" },
        { "de_DE", "Mai 2024", "2024:05" }, { "en_US", "2024-03-05", "2024-03-05" }, { "en_US", "2024", "2024" },
        { "en_US", "5.7.", "5.7." }, { "en_US", "soon", "soon" } };
    for (const auto& [language, typed, kept] : cases) {
        QLocale::setDefault(QLocale(language));
        value.setText(typed);
        QTest::keyClick(&value, Qt::Key_Return);
        EXPECT_EQ(Options().Rules.Rows[0].Value.Value(), kept);
        EXPECT_TRUE(WaitFor([this] { return !Form->Busy(); }));
    }
}

TEST_F(Search, JudgesPicturesByRules)
{
    Photo("canon.jpg", [](TIOParams& p) {
        p.EXIF_Make = "Canon";
        p.EXIF_DateTimeOriginal = "2026:07:15 10:22:33";
        p.IPTC_Info->AddStringItem(2, 25, "sea");
        p.IPTC_Info->AddStringItem(2, 25, "boat");
        p.IPTC_Info->AddStringItem(2, 25, "İzmir");
        IESetExifNumber(p, &TIOParams::EXIF_FocalLength, 50.0);
        IESetExifNumber(p, &TIOParams::EXIF_FNumber, 2.8);
    });
    Photo("nikon.jpg", [](TIOParams& p) {
        p.EXIF_Make = "NIKON";
        p.EXIF_DateTimeOriginal = "2025:12:31 23:59:58";
        p.IPTC_Info->AddStringItem(2, 25, "sea");
        p.IPTC_Info->AddStringItem(2, 25, "007");
        IESetExifNumber(p, &TIOParams::EXIF_FocalLength, 5.4);
        p.EXIF_XPTitle = "1.10";
    });
    Photo("plain.png");
    Put("damaged.jpg");
    ASSERT_EQ(mkfifo(qPrintable(Root + "/pipe.jpg"), 0600), 0);
    const std::string all = "canon.jpg damaged.jpg nikon.jpg pipe.jpg plain.png";
    const std::tuple<QString, TRuleOperator, QString, std::string> cases[] = {
        { "Make", roContains, "ANO", "canon.jpg" },
        { "Make", roNotContaining, "on", "damaged.jpg pipe.jpg plain.png" },
        { "Make", roIs, "canon", "" },
        { "Make", roStartsWith, "nik", "nikon.jpg" },
        { "Make", roEndsWith, "On", "canon.jpg nikon.jpg" },
        { "Make", roAtLeast, "5", "" },
        { "Make", roNone, "Canon", "" },
        { "Make", roIs, "", all },
        { "FNumber", roAtLeast, "2,8", "canon.jpg" },
        { "FNumber", roAtMost, "28/10", "canon.jpg" },
        { "Keywords", roIs, "boat", "canon.jpg" },
        { "Keywords", roIs, "7", "" },
        { "XP Title", roIs, "1.1", "" },
        { "XP Title", roIs, "1.10", "nikon.jpg" },
        { "Keywords", roContains, "izmir", "canon.jpg" },
        { "Keywords", roStartsWith, "IZMIR", "canon.jpg" },
        { "Keywords", roNotContaining, "boat", "damaged.jpg nikon.jpg pipe.jpg plain.png" },
        { "Date & Time Original", roContains, "2026:07:15", "canon.jpg" },
        { "Date & Time Original", roContains, "2607", "" }, // the end of the year and the month
        { "Date & Time Original", roContains, "12", "nikon.jpg" },
        { "Date & Time Original", roContains, "15.7.", "canon.jpg" },
        { "Date & Time Original", roContains, "23:59", "nikon.jpg" },
        { "Date & Time Original", roContains, "2359", "" }, // a year
        { "Date & Time Original", roContains, "20:26", "" }, // no year
        { "Date & Time Original", roContains, "１０：２２", "canon.jpg" },
        { "Date & Time Original", roIs, "2026-07-15", "canon.jpg" },
        { "Date & Time Original", roIs, "20260715 10.22.33", "canon.jpg" },
        { "Date & Time Original", roAtLeast, "2026", "canon.jpg" },
        { "Date & Time Original", roAtMost, "2026:07:15", "canon.jpg nikon.jpg" },
        { "Date & Time Original", roAtMost, "14.7.26", "nikon.jpg" },
        { "Date & Time Original", roAtLeast, "2026-7", "canon.jpg" },
        { "Date & Time Original", roIs, "July 15, 2026", "canon.jpg" },
        { "Date & Time Original", roIs, "Dec. 31st 2025 11:59 pm", "nikon.jpg" },
        { "Date & Time Original", roAtMost, "Jan 2026", "nikon.jpg" },
        { "Focal Length", roAtMost, "5.4", "nikon.jpg" },
        { "Focal Length", roIs, "50", "canon.jpg" },
        { "FNumber", roIs, "2,80", "canon.jpg" },
        { "Focal Length", roIs, "5.4  mm", "nikon.jpg" },
    };
    for (const auto& [field, test, value, found] : cases) {
        SetRule(0, field, test, value);
        EXPECT_EQ(Find(), found) << qPrintable(field) << ' ' << int(test) << ' ' << qPrintable(value);
    }

    SetRule(1, "Make", roIs, "Canon");
    EXPECT_EQ(Find(), "");
    Press("MetadataMatchGroup1");
    Put("note.txt");
    Press("CheckBox_IncludeImagesOnly");
    EXPECT_EQ(Find(), "canon.jpg nikon.jpg note.txt");
}

TEST_F(Search, ARuleOfTheLastTimeIsToldAndAnEmptyOneBesideItCountsForNothing)
{
    const QTabWidget& pages = Control<QTabWidget>("PageControl");
    Photo("canon.jpg", [](TIOParams& p) { p.EXIF_Make = "Canon"; });
    Photo("plain.jpg");
    Press("AddRuleButton");
    EXPECT_EQ(pages.tabText(2), "EXIF, IPTC, XMP && Other");
    SetRule(0, "Make", roIs, "Canon");
    Press("AddRuleButton");
    EXPECT_EQ(pages.tabText(2), "EXIF, IPTC, XMP && Other (in use)");
    EXPECT_EQ(Find(), "canon.jpg");
    EXPECT_TRUE(
        Control<QLabel>("StatusBar").text().endsWith("The page \"EXIF, IPTC, XMP & Other\" restricts the search too."));
}

TEST_F(Search, ATextWithoutAPropertyIsRefusedSinceItWouldFindAll)
{
    Put("a.jpg");
    SetRule(0, {}, roContains, "sea");
    const TMessageCatcher messages;
    EXPECT_EQ(Find(), "");
    EXPECT_EQ(Control<QTabWidget>("PageControl").currentIndex(), 2);
    SetRule(0, {}, roContains, "");
    EXPECT_EQ(Find(), "a.jpg");
}

TEST_F(Search, JudgesAPictureWhoseNameIsNotUtf8)
{
    Photo("a.jpg", [](TIOParams& p) { p.EXIF_Make = "Canon"; });
    Photo("plain.png");
    const QByteArray root = QFile::encodeName(Root);
    ASSERT_EQ(rename(QByteArray(root + "/a.jpg"), QByteArray(root + "/\xE4.jpg")), 0);
    SetRule(0, "Make", roIs, "Canon");
    EXPECT_EQ(Find(), "\uFFFD.jpg");
}

TEST_F(Search, EditsRulesAndHistories)
{
    Press("AddRuleButton");
    Press("AddRuleButton");
    EXPECT_EQ(Options().Rules.PresentRows(), 1);
    SetRule(0, "DPI", roAtLeast, "");
    QTest::keyClicks(&Control<QLineEdit>("MetadataRuleValue1"), "1a,5");
    EXPECT_EQ(Options().Rules.Rows[0].Value.Value(), "1,5");
    Press("AddRuleButton");
    EXPECT_FALSE(Control<QWidget>("MetadataMatchGroup").isHidden());
    Press("RemoveRuleButton");
    EXPECT_TRUE(Control<QWidget>("MetadataMatchGroup").isHidden());

    QComboBox& names = Control<QComboBox>("Edit_Filename");
    for (int number = 0; number < 60; ++number) {
        names.setEditText(QString::number(number));
        Press("Button_Filename_Add");
    }
    EXPECT_EQ(names.count(), 51);
    Press("Button_Filename_Remove");
    EXPECT_EQ(names.itemText(0), "58");
    EXPECT_EQ(names.currentText(), "59");
}

TEST_F(Search, FollowsTheDiskAfterACompleteSearchOnly)
{
    for (const char* name : { "a.jpg", "s/t/b.jpg", "s/t/u/deep.jpg", "empty/x.txt" })
        Put(name);
    Options().Names.Location = "3>" + LocationOfFolder(Root);
    EXPECT_EQ(Find(), "a.jpg s/t/b.jpg");
    QFile::remove(Root + "/a.jpg");
    for (const char* name : { "s/t/u/too-deep.jpg", "new.txt", "empty/new.jpg" })
        Put(name);
    ExpectSoon("empty/new.jpg s/t/b.jpg");
    ASSERT_TRUE(QDir().rename(Root + "/s", Folder.MakeFolder("far/away") + "/s"));
    ExpectSoon("empty/new.jpg");
    ASSERT_TRUE(List().Results().Rename(0, "renamed.jpg"));
    Put("last.jpg");
    ExpectSoon("empty/renamed.jpg last.jpg");

    Press("Button_Find");
    QTest::keyClick(&List(), Qt::Key_Escape);
    ASSERT_TRUE(WaitFor([&] { return !Form->Busy(); }));
    EXPECT_TRUE(Control<QLabel>("StatusBar").text().startsWith("Search aborted - "));
    const std::string stopped = Listed();
    Put("unseen.jpg");
    QTest::qWait(500);
    EXPECT_EQ(Listed(), stopped);
    ASSERT_TRUE(QDir(Root).removeRecursively());
    ExpectSoon("");
}

TEST_F(Search, ListsNoneButWhatMatchesWhenPhotosAreRenumbered)
{
    for (const char* name : { "1.jpg", "2.jpg", "3.jpg" })
        Photo(name, [name](TIOParams& p) { p.EXIF_Make = *name == '2' ? "Canon" : "Nikon"; });
    SetRule(0, "Make", roContains, "canon");
    EXPECT_EQ(Find(), "2.jpg");
    for (const char* number : { "3", "2", "1" })
        ASSERT_TRUE(QFile::rename(Root + '/' + number + ".jpg", Root + '/' + char(*number + 1) + ".jpg"));
    ExpectSoon("3.jpg");
    QTest::qWait(700); // and all has been read again
    EXPECT_EQ(Listed(), "3.jpg");
}

TEST_F(Search, MissesNothingThatComesWhileItRuns)
{
    constexpr int Folders = 300;
    const auto putInAll = [this](const QString& name) {
        for (int folder = 0; folder < Folders; ++folder)
            Put(QString::number(folder) + name);
    };
    putInAll("/a.jpg");
    Press("Button_Find");
    putInAll("/b.jpg");
    EXPECT_TRUE(WaitFor([this] { return !Form->Busy() && List().Count() == 2 * Folders; })) << List().Count();
}

TEST_F(Search, SortsAndKeepsItsColumns)
{
    Put("img10.jpg", "1");
    Put("img2.jpg", "333");
    Put("b/img1.jpg", "22");
    Find();
    const auto sortedBy = [&](TResultColumn column, Qt::SortOrder direction) {
        List().Results().sort(column, direction);
        WaitFor([&] { return !List().Results().Sorting(); });
        return Listed(false);
    };
    EXPECT_EQ(sortedBy(rcName, Qt::AscendingOrder), "b/img1.jpg img2.jpg img10.jpg");
    EXPECT_EQ(sortedBy(rcSize, Qt::DescendingOrder), "img2.jpg b/img1.jpg img10.jpg");
    EXPECT_EQ(sortedBy(rcPath, Qt::AscendingOrder), "img2.jpg img10.jpg b/img1.jpg");

    for (int i = 0; i < 100; ++i)
        Put(QStringLiteral("many%1.jpg").arg(i));
    Find();
    const auto isAtTop = [this] { return List().verticalScrollBar()->value() == 0; };
    sortedBy(rcName, Qt::DescendingOrder);
    EXPECT_TRUE(isAtTop()) << "nobody has chosen the first result";
    List().SelectRow(50);
    sortedBy(rcName, Qt::AscendingOrder);
    EXPECT_FALSE(isAtTop());

    List().Header()->hideSection(rcType);
    Find();
    EXPECT_TRUE(List().Header()->isSectionHidden(rcType));
    EXPECT_EQ(List().Header()->visualIndex(rcPath), 1);
    EXPECT_TRUE(Setting("SearchColumnStates.ini").contains("0=\"1,0,0,200\""));
    Form->close();
    EXPECT_EQ(Setting("SearchColumnStates.ini"), "(missing)");
}

TEST_F(Search, AKeyShowsTheOnlyResult)
{
    Photo("a.jpg");
    Find();
    QTest::keyClick(&List(), Qt::Key_Down);
    EXPECT_TRUE(WaitFor([&] { return !Form->PreviewPanel().PreviewImage().IsEmpty(); }));
}

TEST_F(Search, PreviewsMarksAndHandsOver)
{
    const QString turned = Photo("turned.jpg", [](TIOParams& p) { p.SetOrientation(6); });
    Put("note.txt");
    Install("Carrowby");
    Press("CheckBox_IncludeImagesOnly");
    Options().Names.Filename = "*.txt;*.jpg";
    Find();
    TCommands& commands = Form->Commands();
    TPictureView& preview = Form->PreviewPanel().PreviewImage();
    commands.Run("DisplayNextImageButton");
    ASSERT_TRUE(WaitFor([&] { return !preview.IsEmpty(); }));
    EXPECT_EQ(preview.CurrentBitmap().Width(), 30);
    Press("RotatebyEXIFOrientation");
    EXPECT_TRUE(WaitFor([&] { return preview.CurrentBitmap().Width() == 40; }));

    commands.Run("SelectAll1");
    commands.Run("Uncolored1");
    EXPECT_TRUE(WaitFor([&] { return TImageRecord(turned).Params().EXIF_UserComment == "Uncolored"; }));
    commands.Run("SelectAllImages1");
    EXPECT_EQ(List().SelectedPaths(), QStringList(turned));
    commands.Run("DeselectAll1");
    EXPECT_FALSE(commands["Carrowby1"].isEnabled());

    const QString listable = Folder.Write("plain/a.jpg");
    Form->OpenAgain({ Folder.Path("plain") });
    EXPECT_EQ(Control<QComboBox>("Edit_Filename").lineEdit()->selectedText(), "*.txt;*.jpg"); // to be typed over
    Find();
    commands.Run("Carrowby1");
    EXPECT_EQ(Starts("Carrowby"), "\n");
    EXPECT_EQ(ReadListFile(SettingsFile("CustomShow.txt")), QStringList(listable));
}

TEST_F(Search, ReadsAndWritesItsSettings)
{
    TIniStore& store = TIniStore::ForFile(Folder.Write("given.ini",
        "[Search Options]\nStyleComboBox_ItemIndex=3\nCheckBox_EnableFilters_Checked=TRUE\nFontSize_Caption=big\n"
        "FileListNodeHeightEdit_Value=99\nReadonly_attribute_State=often\nMetadataRuleBox1_ItemIndex=72\n"
        "RadioGroup_DateSelection_ItemIndex=5\nDateTimePicker_FromTime_Time=00000000008037AB0E40\n"
        "DateTimePicker_ToDate_Date=00AB\n"));
    Options().ReadFromAppStorage(store);
    EXPECT_TRUE(Control<QWidget>("Memo_Filters").isVisible());
    EXPECT_EQ(Options().DateSize.FromTime.Value(), QDateTime(QDate(2020, 1, 1), QTime(12, 0), Qt::UTC));
    Options().WriteToAppStorage(store);
    for (const auto& [key, value] :
        std::initializer_list<std::pair<QString, QString>> { { "StyleComboBox_ItemIndex", "3" },
            { "FontSize_Caption", "9" }, { "FileListNodeHeightEdit_Value", "50" },
            { "Readonly_attribute_State", "often" }, { "Hidden_attribute_State", "cbUnchecked" },
            { "MetadataRuleBox1_ItemIndex", "-1" }, { "MetadataRuleValue6_Visible", "FALSE" },
            { "RadioGroup_DateSelection_ItemIndex", "1" }, { "DateTimePicker_FromTime_Time", "00000000008037AB0E40" } })
        EXPECT_EQ(store.ReadString(OptionsSection, key), value) << qPrintable(key);
    EXPECT_TRUE(Messages.Texts.isEmpty());

    store.WriteString(OptionsSection, u"DateTimePicker_ToTime_Time", "soon");
    Options().ReadFromAppStorage(store);
    EXPECT_NE(Options().DateSize.FromTime.Value().date().year(), 2020);
    TIniStore::FlushAll();
}

TEST_F(Search, ClosesDuringASearch)
{
    Options().Names.Location = "/";
    Press("Button_Find");
    EXPECT_TRUE(Form->close());
    Form.reset();
    EXPECT_TRUE(IEDecodeText(Setting("Search.ini")).contains("Edit_Location_Text=/\r\n"));
}

using SearchProgram = TProgramTest;

TEST_F(SearchProgram, TakesTheFolderOfASecondStartAndKeepsIt)
{
    QProcess first;
    StartFirst(first, "Search");
    Run("Search", { Home.MakeFolder("photos") });
    End(first);
    const QByteArray settings = Home.Read(Setting("Search.ini"));
    EXPECT_TRUE(settings.startsWith("\xFF\xFE"));
    EXPECT_TRUE(IEDecodeText(settings).contains("Edit_Location_Text=" + Home.Path("photos")));
}

} // namespace
