// What frames the hub's operations.
#pragma once

#include "imaging/io/hub/IO.h"

// Stands in every public method of the hub. The outermost one begins with clean flags; Abort() holds until its end,
// also for the further attempts that it makes.
class TIEIOOperation
{
public:
    explicit TIEIOOperation(TZidarUdIO& io);
    ~TIEIOOperation();

private:
    TZidarUdIO& fIO;
};

// Tells the view and the program that work begins and, whatever happens, that it has ended.
class TIEIOWork
{
public:
    TIEIOWork(TZidarUdIO& io, TIEIOWorkType before)
        : fIO(io)
        , fAfter(TIEIOWorkType(before + 1))
    {
        fIO.DoStartWork(before);
    }
    ~TIEIOWork() { fIO.DoFinishWork(fAfter); }

private:
    TZidarUdIO& fIO;
    TIEIOWorkType fAfter;
};
