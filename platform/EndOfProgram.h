// A program ends at once, whatever hangs: a thread may read from a dead network volume, or be deep in a decoder.
#pragma once

// From now on, abandoned background work is waited for only where its patience lasts for ever.
void BeginEndOfProgram();

// Stands in a thread of one's own while it works. TBackgroundWork does so itself.
class TBusyThread
{
public:
    TBusyThread();
    ~TBusyThread();
    TBusyThread(const TBusyThread&) = delete;
    TBusyThread& operator=(const TBusyThread&) = delete;

    static bool AllEnd(int patience); // milliseconds. False: not yet
};
