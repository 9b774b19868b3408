#include "controls/imageview/ImageView.h"

#include "controls/imageview/tools/RetouchTool.h"
#include "imaging/processing/engine/Proc.h"
#include "tests/support/Mouse.h"
#include "tests/support/Pictures.h"

#include <QtTest>

namespace {

struct BrushTools : testing::Test
{
    BrushTools()
    {
        view.resize(200, 150);
        view.show();
        view.CurrentBitmap() = before;
        view.Proc().UndoLimit = 10;
        view.Update();
    }

    const TIEBitmap before = NoisyPicture(200, 150);
    TZidarUdView view;
    TMouse mouse { view.viewport() };
};

TEST_F(BrushTools, AStrokeIsShownAtOnceAndIsOneUndoStepAndEscGivesItUp)
{
    view.SetMouseInteractGeneral(miRetouchTool);
    view.Tool<TIERetouchTool>().Retouch.Mode = iermBlur;
    const QImage shown = view.Picture();
    mouse.Hold({ { 20, 20 }, { 100, 80 }, { 180, 20 } });
    EXPECT_NE(view.Picture().pixel(60, 50), shown.pixel(60, 50));
    mouse.Release({ 180, 20 });
    const TIEBitmap after = view.CurrentBitmap();
    ASSERT_EQ(view.Proc().UndoCount(), 1);
    EXPECT_EQ(view.Proc().UndoCaption(0), "Blur");
    view.Proc().Undo();
    EXPECT_TRUE(SamePicture(view.CurrentBitmap(), before));

    mouse.Hold({ { 20, 100 }, { 180, 100 } });
    QTest::keyClick(&view, Qt::Key_Escape);
    mouse.Release({ 180, 100 });
    EXPECT_EQ(view.Picture(), shown);
    view.Proc().Redo();
    EXPECT_TRUE(SamePicture(view.CurrentBitmap(), after));
}

TEST_F(BrushTools, CloningKeepsItsDistanceUntilAnotherSourceIsChosen)
{
    view.SetMouseInteractGeneral(miCloneTool);
    mouse.Click({ 30, 30 });
    EXPECT_EQ(view.Proc().UndoCount(), 0);
    mouse.Click({ 130, 50 });
    mouse.Click({ 150, 100 });
    EXPECT_EQ(view.CurrentBitmap().GetPixels(150, 100), before.GetPixels(50, 80));
    mouse.Keys = Qt::ControlModifier;
    mouse.Click({ 10, 140 });
    mouse.Keys = {};
    mouse.Click({ 90, 90 });
    EXPECT_EQ(view.CurrentBitmap().GetPixels(90, 90), before.GetPixels(10, 140));
    EXPECT_EQ(view.Proc().UndoCount(), 3);
}

} // namespace
