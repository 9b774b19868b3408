// Pictures that are decoded side by side share one budget of memory. Whoever decodes one among others holds a turn as
// long as it needs the pixels: what doesn't fit beside the others waits for them, and what is larger than the whole
// budget runs alone.
//
//     TIEMemoryTurn turn(stopped);
//     turn.Run([&] { io.LoadFromFile(path); ... });
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>

class TIEMemoryTurn
{
public:
    // For what this thread decodes meanwhile. Where `most` is given, a picture that takes more bytes fails.
    explicit TIEMemoryTurn(const std::atomic<bool>& stopped, int64_t most = INT64_MAX);
    ~TIEMemoryTurn();

    TIEMemoryTurn(const TIEMemoryTurn&) = delete;
    TIEMemoryTurn& operator=(const TIEMemoryTurn&) = delete;

    static TIEMemoryTurn* OfThisThread(); // nullptr: its loads wait for nobody
    static int64_t Shared(); // the budget, in bytes

    [[nodiscard]] bool Take(int64_t bytes); // waits until there is room. False: stopped, or too much
    // After a failure for want of memory, which may succeed alone. False when stopped.
    [[nodiscard]] bool WaitForOthers();
    void Run(const std::function<void()>& work); // does so where it throws for that reason

private:
    class TQueue;

    const std::atomic<bool>& fStopped;
    const int64_t fMost;
    int64_t fTaken = 0;
    bool fGoesFirst = false;
};
