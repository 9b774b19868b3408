// A scanned document of a thousand pages in the frame grid: until it is shown, and the longest pause while scrolling.
#include "controls/framegrid/FrameGrid.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QScrollBar>
#include <QTemporaryDir>

#include <benchmark/benchmark.h>

namespace {

constexpr int Pages = 1000;

QString WriteDocument(const QString& path)
{
    TIEBitmap page;
    IECheckMemory(page.Allocate(1728, 2200, ie1g, clWhite));
    for (int y = 100; y < 2100; y += 50)
        for (int x = 100; x < 1600; x += 20 + (x + y) % 17)
            page.FillRect(x, y, x + 12, y + 24, clBlack);
    TZidarUdMIO io;
    for (int i = 0; i < Pages; ++i)
        io.IEMBitmap()->Add(page);
    io.Params(0)->TIFF_Compression = ioTIFF_G4FAX;
    io.DuplicateCompressionInfo();
    return io.SaveToFile(path) ? path : QString();
}

TZidarUdMView& ShownGrid()
{
    static int count = 1;
    static char name[] = "benchmark", *arguments[] = { name, nullptr };
    static TZidarUdMView* const grid = [] {
        qputenv("QT_QPA_PLATFORM", "offscreen");
        new QApplication(count, arguments);
        auto* made = new TZidarUdMView;
        made->OnGetTexts = [made](int i) {
            return TFrameTexts { QString::number(i),
                QString("%1 x %2").arg(made->ImageWidth(i)).arg(made->ImageHeight(i)) };
        };
        made->resize(1200, 900);
        made->show();
        QApplication::processEvents();
        return made;
    }();
    return *grid;
}

void Load(TZidarUdMView& grid)
{
    static const QTemporaryDir folder;
    static const QString path = WriteDocument(folder.filePath("pages.tif"));
    grid.Clear();
    grid.MIO().LoadFromFileAuto(path);
    grid.viewport()->repaint();
}

void Show(benchmark::State& state)
{
    Load(ShownGrid());
    for (auto _ : state)
        Load(ShownGrid());
    state.counters["pages"] = ShownGrid().ImageCount();
}
BENCHMARK(Show)->Unit(benchmark::kMillisecond)->UseRealTime();

void Scroll(benchmark::State& state) // a screen at a time, through all of it
{
    TZidarUdMView& grid = ShownGrid();
    QScrollBar& bar = *grid.verticalScrollBar();
    qint64 longest = 0;
    for (auto _ : state) {
        Load(grid);
        for (int place = 0; place < bar.maximum() + bar.pageStep(); place += bar.pageStep()) {
            QElapsedTimer pause;
            pause.start();
            bar.setValue(place);
            QApplication::processEvents();
            longest = std::max(longest, pause.elapsed());
        }
    }
    state.counters["longest pause, ms"] = double(longest);
}
BENCHMARK(Scroll)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace
