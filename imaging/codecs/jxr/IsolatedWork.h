// For libraries that damaged files can crash: the work runs in a copy of the process, and a crash ends only that.
#pragma once

#include "imaging/bitmap/Progress.h"

#include <cstddef>
#include <cstdint>

// Memory that such a copy and this process both see. Zero at first.
class TSharedMemory
{
public:
    explicit TSharedMemory(size_t size);
    ~TSharedMemory();
    TSharedMemory(const TSharedMemory&) = delete;
    TSharedMemory& operator=(const TSharedMemory&) = delete;

    uint8_t* Data() const { return fData; } // nullptr: not to be had

private:
    uint8_t* fData;
    size_t fSize;
};

// Whether the work ended well: with true, before the progress record was aborted and in reasonable time. Nothing that
// it changes outside shared memory is seen here. It must not use what other threads could have locked.
bool IERunIsolated(const std::function<bool()>& work, const TProgressRec& progress);
