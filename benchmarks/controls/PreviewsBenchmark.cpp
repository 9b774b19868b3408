// From a slider's step to the painted result in the previews dialog, with an image of 24 megapixels on a screen of
// 1920 x 1080: with the whole image in sight, and at 100 %.
#include "controls/dialogs/previews/PreviewsDialog.h"
#include "controls/widgets/SliderBox.h"

#include <QApplication>
#include <QDoubleSpinBox>

#include <benchmark/benchmark.h>

namespace {

TIEBitmap Photo()
{
    TIEBitmap photo(6000, 4000);
    for (int y = 0; y < photo.Height(); ++y)
        for (int x = 0; x < photo.Width(); ++x)
            photo.Scanline<TRGB>(y)[x] = { uint8_t(x * y >> 12), uint8_t(x / 24), uint8_t(y / 16) };
    return photo;
}

void SliderStep(benchmark::State& state)
{
    static int count = 1;
    static char name[] = "benchmark", *arguments[] = { name, nullptr };
    [[maybe_unused]] static const auto* application =
        (qputenv("QT_QPA_PLATFORM", "offscreen"), new QApplication(count, arguments));
    static const auto subject = std::make_shared<TIEEffectSubject>(Photo(), QRect(0, 0, 6000, 4000), nullptr);

    const auto page = TPreviewEffect(state.range(0));
    state.SetLabel(IEPreviewEffectToStr(page).toStdString());
    TZidarUdProc engine;
    TIEPreviewsRun run = { .Engine = engine, .Effects = page, .Subject = subject, .FormSize = {}, .Effect = page };
    TfPreviews form(run, nullptr);
    form.resize(1920, 1080);
    form.show();
    auto* pane = form.findChild<TPreviewPane*>("ResultPane");
    pane->ZoomTo(double(state.range(1)));
    while (form.Renderer().State() == TPreviewRenderer::Working)
        QApplication::processEvents(QEventLoop::WaitForMoreEvents);

    bool drafted = false;
    QObject::connect(&form.Renderer(), &TPreviewRenderer::DraftShown, [&] { drafted = true; });
    auto* slider = form.findChild<TSliderBox*>();
    double step = slider->SpinBox().singleStep();
    slider->SetValue(slider->Value() + 5 * step);
    for (auto _ : state) {
        drafted = false;
        slider->SetValue(slider->Value() + (step = -step));
        while (!drafted && form.Renderer().State() == TPreviewRenderer::Working)
            QApplication::processEvents(QEventLoop::WaitForMoreEvents);
        QApplication::processEvents(); // paints
    }
}
BENCHMARK(SliderStep)
    ->ArgNames({ "page", "zoom" })
    ->ArgsProduct({ { peContrast, peHSV, peHSL, peRGB, peEqualize, peGamma, peLevels, peAutoEnhance, peRotate, peLens },
        { 0, 100 } })
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

} // namespace
