// What frames the operations of the multi-frame hub.
#pragma once

#include "imaging/io/multiframe/MultiFrameIO.h"

// Begins with clean flags, and tells that the work has ended whatever happens.
class TZidarUdMIO::TWork
{
public:
    TWork(TZidarUdMIO& io, TIETask task)
        : fIO(io)
    {
        fIO.fAborting = false;
        fIO.fFailure = {};
        fIO.SetProgressTask(task);
        if (fIO.fMView)
            fIO.fMView->IOLockUpdate(true);
    }
    ~TWork()
    {
        if (fIO.fMView)
            fIO.fMView->IOLockUpdate(false);
        if (fIO.OnProgress)
            fIO.OnProgress(100);
        if (fIO.OnFinishWork)
            fIO.OnFinishWork();
        fIO.SetProgressTask(ietUnknown);
    }

private:
    TZidarUdMIO& fIO;
};
