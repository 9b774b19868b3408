#include "tests/editor/tools/ToolsFixture.h"

#include "controls/imageview/Navigator.h"
#include "editor/clipboard/ClipboardCommands.h"
#include "editor/options/Options.h"
#include "editor/view/Guides.h"
#include "editor/view/NavigatorCommand.h"
#include "platform/IniStore.h"

#include <QDialogButtonBox>
#include <QLineEdit>
#include <QMdiArea>
#include <QToolBar>

TEST_F(EditorTools, TheChosenToolHoldsForEveryDocument)
{
    EXPECT_EQ(View().MouseInteractGeneral(), miSelect);
    Run("Lasso1");
    Open(50, 50);
    EXPECT_EQ(View().MouseInteractGeneral(), miSelectLasso);
    EXPECT_TRUE(Action("LassoSelectionButton").isChecked());

    Run("All1");
    Run("ZoomButton");
    Options().MouseInteract = 1;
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
    const std::pair<const char*, double> answers[] = { { "1,5", 1.5 }, { "36:45", 0.8 }, { "2.25", 2.25 },
        { "0", 2.25 }, { "4:", 2.25 } };
    for (const auto& [answer, ratio] : answers) {
        Run("CustomSelectionAspectRatio", answer);
        EXPECT_EQ(View().SelectionLockAspectRatio, ratio);
    }
    EXPECT_EQ(std::exchange(messages.Texts, {}).size(), 2);
    EXPECT_FALSE(Action("SelectionRatioFromImage").isChecked());

    Run("RememberSelectionRatio");
    Q_EMIT frame.SavingSettings();
    EXPECT_EQ(EditorIni().ReadString(OptionsSection, u"CustomSelectionAspectRatio_Value"), "2.25");
    Run("RememberSelectionRatio");
    Open(50, 50);
    EXPECT_TRUE(Action("FreeSelectionAspectRatio").isChecked());
    TMainForm next;
    EXPECT_EQ(next.Frame().NewDocument().View().SelectionLockAspectRatio, 2.25);
    Q_EMIT frame.SavingSettings();
    TIniStore::FlushAll();
}

TEST_F(EditorTools, CustomAreasCountInTheirUnit)
{
    const std::tuple<QString, QStringList, QRect> cases[] = {
        { "Pixels", { "100", "50", "300", "200" }, { 100, 50, 200, 150 } },
        { "Inches", { "0", "0", "2", "3" }, { 0, 0, 600, 900 } },
        { "Centimeters", { "0", "0", "3,5", "50" }, { 0, 0, 413, 1000 } },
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

    WhenShown("CustomSelectedAreaForm1", [&](QDialog& form) {
        const auto fields = form.findChildren<QLineEdit*>();
        const auto* ok = form.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok);
        for (const char* left : { "1200", "1199" }) { // of 1200 columns
            for (const auto& [i, number] : { std::pair(0, left), { 1, "0" }, { 2, "5000" }, { 3, "" } })
                fields[i]->setText(number);
            QTest::keyClick(fields[3], Qt::Key_9);
            EXPECT_EQ(ok->isEnabled(), left == QByteArray("1199"));
        }
    });
    Run("CustomSelection1");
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
    EXPECT_EQ(frame.Document().Name(), "Photo");

    Run("Deselect1");
    Run("PastetoRect1");
    EXPECT_EQ(View().BitmapRect().size(), QSize(40, 30));
    EXPECT_EQ(frame.Document().Name(), "New1");
    Run("CutItem"); // all of it
    EXPECT_EQ(GreenAt(20, 15), 255);
    Run("PasteasNewImage1");
    EXPECT_EQ(frame.Area().subWindowList().size(), 2);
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
    Run("Crop1");
    Run("PastetoRect1");
    EXPECT_EQ(std::exchange(messages.Texts, {}),
        QStringList({ "Please select an area first", "There is no image in the clipboard." }));
    EXPECT_EQ(frame.Document().Name(), "Photo");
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
    Run("ActualPixels1");
    QTest::keyClick(&View(), Qt::Key_Plus);
    Run("ZoomIn1");
    EXPECT_EQ(View().Zoom(), 400);
    Run("N2001");
    EXPECT_EQ(View().Zoom(), 200);
    const double top = View().VisibleRect().top();
    QWheelEvent wheel({}, {}, {}, { -120, 0 }, {}, Qt::AltModifier, Qt::NoScrollPhase, false);
    QApplication::sendEvent(View().viewport(), &wheel);
    EXPECT_EQ(View().Zoom(), 200);
    EXPECT_GT(View().VisibleRect().top(), top + 30);
    for (int i = 0; i < 20; ++i)
        Run("ZoomOut1");
    const QSize page = View().PageSize();
    EXPECT_NEAR(std::max(page.width(), page.height()) * View().Zoom() / 100, 32, 1e-6); // it can still be seen
    Run("FitonScreen1");
    EXPECT_EQ(frame.Area().currentSubWindow()->size(), frame.Area().size());
    EXPECT_EQ(VisibleBitmapRect(View()), View().BitmapRect());
}

TEST_F(EditorTools, GuidesInvertALine)
{
    Run("VerticalGuide1", std::nullopt);
    EXPECT_FALSE(Action("VerticalGuide1").isChecked());
    Run("HorizontalGuide1", "35");
    Open(500, 500);
    EXPECT_EQ(qRed(View().grab().toImage().pixel(20, 35)), 155);
    EXPECT_TRUE(TGuides::BlocksCapture(frame));
    Run("HorizontalGuide1");
    EXPECT_EQ(qRed(View().grab().toImage().pixel(20, 35)), 100);
}

TEST_F(EditorTools, FullScreenWithMenuHidesBarsAndPanel)
{
    Run("BlurButton");
    EXPECT_TRUE(Panel().isVisible());
    Run("FullScreenwithMenu1");
    EXPECT_TRUE(form.isFullScreen());
    EXPECT_FALSE(Panel().isVisible() || frame.LeftToolBar().isVisible() || Action("FullScreenwithTools1").isEnabled());
    Run("FullScreenwithMenu1");
    EXPECT_TRUE(form.isMaximized() && Panel().isVisible() && frame.LeftToolBar().isVisible());
}

TEST_F(EditorTools, TheNavigatorFollowsTheActiveDocument)
{
    Run("Navigator1");
    const Tfnav& window = Control<Tfnav>(form, "fnav");
    Open(50, 50);
    EXPECT_EQ(window.Navigator.View(), &View());
    frame.Area().closeAllSubWindows();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !window.isVisible(); }, 60000));
    Open(50, 50);
    View().LayersAdd(ielkShape);
    EXPECT_FALSE(Action("Navigator1").isEnabled());
}
