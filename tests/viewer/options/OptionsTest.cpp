#include "tests/viewer/Fixture.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "platform/ColorText.h"
#include "platform/IniStore.h"
#include "platform/TextFile.h"
#include "suite/launch/Launchers.h"
#include "tests/support/Messages.h"
#include "tests/support/Setting.h"
#include "viewer/options/ViewerOptions.h"

#include <QComboBox>
#include <QListWidget>
#include <QMimeData>
#include <QTest>
#include <QToolTip>

namespace {

class ViewerOptions : public TViewerTest
{
protected:
    void Read(const QString& lines, TIETextEncoding encoding = te8Bit)
    {
        ASSERT_TRUE(IEWriteTextFile(SettingsFile("Viewer.ini"), QString("[ViewerOptions]\n" + lines), encoding));
        Options().ReadFromAppStorage();
    }
    QStringList Written(TIETextEncoding* encoding = nullptr)
    {
        Options().WriteToAppStorage();
        QStringList lines;
        EXPECT_TRUE(ViewerIni().Flush() && IEReadTextFile(SettingsFile("Viewer.ini"), lines, encoding));
        return lines.filter("=");
    }
    template <typename TControl> TControl& Control(const char* name) { return *Form->findChild<TControl*>(name); }
};

} // namespace

TEST_F(ViewerOptions, AllKeysAreWrittenAndTheFileKeepsItsEncoding)
{
    Read("ZoomFilterForPreview_ItemIndex=3\nLaunchAsMaximized_Checked=FALSE\nJpegScaleForPreview_ItemIndex=7\n"
         "BackgroundColor_SelectedColor=clNoSuch\nThumbWidth_Position=many\nStartinThumbview_Checked=TRUE\n"
         "FileReg22_Checked=TRUE\nOpenWithProgram3_Caption=Paint\nUseColorManagementSystem_Checked=Y\n",
        teUTF16LE);
    EXPECT_FALSE(Options().General.LaunchAsMaximized);
    EXPECT_TRUE(IEGlobalSettings().EnableCMS); // before any window is made
    TIETextEncoding encoding = te8Bit;
    const QStringList lines = Written(&encoding);
    EXPECT_EQ(encoding, teUTF16LE);
    EXPECT_EQ(lines.size(), 132);
    for (const char* line : { "ZoomFilterForPreview_ItemIndex=9", "ZoomFilterForFullScreen_ItemIndex=9",
             "JpegScaleForPreview_ItemIndex=0", "BackgroundColor_SelectedColor=clWindow", "ThumbWidth_Position=15",
             "StartinPreview_Checked=FALSE", "StartinThumbview_Checked=TRUE", "FileReg22_Checked=TRUE",
             "FileReg20_Checked=FALSE", "OpenWithProgram3_Caption=Paint", "OpenWithProgram9_Enabled=FALSE",
             "CompressedTextColor_SelectedColor=clBlue", "CacheFileName_Text=ThumbnailsCache.dat" })
        EXPECT_TRUE(lines.contains(line)) << line;
}

TEST_F(ViewerOptions, WhatAnotherComputerHasChangedStays)
{
    Read("ThumbWidth_Position=10\nThumbHeight_Position=10\n");
    ViewerIni().WriteString(OptionsSection, u"HotTrackForThumbview_Checked", "TRUE");
    ViewerIni().WriteString(OptionsSection, u"ThumbWidth_Position", "11");
    Options().Thumbview.ThumbWidth = 12;
    Options().Thumbview.ThumbHeight = 12;
    ViewerIni().WriteString(OptionsSection, u"StartInExpandedView_Checked", "TRUE"); // of three only one can be
    Options().General.StartinThumbview = true;
    std::ignore = Written();
    Options().Thumbview.ThumbHeight = 10;
    ViewerIni().WriteString(OptionsSection, u"ThumbWidth_Position", "13");
    const QStringList lines = Written();
    for (const char* line : { "HotTrackForThumbview_Checked=TRUE", "ThumbWidth_Position=13", "ThumbHeight_Position=10",
             "StartinThumbview_Checked=TRUE", "StartInExpandedView_Checked=FALSE" })
        EXPECT_TRUE(lines.contains(line)) << line;
}

TEST_F(ViewerOptions, TheWindowFollowsMenusAndDefaultSettings)
{
    Read("HideCaptions_Checked=TRUE\nResetStartupTo_Checked=TRUE\nOriginalSize_Checked=TRUE\n");
    Start();
    Trigger("Options1");
    Options().Thumbview.ThumbWidth = 30;
    EXPECT_EQ(Control<QSlider>("ThumbWidth").value(), 30);
    Control<QSlider>("ThumbHeight").setValue(20);
    EXPECT_EQ(Panes().Thumbnails().CellSize(), QSize(300, 200));
    EXPECT_EQ(Form->Commands()["ThumbSizeButton"].text(), "300 X 200");

    Control<QPushButton>("DefaultSettings1").click();
    EXPECT_FALSE(Control<QPushButton>("DefaultSettings1").isEnabled());
    EXPECT_EQ(Panes().Thumbnails().CellSize(), QSize(120, 120));
    EXPECT_TRUE(Control<QRadioButton>("ShrinkToFit").isChecked());
    const QStringList lines = Written();
    for (const char* line : { "HideCaptions_Checked=TRUE", "ResetStartupTo_Checked=TRUE", "Compressed_Checked=FALSE",
             "FolderNodeHeightEdit_Value=17", "FileListNodeHeightEdit_Value=21", "TextColor_SelectedColor=clBlack" })
        EXPECT_TRUE(lines.contains(line)) << line;
}

TEST_F(ViewerOptions, KeysOpenTheListOfStylesAndAskOnlyWhenOneIsChosen)
{
    Start();
    Trigger("Options1");
    const TMessageCatcher messages;
    auto& styles = Control<QComboBox>("StyleComboBox");
    for (const Qt::Key end : { Qt::Key_Escape, Qt::Key_Return }) {
        QTest::keyClick(&styles, Qt::Key_Down);
        ASSERT_TRUE(styles.view()->isVisible());
        QTest::keyClick(styles.view(), Qt::Key_Down);
        EXPECT_EQ(Options().Style, 0);
        QTest::keyClick(styles.view(), end);
    }
    EXPECT_EQ(Options().Style, 2);
    EXPECT_EQ(messages.Texts.filter("restart required").size(), 1);
}

TEST_F(ViewerOptions, OptionsOfTheViewsCanBeSeen)
{
    Pictures.Write("folder/inner/a.png");
    Pictures.Write("folder/b.zip");
    ViewerIni().WriteString(OptionsSection, u"CustomFilter", "*.ZIP");
    Start({ Pictures.Path("folder") });
    Trigger("FilterPopupMenuFilter1");
    ASSERT_TRUE(WaitFor([&] { return List().Count() == 2; }));
    List().SelectRow(0);
    List().setFocus(); // the filter's field has taken it
    TColorOptions& colors = Options().Colors;
    const auto painted = [&](QWidget& view, QRgb color) {
        const QImage image = view.grab().toImage();
        for (int y = 0; y < image.height(); ++y)
            for (int x = 0; x < image.width(); ++x)
                if (const QColor pixel = image.pixel(x, y);
                    pixel.hue() == QColor(color).hue() && pixel.saturation() > 60)
                    return true;
        return false;
    };
    const std::pair<TColorOption*, QWidget*> cases[] = { { &colors.TextColor, &Panes().Tree() },
        { &colors.CompressedTextColor, &List() }, { &colors.ExpandedMarkTextColor, &Panes().Tree() },
        { &colors.HighlightFillColor, &List() }, { &colors.HighlightBorderColor, &List() },
        { &colors.TreeLineColor, &Panes().Tree() }, { &colors.BackgroundColor, &List() },
        { &colors.PreviewBackgroundColor, &PreviewPicture() } };
    for (const auto& [option, view] : cases) {
        EXPECT_FALSE(painted(*view, 0xff00ff)) << qPrintable(option->Name);
        *option = 0xff00ff;
        EXPECT_TRUE(painted(*view, 0xff00ff)) << qPrintable(option->Name);
        option->Reset();
    }

    QWidget* const rows = List().viewport();
    const QRect folder = List().visualRect(List().currentIndex());
    const auto seen = [&](TColorOption& option) {
        option = 0xff00ff;
        EXPECT_TRUE(painted(List(), 0xff00ff)) << qPrintable(option.Name);
        option.Reset();
    };
    List().DeselectAll();
    Options().Folders.HotTrack = true;
    QMouseEvent over(QEvent::MouseMove, folder.center(), folder.center(), Qt::NoButton, {}, {});
    QApplication::sendEvent(rows, &over);
    seen(colors.HotTrackColor);

    QMimeData dragged;
    dragged.setUrls({ QUrl::fromLocalFile(Home.Path()) });
    QDragEnterEvent enter(folder.center(), Qt::CopyAction, &dragged, Qt::LeftButton, {});
    QDragMoveEvent move(folder.center(), Qt::CopyAction, &dragged, Qt::LeftButton, {});
    QDragLeaveEvent leave;
    QApplication::sendEvent(rows, &enter);
    QApplication::sendEvent(rows, &move);
    seen(colors.DropTargetFillColor);
    seen(colors.DropTargetBorderColor);
    QApplication::sendEvent(rows, &leave);

    colors.AlphaSelectRectDrag = true;
    QTest::mousePress(rows, Qt::LeftButton, {}, { 100, 120 });
    QTest::mouseMove(rows, { 40, 80 });
    seen(colors.AlphaBlendSelectFillColor);
    seen(colors.AlphaBlendSelectBorderColor);
    QTest::mouseMove(rows, { 40, 2 });
    EXPECT_EQ(List().SelectedCount(), 2);
    QTest::mouseMove(rows, { 40, 80 });
    EXPECT_EQ(List().SelectedCount(), 0);
    QTest::mouseRelease(rows, Qt::LeftButton, {}, { 40, 80 });
}

TEST_F(ViewerOptions, ThePictureShownFollowsItsOptions)
{
    const QString path = Pictures.WritePicture("a.jpg", { 160, 80 });
    Start();
    List().SelectPath(path);
    ASSERT_TRUE(Shows(path));
    Options().Preview.JpegScale = ioJPEG_HALF;
    EXPECT_TRUE(WaitFor([&] { return PreviewPicture().CurrentBitmap().Width() == 80; }));
    Options().Preview.AutoFitSmallImages = true;
    EXPECT_TRUE(WaitFor([&] { return PreviewPicture().Zoom() > 200; }));
}

TEST_F(ViewerOptions, ClearingACustomCacheLeavesTheUsersFiles)
{
    Pictures.WritePicture("a.png");
    Home.Write("mine/keep.txt");
    Read("StartinThumbview_Checked=TRUE\nSaveTheThumbnailCache_Checked=TRUE\nCustomFolder_Checked="
         "TRUE\nCustomFolderCache_Text="
        + Home.Path("mine"));
    Start();
    ASSERT_TRUE(WaitFor([&] { return Home.Names("mine").size() == 2 && List().Thumbnails().Idle(); }));
    Trigger("Options1");
    Control<QPushButton>("ClearCacheButton").click();
    EXPECT_EQ(Home.Names("mine"), QStringList("keep.txt"));
}

TEST_F(ViewerOptions, FoldersOpenWithTheFocusAndScrollIntoSight)
{
    for (int number = 10; number < 70; ++number)
        Pictures.MakeFolder(QStringLiteral("%1/inner").arg(number));
    Options().Folders.AutoExpand = true;
    Options().Folders.AutoScrollOnExpand = true;
    Options().Folders.AnimateExpand = true;
    Start();
    for (const char* name : { "65", "66" }) {
        List().SelectPath(Pictures.Path(name), false);
        const QString inner = Pictures.Path(name) + "/inner";
        ASSERT_TRUE(WaitFor([&] { return List().Files()->RowOf(inner) >= 0 && List().Count() == 61; }));
        EXPECT_EQ(Panes().SelectedPath(), Pictures.Path(name));
        const QModelIndex index = List().Files()->index(List().Files()->RowOf(inner), 0);
        EXPECT_LT(List().visualRect(index).bottom(), List().viewport()->height());
    }

    TFolderTree& tree = Panes().Tree();
    Panes().Browser().BrowseTo(Pictures.Path("40"));
    const QPersistentModelIndex first = tree.currentIndex();
    EXPECT_TRUE(WaitFor([&] { return tree.isExpanded(first); }));
    Panes().Browser().BrowseTo(Pictures.Path("41"));
    EXPECT_TRUE(WaitFor([&] { return !tree.isExpanded(first) && tree.isExpanded(tree.currentIndex()); }));

    Options().Folders.AutoExpand = false;
    Panes().Browser().BrowseTo(Pictures.Path("20"));
    EXPECT_NEAR(tree.visualRect(tree.currentIndex()).center().y(), tree.viewport()->height() / 2, 30);
}

TEST_F(ViewerOptions, TheAssociationPageStartsAssociateAndTellsHowItEnded)
{
    const TTestFolder programs;
    const QString tool = programs.Write("Associate", "#!/bin/sh\necho \"$@\" > \"$0.arguments\"\n[ $1 = /register ]\n");
    QFile::setPermissions(tool, QFile::ReadOwner | QFile::ExeOwner);
    const auto folder = WithSetting(ProgramsFolder(), programs.Path());
    const TMessageCatcher messages;
    TViewerOptions window(Form.get());
    window.findChild<QCheckBox*>("FileReg22")->click();
    window.findChild<QPushButton*>("UnRegisterButton")->click();
    ASSERT_TRUE(WaitFor([&] { return !messages.Texts.isEmpty(); }));
    EXPECT_TRUE(messages.Texts[0].contains("could not be changed"));
    EXPECT_EQ(programs.Read("Associate.arguments"), "/unregister" + QByteArray(" 0").repeated(21) + " FR22 0\n");
    window.findChild<QPushButton*>("RegisterButton")->click();
    EXPECT_TRUE(WaitFor([] { return QToolTip::text().contains("now open in Viewer"); }));
    EXPECT_EQ(messages.Texts.size(), 1);
}

TEST_F(ViewerOptions, TabGoesFromTheListToThePage)
{
    Start();
    Trigger("Options1");
    auto& first = Control<QWidget>("StartinPreview");
    QWidget* list = first.window()->findChild<QListWidget*>();
    ASSERT_TRUE(list);
    list->setFocus();
    QTest::keyClick(list, Qt::Key_Tab);
    EXPECT_EQ(first.window()->focusWidget(), &first);
}
