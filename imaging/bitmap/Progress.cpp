#include "imaging/bitmap/Progress.h"

bool TProgressRec::Report(int percent)
{
    if (percent != fLast) {
        fLast = percent;
        if (OnProgress) {
            // A listener that fails must not break the picture being made.
            try {
                OnProgress(percent);
            } catch (...) { }
        }
    }
    return !Aborted();
}

bool IECheckedWrite(QIODevice& stream, const void* data, qint64 size, const TProgressRec& progress)
{
    if (stream.write(static_cast<const char*>(data), size) == size)
        return true;
    progress.Abort();
    return false;
}
