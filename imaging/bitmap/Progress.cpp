#include "imaging/bitmap/Progress.h"

#include "imaging/bitmap/NoMemory.h"
#include "platform/Stopped.h"

#include <QFileDevice>
#include <QScopedValueRollback>

namespace {

using TClock = std::chrono::steady_clock;

thread_local TIEWorkListener* Listener = nullptr;

} // namespace

// Work that gets no further for a while still asks its listener, who may want to stop it.
bool TProgressRec::Report(int percent)
{
    constexpr std::chrono::milliseconds LongestSilence(100);
    thread_local TClock::time_point lastTold;
    const TClock::time_point now = TClock::now();
    if (percent != fLast || now - lastTold > LongestSilence) {
        fLast = percent;
        lastTold = now;
        if (OnProgress) {
            // A listener that fails must not break the picture being made.
            try {
                OnProgress(percent);
            } catch (const TStopped&) {
                throw;
            } catch (...) { }
        }
    }
    return !Aborted();
}

bool TProgressRec::Abort(const QString& sentence, TIEFailureKind kind) const
{
    if (Aborting && !Aborting->exchange(true) && Failure)
        *Failure = { kind, sentence };
    return false;
}

bool TProgressRec::AbortDamaged(const QString& detail) const
{
    return Abort(QStringLiteral("The image is damaged: %1.").arg(detail), iefkDamaged);
}

bool TProgressRec::AbortUnsupported(const QString& what) const
{
    return Abort(QStringLiteral("This kind of image is not supported: %1.").arg(what), iefkUnsupported);
}

bool TProgressRec::AbortNoMemory() const
{
    return Abort(QStringLiteral("There is not enough memory for this image."), iefkNoMemory);
}

TProgressRec TProgressRec::Silent() const
{
    TProgressRec silent;
    silent.Aborting = Aborting;
    silent.Failure = Failure;
    silent.Budget = Budget;
    return silent;
}

bool IERunGuarded(TProgressRec& progress, const std::function<void()>& work)
{
    try {
        work();
    } catch (const std::bad_alloc&) {
        return progress.AbortNoMemory();
    } catch (const EIENoMemory&) {
        return progress.AbortNoMemory();
    } catch (const std::exception& error) {
        return progress.Abort(QString::fromUtf8(error.what()));
    }
    return !progress.Aborted();
}

bool IEAbortWriting(const QIODevice& stream, const TProgressRec& progress)
{
    const auto* file = qobject_cast<const QFileDevice*>(&stream);
    if (file && file->error() != QFileDevice::NoError)
        return progress.Abort(QStringLiteral("The image could not be written: %1.").arg(file->errorString()));
    return progress.Abort(QStringLiteral("The image could not be written completely."));
}

bool IECheckedWrite(QIODevice& stream, const void* data, qint64 size, const TProgressRec& progress)
{
    return stream.write(static_cast<const char*>(data), size) == size || IEAbortWriting(stream, progress);
}

TIEWorkListener::TIEWorkListener(TIEProgressEvent onWork)
    : fOnWork(std::move(onWork))
    , fOuter(std::exchange(Listener, this))
{ }

TIEWorkListener::~TIEWorkListener()
{
    Listener = fOuter;
}

// What the listener does itself is no part of the work.
void TIEWorkListener::Report(int percent)
{
    if (!Listener || Listener->fHasStopped)
        return;
    TIEWorkListener& present = *Listener;
    const QScopedValueRollback<TIEWorkListener*> silent(Listener, nullptr);
    present.fHasStopped = true;
    present.fOnWork(percent);
    present.fHasStopped = false;
}

void TIEWorkListener::Ask()
{
    constexpr std::chrono::milliseconds Pause(20);
    if (!Listener)
        return;
    const TClock::time_point now = TClock::now();
    if (now - Listener->fLastAsked < Pause)
        return;
    Listener->fLastAsked = now;
    Report(Unknown);
}
