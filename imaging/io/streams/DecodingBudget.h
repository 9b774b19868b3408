// A few bytes can state any size. One rule therefore holds for every format: a load may decode what the settings
// DecodingBudgetBase and DecodingBudgetPerByte allow for its file, and the machine's memory where the file alone
// doesn't account for more, counted over all frames, layers and components. A reader claims what it is about to decode
// before it, or its library, takes memory.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/bitmap/Progress.h"

class TIEBitmap;

class TIEDecodingBudget
{
public:
    explicit TIEDecodingBudget(int64_t fileSize);

    int64_t Total() const { return fTotal; }
    int64_t Left() const { return fLeft; }
    [[nodiscard]] bool Take(double bytes); // from any thread; takes nothing when there is less
    [[nodiscard]] bool TakeWork(double work);

private:
    const int64_t fTotal;
    std::atomic<int64_t> fLeft, fWorkLeft;
};

// Stands at the beginning of a reader. While it lives, a record without a budget has that of the stream's rest; a part
// of a larger load keeps the one it came with.
class TIEBudgetScope
{
public:
    TIEBudgetScope(const QIODevice& stream, TProgressRec& progress);
    ~TIEBudgetScope();

private:
    TIEDecodingBudget fOwn;
    TProgressRec& fProgress;
};

// False, and the load aborted with the reason, when its budget has less left. Without one each claim is held against
// the budget of an empty file. A product of sizes from a file can't overflow in a double.
[[nodiscard]] bool IEClaimDecoded(double bytes, const TProgressRec& progress);
[[nodiscard]] bool IEClaimDecoded(int64_t width, int64_t height, int bitsPerPixel, const TProgressRec& progress);

double IEDecodableBytes(const TProgressRec& progress); // that may still be claimed

// The same for what takes no memory but time, as painting does: units of about 4 ns, which follow from the same
// settings, however little memory the machine has. A small file gets some seconds.
[[nodiscard]] bool IEClaimWork(double work, const TProgressRec& progress);

// Claims the image, with its alpha plane where one is to come, and allocates it. False, and the load aborted with the
// reason, for an impossible size, beyond the budget and without memory.
[[nodiscard]] bool IEAllocateDecoded(TIEBitmap& bitmap, int64_t width, int64_t height, TIEPixelFormat format,
    const TProgressRec& progress, bool alphaPlane = false);
