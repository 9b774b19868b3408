#include "tests/editor/TestFrame.h"

#include "controls/imageview/Navigator.h"
#include "platform/IniStore.h"
#include "tests/support/Dialogs.h"
#include "tests/support/Messages.h"

#include <QClipboard>
#include <QInputDialog>
#include <QLineEdit>
#include <QtTest>

namespace {

constexpr TColor Gray = 0x646464, Red = 0x0000FF;

struct EditorTools : testing::Test
{
    EditorTools() { Open(1200, 1000); }
    ~EditorTools() override { QGuiApplication::clipboard()->clear(); }

    void Open(int width, int height)
    {
        TIEBitmap image(width, height);
        image.FillRect(0, 0, width - 1, height - 1, Gray);
        frame.NewDocument(std::move(image));
    }
    TZidarUdView& View() { return frame.View(); }
    void Run(const char* name) { frame.Commands().Run(name); }
    // Without an answer the box is cancelled.
    void Run(const char* name, const std::optional<QString>& answer)
    {
        WhenShown("InputBox", [answer](QDialog& box) {
            static_cast<QInputDialog&>(box).setTextValue(answer.value_or("7"));
            box.done(answer.has_value());
        });
        Run(name);
    }
    QAction& Action(const char* name)
    {
        frame.Commands().Update();
        return frame.Commands()[name];
    }
    QRect Box() { return View().Selected() ? View().SelectionMask().Bounds() : QRect(); }
    int GreenAt(int x, int y) { return View().IEBitmap().GetPixels(x, y).g; }

    TTestFrame frame;
};

} // namespace

TEST_F(EditorTools, TheChosenToolHoldsForEveryDocument)
{
    EXPECT_EQ(View().MouseInteractGeneral(), miSelect);
    Run("Lasso1");
    Open(50, 50);
    EXPECT_EQ(View().MouseInteractGeneral(), miSelectLasso);
    EXPECT_TRUE(Action("LassoSelectionButton").isChecked());

    Run("All1");
    frame.SelectionZoom = true;
    Run("ZoomButton");
    EXPECT_EQ(View().MouseInteractGeneral(), miSelectZoom);
    EXPECT_FALSE(View().Selected());
    EXPECT_EQ(View().contextMenuPolicy(), Qt::PreventContextMenu);
    Run("DeselectButton");
    EXPECT_EQ(View().MouseInteractGeneral(), miSelect);
}

TEST_F(EditorTools, TheToleranceFollowsTheAnswer)
{
    const std::pair<std::optional<QString>, int> cases[] = { { "40", 40 }, { std::nullopt, 40 }, { "abc", 0 },
        { "", 15 } };
    for (const auto& [answer, tolerance] : cases) {
        Run("MagicWandTolerance1", answer);
        EXPECT_EQ(View().MagicWandTolerance, tolerance);
    }
    EXPECT_EQ(View().MouseInteractGeneral(), miSelectMagicWand);
}

TEST_F(EditorTools, RatiosAreChosenAndOnlyRememberedOnRequest)
{
    Run("N1781691");
    EXPECT_EQ(View().SelectionLockAspectRatio, 1.78);
    Run("PortraitSelectionAspectRatio");
    EXPECT_EQ(View().SelectionLockAspectRatio, -1);
    Run("SelectionRatioFromImage");
    EXPECT_DOUBLE_EQ(View().SelectionLockAspectRatio, 1000 / 1200.0);
    const std::pair<const char*, double> answers[] = { { "1,5", 1.5 }, { "2.25", 2.25 }, { "0", 2.25 }, { "x", 2.25 } };
    for (const auto& [answer, ratio] : answers) {
        Run("CustomSelectionAspectRatio", answer);
        EXPECT_EQ(View().SelectionLockAspectRatio, ratio);
    }
    EXPECT_FALSE(Action("SelectionRatioFromImage").isChecked());

    const QTemporaryDir folder;
    TIniStore& store = TIniStore::ForFile(folder.filePath("Editor.ini"));
    Run("RememberSelectionRatio");
    frame.Selection.Ratio.WriteSelectionRatioSettings(store, u"Editor Options");
    EXPECT_EQ(store.ReadString(u"Editor Options", u"CustomSelectionAspectRatio_Value"), "2.25");
    Run("RememberSelectionRatio");
    Open(50, 50);
    EXPECT_TRUE(Action("FreeSelectionAspectRatio").isChecked());
    frame.Selection.Ratio.ReadSelectionRatioSettings(store, u"Editor Options");
    Open(50, 50);
    EXPECT_EQ(View().SelectionLockAspectRatio, 2.25);
    TIniStore::FlushAll();
}

TEST_F(EditorTools, CustomAreasCountInTheirUnit)
{
    const std::tuple<QString, QStringList, QRect> cases[] = {
        { "Pixels", { "100", "50", "300", "200" }, { 100, 50, 200, 150 } },
        { "Inches", { "0", "0", "2", "3" }, { 0, 0, 600, 900 } },
        { "Centimeters", { "0", "0", "5", "50" }, { 0, 0, 591, 1000 } },
        { "800 x 600 pixels", {}, { 0, 0, 800, 600 } },
    };
    for (const auto& row : cases) {
        WhenShown("CustomSelectedAreaForm1", [&](QDialog& form) {
            for (int i = 0; i < std::get<1>(row).size(); ++i)
                form.findChildren<QLineEdit*>()[i]->setText(std::get<1>(row)[i]);
            for (QAbstractButton* button : form.findChildren<QAbstractButton*>())
                if (button->text() == std::get<0>(row))
                    button->click();
            form.accept();
        });
        Run("CustomSelection1");
        EXPECT_EQ(Box(), std::get<2>(row));
    }
    QTest::keyClick(&View(), Qt::Key_Down);
    EXPECT_EQ(Box(), QRect(0, 1, 800, 600));
}

TEST_F(EditorTools, CutIsOneStepAndPastesBack)
{
    View().SelectBox({ 10, 10, 40, 30 }, iessEllipse);
    Run("CutItem");
    EXPECT_EQ(View().Proc().UndoCount(), 1);
    EXPECT_EQ(View().Proc().UndoCaption(0), "Cut");
    EXPECT_EQ(GreenAt(30, 25), 255);
    EXPECT_EQ(GreenAt(10, 10), 100);
    Run("PastetoRect1");
    EXPECT_EQ(GreenAt(30, 25), 100);
    EXPECT_EQ(frame.Renamed, 0);

    Run("Deselect1");
    Run("PastetoRect1");
    EXPECT_EQ(View().BitmapRect().size(), QSize(40, 30));
    EXPECT_EQ(frame.Renamed, 1);
    Run("CutItem"); // all of it
    EXPECT_EQ(GreenAt(20, 15), 255);
    Run("PasteasNewImage1");
    EXPECT_EQ(frame.Area->subWindowList().size(), 2);
    EXPECT_EQ(GreenAt(20, 15), 100);
}

TEST_F(EditorTools, CopyTakesWhatIsSeenAndLeavesTheDocumentAlone)
{
    TIEBitmap patch(40, 40);
    patch.FillRect(0, 0, 39, 39, Red);
    View().LayersAddEx(ielkImage, { -10, -10, 40, 40 }, &patch);
    View().CurrentLayer().Cropped = false;
    View().SetLayersCurrent(0);
    View().SelectBox({ 20, 20, 30, 30 });
    Run("CopyItem");
    EXPECT_EQ(View().LayersCount(), 2);
    EXPECT_FALSE(View().Proc().CanUndo());
    Run("PasteasNewImage1");
    EXPECT_EQ(View().BitmapRect().size(), QSize(30, 30));
    EXPECT_EQ(GreenAt(9, 9), 0);
    EXPECT_EQ(GreenAt(10, 10), 100);
}

TEST_F(EditorTools, WhatCannotBeDoneIsSaid)
{
    TMessageCatcher messages;
    Run("Crop1");
    Run("PastetoRect1");
    EXPECT_EQ(messages.Texts, QStringList({ "Please select an area first", "There is no image in the clipboard." }));
    EXPECT_EQ(frame.Renamed, 0);
}

TEST_F(EditorTools, CropsToTheSelectionOrToWhatIsSeen)
{
    View().SelectBox({ 100, 100, 900, 800 });
    Run("Crop1");
    EXPECT_EQ(View().BitmapRect().size(), QSize(900, 800));
    EXPECT_FALSE(View().Selected());
    Run("Fit1");
    Run("CropVisibleArea1");
    EXPECT_EQ(View().Proc().UndoCount(), 1);

    Run("ActualPixels1");
    const QRect seen = VisibleBitmapRect(View());
    View().SelectBox({ seen.topLeft() + QPoint(5, 6), QSize(20, 20) });
    Run("CropVisibleArea1");
    EXPECT_EQ(View().BitmapRect().size(), View().ClientSize());
    EXPECT_EQ(Box(), QRect(5, 6, 20, 20));
}

TEST_F(EditorTools, ZoomsByKeysLevelsAndWheel)
{
    QTest::keyClick(&View(), Qt::Key_Plus);
    Run("ZoomIn1");
    EXPECT_EQ(View().Zoom(), 400);
    Run("N331");
    EXPECT_EQ(View().Zoom(), 33);
    const double top = View().VisibleRect().top();
    QWheelEvent wheel({}, {}, {}, { -120, 0 }, {}, Qt::AltModifier, Qt::NoScrollPhase, false);
    QApplication::sendEvent(View().viewport(), &wheel);
    EXPECT_EQ(View().Zoom(), 33);
    EXPECT_GT(View().VisibleRect().top(), top + 50);
    Run("FitonScreen1");
    EXPECT_EQ(frame.Area->currentSubWindow()->size(), frame.Area->size());
    EXPECT_EQ(VisibleBitmapRect(View()), View().BitmapRect());
}

TEST_F(EditorTools, GuidesInvertALine)
{
    Run("VerticalGuide1", std::nullopt);
    EXPECT_FALSE(Action("VerticalGuide1").isChecked());
    Run("HorizontalGuide1", "35");
    Open(500, 500);
    EXPECT_EQ(qRed(View().grab().toImage().pixel(20, 35)), 155);
    EXPECT_TRUE(frame.Guides.BlocksCapture());
    Run("HorizontalGuide1");
    EXPECT_EQ(qRed(View().grab().toImage().pixel(20, 35)), 100);
}

TEST_F(EditorTools, FullScreenWithMenuHidesBarsAndPanel)
{
    frame.Tools.Add({ .Name = "Brush", .Text = "Brush", .Apply = [](TZidarUdView&) {}, .ShowsPanel = true });
    Run("Brush");
    EXPECT_TRUE(frame.Panel->isVisible());
    Run("FullScreenwithMenu1");
    EXPECT_TRUE(frame.Window.isFullScreen());
    EXPECT_FALSE(frame.Panel->isVisible() || frame.Bar->isVisible() || Action("FullScreenwithTools1").isEnabled());
    Run("FullScreenwithMenu1");
    EXPECT_TRUE(frame.Window.isMaximized() && frame.Panel->isVisible() && frame.Bar->isVisible());
}

TEST_F(EditorTools, TheNavigatorFollowsTheActiveDocument)
{
    Run("Navigator1");
    const Tfnav& window = Control<Tfnav>(frame.Window, "fnav");
    Open(50, 50);
    EXPECT_EQ(window.Navigator.View(), &View());
    frame.Area->closeAllSubWindows();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !window.isVisible(); }));
    Open(50, 50);
    View().LayersAdd(ielkShape);
    EXPECT_FALSE(Action("Navigator1").isEnabled());
}
