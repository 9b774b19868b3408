#include "controls/layers/LayerEditing.h"

#include "controls/imageview/ImageView.h"
#include "controls/layers/LayerList.h"
#include "controls/layers/LayerPropertiesDialog.h"
#include "imaging/layers/AngleLayer.h"
#include "imaging/layers/LineLayer.h"
#include "imaging/layers/PolylineLayer.h"
#include "imaging/layers/TextLayer.h"
#include "imaging/processing/engine/Proc.h"
#include "tests/support/Dialogs.h"
#include "tests/support/Mouse.h"

#include <QLineEdit>
#include <QTextEdit>
#include <QtTest>

namespace {

// The image fills the view, so that its places are the view's.
struct LayerTools : testing::Test
{
    LayerTools()
    {
        view.resize(400, 300);
        view.show();
        EXPECT_TRUE(view.CurrentBitmap().Allocate(400, 300, ie24RGB, clWhite));
        view.Proc().UndoLimit = 20;
        view.Update();
        editing.SetMouseInteractLayers(mlMoveLayers | mlResizeLayers | mlRotateLayers);
        editing.Options.CornersKeepAspectRatio = true;
        QObject::connect(
            &editing, &TIELayerEditing::LayerNotifyEx, [this](int, TIELayerEvent event) { events << event; });
    }
    TIELayer& Add(const QRect& rect) { return view.Layer(view.LayersAddEx(ielkShape, rect)); }
    template <typename Kind> Kind& Top() { return dynamic_cast<Kind&>(view.Layer(view.LayersCount() - 1)); }
    int Steps() { return view.Proc().UndoCount(); }

    TZidarUdView view;
    TIELayerEditing& editing = TIELayerEditing::Of(view);
    TMouse mouse { view.viewport() };
    QList<TIELayerEvent> events;
};

TEST_F(LayerTools, SeveralLayersMoveAsOneStepAndLockedOnesStay)
{
    TIELayer &first = Add({ 20, 40, 60, 60 }), &second = Add({ 120, 40, 60, 60 }), &locked = Add({ 220, 40, 60, 60 });
    locked.Locked = true;
    mouse.Click({ 50, 70 });
    mouse.Keys = Qt::ShiftModifier;
    mouse.Click({ 150, 70 });
    mouse.Keys = {};
    EXPECT_EQ(view.LayersSelCount(), 2);
    EXPECT_EQ(Steps(), 0);
    view.LayersSelect(3, true);
    events.clear();
    mouse.Drag({ { 50, 70 }, { 55, 90 }, { 60, 100 } });
    EXPECT_EQ(first.Rect(), QRectF(30, 70, 60, 60));
    EXPECT_EQ(second.Rect(), QRectF(130, 70, 60, 60));
    EXPECT_EQ(locked.PosX, 220);
    EXPECT_TRUE(events.contains(ielMoving));
    EXPECT_EQ(events.last(), ielMoved);
    EXPECT_EQ(Steps(), 1);

    mouse.Hold({ { 60, 100 }, { 200, 200 } });
    QTest::keyClick(&view, Qt::Key_Escape);
    mouse.Release({ 200, 200 });
    EXPECT_EQ(first.PosX, 30);
    view.Proc().Undo();
    EXPECT_EQ(view.Layer(2).PosX, 120);
    EXPECT_EQ(Steps(), 0);
    mouse.Click({ 390, 290 });
    EXPECT_EQ(view.LayersSelCount(), 0);
    EXPECT_EQ(view.LayersCurrent(), 0);
}

TEST_F(LayerTools, QuickTapsOfAKeyAreOneStepUnlessSomethingCameBetween)
{
    const auto tap = [this] { QTest::keyClick(&view, Qt::Key_Right); };
    const std::pair<std::function<void()>, int> between[] = { { [] {}, 0 }, { [this] { view.Proc().Undo(); }, 1 },
        { [this] { view.LayersSelect(1); }, 1 }, { [this] { view.LayersSelectAll(); }, 1 },
        { [this] {
             mouse.Click({ 150, 70 });
         },
            1 },
        { [this] { view.Proc().SaveUndoCaptioned("Another", ieuLayer); }, 1 }, { [] { QTest::qWait(1100); }, 1 } };
    Add({ 20, 40, 60, 60 });
    const TIELayer& second = Add({ 120, 40, 60, 60 });
    for (const auto& [act, steps] : between) {
        SCOPED_TRACE(&act - &between[0].first);
        mouse.Click({ 150, 70 });
        tap();
        tap();
        act();
        const int before = Steps();
        tap();
        EXPECT_EQ(Steps() - before, steps);
        while (view.Proc().CanUndo())
            view.Proc().Undo();
        EXPECT_EQ(second.PosX, 120);
    }
}

TEST_F(LayerTools, GripsResizeAndTurnAndTheOppositeSideStaysWhereItIs)
{
    TIELayer& layer = Add({ 100, 100, 100, 50 });
    mouse.Drag({ { 200, 150 }, { 300, 200 } });
    EXPECT_EQ(layer.Rect(), QRectF(100, 100, 200, 100));
    mouse.Drag({ { 100, 150 }, { 200, 170 } });
    EXPECT_EQ(layer.Rect(), QRectF(200, 100, 100, 100));
    mouse.Drag({ { 250, 74 }, { 150, 150 } });
    EXPECT_NEAR(layer.Rotate, 90, 1e-6);
    mouse.Drag({ { 250, 100 }, { 250, 60 } }); // its right side, which is on top now
    EXPECT_EQ(layer.Width(), 140);
    EXPECT_EQ(layer.ContentBounds().toRect(), QRect(200, 60, 100, 140));
    EXPECT_EQ(Steps(), 4);
}

TEST_F(LayerTools, EachKindIsDrawnAsOneStep)
{
    editing.SetMouseInteractLayers(mlCreateShapeLayers);
    mouse.Click({ 10, 10 });
    mouse.Drag({ { 90, 60 }, { 10, 10 } });
    EXPECT_EQ(view.Layer(1).Rect(), QRectF(10, 10, 80, 50));

    editing.SetMouseInteractLayers(mlClickCreateLineLayers);
    mouse.Drag({ { 110, 20 }, { 200, 40 } });
    mouse.Drag({ { 200, 40 }, { 210, 90 } }); // the grip at its end
    EXPECT_EQ(Top<TIELineLayer>().Points()[1], (TDPoint { 210, 90 }));

    editing.SetMouseInteractLayers(mlClickCreateAngleLayers);
    mouse.Drag({ { 300, 20 }, { 300, 100 } });
    mouse.Click({ 380, 100 });
    EXPECT_NEAR(Top<TIEAngleLayer>().SweepAngle(), 90, 1e-6);

    editing.SetMouseInteractLayers(mlClickCreatePolylineLayers);
    for (const QPoint at : { QPoint(20, 200), { 80, 150 }, { 90, 280 }, { 21, 201 } })
        mouse.Click(at);
    EXPECT_TRUE(Top<TIEPolylineLayer>().PolylineClosed);
    mouse.Click({ 200, 200 });
    mouse.DoubleClick({ 250, 250 });
    EXPECT_EQ(Top<TIEPolylineLayer>().Points().Points.size(), 2U);
    mouse.Click({ 300, 200 });
    mouse.Click({ 350, 200 });
    QTest::keyClick(&view, Qt::Key_Escape);

    EXPECT_EQ(view.LayersCount(), 6);
    EXPECT_EQ(events.count(ielCreated), 5);
    EXPECT_EQ(Steps(), 6);
    view.Proc().UndoAt(5);
    EXPECT_EQ(view.LayersCount(), 1);
    EXPECT_TRUE(events.contains(ielRemoved));
}

TEST_F(LayerTools, TextIsTypedInPlace)
{
    const auto type = [this](const QString& text) {
        ASSERT_TRUE(editing.IsEditingText());
        QTest::keyClicks(view.findChildren<QTextEdit*>().last(), text);
    };
    editing.SetMouseInteractLayers(mlCreateTextLayers);
    mouse.Drag({ { 20, 20 }, { 120, 50 } });
    type("More words than fit into one line");
    mouse.Click({ 300, 200 });
    EXPECT_EQ(view.LayersCount(), 2);
    EXPECT_EQ(Top<TIETextLayer>().Text, "More words than fit into one line");
    EXPECT_GT(Top<TIETextLayer>().Height(), 60);
    EXPECT_EQ(events.last(), ielEdited);

    editing.SetMouseInteractLayers(mlMoveLayers);
    mouse.DoubleClick({ 60, 40 });
    type("Fewer");
    QTest::keyClick(view.findChildren<QTextEdit*>().last(), Qt::Key_Escape);
    EXPECT_EQ(Top<TIETextLayer>().Text, "Fewer");
    EXPECT_EQ(Steps(), 3);
    view.Proc().Undo();
    EXPECT_TRUE(Top<TIETextLayer>().Text.startsWith("More"));
}

TEST_F(LayerTools, ThePropertiesDialogChangesAllSelectedLayersOrNone)
{
    TIELayer &first = Add({ 0, 0, 50, 50 }), &second = Add({ 60, 0, 50, 50 });
    view.LayersSelectAll();
    for (const bool accepts : { false, true }) {
        WhenShown("LayerPropertiesDialog", [&](QDialog& dialog) {
            Control<QLineEdit>(dialog, "Name:").setText("Box");
            EXPECT_EQ(first.Name, "Box");
            dialog.done(accepts);
        });
        EXPECT_EQ(ShowLayerPropertiesDialog(view), accepts);
        EXPECT_EQ(second.Name.isEmpty(), !accepts);
        EXPECT_EQ(Steps(), int(accepts));
    }
}

TEST_F(LayerTools, TheListFollowsTheViewAndChangesIt)
{
    TIELayerMView list;
    list.show();
    list.AttachTo(&view);
    for (const char* name : { "a", "b", "c" })
        Add({ 1, 2, 30, 40 }).Name = name;
    view.LayersSelect(1);
    ASSERT_EQ(list.count(), 4);
    EXPECT_EQ(list.selectedItems().value(0)->text(), "a (Shape)");

    const TMouse onList { list.viewport() };
    onList.Click(list.ButtonRect(3, TIELayerMView::Eye).center());
    onList.Click(list.ButtonRect(2, TIELayerMView::Lock).center());
    EXPECT_FALSE(view.Layer(3).Visible);
    EXPECT_TRUE(view.Layer(2).Locked);
    list.MoveSelected(2); // where it is
    list.MoveSelected(1);
    EXPECT_EQ(view.Layer(2).Name, "a");
    EXPECT_EQ(events.count(ielArranged), 1);
    EXPECT_EQ(Steps(), 3);
    onList.Click(list.visualItemRect(list.item(0)).center());
    EXPECT_EQ(view.LayersCurrent(), 3);
    EXPECT_EQ(view.LayersSelCount(), 1);
}

} // namespace
