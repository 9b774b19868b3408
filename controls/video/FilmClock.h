// The time of a film that plays: the machine's own, which the film's sound sets right as long as there is any. For any
// thread; it stands until it is run.
#pragma once

#include <chrono>
#include <mutex>

class TFilmClock
{
public:
    void Run()
    {
        const std::lock_guard lock(fMutex);
        fSince = std::chrono::steady_clock::now();
        fRuns = true;
    }
    void Pause()
    {
        const std::lock_guard lock(fMutex);
        fSeconds = Now();
        fRuns = false;
    }
    void Set(double seconds)
    {
        const std::lock_guard lock(fMutex);
        fSince = std::chrono::steady_clock::now();
        fSeconds = seconds;
    }

    bool Runs() const
    {
        const std::lock_guard lock(fMutex);
        return fRuns;
    }
    double Seconds() const // since the film's beginning
    {
        const std::lock_guard lock(fMutex);
        return Now();
    }

private:
    double Now() const
    {
        const std::chrono::duration<double> passed = std::chrono::steady_clock::now() - fSince;
        return fRuns ? fSeconds + passed.count() : fSeconds;
    }

    mutable std::mutex fMutex;
    std::chrono::steady_clock::time_point fSince;
    double fSeconds = 0; // at fSince
    bool fRuns = false;
};
