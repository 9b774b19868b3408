// What a frame costs while the mouse works on a picture of 24 megapixels in a view of 1920 x 1080, and what the
// commands on a selection cost.
#include "controls/imageview/ImageView.h"

#include <QApplication>
#include <QMouseEvent>

#include <benchmark/benchmark.h>

namespace {

struct TScene
{
    TScene()
    {
        View.resize(1920, 1080);
        View.show();
        View.CurrentBitmap() = TIEBitmap(6000, 4000);
        View.CurrentBitmap().GradientFillRect(0, 0, 5999, 3999, 0x2040F0, 0xF0C020, 2);
        View.Update();
        View.Fit();
        View.SetSelectionStyle({ .MarkOuter = true });
        QApplication::processEvents();
    }
    void Mouse(QEvent::Type type, QPointF at)
    {
        QMouseEvent event(type, at, at, Qt::LeftButton, Qt::LeftButton, {});
        QApplication::sendEvent(View.viewport(), &event);
        View.viewport()->repaint();
    }

    int Count = qputenv("QT_QPA_PLATFORM", "offscreen");
    char Name[10] = "benchmark", *Arguments[2] = { Name, nullptr };
    QApplication Application { Count, Arguments };
    TZidarUdView View;
};

void DragSelection(benchmark::State& state, bool moves)
{
    TScene scene;
    scene.View.SetMouseInteractGeneral(miSelectCircle);
    scene.View.SelectBox({ 300, 200, 5400, 3600 }, iessEllipse);
    scene.Mouse(QEvent::MouseButtonPress, moves ? QPointF(1600, 700) : QPointF(170, 10));
    int step = 0;
    for (auto _ : state)
        scene.Mouse(QEvent::MouseMove, QPointF(1580 + ++step % 40, 700));
}
BENCHMARK_CAPTURE(DragSelection, draw, false)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(DragSelection, move, true)->Unit(benchmark::kMillisecond)->UseRealTime();

void ShowDab(benchmark::State& state, bool onLayer)
{
    TScene scene;
    if (onLayer)
        scene.View.LayersAddEx(ielkImage, {}, &scene.View.BackgroundBitmap());
    scene.View.viewport()->repaint();
    int step = 0;
    for (auto _ : state) {
        scene.View.UpdatePixels({ ++step * 20 % 5000, 1500, 400, 400 });
        scene.View.viewport()->repaint();
    }
}
BENCHMARK_CAPTURE(ShowDab, background, false)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(ShowDab, layer, true)->Unit(benchmark::kMillisecond)->UseRealTime();

void Select(benchmark::State& state, void (*command)(TScene&))
{
    TScene scene;
    scene.View.SelectBox({ 300, 200, 5400, 3600 }, iessEllipse);
    scene.View.SetMouseInteractGeneral(miSelectMagicWand);
    scene.View.MagicWandTolerance = 255;
    for (auto _ : state)
        command(scene);
}
BENCHMARK_CAPTURE(Select, invert, [](TScene& scene) { scene.View.InvertSelection(); })->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Select, nudge, [](TScene& scene) {
    scene.View.MoveSelection(scene.View.SelX1() % 2 ? -1 : 1, 0);
})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Select, polygon, [](TScene& scene) {
    scene.View.SelectPolygon({ { 0, 0 }, { 5999, 300 }, { 5000, 3999 }, { 100, 3800 } });
})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Select, wand, [](TScene& scene) {
    scene.Mouse(QEvent::MouseButtonPress, { 900, 500 });
    scene.Mouse(QEvent::MouseButtonRelease, { 900, 500 });
})->Unit(benchmark::kMillisecond);

} // namespace
