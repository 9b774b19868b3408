#include "controls/curves/HistogramBox.h"
#include "controls/widgets/ProgressWindow.h"
#include "platform/TextFile.h"
#include "platform/Ticket.h"
#include "suite/launch/Help.h"
#include "suite/metadata/ImageRecord.h"
#include "tests/support/Dialogs.h"
#include "tests/viewer/Fixture.h"
#include "viewer/fullview/BigPicture.h"
#include "viewer/info/ImageGeoInfoForm.h"
#include "viewer/info/ImageInfoForm.h"
#include "viewer/info/InfoExport.h"
#include "viewer/info/MetadataGrid.h"
#include "viewer/info/XmpPage.h"

#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QTabWidget>

class ImageInfo : public TViewerTest
{
protected:
    ImageInfo() { TImageInfoForm::Patience = 60000; } // also on a busy machine, clicks reach the next picture

    TImageInfoForm& Open(const QString& path)
    {
        Options().General.ImageInfoandMultipageViewDockable = true;
        Start();
        Form->resize(1400, 800);
        List().SelectPath(path);
        EXPECT_TRUE(Shows(path));
        Trigger("ImageInfo1");
        auto& info = Control<TImageInfoForm>(*Form, "ImageInfoForm");
        EXPECT_TRUE(WaitFor([&] { return info.Path() == path; }));
        EXPECT_FALSE(info.isFloating());
        return info;
    }
    void Type(const char* text)
    {
        for (; *text; ++text)
            QTest::keyClick(Form->windowHandle(), *text);
    }
    static void Save(TImageInfoForm& info)
    {
        info.Commands().Update();
        info.Commands().Run("SaveEXIFinfo");
        EXPECT_TRUE(WaitFor(std::not_fn(QuietWorkRunning)));
    }
    static constexpr int Copyright = 14, Artist = 50, Rating = 56, City = 8;
};

TEST_F(ImageInfo, KeysEditCellsAndSavingLeavesTheOtherGrid)
{
    const QString path = Pictures.WritePicture("a.jpg");
    TImageInfoForm& info = Open(path);
    auto &exif = Control<TPropertyGrid>(info, "StringGrid1"), &iptc = Control<TPropertyGrid>(info, "StringGrid2");
    EXPECT_EQ(exif.CommaText().first(3), QStringList({ "\"Property name\",", "\"Image Description\",", "Make," }));
    EXPECT_FALSE(info.Commands()["SaveEXIFinfo"].isEnabled());
    iptc.EditValue(City, "Paris");
    TMessageCatcher messages;
    exif.setFocus();
    exif.setCurrentCell(Copyright, 1);
    for (const Qt::Key key : { Qt::Key_F2, Qt::Key_Tab, Qt::Key_Tab, Qt::Key_Delete, Qt::Key_M, Qt::Key_E })
        Press(key);
    Save(info);
    EXPECT_EQ(messages.Texts, QStringList());
    EXPECT_EQ(FieldOf("Artist").Cell(TImageRecord(path).Params()), "me");
    EXPECT_EQ(FieldOf("City").Cell(TImageRecord(path).Params()), "");
    EXPECT_FALSE(info.Commands()["SaveEXIFinfo"].isEnabled());
    EXPECT_TRUE(info.Commands()["SaveIPTCinfo"].isEnabled());

    Control<QTabWidget>(info, "PageControl1").setCurrentIndex(4);
    EXPECT_TRUE(WaitFor([&] { return Control<THistogramBox>(info, "HistogramBox1").Histogram().size() == 256; }));
    messages.Answer = "Discard";
    Press(Qt::Key_Escape);
    EXPECT_FALSE(info.IsShown());
}

TEST_F(ImageInfo, ThePictureChosenStaysThatWhenTheOneBeforeIsWritten)
{
    const QString a = Pictures.WritePicture("a.jpg"), b = Pictures.WritePicture("b.jpg");
    TImageInfoForm& info = Open(a);
    auto& exif = Control<TPropertyGrid>(info, "StringGrid1");
    exif.EditValue(Artist, "Ann");
    auto slow = std::make_optional<TTicket>(QStringList(b)); // which is read only when that has gone
    info.Commands().Update();
    info.Commands().Run("SaveEXIFinfo");
    List().SelectPath(b);
    ASSERT_TRUE(WaitFor(std::not_fn(QuietWorkRunning)));
    EXPECT_EQ(FieldOf("Artist").Cell(TImageRecord(a).Params()), "Ann");
    slow.reset();
    exif.setFocus();
    exif.setCurrentCell(Artist, 1);
    Type("Bo");
    EXPECT_TRUE(info.Path() == b);
    Save(info);
    EXPECT_EQ(FieldOf("Artist").Cell(TImageRecord(b).Params()), "Bo");
}

TEST_F(ImageInfo, EditsAreNotLostWithTheNextFileOrTheWindow)
{
    const QString a = Pictures.WritePicture("a.jpg"), b = Pictures.WritePicture("b.jpg");
    TImageInfoForm& info = Open(a);
    auto &exif = Control<TPropertyGrid>(info, "StringGrid1"), &iptc = Control<TPropertyGrid>(info, "StringGrid2");
    TMessageCatcher messages;
    const auto stored = [](const QString& path) {
        const TImageRecord record(path);
        return FieldOf("Artist").Cell(record.Params()) + '/' + FieldOf("City").Cell(record.Params());
    };
    EXPECT_FALSE(Form->HasUnsavedWork());
    exif.EditValue(Artist, "me");
    iptc.EditValue(City, "Paris");
    EXPECT_TRUE(Form->HasUnsavedWork());
    messages.Answer = "Save";
    List().SelectPath(b);
    EXPECT_TRUE(WaitFor([&] { return info.Path() == b && stored(a) == "me/Paris"; }));

    exif.EditValue(Artist, "not me");
    exif.setFocus();
    messages.Answer = "Discard";
    TOthers others;
    QString seen; // beside the question
    others.Act = [&] { seen = exif.Value(Artist); };
    info.close();
    EXPECT_EQ(seen, "not me");
    EXPECT_EQ(exif.Value(Artist), "");
    EXPECT_EQ(stored(b), "/");
    EXPECT_EQ(Form->focusWidget(), &List());

    Trigger("ImageInfo1");
    iptc.EditValue(City, "Rome");
    messages.Answer = "Save";
    Form->close();
    EXPECT_EQ(stored(b), "/Rome");
}

TEST_F(ImageInfo, WhatIsTypedWhileAPictureIsReadIsMeantForThatOne)
{
    const QString a = Pictures.WritePicture("a.jpg"), b = Pictures.WritePicture("b.jpg");
    TImageInfoForm& info = Open(a);
    auto& exif = Control<TPropertyGrid>(info, "StringGrid1");
    TMessageCatcher messages;
    exif.setFocus();
    exif.setCurrentCell(Artist, 1);
    List().SelectPath(b);
    Type("me");
    EXPECT_EQ(info.Path(), b);
    Save(info);
    EXPECT_EQ(FieldOf("Artist").Cell(TImageRecord(b).Params()), "me");
    EXPECT_EQ(messages.Texts, QStringList());
}

TEST_F(ImageInfo, ACellThatIsOpenedWhileAPictureIsReadHoldsTheTextOfThatOne)
{
    const QString a = Pictures.WritePicture("a.jpg"), b = Pictures.WritePicture("b.jpg");
    ASSERT_EQ(WriteMetadata(b, { { "Artist", "Bo" } }), "");
    TImageInfoForm& info = Open(a);
    auto& exif = Control<TPropertyGrid>(info, "StringGrid1");
    exif.scrollToItem(exif.item(Artist, 1));
    const QPoint cell = exif.visualItemRect(exif.item(Artist, 1)).center();
    const auto add = [&](const char* text) {
        QTest::mouseClick(exif.viewport(), Qt::LeftButton, {}, cell);
        QTest::mouseDClick(exif.viewport(), Qt::LeftButton, {}, cell);
        QTest::mouseRelease(exif.viewport(), Qt::LeftButton, {}, cell);
        Press(Qt::Key_End);
        Type(text);
        Press(Qt::Key_Return);
    };
    add("Ann");
    Save(info);
    List().SelectPath(b);
    add("bby");
    EXPECT_EQ(exif.Value(Artist), "Bobby");
    EXPECT_EQ(FieldOf("Artist").Cell(TImageRecord(a).Params()), "Ann");
}

TEST_F(ImageInfo, WhatIsTypedStaysWithItsPictureWhileOneGoesOn)
{
    const QString a = Pictures.WritePicture("a.jpg"), b = Pictures.WritePicture("b.jpg"),
                  c = Pictures.WritePicture("c.jpg");
    TImageInfoForm& info = Open(a);
    auto& exif = Control<TPropertyGrid>(info, "StringGrid1");
    const auto question = [] { return BoxInBar(); };
    const auto artist = [](const QString& path) { return FieldOf("Artist").Cell(TImageRecord(path).Params()); };
    exif.setFocus();
    exif.setCurrentCell(Artist, 1);
    Type("Ann");
    List().SelectPath(b);
    Type("Bo");
    ASSERT_TRUE(WaitFor([&] { return info.Path() == b && question() && exif.IsEdited(); }));
    EXPECT_FALSE(QApplication::activeModalWidget());
    Type("b");
    Press(Qt::Key_Return);
    EXPECT_EQ(exif.Value(Artist), "Bob");
    List().SelectPath(a);
    EXPECT_TRUE(WaitFor([&] { return info.Path() == a && exif.Value(Artist) == "Ann"; }));
    List().SelectPath(c);
    ASSERT_TRUE(WaitFor([&] { return info.Path() == c; }));
    ASSERT_TRUE(WaitFor(question));
    EXPECT_TRUE(question()->informativeText().remove(QChar(0x200b)).contains("b.jpg"));
    EXPECT_EQ(artist(a) + artist(b), "");
    question()->button(QMessageBox::Save)->click();
    EXPECT_TRUE(WaitFor([&] { return artist(a) + artist(b) == "AnnBob"; }));
    EXPECT_EQ(artist(c), "");
    EXPECT_FALSE(Form->HasUnsavedWork() || question());
}

TEST_F(ImageInfo, WhoGoesBackToEditingInAnotherFolderSelectsThatPicture)
{
    Pictures.MakeFolder("other");
    const QString a = Pictures.WritePicture("a.jpg"), b = Pictures.WritePicture("other/b.jpg");
    TImageInfoForm& info = Open(a);
    Control<TPropertyGrid>(info, "StringGrid1").EditValue(Artist, "Ann");
    TMessageCatcher messages;
    messages.Answer = "Back to Editing";
    Panes().Browser().BrowseTo(b);
    EXPECT_TRUE(WaitFor([&] { return messages.Texts.size() == 1 && info.Path() == a && List().SelectedPath() == a; }))
        << "or stars would go to another one";
    EXPECT_TRUE(info.IsEdited());
}

TEST_F(ImageInfo, WhatIsComposedWhileAPictureIsReadIsMeantForThatOne)
{
    const QString a = Pictures.WritePicture("a.jpg"), b = Pictures.WritePicture("b.jpg");
    TImageInfoForm& info = Open(a);
    auto& exif = Control<TPropertyGrid>(info, "StringGrid1");
    TMessageCatcher messages;
    exif.setFocus();
    exif.setCurrentCell(Artist, 1);
    List().SelectPath(b);
    QInputMethodEvent composed(QStringLiteral("に"), {}), chosen;
    chosen.setCommitString(QStringLiteral("日"));
    for (QInputMethodEvent* event : { &composed, &chosen })
        QApplication::sendEvent(QApplication::focusWidget(), event);
    ASSERT_TRUE(WaitFor([&] { return info.Path() == b && exif.IsEdited(); }));
    Save(info);
    EXPECT_EQ(FieldOf("Artist").Cell(TImageRecord(a).Params()), "");
    EXPECT_EQ(FieldOf("Artist").Cell(TImageRecord(b).Params()).toStdString(), "日");
    EXPECT_EQ(messages.Texts, QStringList());
}

TEST_F(ImageInfo, EditsThatCannotBeSavedYetStay)
{
    const QString a = Pictures.WritePicture("a.jpg"), b = Pictures.WritePicture("b.jpg");
    TImageInfoForm& info = Open(a);
    auto& exif = Control<TPropertyGrid>(info, "StringGrid1");
    exif.EditValue(Artist, "me");
    exif.EditValue(Rating, "five");
    TMessageCatcher messages;
    messages.Answer = "Save";
    List().SelectPath(b);
    EXPECT_TRUE(WaitFor([&] { return messages.Texts.size() == 2; }));
    EXPECT_TRUE(messages.Texts.last().contains("XP Rating must be a whole number")) << qPrintable(messages.Texts[1]);
    EXPECT_TRUE(WaitFor([&] { return Form->focusWidget() == &exif; }));
    messages.Answer = "Back to Editing";
    EXPECT_FALSE(Form->close());
    EXPECT_TRUE(info.IsShown());
    EXPECT_EQ(info.Path() + exif.Value(Artist), a + "me");

    EXPECT_EQ(List().SelectedPath(), a);
    exif.EditValue(Rating, "5");
    Save(info);
    EXPECT_EQ(FieldOf("Artist").Cell(TImageRecord(a).Params()), "me");
    EXPECT_EQ(messages.Texts.size(), 3);
}

TEST_F(ImageInfo, NothingIsTypedThatCouldNotBeSaved)
{
    TImageInfoForm& info = Open(Pictures.WritePicture("a.png"));
    for (const char* grid : { "StringGrid1", "StringGrid2" })
        EXPECT_FALSE(Control<TPropertyGrid>(info, grid).item(City, 1)->flags() & Qt::ItemIsEditable);
    EXPECT_FALSE(info.Commands()["PickupImageGeoInfo"].isEnabled());
}

TEST(ImageGeoInfo, TakesAPositionFromAMapInEveryLanguage)
{
    const QLocale before;
    for (const char* locale : { "C", "de_DE", "de_CH", "fr_FR", "hi_IN", "ar_EG", "fa_IR" }) {
        QLocale::setDefault(QLocale(locale));
        TImageGeoInfoForm form(nullptr);
        auto& latitude = Control<QLineEdit>(form, "LatEdit");
        QTest::keyClicks(&latitude, "30.5, -31.25");
        QTest::keyClick(&latitude, Qt::Key_Return);
        EXPECT_EQ(Control<QLabel>(form, "LatDegrees").text() + Control<QLabel>(form, "LatMinutes").text()
                + Control<QLabel>(form, "LongRef").text() + Control<QLabel>(form, "LongMinutes").text(),
            "3030W15")
            << locale;
    }
    QLocale::setDefault(before);
}

TEST_F(ImageInfo, AListThatIsBehindEndsNoTyping)
{
    const QString a = Pictures.WritePicture("a.jpg"), b = Pictures.WritePicture("b.jpg", { 40, 30 }, Qt::green),
                  aside = Pictures.Path("x");
    TImageInfoForm& info = Open(a);
    auto& exif = Control<TPropertyGrid>(info, "StringGrid1");
    exif.setFocus();
    exif.setCurrentCell(Artist, 1);
    Press(Qt::Key_M);
    ASSERT_TRUE(QFile::rename(a, aside) && QFile::rename(b, a) && QFile::rename(aside, b));
    TMessageCatcher messages;
    info.LoadandShowImageInfo(a, {}); // as the list calls it yet
    EXPECT_TRUE(WaitFor([&] { return info.Path() == b; }));
    EXPECT_EQ(messages.Texts, QStringList());
    Press(Qt::Key_E);
    Press(Qt::Key_Return);
    EXPECT_EQ(exif.Value(Artist), "me");
}

TEST_F(ImageInfo, EditsGoWithThePictureWhenFilesAreRenumbered)
{
    Pictures.WritePicture("1.jpg");
    const QString one = Pictures.Path("1.jpg"), two = Pictures.WritePicture("2.jpg", { 40, 30 }, Qt::green),
                  three = Pictures.WritePicture("3.jpg", { 40, 30 }, Qt::blue);
    TImageInfoForm& info = Open(two);
    Control<TPropertyGrid>(info, "StringGrid1").EditValue(Artist, "me");
    QFile::remove(one);
    for (const auto& [from, to] : { std::pair(two, one), { three, two } }) {
        QFile::rename(from, to);
        MovedFiles().Tell({ { from, to } });
    }
    EXPECT_EQ(info.Path(), one);
    Save(info);
    EXPECT_EQ(FieldOf("Artist").Cell(TImageRecord(one).Params()), "me");
    EXPECT_EQ(FieldOf("Artist").Cell(TImageRecord(two).Params()), "");
}

TEST_F(ImageInfo, ARatingShowsAtOnceInBothWindows)
{
    TImageInfoForm& info = Open(Pictures.WritePicture("a.jpg"));
    const auto shows = [](QWidget& window, const char* rating) {
        return WaitFor([&] { return Control<TPropertyGrid>(window, "StringGrid1").Value(Rating) == rating; });
    };
    Trigger("N4Good1");
    EXPECT_TRUE(shows(info, "4"));
    Form->OpenInFullView();
    TBigPicture& full = GetBigPicture();
    full.Commands().Run("ImageInfo1");
    EXPECT_TRUE(shows(full, "4"));
    full.Commands().Run("N1Bad1");
    EXPECT_TRUE(shows(full, "1"));
    full.close();
}

TEST_F(ImageInfo, APickedPlaceIsTheOneTypedLast)
{
    TImageInfoForm& info = Open(Pictures.WritePicture("a.jpg"));
    WhenShown("ImageGeoInfoForm", [](QDialog& form) {
        Control<QLineEdit>(form, "LatEdit").setText("1");
        Control<QLineEdit>(form, "LongEdit").setText("-122.375");
        QTest::keyClick(&Control<QLineEdit>(form, "LongEdit"), Qt::Key_Return);
        Control<QLineEdit>(form, "LatEdit").setText("10.35");
        Control<QPushButton>(form, "OkButton").click();
    });
    info.Commands().Run("PickupImageGeoInfo");
    Save(info);
    WhenShown("ImageGeoInfoForm", [](QDialog& form) {
        const std::pair<const char*, const char*> cases[] = { { "52,5", "52 30 N, 13 24 E" },
            { "52.5, -0.5", "52 30 N, 0 30 W" }, { "52,5 13,4", "52 30 N, 13 24 E" },
            { "-52.5,13.4", "52 30 S, 13 24 E" }, { "52,5,13,4", "" }, { "1 2 3", "" } };
        for (const auto& [typed, place] : cases) {
            const TMessageCatcher refused;
            Control<QLineEdit>(form, "LatEdit").setText(typed);
            Control<QLineEdit>(form, "LongEdit").setText("13.4");
            QTest::keyClick(&Control<QLineEdit>(form, "LatEdit"), Qt::Key_Return);
            const auto shown = [&](const char* name) { return Control<QLabel>(form, name).text(); };
            EXPECT_EQ(refused.Texts.size(), *place ? 0 : 1) << typed;
            if (*place)
                EXPECT_EQ(QString("%1 %2 %3, %4 %5 %6")
                              .arg(shown("LatDegrees"), shown("LatMinutes"), shown("LatRef"), shown("LongDegrees"),
                                  shown("LongMinutes"), shown("LongRef"))
                              .toStdString(),
                    place);
        }
        form.reject();
    });
    info.Commands().Run("PickupImageGeoInfo");
    EXPECT_EQ(FieldOf("GPS Latitude,Longitude").Text(TImageRecord(info.Path()).Params()), "10 21 0N,122 22 30W");
    EXPECT_EQ(MapAddressOf({ "", "N", "48", "51", "0", "E", "2", "17", "0" }), MapAddress() + "48%2051%20N,2%2017%20E");
    EXPECT_EQ(MapAddressOf({ "", "N", "48,5", "0", "", "E", "۲", "0", "" }), MapAddress() + "48.5%200%20N,2%200%20E");
    EXPECT_EQ(MapAddressOf({ "", "N&x=1", "48", "51", "0", "E", "2", "17", "0" }), "");

    auto& exif = Control<TPropertyGrid>(info, "StringGrid1");
    for (int row = 0; row < exif.rowCount(); ++row)
        if (PositionLabels().contains(exif.Label(row)))
            exif.EditValue(row, "");
    const TMessageCatcher messages;
    Save(info);
    EXPECT_EQ(messages.Texts, QStringList());
    EXPECT_EQ(FieldOf("GPS Version ID").Cell(TImageRecord(info.Path()).Params()), "");
}

TEST_F(ImageInfo, TheXmpTreeNeverShowsAnEarlierPacket)
{
    TXmpPage page;
    page.ReadXMPInfo("<?xpacket begin=''?><x:a xmlns:x='u' b='1'>\n <c>text</c></x:a><?xpacket end='w'?>");
    EXPECT_EQ(page.TreeLines().join('|').toStdString(), "xpacket|x:a|\t@xmlns:x=u|\t@b=1|\tc|\t\ttext|xpacket");
    for (const QByteArray& bad :
        { QByteArray("<a><b></a>"), QByteArray("<a>").repeated(9999) + QByteArray("</a>").repeated(9999) }) {
        page.ReadXMPInfo(bad);
        EXPECT_TRUE(page.TreeLines().isEmpty());
    }
}

TEST_F(ImageInfo, EveryExportedLineHas135Fields)
{
    const QStringList paths = { Pictures.WritePicture("a.jpg"), Pictures.Write("b.jpg") };
    ASSERT_EQ(WriteMetadata(paths[0], { { "User Comment", "\"a\" \tb\r\nc" } }), "");
    ASSERT_TRUE(
        WaitWithProgress(nullptr, {}, [&](TWorker& worker) { WriteImageInfoCsv(paths, Home.Path("x.txt"), worker); }));
    ASSERT_TRUE(Home.Read("x.txt").startsWith("\xFF\xFE"));
    const QStringList lines = IESplitLines(IEDecodeText(Home.Read("x.txt")));
    ASSERT_EQ(lines.size(), 3);
    for (const QString& line : lines)
        EXPECT_EQ(line.count('\t'), 134);
    EXPECT_EQ(lines[1].section('\t', 3, 6), "400\t300\t0.12\t1.33");
    EXPECT_EQ(lines[1].section('\t', 57, 57), "\"\"\"a\"\"  b c\""); // as spreadsheets read it
    EXPECT_EQ(lines[2].section('\t', 2).trimmed(), "1 KB");
}
