// What a redraw costs while one of twenty layers is moved over a picture of 24 megapixels, in a view of 1920 x 1080.
#include "controls/imageview/ImageView.h"
#include "imaging/layers/ShapeLayer.h"
#include "imaging/layers/TextLayer.h"

#include <QApplication>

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

void MoveLayer(benchmark::State& state)
{
    static int count = 1;
    static char name[] = "benchmark", *arguments[] = { name, nullptr };
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(count, arguments);
    TZidarUdView view;
    view.resize(1920, 1080);
    view.show();
    view.IEBitmap() = Slopes(6000, 4000);
    AddLayers(view);
    view.SetZoom(double(state.range(0)));
    QApplication::processEvents();
    int step = 0;
    for (auto _ : state) {
        view.Layer(13).PosX += step++ / 30 % 2 ? -20 : 20;
        view.LayersChanged();
        view.viewport()->repaint();
    }
}
BENCHMARK(MoveLayer)
    ->ArgName("zoom")
    ->Arg(27)
    ->Arg(100)
    ->Arg(300)
    ->Iterations(120)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

} // namespace
