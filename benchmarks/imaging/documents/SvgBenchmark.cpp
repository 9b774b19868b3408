// An icon is to take milliseconds, and a large drawing time in proportion to its elements.
#include "imaging/io/hub/IO.h"

#include <benchmark/benchmark.h>

namespace {

void ReadSvg(benchmark::State& state)
{
    QByteArray file = "<svg width='256' height='256'><style>.a{color:teal}</style>";
    for (int i = 0; i < state.range(0); ++i)
        file += QString::asprintf("<g transform='translate(%d %d)' class='a'><path id='p%d' style='fill:currentColor' "
                                  "d='m1 1h9a5 5 0 0 1 0 10c-3 4-6 4-9 0z' stroke='#123'/></g>",
            i * 37 % 240, i * 101 % 239, i)
                    .toLatin1();
    file += "</svg>";
    TZidarUdIO io;
    for (auto _ : state)
        if (!io.LoadFromBuffer(file))
            state.SkipWithError("not read");
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(ReadSvg)->Arg(10)->Arg(5000)->Arg(50000)->Unit(benchmark::kMillisecond);

} // namespace
