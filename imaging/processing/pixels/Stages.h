// The progress of an operation that has several passes, each of which counts from 0 to 100.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEStages
{
public:
    explicit TIEStages(TIEProgressEvent onProgress) { fProgress.OnProgress = std::move(onProgress); }

    void Report(int percent) { fProgress.Report(percent); }

    // For a pass that fills this part of the whole. It must not outlive this object.
    TIEProgressEvent Between(double from, double to)
    {
        return [this, from, to](int percent) { Report(int(from + (to - from) * percent / 100)); };
    }

private:
    TProgressRec fProgress;
};
