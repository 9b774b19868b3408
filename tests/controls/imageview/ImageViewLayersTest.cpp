#include "controls/imageview/ImageView.h"

#include "imaging/processing/engine/Proc.h"
#include "tests/support/Layers.h"

TEST(ImageViewLayers, ShowsWhatMergingGivesAfterEveryChange)
{
    TZidarUdView view;
    view.resize(200, 150);
    view.show();
    AddAllKindsOfLayers(view);
    const std::function<void()> changes[] = {
        [&] { view.Update(); },
        [&] { view.LayersMoveTo(2, 30, 60); },
        [&] { view.LayersArrange(2, ielaBringToFront); },
        [&] { view.Layer(6).IsMask = true, view.Layer(6).PosX = 130, view.Layer(6).PosY = 100; },
        [&] { view.Layer(6).PosX += 20; },
        [&] { view.Layer(1).Visible = false; },
        [&] { view.LayersRemove(3); },
        [&] { view.Proc().Undo(); },
        [&] { view.Layer(1).Visible = true, view.SetLayersCurrent(1), view.Proc().Negative(); },
        [&] { view.LayersMergeAll(); },
    };
    for (const auto& change : changes) {
        change();
        view.LayersChanged();
        EXPECT_LT(MeanDifference(view.Picture(), Merged(view).ToQImage()), 0.05) << &change - changes;
    }
}

TEST(ImageViewLayers, ScrollingLeavesNoSeams)
{
    TZidarUdView view;
    view.resize(120, 100);
    view.show();
    AddAllKindsOfLayers(view);
    view.SetZoom(1200);
    view.Picture();
    for (int step = 0; step < 12; ++step) {
        view.ScrollBy(-7, -37);
        view.Picture();
    }
    const QImage scrolled = view.Picture();
    view.SetZoom(1199);
    view.Picture();
    view.SetZoom(1200);
    EXPECT_LT(MeanDifference(scrolled, view.Picture()), 0.5);
}

TEST(ImageViewLayers, LayersWithoutAPageAreShown)
{
    TZidarUdView view;
    view.resize(100, 100);
    view.show();
    AddLayer<TIEShapeLayer>(view).FillColor = 0x0000FF;
    EXPECT_FALSE(view.IsEmpty());
    EXPECT_EQ(view.Picture().pixel(50, 50), qRgb(255, 0, 0));
    view.ClearAll();
    EXPECT_TRUE(view.IsEmpty());
    EXPECT_EQ(view.Picture().pixel(50, 50), qRgb(0, 0, 0));
}
