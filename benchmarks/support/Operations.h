// Operations of the engine on a photo of 24 megapixels, without undo. A file lists its operations in a
// TTimedOperations. Each line gives the best of some runs, as `copies` its multiple of a plain copy of the photo in the
// same run, and says when that is more than it should be.
#pragma once

#include "benchmarks/support/Photo.h"
#include "imaging/processing/engine/Proc.h"

#include <benchmark/benchmark.h>

#include <cstring>

struct TTimedOperation
{
    const char* Name;
    double MostCopies; // 0: no more than two seconds
    std::function<void(TZidarUdProc&)> Run;
    TIEPixelFormat Format = ie24RGB;
};

inline void TimeOperation(benchmark::State& state, const TTimedOperation& operation)
{
    static const TIEBitmap photo = MakePhoto(6000, 4000, 4);
    double best = 1e9, bestCopy = 1e9;
    for (auto _ : state) {
        TIEBitmap bitmap = photo;
        const size_t size = photo.RowLen() * size_t(photo.Height());
        bestCopy = std::min(bestCopy, Seconds([&] { std::memcpy(bitmap.Scanline(0), photo.Scanline(0), size); }));
        bitmap.SetPixelFormat(operation.Format);
        TZidarUdProc proc(bitmap);
        const double time = Seconds([&] { operation.Run(proc); });
        state.SetIterationTime(time);
        best = std::min(best, time);
    }
    state.counters["best_ms"] = best * 1000;
    state.counters["copies"] = best / bestCopy;
    if (operation.MostCopies > 0 ? best / bestCopy > operation.MostCopies : best > 2)
        state.SetLabel("too slow");
}

struct TTimedOperations
{
    TTimedOperations(std::initializer_list<TTimedOperation> operations)
    {
        for (const TTimedOperation& operation : operations)
            benchmark::RegisterBenchmark(operation.Name, TimeOperation, operation)
                ->UseManualTime()
                ->Iterations(operation.MostCopies > 0 ? 7 : 2)
                ->Unit(benchmark::kMillisecond);
    }
};
