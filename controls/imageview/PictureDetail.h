// The full-size version of a picture that was decoded reduced: read on a thread when somebody looks closely.
#pragma once

#include <atomic>
#include <functional>
#include <future>
#include <memory>

class TIEBitmap;

class TIEPictureDetail
{
public:
    // Runs on another thread; stops when `dropped` becomes true. nullptr: there is nothing better.
    using TSource = std::function<std::unique_ptr<TIEBitmap>(const std::atomic<bool>& dropped)>;

    ~TIEPictureDetail() { SetSource({}); }

    void SetSource(TSource source); // for another picture; an empty one for none
    void Ask(); // starts reading, once
    bool IsReading() const { return fResult.valid(); }
    std::unique_ptr<TIEBitmap> TakeResult(); // nullptr while it is being read, and always after the first time

private:
    TSource fSource;
    std::shared_ptr<std::atomic<bool>> fDropped;
    std::future<std::unique_ptr<TIEBitmap>> fResult;
};
