// What a redraw costs while layers are dragged or a brush paints on a picture of 24 megapixels, in a view of 1920 x
// 1080.
#include "controls/imageview/ImageView.h"
#include "controls/imageview/tools/RetouchTool.h"
#include "controls/layers/LayerEditing.h"
#include "imaging/layers/ShapeLayer.h"
#include "imaging/layers/TextLayer.h"
#include "tests/support/Mouse.h"

#include <QElapsedTimer>

#include <benchmark/benchmark.h>

namespace {

TIEBitmap Slopes(int width, int height)
{
    TIEBitmap bitmap(width, height);
    bitmap.GradientFillRect(0, 0, width - 1, height - 1, 0x2040F0, 0xF0C020, 2);
    return bitmap;
}

// Images, shapes and texts in turn, 1500 x 1000 each and overlapping, all with shadows; every fifth is blended.
void AddLayers(TZidarUdView& view)
{
    constexpr TIELayerKind Kinds[] = { ielkImage, ielkShape, ielkText };
    const TIEBitmap picture = Slopes(1500, 1000);
    for (int i = 0; i < 20; ++i) {
        TIELayer& layer =
            view.Layer(view.LayersAddEx(Kinds[i % 3], { i % 5 * 1100, i / 5 * 950, 1500, 1000 }, &picture));
        layer.SetRotation(i * 3);
        layer.SoftShadow = { true, 12, 20, 20 };
        layer.Operation = i % 5 == 2 ? ielMul : ielNormal;
        if (auto* text = dynamic_cast<TIETextLayer*>(&layer)) {
            text->Text = "Some words that fill a few lines";
            text->Font.Height = -200;
        }
    }
}

// A view with the photo in it, and the mouse over it.
struct TScene
{
    explicit TScene(double zoom)
    {
        View.resize(1920, 1080);
        View.show();
        View.CurrentBitmap() = Slopes(6000, 4000);
        View.Update();
        View.SetZoom(zoom);
    }

    // A frame for each move of 25 pixels, in rows across the view. Notes the slowest one, and the end of the drag.
    void Drag(benchmark::State& state, QPoint from)
    {
        QApplication::processEvents();
        QElapsedTimer clock;
        double slowest = 0;
        int step = 0;
        Mouse.Hold({ from });
        for (auto _ : state) {
            clock.start();
            from += QPoint(step++ / 30 % 2 ? -25 : 25, 3);
            Mouse.Send(QEvent::MouseMove, from);
            View.viewport()->repaint();
            slowest = std::max(slowest, double(clock.nsecsElapsed()) / 1e6);
        }
        clock.start();
        Mouse.Release(from);
        state.counters["release_ms"] = double(clock.elapsed());
        state.counters["slowest_ms"] = slowest;
    }

    static int& Start()
    {
        static int count = 1;
        qputenv("QT_QPA_PLATFORM", "offscreen");
        return count;
    }
    static inline char Name[] = "benchmark", *Arguments[] = { Name, nullptr };
    QApplication Application { Start(), Arguments };
    TZidarUdView View;
    TMouse Mouse { View.viewport() };
};

void Frames(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Iterations(120)->Unit(benchmark::kMillisecond)->UseRealTime();
}

void MoveLayer(benchmark::State& state)
{
    TScene scene(double(state.range(0)));
    AddLayers(scene.View);
    QApplication::processEvents();
    int step = 0;
    for (auto _ : state) {
        scene.View.Layer(13).PosX += step++ / 30 % 2 ? -20 : 20;
        scene.View.LayersChanged();
        scene.View.viewport()->repaint();
    }
}
BENCHMARK(MoveLayer)->ArgName("zoom")->Arg(27)->Arg(100)->Arg(300)->Apply(Frames);

// A photo of 6 megapixels by its middle, by a corner, and by the grip that turns it.
void DragLayer(benchmark::State& state)
{
    TScene scene(27);
    const TIEBitmap picture = Slopes(3000, 2000);
    scene.View.LayersAddEx(ielkImage, { 200, 400, 3000, 2000 }, &picture);
    TIELayerEditing::Of(scene.View).SetMouseInteractLayers(mlMoveLayers | mlResizeLayers | mlRotateLayers);
    const QPointF grips[] = { { 1700, 1400 }, { 3200, 2400 }, { 1700, 400 - 26 / 0.27 } };
    scene.Drag(state, scene.View.FromImage(grips[state.range(0)]).toPoint());
}
BENCHMARK(DragLayer)->ArgName("grip")->DenseRange(0, 2)->Apply(Frames);

// With a brush of 200 pixels. The last mode is the clone brush.
void Stroke(benchmark::State& state)
{
    TScene scene(27);
    const bool clones = state.range(0) == IERetouchModeCount;
    scene.View.SetMouseInteractGeneral(clones ? miCloneTool : miRetouchTool);
    if (clones)
        scene.Mouse.Click({ 500, 400 });
    else
        scene.View.Tool<TIERetouchTool>().Retouch.Mode = TIERetouchMode(state.range(0));
    scene.Drag(state, { 400, 200 });
}
BENCHMARK(Stroke)->ArgName("mode")->DenseRange(0, IERetouchModeCount)->Apply(Frames);

} // namespace
