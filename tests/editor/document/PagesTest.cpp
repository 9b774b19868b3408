#include "editor/document/Pages.h"
#include "controls/dialogs/AviCodecDialog.h"
#include "controls/dialogs/acquire/AcquireDialogs.h"
#include "imaging/io/hub/FormatRules.h"
#include "imaging/io/params/AnimationLoops.h"
#include "imaging/io/sources/AviWriter.h"
#include "imaging/io/tiff/TiffHandler.h"
#include "imaging/view/Clipboard.h"
#include "platform/SafeFile.h"
#include "tests/editor/MainFormFixture.h"

#include <QCheckBox>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QStatusBar>

#include <random>

namespace {

struct Pages : TMainFormTest
{
    // Each page is known by its width: 10, 11 and so on.
    void Open(const QString& name, int count)
    {
        TZidarUdMView pages;
        for (int i = 0; i < count; ++i) {
            pages.InsertImage(i);
            pages.SetImage(i, NoisyPicture(10 + i, 8));
        }
        ASSERT_TRUE(pages.MIO().SaveToFile(Folder.Path(name)));
        Frame.OpenImageFile(Folder.Path(name));
    }

    TZidarUdMView& Strip() const { return *Document().PageStrip(); }
    void Click(const char* button) const { Control<QPushButton>(Document(), button).click(); }

    QList<int> WidthsInFile(const QString& name) const
    {
        TZidarUdMView pages;
        EXPECT_TRUE(pages.MIO().LoadFromFileAuto(Folder.Path(name)));
        QList<int> widths;
        for (int i = 0; i < pages.ImageCount(); ++i)
            widths += pages.GetTIEBitmap(i)->Width();
        return widths;
    }
};

TEST_F(Pages, ALayerThatWentIntoItsPageDoesNotCoverTheNext)
{
    Open("a.tif", 2);
    Frame.View().LayersAddEx(ielkShape, { 1, 1, 5, 5 });
    Run("Negative1");
    Messages.Answer = "Yes";
    Click("AddPageButton");
    ASSERT_EQ(Messages.Texts.size(), 1);
    EXPECT_TRUE(Messages.Texts[0].contains("can't be changed afterwards"));
    EXPECT_EQ(Frame.View().LayersCount(), 1);
    Frame.View().LayersAddEx(ielkShape, { 1, 1, 5, 5 });
    Click("UpdatePageButton");
    Click("NextFrameButton");
    EXPECT_EQ(Frame.View().LayersCount(), 1);
}

TEST_F(Pages, OutliveAnotherProgramsWritingAndABadName)
{
    Open("a.tif", 3);
    ASSERT_TRUE(QFile::rename(Folder.Path("a.tif"), Folder.Path("b.jpg")));
    Frame.OpenImageFile(Folder.Path("b.jpg"));
    ASSERT_TRUE(Document().Pages());
    QFile file(Folder.Path("b.jpg"));
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    file.write(QByteArray(int(file.size()), 'x'));
    file.close();
    Click("NextFrameButton");
    EXPECT_EQ(Image().Width(), 11);
    QCoreApplication::processEvents();
    EXPECT_TRUE(Control<QLabel>(Form, "lblRectangle").text().contains("W: 11"));
    SaveAs("c.tif");
    EXPECT_EQ(WidthsInFile("c.tif"), QList<int>({ 10, 11, 12 }));
}

TEST_F(Pages, OutliveAWriteWhileALargeFileIsStillBeingCopied)
{
    Open("a.tif", 2);
    QFile file(Folder.Path("a.tif"));
    ASSERT_TRUE(file.resize(300 << 20));
    Frame.OpenImageFile(Folder.Path("a.tif"));
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    file.write(QByteArray(1 << 20, 'x'));
    file.close();
    Click("NextFrameButton");
    EXPECT_EQ(Image().Width(), 11);
}

TEST_F(Pages, LookingThroughThemChangesNothing)
{
    Open("a.tif", 24);
    ASSERT_EQ(Strip().ImageCount(), 24);
    EXPECT_EQ(Strip().OnGetTexts(23).Top, "Image 23");
    EXPECT_EQ(Strip().OnGetTexts(23).Info, "33 x 8");
    EXPECT_FALSE(Control<QSpinBox>(Document(), "FrameDelayEdit").isEnabled());
    for (const char* button : { "PreviousFrameButton", "MoveUpButton", "NextFrameButton", "ApplyButton" })
        Click(button);
    EXPECT_TRUE(Document().windowTitle().contains("(11 x 8)"));
    EXPECT_FALSE(Document().HasUnsavedWork());
}

TEST_F(Pages, KeepTheirOrderWhenSavedOverTheirOwnFileTwice)
{
    Open("a.tif", 30);
    Click("MoveDownButton");
    Click("NextFrameButton");
    Click("DeletePageButton");
    QList<int> widths = { 11, 10 };
    for (int width = 13; width < 40; ++width)
        widths += width;
    for (int time = 0; time < 2; ++time) {
        SaveAs("a.tif");
        EXPECT_EQ(WidthsInFile("a.tif"), widths);
        EXPECT_FALSE(Document().HasUnsavedWork());
    }
}

TEST_F(Pages, EditedOnesAreNotLostWithAFileOfFewerColors)
{
    for (const char* name : { "a.gif", "a.tif" }) {
        Open(name, 3);
        Click("NextFrameButton");
        Frame.Edit({}, [](TZidarUdProc& proc) { proc.Resample(40, 30, rfBilinear); });
        SaveAs("b.gif");
        EXPECT_EQ(Document().HasUnsavedWork(), name == QByteArray("a.tif"));
        Click("PreviousFrameButton"); // its page has the edit
        EXPECT_EQ(Strip().SelectedImage(), 0);
    }
    Messages.Answer = "Cancel";
    EXPECT_FALSE(Document().FormCloseQuery());
    EXPECT_TRUE(Messages.Texts.last().contains("TIFF keeps them all")) << qPrintable(Messages.Texts.last());
    SaveAs("b.tif");
    EXPECT_FALSE(Document().HasUnsavedWork());
}

TEST_F(Pages, ColorsAreNotLostWithAFileForWhichFewerWereChosen)
{
    const auto saveInBlackAndWhite = [this](const QString& name) {
        for (int page = 0; page < Strip().ImageCount(); ++page)
            IESetChosenFormat(*Strip().MIO().Params(page), ioTIFF, ie1g);
        WhenShown("SaveZidarUdDialog", [path = Folder.Path(name)](QDialog& dialog) {
            static_cast<QFileDialog&>(dialog).setOption(QFileDialog::DontConfirmOverwrite);
            Control<QLineEdit>(dialog, "fileNameEdit").setText(path);
            Control<QCheckBox>(dialog, "KeepFile").setChecked(false);
            dialog.accept();
        });
        Run("FileSaveAsItem");
    };
    Open("a.tif", 3);
    saveInBlackAndWhite("b.tif");
    EXPECT_FALSE(Document().HasUnsavedWork()); // the first file has them
    Run("Negative1");
    saveInBlackAndWhite("b.tif");
    EXPECT_TRUE(Document().HasUnsavedWork());
    Open("a.tif", 3);
    saveInBlackAndWhite("a.tif");
    EXPECT_TRUE(Document().HasUnsavedWork());
    Messages.Answer = "Cancel";
    EXPECT_FALSE(Document().FormCloseQuery());
    EXPECT_TRUE(Messages.Texts.join('|').contains("black and white")) << qPrintable(Messages.Texts.join('|'));
}

TEST_F(Pages, WhatIsLeftOfACutFileIsShownAndSaved)
{
    Open("a.tif", 3);
    ASSERT_TRUE(IEReplaceFile(Folder.Path("cut.tif"), Folder.Read("a.tif").chopped(60)));
    Frame.OpenFiles({ Folder.Path("cut.tif") });
    EXPECT_TRUE(WaitFor([this] { return Messages.Texts.value(0).contains("damaged"); }));
    Strip().SetSelectedImage(2);
    for (int time = 0; time < 2; ++time)
        Click("NextFrameButton");
    EXPECT_FALSE(Document().View().IsEmpty());
    SaveAs("b.tif");
    EXPECT_EQ(TIETIFFHandler(Folder.Path("b.tif")).PageCount(), 3);
}

TEST_F(Pages, AnEditIsNotLostByLeavingThePageOrSaving)
{
    Open("a.tif", 3);
    Run("RotateCW1");
    Run("Undo1");
    Click("NextFrameButton");
    Click("PreviousFrameButton");
    EXPECT_EQ(Messages.Texts, QStringList());
    Run("RotateCW1");
    Messages.Answer = "Cancel";
    Click("NextFrameButton");
    EXPECT_EQ(Strip().SelectedImage(), 0);
    EXPECT_EQ(Image().Width(), 8);
    Messages.Answer = "No";
    Click("NextFrameButton");
    EXPECT_FALSE(Document().HasUnsavedWork());
    Click("PreviousFrameButton");
    Run("RotateCW1");
    Messages.Answer = "Yes";
    Click("NextFrameButton");
    EXPECT_TRUE(Document().HasUnsavedWork());
    EXPECT_FALSE(Document().Proc().CanUndo()); // it would bring the other page back
    Run("RotateCW1");
    Run("Undo1");
    const qsizetype asked = Messages.Texts.size();
    Click("PreviousFrameButton");
    Click("NextFrameButton");
    EXPECT_EQ(Messages.Texts.size(), asked);
    Run("RotateCW1");
    SaveAs("b.tif");
    EXPECT_EQ(WidthsInFile("b.tif"), QList<int>({ 8, 8, 12 }));
    ASSERT_TRUE(IECopyBitmapToClipboard(NoisyPicture(20, 8)));
    Run("PastetoRect1");
    EXPECT_EQ(Document().ShortName(), "b.tif");
}

TEST_F(Pages, AnAnimationKeepsItsDelaysAndRefusesAFormatForOnePicture)
{
    Open("a.gif", 3);
    IESetAnimationLoops(*Strip().MIO().Params(0), 3);
    Control<QSpinBox>(Document(), "FrameDelayEdit").setValue(250);
    EXPECT_EQ(Strip().MIO().Params(0)->GIF_DelayTime, 25);
    SaveAs("a.png");
    EXPECT_EQ(Messages.Texts.size(), 1);
    EXPECT_TRUE(Document().HasUnsavedWork());
    EXPECT_EQ(Document().ShortName(), "a.gif");
    SaveAs("b.gif");
    Click("AddPageButton");
    EXPECT_EQ(Control<QSpinBox>(Document(), "FrameDelayEdit").value(), 100); // as it plays
    EXPECT_EQ(Strip().MIO().Params(0)->GIF_DelayTime, 10);
    Click("DeletePageButton");
    SaveAs("b.tif");
    EXPECT_EQ(WidthsInFile("b.tif").size(), 3);
    Frame.OpenImageFile(Folder.Path("b.gif"));
    EXPECT_EQ(Control<QSpinBox>(Document(), "FrameDelayEdit").value(), 250);
    EXPECT_EQ(IEAnimationLoops(*Strip().MIO().Params(0)), 3);
}

TEST_F(Pages, BecomeAFilmWithTheCodecThatWasChosenBefore)
{
    AskUserForAVICodecs();
    const auto end = qScopeGuard([] { IEChooseAVICodec = {}; });
    Open("a.tif", 3);
    WhenShown({}, [](QDialog&) {}); // no codec
    SaveAs("a.avi");
    EXPECT_FALSE(QFile::exists(Folder.Path("a.avi")));
    WillChoose("a.avi");
    WhenShown({}, [](QDialog& dialog) {
        WaitFor([] { return false; }, 700); // longer than work waits with its window
        EXPECT_EQ(QApplication::activeModalWidget(), &dialog);
        dialog.accept();
    });
    Document().IO().Params().EXIF_Artist = "somebody";
    Run("FileSaveAsItem");
    EXPECT_EQ(WidthsInFile("a.avi").size(), 3);
    Document().TakeNewMetadata(Document().IO().Params());
    EXPECT_EQ(Document().IO().Params().EXIF_Artist, "somebody") << "for which a film has no room";
}

TEST_F(Pages, KeepTheirDepthUnlessTheyAreEdited)
{
    TZidarUdMIO hub;
    for (const TIEPixelFormat format : { ie24RGB, ie48RGB, ie1g }) {
        TIEBitmap page = NoisyPicture(20, 10);
        page.SetPixelFormat(format);
        hub.IEMBitmap()->Add(page);
    }
    ASSERT_TRUE(hub.SaveToFile(Folder.Path("deep.tif")));
    Frame.OpenImageFile(Folder.Path("deep.tif"));
    const auto saved = [&](const QString& name) {
        SaveAs(name);
        QList<int> bits;
        for (int i = 0; i < Strip().ImageCount(); ++i) {
            TZidarUdIO io;
            io.Params().SetImageIndex(i);
            EXPECT_TRUE(io.ParamsFromFile(Folder.Path(name)));
            bits += io.Params().BitsPerSample;
        }
        return bits;
    };
    EXPECT_EQ(saved("copy.tif"), QList<int>({ 8, 16, 1 }));
    for (const char* button : { "NextFrameButton", "CopyPageButton", "AddPageButton", "PastePageButton" })
        Click(button);
    EXPECT_EQ(saved("pasted.tif"), QList<int>({ 8, 16, 16, 1 }));
    EXPECT_TRUE(Messages.Texts.isEmpty());
    Run("Negative1");
    Click("UpdatePageButton");
    Messages.Answer = "Cancel";
    SaveAs("pasted.tif");
    EXPECT_TRUE(Messages.Texts.value(0).contains("16 bits")) << qPrintable(Messages.Texts.join('|'));
}

TEST_F(Pages, WhatOnlyAnEditedOneHoldsIsNamedBeforeItIsLost)
{
    constexpr int PlaceOnMap = 33922;
    Open("a.tif", 3);
    TIETIFFHandler file(Folder.Path("a.tif"));
    ASSERT_TRUE(file.SetValueRAW(1, PlaceOnMap, ttDouble, 1, QByteArray(8, '1')));
    ASSERT_TRUE(file.WriteFile(Folder.Path("a.tif")));
    Frame.OpenImageFile(Folder.Path("a.tif"));
    for (const bool isItsPage : { false, true }) {
        Run("Negative1");
        Messages.Answer = "Cancel";
        SaveAs("a.tif");
        EXPECT_EQ(Messages.Texts.join('|').contains("place on the map"), isItsPage);
        Click("NextFrameButton");
    }
    EXPECT_GE(TIETIFFHandler(Folder.Path("a.tif")).FindTag(1, PlaceOnMap), 0);
}

TEST_F(Pages, WhateverPageOfAnotherFileHoldsMoreIsNamedBeforeItIsLost)
{
    constexpr int PlaceOnMap = 33922;
    Open("new.tif", 2);
    Click("DeletePageButton");
    for (const int page : { 0, 2 }) {
        TZidarUdMIO hub;
        for (int i = 0; i < 3; ++i)
            hub.IEMBitmap()->Add(NoisyPicture(20, 10));
        ASSERT_TRUE(hub.SaveToFile(Folder.Path("map.tif")));
        TIETIFFHandler file(Folder.Path("map.tif"));
        ASSERT_TRUE(file.SetValueRAW(page, PlaceOnMap, ttDouble, 1, QByteArray(8, '1')));
        ASSERT_TRUE(file.WriteFile(Folder.Path("map.tif")));
        Messages.Texts.clear();
        Messages.Answer = "Cancel";
        SaveAs("map.tif");
        EXPECT_TRUE(Messages.Texts.join('|').contains("place on the map")) << page;
    }
}

TEST_F(Pages, AReplacedFileIsNamedByWhatItHoldsItself)
{
    TZidarUdMIO hub;
    for (const TIEPixelFormat format : { ie48RGB, ie24RGB }) {
        TIEBitmap page = NoisyPicture(20, 10);
        page.SetPixelFormat(format);
        hub.IEMBitmap()->Add(page);
    }
    ASSERT_TRUE(hub.SaveToFile(Folder.Path("deep.tif")));
    Open("plain.tif", 3);
    Frame.OpenImageFile(Folder.Path("deep.tif"));
    Click("AddPageButton");
    SaveAs("deep.tif");
    Click("NextFrameButton");
    Run("Negative1");
    SaveAs("plain.tif");
    EXPECT_EQ(Messages.Texts, QStringList());
    Messages.Answer = "Cancel";
    SaveAs("deep.tif");
    EXPECT_TRUE(Messages.Texts.value(0).contains("16 bits")) << qPrintable(Messages.Texts.join('|'));
}

TEST_F(Pages, EachIsComparedWithTheOneWhosePlaceItTakes)
{
    constexpr int BitsPerSample = 258;
    for (const auto& [name, formats] :
        { std::pair("new.tif", std::pair(ie24RGB, ie48RGB)), { "old.tif", { ie48RGB, ie24RGB } } }) {
        TZidarUdMIO hub;
        for (const TIEPixelFormat format : { formats.first, formats.second }) {
            TIEBitmap page = NoisyPicture(20, 10);
            page.SetPixelFormat(format);
            hub.IEMBitmap()->Add(page);
        }
        ASSERT_TRUE(hub.SaveToFile(Folder.Path(name)));
    }
    TIETIFFHandler file(Folder.Path("old.tif"));
    ASSERT_TRUE(file.SetValueRAW(1, BitsPerSample, ttShort, 3, QByteArray("\x20\0\x20\0\x20\0", 6)));
    ASSERT_TRUE(file.WriteFile(Folder.Path("old.tif")));
    Frame.OpenImageFile(Folder.Path("new.tif"));
    Run("Negative1");
    Click("NextFrameButton");
    Messages.Answer = "Cancel";
    SaveAs("old.tif");
    for (const char* text :
        { "Its 16 bits for each color would become 8.", "Its 32 bits for each color would become 16." })
        EXPECT_TRUE(Messages.Texts.join('|').contains(text)) << qPrintable(Messages.Texts.join('|'));
}

TEST_F(Pages, AllGetTheCanvasOfTheSelectedOne)
{
    Open("a.tif", 3);
    Click("AddPageButton");
    Frame.Edit({}, [](TZidarUdProc& proc) { proc.Resample(800, 600, rfBilinear); });
    Click("UpdatePageButton");
    Pick(Document(), "ResizeAllFramesComboBox", "Canvas");
    Click("ApplyButton");
    ASSERT_EQ(Strip().ImageCount(), 4);
    const TIEBitmap& last = *Strip().GetTIEBitmap(3);
    ASSERT_EQ(last.Width(), 800);
    EXPECT_EQ(AlphaAt(last, 0, 0), 0);
    EXPECT_EQ(AlphaAt(last, 400, 300), 255);

    Open("b.tif", 3);
    Pick(Document(), "ResizeAllFramesComboBox", "Canvas");
    Messages.Answer = "Cancel";
    Click("ApplyButton");
    EXPECT_EQ(Strip().ImageWidth(2), 12);
}

TEST_F(Pages, DeletedOnesComeBack)
{
    Open("a.tif", 3);
    Click("NextFrameButton");
    Click("DeletePageButton");
    Click("DeletePageButton");
    Run("Undo1");
    Run("Undo1");
    SaveAs("b.tif");
    EXPECT_EQ(WidthsInFile("b.tif"), QList<int>({ 10, 11, 12 }));
    Click("DeletePageButton");
    Click("DeletePageButton");
    Run("RotateCW1");
    Click("DeletePageButton");
    EXPECT_TRUE(Image().IsEmpty());
    Run("Undo1");
    EXPECT_EQ(Messages.Texts, QStringList());
    EXPECT_EQ(Strip().ImageCount(), 1);
    EXPECT_EQ(Image().Width(), 8); // as it was turned
}

TEST_F(Pages, DeletedOnesComeBackBeforeTheSameNeighbourWhereverThatIsNow)
{
    Open("a.tif", 5);
    for (const char* button : { "NextFrameButton", "NextFrameButton", "DeletePageButton", "DeletePageButton",
             "PreviousFrameButton", "AddPageButton", "NextFrameButton", "MoveUpButton" })
        Click(button);
    Run("Undo1");
    Run("Undo1");
    SaveAs("b.tif");
    EXPECT_EQ(WidthsInFile("b.tif"), QList<int>({ 10, 11, 11, 12, 13, 14 }));
}

TEST_F(Pages, WhatIsUndoneIsUndoneInThePageToo)
{
    TZidarUdMIO hub;
    for (const int width : { 10, 11, 12 }) {
        TIEBitmap page = NoisyPicture(width, 8);
        page.SetPixelFormat(ie48RGB);
        hub.IEMBitmap()->Add(page);
    }
    ASSERT_TRUE(hub.SaveToFile(Folder.Path("a.tif")));
    Frame.OpenImageFile(Folder.Path("a.tif"));
    ASSERT_TRUE(IECopyBitmapToClipboard(NoisyPicture(30, 20), true, true, {}, {}, clWhite, { 204, 98 }));
    const int dpi = Strip().MIO().Params(1)->DpiY;
    Click("NextFrameButton");
    Click("PastePageButton");
    Run("RotateCW1");
    Click("UpdatePageButton");
    Run("Undo1");
    EXPECT_EQ(Strip().ImageWidth(1), 30);
    Run("Undo1");
    EXPECT_EQ(Strip().ImageWidth(1), 11);
    EXPECT_EQ(Strip().MIO().Params(1)->DpiY, dpi);
    EXPECT_FALSE(Document().HasUnsavedWork());
    Run("Redo1");
    EXPECT_EQ(Strip().ImageWidth(1), 30);
    EXPECT_EQ(Strip().MIO().Params(1)->DpiY, 98);
    SaveAs("b.tif");
    Run("Undo1");
    EXPECT_TRUE(Document().HasUnsavedWork());
    Click("NextFrameButton");
    EXPECT_TRUE(Document().HasUnsavedWork());
    SaveAs("a.tif"); // which has 16 bits for each color
    EXPECT_EQ(Messages.Texts, QStringList());
    EXPECT_EQ(WidthsInFile("a.tif"), QList<int>({ 10, 11, 12 }));
}

TEST_F(Pages, TheOnlyOneCanBeAPhoto)
{
    Open("a.tif", 2);
    Click("DeletePageButton");
    SaveAs("a.jpg");
    TZidarUdIO photo;
    ASSERT_TRUE(photo.LoadFromFile(Folder.Path("a.jpg")));
    EXPECT_EQ(photo.IEBitmap()->Width(), 11);
    EXPECT_FALSE(Document().HasUnsavedWork());
    Run("Undo1");
    SaveAs("b.jpg");
    EXPECT_EQ(Messages.Texts.size(), 1);
    EXPECT_FALSE(QFile::exists(Folder.Path("b.jpg")));

    TIOParams& old = *Strip().MIO().Params(0);
    old.EXIF_HasEXIFData = true;
    old.EXIF_Artist = "who took the page before";
    Click("DeletePageButton");
    ASSERT_TRUE(IECopyBitmapToClipboard(NoisyPicture(30, 20), true, true, {}, {}, clWhite, {}));
    Click("PastePageButton");
    SaveAs("c.jpg");
    ASSERT_TRUE(photo.LoadFromFile(Folder.Path("c.jpg")));
    EXPECT_EQ(photo.IEBitmap()->Width(), 30);
    EXPECT_EQ(photo.Params().EXIF_Artist, QString());
}

// Each picture has a mark of its own in its first pixel.
TEST_F(Pages, HoldWhatIsSeenAfterAnySeriesOfSteps)
{
    uint8_t last = 0;
    const auto marked = [&](TIEBitmap picture) {
        picture.Scanline(0)[0] = ++last;
        return picture;
    };
    const auto marks = [&](const TIEMultiBitmap& pages) {
        QList<int> found;
        for (int i = 0; i < pages.Count(); ++i)
            found += pages.Lend(i)->GetPixels(0, 0).b;
        return found;
    };
    const std::pair<const char*, std::function<void()>> steps[] = {
        { "edit",
            [&] {
                Frame.Edit("Edit", [&](TZidarUdProc& proc) {
                    proc.ProcessWholeImage("Edit", { 0, iehpInStep }, ietUnknown,
                        [&](TIEBitmap& picture) { picture.Scanline(0)[0] = ++last; });
                });
            } },
        { "paste",
            [&] {
                ASSERT_TRUE(IECopyBitmapToClipboard(marked(NoisyPicture(30, 20))));
                Click("PastePageButton");
            } },
        { "update", [&] { Click("UpdatePageButton"); } },
        { "undo", [&] { Run("Undo1"); } },
        { "undo", [&] { Run("Undo1"); } },
        { "redo", [&] { Run("Redo1"); } },
        { "next", [&] { Click("NextFrameButton"); } },
        { "previous", [&] { Click("PreviousFrameButton"); } },
        { "move", [&] { Click("MoveDownButton"); } },
        { "delete",
            [&] {
                if (Strip().ImageCount() > 1)
                    Click("DeletePageButton");
            } },
        { "save", [&] { SaveAs("b.tif"); } },
    };
    for (unsigned seed = 0; seed < 4; ++seed) {
        std::mt19937 random(seed);
        TZidarUdMIO hub;
        for (int i = 0; i < 4; ++i)
            hub.IEMBitmap()->Add(marked(NoisyPicture(20, 10)));
        ASSERT_TRUE(hub.SaveToFile(Folder.Path("a.tif")));
        Frame.OpenImageFile(Folder.Path("a.tif"));
        QString done = QString::number(seed);
        for (int step = 0; step < 30; ++step) {
            const auto& [what, run] = steps[random() % std::size(steps)];
            done += QString(", ") + what;
            SCOPED_TRACE(done.toStdString());
            Messages.Answer = random() % 2 ? "Yes" : "No";
            QList<int> before = marks(Strip().IEMBitmap());
            const int shown = Strip().SelectedImage();
            run();
            QList<int> pages = marks(Strip().IEMBitmap());
            const int seen = Image().GetPixels(0, 0).b;
            ASSERT_TRUE(Document().HasEditedPage() || pages[Strip().SelectedImage()] == seen);
            if (QByteArray(what) == "undo" && pages.size() == before.size()) {
                before.removeAt(shown);
                QList<int> others = pages;
                others.removeAt(shown);
                ASSERT_EQ(others, before);
            }
            pages[Strip().SelectedImage()] = seen;
            TZidarUdMIO file;
            ASSERT_TRUE(Document().HasUnsavedWork()
                || (file.LoadFromFile(Document().FileName()) && marks(*file.IEMBitmap()) == pages));
        }
    }
}

TEST_F(Pages, AScanThatIsPastedIntoOneKeepsItsResolution)
{
    constexpr QSize Fax(204, 98);
    Open("a.tif", 2);
    ASSERT_TRUE(IECopyBitmapToClipboard(NoisyPicture(30, 20), true, true, {}, {}, clWhite, Fax));
    Run("PastetoRect1");
    Document().Pages()->TakeEdits();
    Click("NextFrameButton");
    Click("PastePageButton");
    EXPECT_TRUE(Form.statusBar()->currentMessage().contains("Add Page"));
    Click("AddPageButton");
    Run("Negative1");
    Document().Pages()->TakeEdits();
    ASSERT_EQ(Strip().ImageCount(), 3);
    for (const int page : { 0, 1, 2 }) // the new one is as large as the others, also on paper
        EXPECT_EQ(Strip().MIO().Params(page)->DpiY, Fax.height()) << page;
    Click("NextFrameButton");
    Run("RotateCW1");
    SaveAs("b.tif");
    TIOParams turned;
    turned.SetImageIndex(2);
    EXPECT_TRUE(turned.Read(Folder.Path("b.tif")));
    EXPECT_EQ(QSize(turned.DpiX, turned.DpiY), Fax.transposed());
}

TEST_F(Pages, AScanTakesNoPictureAwayAndInPlaceOfOneHasNoneOfItsTexts)
{
    Folder.Write("dll.conf", "test\n");
    Folder.MakeFolder("dll.d");
    qputenv("SANE_CONFIG_DIR", Folder.Path().toUtf8());
    const auto willScan = [] {
        WhenShown("ScanDialog", [](QDialog& dialog) {
            ASSERT_TRUE(WaitFor([&] { return Control<QPushButton>(dialog, "Scan").isEnabled(); }));
            dialog.accept();
        });
    };
    TZidarUdIO first; // the next ones have its settings
    first.AcquireParams = { { ieaScanner, "test:0" }, { "Flatbed", "Gray", 8, 75, { 0, 0, 51, 26 } } };
    willScan();
    ASSERT_TRUE(Acquire(&Form, first));
    Run("FileNewItem");
    for (const int documents : { 1, 2, 3 }) { // the first one is new and empty
        willScan();
        Run("Acquire1");
        EXPECT_EQ(Frame.MDIChildren().size(), documents);
        EXPECT_TRUE(Document().HasUnsavedWork());
        EXPECT_EQ(Image().Width(), first.IEBitmap()->Width());
        EXPECT_EQ(Document().IO().Params().DpiX, 75);
    }
    Open("a.tif", 2);
    Click("AddPageButton");
    for (const int page : { 0, 1, 2 })
        Strip().MIO().Params(page)->TIFF_ImageDescription = "Ann at home";
    for (const int documents : { 4, 5 }) { // the second finds no empty page any more
        willScan();
        Run("Acquire1");
        EXPECT_EQ(Frame.MDIChildren().size(), documents);
        if (documents == 4)
            SaveAs("b.tif");
    }
    QFile file(Folder.Path("b.tif"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll().count("Ann at home"), 2);
}

TEST_F(Pages, TheShownOneHasItsOwnResolution)
{
    constexpr QSize Fax(204, 98);
    Open("a.tif", 2);
    Strip().MIO().Params(1)->UpdateDpi(Fax.width(), Fax.height());
    Click("NextFrameButton");
    Click("CopyPageButton");
    EXPECT_EQ(IEClipboardResolution(), Fax);
    Run("RotateCW1");
    Document().Pages()->TakeEdits();
    Click("PreviousFrameButton");
    Click("NextFrameButton");
    Click("CopyPageButton");
    EXPECT_EQ(IEClipboardResolution(), Fax.transposed());
}

TEST_F(Pages, NoneLeftIsNoFileAndANewOneCanBeAdded)
{
    Run("Multipage1");
    EXPECT_FALSE(Document().HasUnsavedWork());
    Click("DeletePageButton");
    Click("DeletePageButton");
    Run("FileSaveAsItem");
    EXPECT_EQ(Messages.Texts.size(), 1);
    Click("AddPageButton");
    SaveAs("a.tif");
    EXPECT_EQ(WidthsInFile("a.tif"), QList<int>({ 800 }));
    Click("DeletePageButton");
    ASSERT_TRUE(IECopyBitmapToClipboard(NoisyPicture(30, 20)));
    Click("PastePageButton");
    Click("AddPageButton");
    SaveAs("a.tif");
    EXPECT_EQ(WidthsInFile("a.tif"), QList<int>({ 30, 30 }));
}

} // namespace
