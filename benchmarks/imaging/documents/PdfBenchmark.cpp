// Documents of scanned pages: a page must take as long among 500 as among 50.
#include "imaging/documents/pdf/PdfBuilder.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "platform/Streams.h"

#include <benchmark/benchmark.h>

namespace {

void PdfPages(benchmark::State& state)
{
    TIEBitmap page;
    IECheckMemory(page.Allocate(1240, 1754, ie1g, clWhite));
    for (int y = 100; y < 1650; y += 30)
        for (int x = 100; x < 1140; x += 17)
            page.FillRect(x, y, x + (x + y) % 13, y + 14, clBlack);
    TIOParams params;
    TProgressRec progress;
    for (auto _ : state) {
        TIEPDFBuilder pdf;
        for (int i = 0; i < state.range(); ++i)
            pdf.AddPageWithImage(page, params, progress);
        TIETemporaryFileStream file;
        pdf.SaveToStream(file);
    }
    state.SetItemsProcessed(state.iterations() * state.range());
}
BENCHMARK(PdfPages)->Arg(50)->Arg(500)->Unit(benchmark::kMillisecond);

} // namespace
