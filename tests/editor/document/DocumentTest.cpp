#include "editor/files/FileContents.h"
#include "editor/options/Options.h"
#include "imaging/codecs/jpeg/JpegCodec.h"
#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/hub/FormatRules.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/multiframe/MultiFrameIO.h"
#include "imaging/io/params/ExifValues.h"
#include "imaging/io/params/ParamDefaults.h"
#include "imaging/processing/engine/OperationCodes.h"
#include "imaging/view/Clipboard.h"
#include "platform/IniStore.h"
#include "platform/SettingsFolders.h"
#include "platform/Stopped.h"
#include "suite/application/ShownControls.h"
#include "suite/launch/PathList.h"
#include "suite/metadata/ImageRecord.h"
#include "tests/editor/MainFormFixture.h"

#include <QAction>
#include <QBuffer>
#include <QCheckBox>
#include <QComboBox>
#include <QDeadlineTimer>
#include <QDropEvent>
#include <QElapsedTimer>
#include <QImageReader>
#include <QMenuBar>
#include <QMimeData>
#include <QProgressDialog>
#include <QSpinBox>
#include <QStatusBar>
#include <QTest>
#include <QThread>
#include <QToolButton>
#include <QWindow>

#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

static std::function<void()> OnSync; // of a folder where a save has just replaced a file

// In place of the system's.
extern "C" int fsync(int file)
{
    if (OnSync)
        std::exchange(OnSync, {})();
    return int(syscall(SYS_fsync, file));
}

namespace {

struct Opening : TMainFormTest
{ };
struct Editing : TMainFormTest
{ };
struct Saving : TMainFormTest
{
    void AddLayer()
    {
        Frame.View().Select(2, 2, 20, 20);
        Frame.View().LayersCreateFromSelection();
        Frame.View().Deselect();
        ASSERT_EQ(Frame.View().LayersCount(), 2);
    }
};
struct Closing : TMainFormTest
{
    TMDIChild& NewEdited()
    {
        Run("FileNewItem");
        Run("Negative1");
        return Document();
    }
};

TEST_F(Opening, GoesOnAfterBadFilesAndTellsOnce)
{
    const QString odd = Folder.WritePicture("a - (1 x 1) & b.png", { 40, 30 });
    Frame.OpenFiles({ Folder.Write("bad.png"), odd, Folder.Path("missing.jpg"), Folder.WritePicture("last.jpg") });
    ASSERT_EQ(Frame.MDIChildren().size(), 2);
    EXPECT_EQ(Frame.MDIChildren()[0]->windowTitle(), odd + " - (40 x 30) @ 100 %");
    ASSERT_TRUE(WaitFor([this] { return Messages.Texts.size() == 1; })); // in the bar, if it took long
    EXPECT_TRUE(Messages.Texts[0].contains("bad.png") && Messages.Texts[0].contains("missing.jpg"));
    EXPECT_FALSE(Document().HasUnsavedWork() || Document().Proc().CanUndo());
    EXPECT_TRUE(Form.menuBar()->isEnabled());
}

TEST_F(Opening, APictureThatNamesNoBackgroundLiesOnTheDocuments)
{
    Frame.OpenImageFile(Folder.WritePicture("a.png", { 40, 30 }));
    EXPECT_EQ(TRGB2TColor(Document().IO().Params().PNG_Background), clWhite);
}

TEST_F(Opening, AWhitePictureHasAnEdgeBesideItsPixels)
{
    TZidarUdView& view = Frame.OpenImageFile(Write("a.png", TIEBitmap(40, 30, ie24RGB))).View();
    view.CurrentBitmap().Fill(clWhite);
    view.Update();
    const QImage shown = view.grab().toImage();
    const QPoint corner = view.FromImage({}).toPoint();
    EXPECT_EQ(qRed(shown.pixel(corner)), 255);
    EXPECT_EQ(qRed(shown.pixel(corner + QPoint(39, 29))), 255);
    EXPECT_LT(qRed(shown.pixel(corner - QPoint(1, 1))), 200);
    EXPECT_LT(qRed(shown.pixel(corner + QPoint(40, 30))), 200);
}

TEST_F(Opening, SaysThatAPhotoIsCutOff)
{
    Write("a.jpg", NoisyPicture(200, 100));
    Frame.OpenFiles({ Folder.Write("a.jpg", Folder.Read("a.jpg").chopped(3000)) });
    EXPECT_TRUE(Frame.HasDocument());
    EXPECT_TRUE(WaitFor([this] { return Messages.Texts.value(0).contains("Only a part"); }));
}

TEST_F(Opening, CancelSkipsOnlyTheRestOfThisList)
{
    const QStringList paths(5, Folder.WritePicture("a.png"));
    QTimer::singleShot(0, [this] { Run("CancelOpeningAction"); });
    Frame.OpenFiles(paths);
    EXPECT_EQ(Frame.MDIChildren().size(), 1);
    Frame.OpenFiles(paths);
    EXPECT_EQ(Frame.MDIChildren().size(), 6);
}

TEST_F(Opening, AFilmOfAPhoneCanBeChosen)
{
    WhenShown("OpenZidarUdDialog", [](QDialog& dialog) {
        EXPECT_TRUE(static_cast<QFileDialog&>(dialog).nameFilters().last().contains("*.mp4"));
        dialog.reject();
    });
    Run("FileOpenItem");
}

TEST_F(Opening, TakesTheListOfAnotherProgramAndASecondStart)
{
    CreateSettingsFolders();
    QString notes;
    QObject::connect(Form.statusBar(), &QStatusBar::messageChanged, &Form, [&](const QString& note) { notes += note; });
    WriteUnicodePathList(SettingsFile(EditorFilesList), { Folder.Write("note.txt"), Folder.WritePicture("a.jpg") });
    Form.OpenAgain({ "/portable", Folder.WritePicture("b.png") });
    ASSERT_TRUE(WaitFor([this] { return Frame.MDIChildren().size() == 2; }));
    EXPECT_EQ(Document().ShortName(), "b.png");
    EXPECT_FALSE(QFile::exists(SettingsFile(EditorFilesList)));
    EXPECT_TRUE(notes.startsWith("Only pictures are taken"));
    EXPECT_EQ(Messages.Texts, QStringList());
}

TEST_F(Opening, AnOpenPhotoComesToTheFrontUnlessItsFileLooksOtherwise)
{
    const QString photo = Folder.WritePicture("a.jpg", { 40, 30 });
    const auto makesAnother = [&](const QString& path) { // beside one that is new
        const qsizetype before = Frame.MDIChildren().size();
        const QString added = Folder.WritePicture(QString("%1.png").arg(before));
        Form.OpenAgain({ path, added });
        EXPECT_TRUE(WaitFor([&] { return Document().FileName() == added; }));
        return Frame.MDIChildren().size() > before + 1;
    };
    Frame.OpenFiles({ photo });
    TMDIChild& document = Document();
    EXPECT_FALSE(makesAnother(photo));
    document.showMinimized();
    Form.OpenAgain({ photo, photo }); // by a double click
    EXPECT_TRUE(WaitFor([&] { return &Document() == &document && !document.isMinimized(); }));

    Run("Negative1");
    EXPECT_TRUE(makesAnother(photo)) << "edited";
    Frame.MDIChildren().at(Frame.MDIChildren().size() - 2)->close();
    document.Undo();
    EXPECT_FALSE(makesAnother(photo)) << "undone";
    Frame.Activate(document);
    Run("Negative1");
    SaveAs("saved.jpg");
    EXPECT_TRUE(makesAnother(Folder.Path("saved.jpg"))) << "which has lost quality";
    Frame.OpenFiles({ photo });
    Folder.WritePicture("a.jpg", { 50, 30 });
    EXPECT_TRUE(makesAnother(photo)) << "written by others";
}

TEST_F(Opening, TakesFilesThatAreDroppedOnADocumentOrSaysWhyNot)
{
    Frame.NewDocument();
    const QString path = Folder.MakeFolder(QString(200, 'a')) + '/' + QString(100, 'b'); // known by its content
    QFile::rename(Folder.WritePicture("a.png"), path);
    QMimeData files;
    files.setUrls({ QUrl::fromLocalFile(Folder.Write("note.txt")), QUrl::fromLocalFile(path) });
    const QPoint place = Document().mapTo(&Form, Document().rect().center());
    QDragEnterEvent enter(place, Qt::MoveAction | Qt::CopyAction, &files, Qt::LeftButton, {});
    QDropEvent drop(place, Qt::MoveAction | Qt::CopyAction, &files, Qt::LeftButton, {});
    QApplication::sendEvent(Form.windowHandle(), &enter);
    QApplication::sendEvent(Form.windowHandle(), &drop);
    ASSERT_TRUE(WaitFor([this] { return Frame.MDIChildren().size() == 2 && !Messages.Texts.isEmpty(); }));
    EXPECT_EQ(Document().FileName(), path);
    EXPECT_EQ(drop.dropAction(), Qt::CopyAction);
    EXPECT_TRUE(Messages.Texts[0].contains("note.txt"));
}

TEST_F(Opening, ClosingLeadsBackToTheDocumentUsedBefore)
{
    for (const char* name : { "a", "b", "c", "d" })
        Frame.NewDocument(name);
    Frame.Activate(*Frame.MDIChildren()[1]);
    Frame.Activate(*Frame.MDIChildren()[3]);
    Run("FileCloseItem");
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_EQ(Document().Name(), "b");
}

TEST_F(Opening, AMaximizedStartKeepsTheStoredPlace)
{
    Form.hide();
    EditorIni().WriteInteger(OptionsSection, u"Width", 610);
    EditorIni().WriteInteger(OptionsSection, u"Height", 420);
    Form.Start({});
    QTest::qWait(400); // as long as a window manager may take
    Form.SaveSettings();
    EXPECT_TRUE(Form.isMaximized());
    EXPECT_EQ(EditorIni().ReadInteger(OptionsSection, u"Width", 0), 610);
}

TEST_F(Opening, CascadeAndTileBringMinimizedDocumentsBack)
{
    for (int count = 0; count < 3; ++count)
        Frame.NewDocument("New");
    Frame.Activate(*Frame.MDIChildren()[1]);
    for (const char* command : { "WindowCascadeItem", "TileVertically1", "TileHorizontally1" }) {
        Run("WindowMinimizeItem");
        Frame.Activate(*Frame.MDIChildren()[1]);
        Run(command);
        for (const TMDIChild* document : Frame.MDIChildren())
            EXPECT_FALSE(document->isMinimized() || document->isMaximized()) << command;
        EXPECT_EQ(&Document(), Frame.MDIChildren()[1]);
    }
}

TEST_F(Opening, TabLeadsFromTheDocumentToTheToolsAndBack)
{
    Frame.NewDocument("a");
    Frame.NewDocument("b");
    Frame.Commands().Update();
    const TMDIChild& document = Document();
    Frame.View().setFocus();
    QStringList reached;
    do {
        QTest::keyClick(Form.focusWidget(), Qt::Key_Tab);
        if (const auto* button = qobject_cast<QToolButton*>(Form.focusWidget()))
            reached += button->text();
    } while (Form.focusWidget() != &Frame.View() && reached.size() < 100);
    EXPECT_TRUE(reached.contains("Hand")) << reached.join(' ').toStdString();
    EXPECT_EQ(Form.focusWidget(), &Frame.View());
    EXPECT_EQ(&Document(), &document);
}

TEST_F(Opening, AWindowThatIsTooLargeForItsScreenTakesDocumentsToo)
{
    Form.setMinimumSize(5000, 5000);
    PrepareControl(Form); // all of it scrolls then
    Run("FileNewItem");
    EXPECT_EQ(Frame.MDIChildren().size(), 1);
}

TEST_F(Opening, NewDocumentsAreCountedAndLargeOnesFitted)
{
    EXPECT_FALSE(Frame.Commands()["FileSaveAsItem"].isEnabled());
    Frame.OpenImageFile(Folder.WritePicture("wide.png", { 3000, 100 }));
    EXPECT_LT(Frame.View().Zoom(), 50);
    Run("FileNewItem");
    EXPECT_TRUE(Document().windowTitle().startsWith("New2 - (800 x 600) @ "));
    EXPECT_FALSE(Document().HasUnsavedWork());
}

TEST_F(Editing, NoKeyHasTwoCommands)
{
    QMap<QKeySequence, QString> owners;
    for (const QAction* action : Form.actions())
        for (const QKeySequence& key : action->shortcuts())
            EXPECT_EQ(std::exchange(owners[key], action->text()).toStdString(), "") << qPrintable(action->text());
    EXPECT_TRUE(owners.contains(Qt::CTRL | Qt::Key_S));
}

TEST_F(Editing, EveryPlainCommandIsOneNamedStep)
{
    const TIEBitmap original = NoisyPicture(60, 40);
    Frame.NewDocument(original);
    const std::pair<const char*, QString> commands[] = { { "Autosharpness1", "Auto Sharpness" },
        { "Autoequalize1", "Auto Equalize" }, { "AutoWhiteBalanceGrayWorld1", "Auto White Balance (Gray World)" },
        { "Grayscale1", "Gray Scale" }, { "Negative1", "Negative" }, { "Edgedetection1", "Edge Detection" },
        { "Sepia1", "Sepia" }, { "RotateCW1", "Rotate CW" }, { "RotateCCW1", "Rotate CCW" },
        { "Verticalflip1", "Vertical flip" }, { "Horizontalflip1", "Horizontal flip" } };
    for (const auto& [name, caption] : commands) {
        SCOPED_TRACE(name);
        Run(name);
        const TIEBitmap edited = Image();
        EXPECT_FALSE(SamePicture(edited, original));
        EXPECT_EQ(Frame.Commands()["Undo1"].text(), "&Undo " + caption);
        Run("Undo1");
        EXPECT_TRUE(SamePicture(Image(), original));
        EXPECT_EQ(Frame.Commands()["Redo1"].text(), "&Redo " + caption);
        Run("Redo1");
        EXPECT_TRUE(SamePicture(Image(), edited));
        EXPECT_TRUE(Document().windowTitle().contains(QString("(%1 x %2)").arg(edited.Width()).arg(edited.Height())));
        Run("Undo1");
        EXPECT_FALSE(Document().Proc().CanUndo());
    }
}

TEST_F(Editing, KeepsTenStepsAndTheRedoListUntilTheImageChanges)
{
    Frame.NewDocument(NoisyPicture(20, 20));
    for (int i = 0; i < 11; ++i)
        Run("Negative1");
    EXPECT_EQ(Document().Proc().UndoCount(), 10);
    Run("Undo1");
    WhenShown({}, [](QDialog&) {});
    Run("Reducecolors1"); // cancelled
    Run("RemoveRedEyes1");
    Frame.Edit("Nothing", [](TZidarUdProc&) {});
    EXPECT_EQ(Messages.Texts, QStringList("Please select an area first"));
    EXPECT_EQ(Document().Proc().UndoCaption(0), "Negative");
    EXPECT_TRUE(Document().Proc().CanRedo());
    Run("Sepia1");
    EXPECT_FALSE(Document().Proc().CanRedo());
}

TEST_F(Editing, LongWorkIsStoppedWithoutATrace)
{
    const TIEBitmap original = NoisyPicture(60, 40);
    Frame.NewDocument(original);
    WhenShown({}, [](QDialog& dialog) { dynamic_cast<QProgressDialog&>(dialog).cancel(); });
    const auto work = [&](TIEBitmap& bitmap) {
        TProgressRec progress;
        progress.OnProgress = Document().Proc().OnProgress;
        for (const QDeadlineTimer end(20'000); !end.hasExpired(); QThread::msleep(1)) {
            bitmap.Fill(clBlack);
            progress.Report(50);
        }
    };
    EXPECT_THROW(Frame.Edit("Slow",
                     [&](TZidarUdProc& proc) {
                         proc.ProcessWholeImage("Slow", { ieopUnknown, iehpInStep }, ietUnknown, work);
                     }),
        TStopped);
    EXPECT_TRUE(SamePicture(Image(), original));
    EXPECT_FALSE(Document().Proc().CanUndo() || Document().HasUnsavedWork());
    QApplication::processEvents(); // it ends the work, also before a key that was pressed meanwhile
    Run("Negative1"); // isn't stopped any more
    EXPECT_TRUE(Document().Proc().CanUndo());
}

TEST_F(Editing, UndoGivesAPhotoItsNameAndMetadataBack)
{
    const auto describe = [](TIOParams& params) {
        params.EXIF_HasEXIFData = true;
        params.EXIF_Model = "Box";
    };
    const QString path = Write("a.png", NoisyPicture(40, 30), describe);
    Frame.OpenImageFile(path);
    Run("Negative1");
    ASSERT_TRUE(IECopyBitmapToClipboard(NoisyPicture(20, 20)));
    Run("PastetoRect1");
    EXPECT_EQ(Document().FileName(), "");
    Run("Sepia1");
    const std::pair<const char*, QString> steps[] = { { "Undo1", {} }, { "Undo1", path }, { "Undo1", path },
        { "Redo1", path }, { "Redo1", {} }, { "Undo1", path }, { "Sepia1", path }, { "Undo1", path } };
    for (const auto& [command, name] : steps) {
        Run(command);
        EXPECT_EQ(Document().FileName(), name) << command;
        EXPECT_EQ(Document().IO().Params().EXIF_Model.isEmpty(), name.isEmpty()) << command;
    }
}

TEST_F(Editing, StaysInsideAnEllipse)
{
    const TIEBitmap original = NoisyPicture(40, 40);
    Frame.NewDocument(original);
    Frame.View().SelectEllipse(0, 0, 39, 39);
    Run("Calccolornumber1");
    EXPECT_FALSE(Document().HasUnsavedWork());
    Run("Negative1");
    EXPECT_TRUE(SamePixel(Image(), original, 2, 2));
    EXPECT_FALSE(SamePixel(Image(), original, 20, 20));
    Run("Undo1");
    EXPECT_TRUE(SamePicture(Image(), original));
}

TEST_F(Editing, OptionsReachTheActiveDocumentAndLaterOnes)
{
    const TZidarUdView& first = Frame.NewDocument().View();
    const TZidarUdView& active = Frame.NewDocument().View();
    const int before = Options().Zoom.ZoomFilter;
    WhenShown("OptionsForm", [](QDialog& form) { Pick(form, "ZoomFilterBox", "Bell"); });
    Run("Options1");
    EXPECT_EQ(first.ZoomFilter(), before);
    EXPECT_EQ(active.ZoomFilter(), rfBell);
    EXPECT_EQ(Frame.NewDocument().View().ZoomFilter(), rfBell);
    Options().Zoom.ZoomFilter = before;
    Options().WriteToAppStorage();
}

TEST_F(Saving, APhotoStandsUprightAndIsTurnedFromThere)
{
    Frame.OpenImageFile(Write("a.jpg", NoisyPicture(320, 160), [](TIOParams& params) {
        params.EXIF_HasEXIFData = true;
        params.SetOrientation(6);
        IESetExifNumber(params, &TIOParams::EXIF_ExifImageWidth, 320);
    }));
    const QSize stands(80, 160);
    const std::pair<const char*, QSize> steps[] = { { "Sepia1", stands }, { "RotateCW1", stands.transposed() },
        { "Undo1", stands }, { "Redo1", stands.transposed() } };
    for (const auto& [command, size] : steps) {
        SCOPED_TRACE(command);
        Run(command);
        SaveAs("b.jpg");
        const TImageRecord saved(Folder.Path("b.jpg"));
        EXPECT_EQ(saved.Params().EXIF_Orientation, 1);
        EXPECT_EQ(saved.Params().EXIF_ExifImageWidth, Image().Width());
        ASSERT_TRUE(saved.Params().EXIF_Bitmap);
        EXPECT_EQ(QSize(saved.Params().EXIF_Bitmap->Width(), saved.Params().EXIF_Bitmap->Height()), size);
        EXPECT_EQ(Document().FileName(), Folder.Path("b.jpg"));
        EXPECT_FALSE(Document().HasUnsavedWork());
    }
}

TEST_F(Saving, PlacesFollowThePictureOnceThoughOthersWriteToItsFile)
{
    Frame.OpenImageFile(Write("a.jpg", NoisyPicture(320, 160), [](TIOParams& params) {
        params.EXIF_HasEXIFData = true;
        params.EXIF_SubjectArea = { 100, 50, 40, 20 };
    }));
    Frame.Edit({}, [](TZidarUdProc& proc) { proc.Crop(QRect(10, 20, 200, 100)); });
    SaveAs("b.jpg");
    const QString path = Folder.Path("b.jpg");
    TZidarUdIO other;
    ASSERT_TRUE(other.ParamsFromFile(path));
    other.Params().EXIF_XPRating = 4;
    ASSERT_TRUE(other.InjectJpegEXIF(path));
    Run("Negative1");
    SaveAs("b.jpg");
    const TImageRecord saved(path);
    EXPECT_EQ(saved.Params().EXIF_XPRating, 4);
    EXPECT_EQ(saved.Params().EXIF_SubjectArea, (std::array { 90, 30, 40, 20 }));
}

TEST_F(Saving, WhatOthersWriteBeforeTheDiskHasFinishedStays)
{
    const QString path = Write("a.jpg", NoisyPicture(320, 160), [](TIOParams& params) {
        params.EXIF_HasEXIFData = true;
        params.EXIF_XPRating = 2;
        params.EXIF_SubjectArea = { 100, 50, 40, 20 };
    });
    Frame.OpenImageFile(path);
    const std::function<void()> edits[] = { [this] { Run("Negative1"); },
        [this] { Frame.Edit({}, [](TZidarUdProc& proc) { proc.Crop(QRect(110, 20, 200, 100)); }); } };
    for (int stars = 3; const auto& edit : edits) {
        edit();
        OnSync = [&] {
            TZidarUdIO other;
            EXPECT_TRUE(other.ParamsFromFile(path));
            other.Params().EXIF_XPRating = stars;
            EXPECT_TRUE(other.InjectJpegEXIF(path));
        };
        SaveAs("a.jpg");
        EXPECT_EQ(TImageRecord(path).Params().EXIF_XPRating, stars);
        Run("Horizontalflip1");
        SaveAs("a.jpg");
        EXPECT_EQ(TImageRecord(path).Params().EXIF_XPRating, stars++);
    }
    EXPECT_EQ(TImageRecord(path).Params().EXIF_SubjectArea, (std::array { 90, 30, 40, 20 }));

    OnSync = [&] { Write("a.jpg", NoisyPicture(48, 64)); };
    SaveAs("a.jpg");
    const QByteArray other = Folder.Read("a.jpg");
    Run("Negative1");
    Messages.Texts.clear();
    WillChoose("");
    Run("FileSaveAsItem");
    EXPECT_TRUE(Messages.Texts.value(0).startsWith("This file has changed"));
    EXPECT_EQ(Folder.Read("a.jpg"), other);
}

TEST_F(Saving, LayersStayUntilAFileHasThem)
{
    Frame.NewDocument(NoisyPicture(40, 30));
    AddLayer();
    Frame.EditCurrentLayer({}, [](TZidarUdProc& proc) { proc.Negative(); });
    const TIEBitmap flat = Document().Flattened();
    SaveAs("a.png");
    EXPECT_EQ(Frame.View().LayersCount(), 2);
    EXPECT_TRUE(Document().HasUnsavedWork());
    Messages.Answer = "Cancel";
    EXPECT_FALSE(Document().FormCloseQuery());
    EXPECT_TRUE(Messages.Texts.last().contains("layers")) << qPrintable(Messages.Texts.last());
    SaveAs("a.psd");
    EXPECT_FALSE(Document().HasUnsavedWork());
    SaveAs("a.ien");
    SaveAs("a.jpg");
    EXPECT_EQ(Frame.View().LayersCount(), 2);
    EXPECT_FALSE(Document().HasUnsavedWork());
    EXPECT_TRUE(SamePicture(Frame.OpenImageFile(Folder.Path("a.psd")).Flattened(), flat));
    EXPECT_EQ(Frame.View().LayersCount(), 2);
    EXPECT_TRUE(SamePicture(Frame.OpenImageFile(Folder.Path("a.png")).Flattened(), flat));
    EXPECT_TRUE(SamePicture(Frame.OpenImageFile(Folder.Path("a.ien")).Flattened(), flat));
    EXPECT_EQ(Frame.View().LayersCount(), 2);
}

TEST_F(Saving, ACutOutThatNoFileHasIsNotLostWithAJpegFile)
{
    TIEBitmap cutOut = NoisyPicture(40, 30);
    cutOut.AlphaFillRect(0, 0, 9, 9, 0);
    Frame.OpenImageFile(Write("a.png", cutOut));
    SaveAs("a.jpg");
    EXPECT_FALSE(Document().HasUnsavedWork());
    Frame.OpenImageFile(Folder.Path("a.png"));
    Run("Negative1");
    SaveAs("b.jpg");
    SaveAs("c.jpg");
    Messages.Answer = "Cancel";
    EXPECT_FALSE(Document().FormCloseQuery());
    EXPECT_TRUE(Messages.Texts.value(0).contains("transparent")) << qPrintable(Messages.Texts.join('|'));
    SaveAs("b.png");
    EXPECT_FALSE(Document().HasUnsavedWork());

    Frame.OpenImageFile(Folder.Path("a.jpg"));
    Frame.EditCurrentLayer({}, [](TZidarUdProc& proc) { proc.IEBitmap().AlphaFillRect(0, 0, 9, 9, 0); });
    Document().NoteUnsavedWork();
    SaveAs("a.jpg");
    EXPECT_TRUE(Document().HasUnsavedWork());

    cutOut.Fill(clBlack);
    cutOut.AlphaFillRect(0, 0, 9, 9, 0);
    Frame.NewDocument(std::move(cutOut)).NoteUnsavedWork();
    IESetChosenFormat(Document().IO().Params(), ioTIFF, ie1g);
    SaveAs("bits.tif");
    EXPECT_TRUE(Document().HasUnsavedWork()); // they leave no room for it
}

TEST_F(Saving, ColorsThatNoFileHasAreNotLostWithAFileOfFewerColors)
{
    const auto choose = [this](const QString& name, TIEPixelFormat format) {
        IESetChosenFormat(Document().IO().Params(), IEFileTypeToSave(name), format);
        SaveAs(name);
    };
    const struct
    {
        const char* Name;
        TIEPixelFormat Chosen;
        const char* Lack; // none: all is in the file
    } cases[] = {
        { "a.gif", ieNull, "few colors" },
        { "a.wbmp", ieNull, "black and white" },
        { "a.png", ie8p, "few colors" },
        { "a.tif", ie1g, "black and white" },
        { "a.jpg", ie8g, "gray" },
        { "b.jpg", ieNull, nullptr },
        { "b.png", ieNull, nullptr },
        { "b.bmp", ieNull, nullptr },
    };
    Messages.Answer = "Cancel";
    const QString photo = Write("photo.png", NoisyPicture(60, 50));
    for (const auto& each : cases) {
        SCOPED_TRACE(each.Name);
        Frame.OpenImageFile(photo);
        Run("Negative1");
        choose(each.Name, each.Chosen);
        EXPECT_EQ(Document().HasUnsavedWork(), bool(each.Lack));
        if (each.Lack) {
            EXPECT_FALSE(Document().FormCloseQuery());
            EXPECT_TRUE(Messages.Texts.last().contains(each.Lack)) << qPrintable(Messages.Texts.last());
        }
    }
    Frame.OpenImageFile(photo);
    for (int time = 0; time < 2; ++time) {
        SaveAs("c.gif");
        EXPECT_FALSE(Document().HasUnsavedWork()); // the photo is there
    }
    choose("photo.png", ie8p);
    EXPECT_TRUE(Document().HasUnsavedWork()); // it was replaced

    Frame.OpenImageFile(Write("scan.tif", NoisyPicture(60, 50, ie8g)));
    for (const bool isColored : { false, true }) {
        Run(isColored ? "Sepia1" : "Negative1");
        choose("scan.tif", ie8g);
        EXPECT_EQ(Document().HasUnsavedWork(), isColored);
    }

    TIEBitmap cutOut = NoisyPicture(60, 50);
    cutOut.AlphaFillRect(0, 0, 9, 9, 0);
    Frame.OpenImageFile(Write("cut-out.png", std::move(cutOut)));
    Run("Negative1");
    for (const char* name : { "d.tif", "d.png" })
        for (const TIEPixelFormat fewer : { ie8g, ie16g, ie8p }) {
            choose(name, fewer);
            EXPECT_TRUE(Document().HasUnsavedWork()) << name << fewer;
        }
}

TEST_F(Saving, AnOpenPictureIsInNoFileOnceAPrintedOneHasItsPlace)
{
    const QString path = Write("a.png", NoisyPicture(60, 50));
    TMDIChild& open = Frame.OpenImageFile(path);
    TMDIChild& empty = Frame.NewDocument();
    Messages.Answer = "Replace";
    WhenShown("PrintForm", [path](QDialog& form) {
        WhenShown("PdfNameDialog", [path](QDialog& dialog) {
            Control<QLineEdit>(dialog, "fileNameEdit").setText(path);
            dialog.accept();
        });
        Control<QAbstractButton>(form, "PrintButton").click();
    });
    Run("Print1");
    EXPECT_TRUE(open.HasUnsavedWork());
    EXPECT_FALSE(empty.HasUnsavedWork());
}

// More colors come with every change of size.
TEST_F(Saving, WhoeverWorksOnAGifFileIsNotAskedAboutItsColors)
{
    TIEBitmap picture = NoisyPicture(60, 50);
    picture.AlphaFillRect(0, 0, 9, 9, 0);
    Frame.OpenImageFile(Write("a.gif", std::move(picture)));
    Frame.Edit({}, [](TZidarUdProc& proc) { proc.Resample(90, 80, rfBilinear); });
    SaveAs("a.gif");
    EXPECT_FALSE(Document().HasUnsavedWork());
    Run("Negative1");
    SaveAs("b.gif");
    EXPECT_FALSE(Document().HasUnsavedWork());
}

TEST_F(Saving, APictureThatNoFileHasIsNotLostWithASmallerIcon)
{
    Frame.NewDocument(NoisyPicture(300, 20)).NoteUnsavedWork();
    SaveAs("a.ico");
    EXPECT_TRUE(Document().HasUnsavedWork());
    SaveAs("a.png");
    SaveAs("b.ico");
    EXPECT_FALSE(Document().HasUnsavedWork());

    Frame.NewDocument(NoisyPicture(200, 20)).NoteUnsavedWork();
    SaveAs("c.ico");
    EXPECT_FALSE(Document().HasUnsavedWork());
    Document().IO().Params().ICO_Sizes[0] = { 32, 32 };
    SaveAs("c.ico");
    EXPECT_TRUE(Document().HasUnsavedWork());
}

TEST_F(Saving, AsksBeforeLayersAreLost)
{
    TIEView layered;
    layered.CurrentBitmap() = NoisyPicture(40, 30);
    layered.Select(2, 2, 20, 20);
    layered.LayersCreateFromSelection();
    layered.SetLayersCurrent(0);
    for (const QString name : { "a.psd", "a.ien" }) {
        ASSERT_TRUE(layered.IO().SaveToFile(Folder.Path(name))) << qPrintable(layered.IO().Error());
        Frame.NewDocument(NoisyPicture(8, 8));
        Messages.Answer = "Cancel";
        SaveAs(name);
        EXPECT_TRUE(Messages.Texts.value(0).contains("2 layers")) << qPrintable(Messages.Texts.join('|'));
        EXPECT_TRUE(Document().FileName().isEmpty());
        Messages.Texts.clear();
    }
}

TEST_F(Saving, OffersTheFormatThatSuitsAPictureForItsFirstFile)
{
    Frame.NewDocument(NoisyPicture(40, 30)).SuitableFormat = ioPNG;
    SaveAs("capture");
    EXPECT_EQ(Document().FileName(), Folder.Path("capture.png"));
    SaveAs("photo.jpg");
    SaveAs("again");
    EXPECT_EQ(Document().FileName(), Folder.Path("again.jpg"));
}

TEST_F(Saving, BeginsWithThePhotosOwnQuality)
{
    for (const int quality : { 60, 95 }) {
        Write("a.jpg", NoisyPicture(40, 30), [=](TIOParams& params) { params.JPEG_Quality = quality; });
        EXPECT_NEAR(Frame.OpenImageFile(Folder.Path("a.jpg")).IO().Params().JPEG_Quality, quality, 1);
    }
}

TEST_F(Saving, AQualityForAPdfFileIsNotForTheNextPhoto)
{
    const int before = IEIOParamDefaults().JPEG_Quality;
    Frame.OpenImageFile(Write("a.png", NoisyPicture(40, 30)));
    WhenShown("SaveZidarUdDialog", [=, this](QDialog& dialog) {
        Control<QLineEdit>(dialog, "fileNameEdit").setText(Folder.Path("a.pdf"));
        Control<QSpinBox>(dialog, "Quality").setValue(before / 2);
        dialog.accept();
    });
    Run("FileSaveAsItem");
    EXPECT_TRUE(QFile::exists(Folder.Path("a.pdf")));
    EXPECT_EQ(IEIOParamDefaults().JPEG_Quality, before);
}

TEST_F(Saving, AFileWithMoreDepthIsReplacedOnlyAfterAWord)
{
    TIEBitmap deep = NoisyPicture(40, 30);
    deep.SetPixelFormat(ie48RGB);
    const QString path = Write("deep.tif", std::move(deep));
    Frame.OpenImageFile(path);
    SaveAs("deep.tif"); // as it is
    EXPECT_TRUE(Messages.Texts.isEmpty());
    Run("Negative1");
    for (const char* answer : { "Cancel", "Replace" }) {
        EXPECT_EQ(TIOParams(path).BitsPerSample, 16);
        Messages.Answer = answer;
        SaveAs("deep.tif");
        EXPECT_TRUE(Messages.Texts.takeLast().contains("16 bits"));
    }
    EXPECT_EQ(TIOParams(path).BitsPerSample, 8);
    SaveAs("deep.tif");
    EXPECT_TRUE(Messages.Texts.isEmpty());
}

TEST_F(Saving, ACopyKeepsDepthAndInksWhereItsFormatHasThem)
{
    TIEBitmap picture = NoisyPicture(40, 30);
    const auto saved = [&](const char* name) {
        SaveAs(name);
        TZidarUdIO io;
        io.SetNativePixelFormat(true);
        EXPECT_TRUE(io.LoadFromFile(Folder.Path(name)));
        return io.IEBitmap()->PixelFormat();
    };
    for (const TIEPixelFormat format : { ie48RGB, ieCMYK }) {
        ASSERT_TRUE(picture.SetPixelFormat(format));
        Frame.OpenImageFile(Write("a.tif", picture));
        EXPECT_EQ(saved("copy.tif"), format);
        EXPECT_EQ(saved("copy.bmp"), ie24RGB);
        Frame.OpenImageFile(Folder.Path("copy.tif"));
        Run("Negative1");
        EXPECT_EQ(saved("edited.tif"), ie24RGB);
        for (const char* name : { "copy.tif", "copy.bmp", "edited.tif" })
            QFile::remove(Folder.Path(name));
    }
    EXPECT_EQ(Messages.Texts, QStringList());
}

// The bytes behind the photo stand for all that this program doesn't know.
TEST_F(Saving, WhatWasNotEditedIsCopiedWithAllThatIsInIt)
{
    const QByteArray film("\0\0\0\x18"
                          "ftypmp42film",
        16);
    Write("a.jpg", NoisyPicture(40, 30));
    const QByteArray photo = Folder.Read("a.jpg") + film;
    Frame.OpenImageFile(Folder.Write("a.jpg", photo));
    for (const char* name : { "b.jpg", "a.jpg", "c.jpeg", "c.jpeg" }) {
        SaveAs(name);
        EXPECT_TRUE(Folder.Read(name) == photo) << name;
        EXPECT_EQ(Document().FileName(), Folder.Path(name));
    }
    EXPECT_EQ(Messages.Texts, QStringList());

    WhenShown("SaveZidarUdDialog", [this](QDialog& dialog) {
        Control<QSpinBox>(dialog, "Quality").setValue(30);
        Control<QLineEdit>(dialog, "fileNameEdit").setText(Folder.Path("small.jpg"));
        dialog.accept();
    });
    Run("FileSaveAsItem");
    EXPECT_LT(Folder.Read("small.jpg").size(), photo.size());
    Frame.OpenImageFile(Folder.Path("a.jpg"));
    Run("Negative1");
    Messages.Answer = "Cancel";
    SaveAs("a.jpg");
    EXPECT_TRUE(Messages.Texts.value(0).contains("film")) << qPrintable(Messages.Texts.join('|'));
    EXPECT_TRUE(Folder.Read("a.jpg") == photo);
    Run("Undo1");
    SaveAs("d.jpg");
    EXPECT_TRUE(Folder.Read("d.jpg") == photo);
}

TEST_F(Saving, WhatACopyHasLostIsNamedBeforeTheOriginalLosesItToo)
{
    Write("a.jpg", NoisyPicture(40, 30));
    const QByteArray photo = Folder.Read("a.jpg")
        + QByteArray("\0\0\0\x18"
                     "ftypmp42film",
            16);
    Frame.OpenImageFile(Folder.Write("a.jpg", photo));
    Run("RotateCW1");
    SaveAs("b.jpg");
    EXPECT_EQ(Messages.Texts, QStringList());
    Messages.Answer = "Cancel";
    SaveAs("a.jpg");
    EXPECT_TRUE(Messages.Texts.value(0).contains("film")) << qPrintable(Messages.Texts.join('|'));
    EXPECT_TRUE(Folder.Read("a.jpg") == photo);
}

TEST_F(Saving, WideColorsAreNamedBeforeColorManagementHasNarrowedThemInTheFile)
{
    const auto describe = [](TIOParams& params) { params.InputICCProfile().Assign_AdobeRGB1998(); };
    Messages.Answer = "Replace";
    for (const bool isManaged : { true, false }) {
        const QString photo = Write("a.jpg", NoisyPicture(40, 30), describe);
        Options().General.UseColorManagementSystem = isManaged;
        EXPECT_TRUE(MayLoseFurtherContents(&Form, "Batch", { photo }));
        Frame.OpenImageFile(photo);
        for (int time = 0; time < 2; ++time) { // the second finds them gone
            Run("Negative1");
            SaveAs("a.jpg");
        }
        EXPECT_EQ(Messages.Texts.filter("wide").size(), isManaged ? 2 : 0) << qPrintable(Messages.Texts.join('|'));
        Messages.Texts.clear();
        Document().close();
    }
}

TEST_F(Saving, WhatManyFilesWouldLoseIsAskedOnce)
{
    QStringList paths { Write("plain.jpg", NoisyPicture(40, 30)) };
    EXPECT_TRUE(MayLoseFurtherContents(&Form, "Batch", paths));
    EXPECT_EQ(Messages.Texts, QStringList());
    for (const char* name : { "film.jpg", "second.jpg" })
        paths += Folder.Write(name, Folder.Read("plain.jpg") + "ftypmp42film");
    for (const char* answer : { "Cancel", "Replace" }) {
        Messages.Answer = answer;
        EXPECT_EQ(MayLoseFurtherContents(&Form, "Batch", paths), answer == QByteArray("Replace"));
        EXPECT_TRUE(Messages.Texts.takeLast().startsWith("2 file(s)"));
        EXPECT_TRUE(Messages.Texts.isEmpty());
    }
}

TEST_F(Saving, OnlyAFileThatCantBeReadIsAskedAboutWithoutKnowingWhatItHolds)
{
    const QString path = Folder.Path("pipe.psd"); // which nobody may wait for, whoever runs this
    ASSERT_EQ(mkfifo(QFile::encodeName(path).constData(), 0600), 0);
    Messages.Answer = "Cancel";
    EXPECT_TRUE(MayLoseFurtherContents(&Form, "Batch",
        { Folder.Path("new.psd"), Folder.Write("empty.psd", ""), Folder.Write("notes.xyz", "some text") }));
    EXPECT_EQ(Messages.Texts, QStringList());
    EXPECT_FALSE(MayLoseFurtherContents(&Form, "Batch", { path }));
    EXPECT_TRUE(Messages.Texts.value(0).contains("can't be read")) << qPrintable(Messages.Texts.join('|'));
}

TEST_F(Saving, TheNextFileHasWhatIsShownNotWhatTheLastOneHas)
{
    for (const char* name : { "gray.tif", "gray.png" }) {
        Frame.OpenImageFile(Write("a.tif", NoisyPicture(40, 30)));
        WhenShown("SaveZidarUdDialog", [this, name](QDialog& dialog) {
            Control<QLineEdit>(dialog, "fileNameEdit").setText(Folder.Path(name));
            Pick(dialog, "Depth", "16-bit gray");
            dialog.accept();
        });
        Run("FileSaveAsItem");
        ASSERT_EQ(TIOParams(Folder.Path(name)).BitsPerSample, 16);
        SaveAs("b.bmp");
        TZidarUdIO saved;
        ASSERT_TRUE(saved.LoadFromFile(Folder.Path("b.bmp")));
        EXPECT_TRUE(SamePicture(*saved.IEBitmap(), Image())) << name;
        QFile::remove(Folder.Path("b.bmp"));
    }
}

// Such files don't tell how they were compressed.
TEST_F(Saving, AFileIsKeptOrWrittenAnewAsTheDialogShows)
{
    Frame.OpenImageFile(Write("a.webp", NoisyPicture(200, 150), [](TIOParams& params) { params.Lossless = true; }));
    const QByteArray original = Folder.Read("a.webp");
    const auto save = [this](const char* name, const std::function<void(QDialog&)>& choose) {
        WhenShown("SaveZidarUdDialog", [=, this](QDialog& dialog) {
            Control<QLineEdit>(dialog, "fileNameEdit").setText(Folder.Path(name));
            choose(dialog);
            dialog.accept();
        });
        Run("FileSaveAsItem");
        return Folder.Read(name);
    };
    EXPECT_TRUE(save("same.webp", [](QDialog& dialog) {
        EXPECT_TRUE(Control<QCheckBox>(dialog, "KeepFile").isChecked());
    }) == original);
    const QByteArray small = save("small.webp", [](QDialog& dialog) {
        Control<QCheckBox>(dialog, "Lossless").click();
        EXPECT_FALSE(Control<QCheckBox>(dialog, "KeepFile").isChecked());
    });
    EXPECT_LT(small.size(), original.size());
    EXPECT_TRUE(save("a.png", [](QDialog& dialog) {
        EXPECT_TRUE(Control<QCheckBox>(dialog, "KeepFile").isHidden());
    }).startsWith("\x89PNG"));
}

TEST_F(Saving, PagesOfAPdfFileBeginWithItsFormat)
{
    TIEMultiBitmap pages;
    pages.Add(NoisyPicture(40, 30));
    pages.Add(NoisyPicture(40, 30));
    ASSERT_TRUE(TZidarUdMIO(pages).SaveToFile(Folder.Path("a.pdf")));
    Frame.OpenImageFile(Folder.Path("a.pdf"));
    WhenShown("SaveZidarUdDialog", [](QDialog& dialog) {
        EXPECT_TRUE(Control<QComboBox>(dialog, "fileTypeCombo").currentText().contains("pdf"));
        dialog.reject();
    });
    Run("FileSaveAsItem");
}

TEST_F(Saving, MeasuredValuesStayOrAreNamed)
{
    for (const int frames : { 1, 2 }) {
        TIEMultiBitmap scans;
        TZidarUdMIO io(scans);
        for (int i = 0; i < frames; ++i)
            scans.Add(NoisyPicture(40, 30, ie16g));
        ASSERT_TRUE(io.SaveToFile(Folder.Path("a.dcm"))) << qPrintable(io.Error());
        const QByteArray stored = Folder.Read("a.dcm");
        Frame.OpenImageFile(Folder.Path("a.dcm"));
        ASSERT_EQ(Document().Pages() != nullptr, frames > 1);
        WhenShown("SaveZidarUdDialog", [](QDialog& dialog) {
            EXPECT_TRUE(Control<QComboBox>(dialog, "fileTypeCombo").currentText().contains("dcm"));
            dialog.reject();
        });
        Run("FileSaveAsItem");
        SaveAs("a.dcm");
        SaveAs("b.dcm");
        EXPECT_TRUE(Folder.Read("a.dcm") == stored);
        EXPECT_TRUE(Folder.Read("b.dcm") == stored);
        EXPECT_EQ(Messages.Texts, QStringList());
        Run("Negative1");
        Messages.Answer = "Cancel";
        SaveAs("b.dcm");
        Messages.Answer = "Replace";
        SaveAs("b.dcm");
        EXPECT_FALSE(Document().HasUnsavedWork());
        SaveAs("b.dcm"); // which has only the shades now
        ASSERT_EQ(Messages.Texts.size(), 2) << qPrintable(Messages.Texts.join('|'));
        EXPECT_TRUE(Messages.Texts[0].contains("measured")) << qPrintable(Messages.Texts[0]);
        EXPECT_EQ(TIOParams(Folder.Path("b.dcm")).ImageCount, frames);
        Messages.Texts.clear();
        QFile::remove(Folder.Path("b.dcm"));
    }
}

TEST_F(Saving, APosterGoesInTurnIntoFilesThatEditorHasWritten)
{
    Frame.NewDocument(NoisyPicture(40, 30));
    for (const char* name : { "a.pdf", "a.svg", "a.png", "a.pdf", "a.svg", "a.png" }) {
        SaveAs(name);
        Run("Negative1");
    }
    EXPECT_EQ(Messages.Texts, QStringList());
    Folder.Write("a.svg", "<svg xmlns='http://www.w3.org/2000/svg'><text>Poster</text></svg>");
    Messages.Answer = "Cancel";
    SaveAs("a.svg");
    EXPECT_TRUE(Messages.Texts.value(0).contains("drawings")) << qPrintable(Messages.Texts.join('|'));
}

TEST_F(Saving, APhotoWhoseStickWasPulledOutIsNotSavedAmongThePicturesUnasked)
{
    Folder.MakeFolder("stick");
    Frame.OpenImageFile(Write("stick/a.png", NoisyPicture(40, 30)));
    ASSERT_TRUE(QDir(Folder.Path("stick")).removeRecursively());
    Messages.Answer = "Cancel";
    Run("FileSaveAsItem");
    EXPECT_TRUE(Messages.Texts.value(0).contains("elsewhere")) << qPrintable(Messages.Texts.join('|'));
}

TEST_F(Saving, ADocumentKnowsOnlyWhatItHasWrittenItself)
{
    for (const char* name : { "a.pdf", "a.svg" }) {
        Frame.NewDocument(NoisyPicture(40, 30));
        SaveAs(name);
        Frame.OpenImageFile(Folder.Path(name)); // which may be read with less than it was made of
        Run("Negative1");
        Messages.Answer = "Cancel";
        SaveAs(name);
        EXPECT_TRUE(Messages.Texts.value(0).contains("drawings")) << name;
        Messages.Answer = "Replace";
        SaveAs(name);
        Run("Negative1");
        SaveAs(name);
        EXPECT_EQ(Messages.Texts.size(), 2) << qPrintable(Messages.Texts.join('|'));
        Messages.Texts.clear();
    }
}

TEST_F(Saving, AFaxOfColorsIsToldToBeNone)
{
    for (const TIEPixelFormat format : { ie24RGB, ie1g }) {
        Frame.NewDocument(NoisyPicture(40, 30, format)).IO().Params().TIFF_Compression = ioTIFF_G4FAX;
        SaveAs("a.tif");
        EXPECT_EQ(Form.statusBar()->currentMessage().contains("which faxes"), format == ie24RGB);
        Form.statusBar()->clearMessage();
    }
}

TEST_F(Saving, TheInksOfAFileBecomeRgbOnlyAfterAWord)
{
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    TIOParams params;
    params.JPEG_ColorSpace = ioJPEG_CMYK;
    TProgressRec progress;
    WriteJpegStream(file, TIEBitmap(40, 30, ieCMYK), params, progress);
    Frame.OpenImageFile(Folder.Write("inks.jpg", file.data()));
    Run("Negative1");
    Messages.Answer = "Replace";
    SaveAs("inks.jpg");
    EXPECT_TRUE(Messages.Texts.value(0).contains("CMYK")) << qPrintable(Messages.Texts.join('|'));
    SaveAs("inks.jpg");
    EXPECT_EQ(Messages.Texts.size(), 1);
}

TEST_F(Saving, FieldsWithNoPlaceInAFormatAreNamedOnce)
{
    constexpr int EditStatus = 7, ProgramVersion = 70, Headline = 105;
    Frame.OpenImageFile(Write("a.jpg", NoisyPicture(40, 30), [=](TIOParams& params) {
        params.IPTC_Info->AddStringItem(2, EditStatus, "final");
        params.IPTC_Info->AddStringItem(2, ProgramVersion, "7.1");
        params.IPTC_Info->AddStringItem(2, Headline, "News");
    }));
    Messages.Answer = "Save";
    for (int time = 0; time < 2; ++time)
        SaveAs("a.png");
    ASSERT_TRUE(WaitFor([this] { return Messages.Texts.size() == 1; }));
    EXPECT_TRUE(Messages.Texts[0].endsWith("fields: Edit status.")) << qPrintable(Messages.Texts[0]);
}

TEST_F(Saving, APhotoThatGetsTheNameWhileTheDialogIsOpenIsNotReplacedUnasked)
{
    Frame.OpenImageFile(Write("a.jpg", NoisyPicture(40, 30)));
    Write("b.jpg", NoisyPicture(30, 40));
    const QByteArray other = Folder.Read("b.jpg");
    WhenShown("SaveZidarUdDialog", [this](QDialog& dialog) {
        QFile::rename(Folder.Path("a.jpg"), Folder.Path("x.jpg")); // by another program
        QFile::rename(Folder.Path("b.jpg"), Folder.Path("a.jpg"));
        static_cast<QFileDialog&>(dialog).setOption(QFileDialog::DontConfirmOverwrite);
        Control<QLineEdit>(dialog, "fileNameEdit").setText(Folder.Path("a.jpg"));
        dialog.accept();
    });
    Messages.Answer = "Cancel";
    Run("FileSaveAsItem");
    EXPECT_TRUE(Messages.Texts.value(0).contains("has changed since it was opened"))
        << qPrintable(Messages.Texts.join('|'));
    EXPECT_EQ(Folder.Read("a.jpg"), other);
}

TEST_F(Saving, WhatIsShownIsSavedThoughItsFileHoldsAnotherPictureSinceTheDialogOpened)
{
    Frame.OpenImageFile(Write("a.png", NoisyPicture(40, 30)));
    WhenShown("SaveZidarUdDialog", [this](QDialog& dialog) {
        Write("a.png", NoisyPicture(30, 40));
        Control<QLineEdit>(dialog, "fileNameEdit").setText(Folder.Path("b.png"));
        dialog.accept();
    });
    Run("FileSaveAsItem");
    EXPECT_EQ(QImageReader(Folder.Path("b.png")).size(), QSize(40, 30));
}

TEST_F(Saving, AFailureLeavesTheDocumentAsItWas)
{
    Frame.NewDocument(NoisyPicture(40, 30));
    AddLayer();
    ASSERT_TRUE(QFile::link(Folder.Path("no/such/folder.png"), Folder.Path("a.png")));
    SaveAs("a.png");
    ASSERT_TRUE(WaitFor([this] { return Messages.Texts.size() == 1; }));
    EXPECT_TRUE(Messages.Texts[0].startsWith("The image could not be saved."));
    EXPECT_TRUE(Document().HasUnsavedWork());
    EXPECT_EQ(Document().Name(), "New1");
    EXPECT_EQ(Frame.View().LayersCount(), 2);
}

TEST_F(Closing, TheOnlyCopyOfAPictureAsksToBeSaved)
{
    const TMDIChild& open = Frame.OpenImageFile(Write("a.png", NoisyPicture(30, 20)));
    NewEdited();
    SaveAs("a.png");
    EXPECT_FALSE(Document().HasUnsavedWork());
    EXPECT_TRUE(open.HasUnsavedWork());

    TMDIChild& pastedOver = Frame.OpenImageFile(Write("b.png", NoisyPicture(30, 20)));
    ASSERT_TRUE(IECopyBitmapToClipboard(NoisyPicture(20, 20)));
    Run("PastetoRect1");
    NewEdited();
    SaveAs("b.png");
    pastedOver.Undo();
    EXPECT_TRUE(pastedOver.HasUnsavedWork());

    TMDIChild& photo = Frame.OpenImageFile(Write("c.png", NoisyPicture(60, 50)));
    SaveAs("small.gif");
    EXPECT_FALSE(photo.HasUnsavedWork()); // its colors are in the first file
    NewEdited();
    SaveAs("c.png");
    EXPECT_TRUE(photo.HasUnsavedWork());
    EXPECT_TRUE(photo.LacksOfFile().join('|').contains("few colors"));
}

TEST_F(Closing, AsksNothingWhereUndoAndRedoLeadBackToWhatIsSaved)
{
    Frame.OpenImageFile(Write("a.png", NoisyPicture(40, 30)));
    const auto changedAfter = [&](std::initializer_list<const char*> commands) {
        QString marks;
        for (const char* command : commands) {
            command == QByteArray("Save") ? SaveAs("a.png") : Run(command);
            marks += Document().HasUnsavedWork() ? '*' : '-';
        }
        return marks.toStdString();
    };
    EXPECT_EQ(changedAfter({ "Negative1", "Sepia1", "Undo1", "Undo1", "Redo1", "Undo1" }), "***-*-");
    EXPECT_EQ(changedAfter({ "Redo1", "Redo1", "Save", "Undo1", "Undo1", "Redo1", "Redo1" }), "**-***-");
    EXPECT_EQ(changedAfter({ "Undo1", "Negative1", "Undo1", "Redo1" }), "****"); // the saved state is lost to them

    SaveAs("a.png");
    Frame.EditCurrentLayer({}, [this](TZidarUdProc& proc) { // some tell of the change before they make the entry
        auto before = Frame.View().RememberLayers({ 0 });
        const QScopedValueRollback noUndo(proc.AutoUndo, false);
        proc.Negative();
        proc.SaveUndoStep({}, ieuObjectsAndLayers, ieopUnknown, std::move(before));
    });
    EXPECT_EQ(changedAfter({ "Undo1" }), "-");
    Frame.View().CurrentBitmap().Fill(0);
    Frame.View().ImageChange();
    EXPECT_EQ(changedAfter({ "Negative1", "Undo1" }), "**");
}

TEST_F(Closing, StaysOpenUnlessAFileWasWrittenOrTheAnswerIsNo)
{
    NewEdited();
    Messages.Answer = "Cancel";
    Run("FileCloseItem");
    Messages.Answer = "Yes";
    WillChoose({});
    Run("FileCloseItem");
    ASSERT_TRUE(Frame.HasDocument() && Document().HasUnsavedWork());
    Messages.Answer = "No";
    Run("FileCloseItem");
    EXPECT_FALSE(Frame.HasDocument());
    EXPECT_EQ(Messages.Texts.size(), 3);
}

TEST_F(Closing, YesSavesTheDocumentThatIsNamed)
{
    TMDIChild& first = NewEdited();
    Frame.NewDocument(NoisyPicture(8, 8));
    Messages.Answer = "Yes";
    WillChoose("a.png");
    first.close();
    EXPECT_TRUE(Messages.Texts.value(0).startsWith("Save changes to New1 - (800 x 600)"));
    EXPECT_EQ(QImageReader(Folder.Path("a.png")).size(), TMDIChild::BlankSize);
    EXPECT_EQ(Document().Name(), "New2");
}

TEST_F(Closing, OneAnswerMayHoldForAll)
{
    for (const char* command : { "CloseAll1", "FileExitItem" }) {
        for (int i = 0; i < 3; ++i)
            NewEdited();
        Messages.Texts.clear();
        Messages.Answer = "No to All";
        Run(command);
        EXPECT_EQ(Messages.Texts.size(), 1);
    }
    EXPECT_FALSE(Form.isVisible());
}

TEST_F(Closing, TheFrameAsksForEachDocumentTheActiveOneFirst)
{
    NewEdited();
    TMDIChild& second = NewEdited();
    NewEdited();
    Frame.Activate(second);
    Messages.Answer = "Cancel";
    EXPECT_FALSE(Form.close());
    Run("CloseAll1");
    EXPECT_EQ(Frame.MDIChildren().size(), 3);
    Messages.Answer = "No";
    EXPECT_TRUE(Form.close());
    QStringList named;
    for (const QString& text : Messages.Texts)
        named += text.section(' ', 3, 3);
    EXPECT_EQ(named, QStringList({ "New2", "New3", "New3", "New1", "New2" }));
}

} // namespace
