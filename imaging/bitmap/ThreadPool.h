// Shares the rows of one image operation among threads.
#pragma once

#include <cstddef>
#include <functional>

class TIEThreadPool
{
public:
    // Rows `first` to `end`, `end` excluded.
    using Work = std::function<void(int first, int end, int stripe)>;

    // Cuts `rows` into so many stripes of equal height and returns when all are done. Stripe 0 runs on the caller's
    // thread, which is where progress is reported from. The first exception of a stripe is thrown again here, after
    // every running stripe has ended. A stripe may call this itself.
    static void RunStripes(int rows, int stripes, const Work& work);

    // The same part by part, for what moves all pixels of an image: between the parts TIEWorkListener is told.
    static void RunParts(int rows, size_t rowLen, int stripes, const Work& work);

    // For a stripe that takes long, at each row: raises TStopped when another stripe has failed or was stopped, and
    // asks the caller's TIEWorkListener.
    static void EndIfStopped();
};
