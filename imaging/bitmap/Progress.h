// How codecs and operations report their progress and learn that they have to stop.
#pragma once

#include <QtGlobal>

#include <atomic>
#include <functional>

class QIODevice;

using TIEProgressEvent = std::function<void(int percent)>;

struct TProgressRec
{
    TIEProgressEvent OnProgress;
    std::atomic<bool>* Aborting = nullptr; // the caller's flag: set by whoever stops or fails
    double Per1 = 0; // percent for one unit of work
    double Per2 = 0;
    int Val = 0;
    int Tot = 0;

    TProgressRec() = default;
    explicit TProgressRec(std::atomic<bool>& aborting, TIEProgressEvent onProgress = {})
        : OnProgress(std::move(onProgress))
        , Aborting(&aborting)
    { }

    bool Aborted() const { return Aborting && Aborting->load(std::memory_order_relaxed); }
    void Abort() const
    {
        if (Aborting)
            Aborting->store(true, std::memory_order_relaxed);
    }

    // Divides the work into units (as a rule the image's rows).
    void Start(int units)
    {
        Per1 = 100.0 / (units > 0 ? units : 1);
        fLast = -1;
    }

    // Reports when the whole percentage changed. False: stop working.
    bool Step(int unitsDone) { return Report(int(unitsDone * Per1)); }
    bool Report(int percent);

private:
    int fLast = -1;
};

// Writes all bytes, or sets Aborting and answers false.
bool IECheckedWrite(QIODevice& stream, const void* data, qint64 size, const TProgressRec& progress);
