// From starting the program until a photo stands on the screen.
#include "benchmarks/support/ProgramStart.h"
#include "platform/IniStore.h"

namespace {

void Start(benchmark::State& state, bool fullView)
{
    const QTemporaryDir home;
    TIniStore& options = TIniStore::ForFile(home.filePath("Torvane Viewer/Viewer.ini"));
    options.WriteBoolean(u"ViewerOptions", u"FullScreenandExitViewerWhenStartingWithImage_Checked", fullView);
    options.Flush();
    MeasureStart(state, "Viewer", home, { fullView ? 0.5 : 0.75, 0.5 });
}

void PhotoInMainWindow(benchmark::State& state)
{
    Start(state, false);
}
void PhotoInFullView(benchmark::State& state)
{
    Start(state, true);
}

BENCHMARK(PhotoInMainWindow)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(10);
BENCHMARK(PhotoInFullView)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(10);

} // namespace
