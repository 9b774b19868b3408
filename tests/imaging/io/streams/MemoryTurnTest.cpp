#include "imaging/io/streams/MemoryTurn.h"

#include <gtest/gtest.h>

#include <future>
#include <thread>

namespace {

const int64_t Part = TIEMemoryTurn::Shared() / 10;

struct TPeak
{
    void Add(int64_t parts)
    {
        const int64_t now = Taken += parts;
        for (int64_t most = Most; most < now && !Most.compare_exchange_weak(most, now);) { }
    }
    std::atomic<int64_t> Taken = 0, Most = 0;
};

// Pictures that take so many parts, in two claims each.
int64_t MostTakenTogether(const std::vector<int>& pictures)
{
    TPeak peak;
    const std::atomic<bool> never = false;
    std::vector<std::future<void>> threads;
    for (const int parts : pictures)
        threads.push_back(std::async(std::launch::async, [&, parts] {
            TIEMemoryTurn turn(never);
            for (int half = 0; half < 2; ++half) {
                EXPECT_TRUE(turn.Take(parts * Part / 2));
                peak.Add(parts);
                std::this_thread::sleep_for(std::chrono::milliseconds(5));
            }
            peak.Add(-2 * parts);
        }));
    for (auto& thread : threads)
        thread.get();
    return peak.Most / 2;
}

} // namespace

TEST(MemoryTurn, WhatDoesntFitBesideTheOthersWaitsForThem)
{
    EXPECT_LE(MostTakenTogether({ 4, 4, 4, 4, 4, 4, 4, 4 }), 10 + 4); // all wait with a half each: one goes on
    EXPECT_LE(MostTakenTogether({ 2, 30, 2, 30, 2, 2 }), 30 + 10);
}

TEST(MemoryTurn, WorkThatLackedMemoryIsDoneAgainAlone)
{
    const std::atomic<bool> never = false;
    std::atomic<int> others = 0, attempts = 0;
    std::promise<void> failed;
    auto other = std::async(std::launch::async, [&] {
        TIEMemoryTurn turn(never);
        EXPECT_TRUE(turn.Take(Part));
        others = 1;
        failed.get_future().wait();
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        others = 0;
    });
    while (others == 0)
        std::this_thread::yield();
    TIEMemoryTurn turn(never);
    turn.Run([&] {
        if (attempts++ == 0) {
            failed.set_value();
            throw std::bad_alloc();
        }
        EXPECT_EQ(others, 0);
    });
    EXPECT_EQ(attempts, 2);
    EXPECT_THROW(turn.Run([] { throw std::bad_alloc(); }), std::bad_alloc);
}

TEST(MemoryTurn, StopsWaiting)
{
    std::atomic<bool> stopped = false;
    TIEMemoryTurn turn(stopped);
    EXPECT_TRUE(turn.Take(9 * Part));
    auto other = std::async(std::launch::async, [&] { return TIEMemoryTurn(stopped).Take(2 * Part); });
    EXPECT_EQ(other.wait_for(std::chrono::milliseconds(30)), std::future_status::timeout);
    stopped = true;
    EXPECT_FALSE(other.get());
}
