// How codecs and operations report their progress and learn that they have to stop.
#pragma once

#include <QString>

#include <atomic>
#include <chrono>
#include <functional>

class QIODevice;
class TIEDecodingBudget;

using TIEProgressEvent = std::function<void(int percent)>;

enum TIEFailureKind : uint8_t {
    iefkNone,
    iefkDamaged,
    iefkUnsupported,
    iefkOverBudget,
    iefkNoMemory,
    iefkUnread,
    iefkOther
};

struct TIEFailure
{
    TIEFailureKind Kind = iefkNone;
    QString Reason; // a sentence for people
};

struct TProgressRec
{
    TIEProgressEvent OnProgress;
    std::atomic<bool>* Aborting = nullptr; // the caller's flag: set by whoever stops or fails
    TIEFailure* Failure = nullptr; // the caller's: takes the reason of whoever fails first
    TIEDecodingBudget* Budget = nullptr; // of the load that this is part of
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
    void Abort() const // at someone's wish; a failure says why, below
    {
        if (Aborting)
            Aborting->store(true, std::memory_order_relaxed);
    }

    // The work has failed; from any thread. All answer false, for `return progress.AbortDamaged(...)`.
    bool AbortDamaged(const QString& detail) const; // "its header is cut off"
    bool AbortUnsupported(const QString& what) const; // of a sound file: "lossless JPEG"
    bool AbortNoMemory() const;
    bool Abort(const QString& sentence, TIEFailureKind kind = iefkOther) const;

    // For a part of the work: fails, stops and spends with this record, and reports no progress.
    TProgressRec Silent() const;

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

// While it lives, work on this thread asks it whether to go on, also where it reports to nobody: whoever copies or
// turns a large image, and every loop over rows. It may stop the work with an exception, as the want of memory does.
class TIEWorkListener
{
public:
    static constexpr int Unknown = -1; // percent, of work that doesn't know how far it is

    explicit TIEWorkListener(TIEProgressEvent onWork);
    ~TIEWorkListener();
    TIEWorkListener(const TIEWorkListener&) = delete;
    TIEWorkListener& operator=(const TIEWorkListener&) = delete;

    static void Report(int percent);
    static void Ask(); // as often as one likes

private:
    TIEProgressEvent fOnWork;
    TIEWorkListener* fOuter;
    std::chrono::steady_clock::time_point fLastAsked;
    bool fHasStopped = false; // what cleans up isn't stopped
};

// Runs work whose exceptions count as its failure. False when it failed or was stopped.
bool IERunGuarded(TProgressRec& progress, const std::function<void()>& work);

bool IEAbortWriting(const QIODevice& stream, const TProgressRec& progress); // with the stream's reason

// Writes all bytes, or sets Aborting and answers false.
bool IECheckedWrite(QIODevice& stream, const void* data, qint64 size, const TProgressRec& progress);
