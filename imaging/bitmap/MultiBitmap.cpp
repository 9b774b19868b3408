#include "imaging/bitmap/MultiBitmap.h"

#include "imaging/bitmap/Progress.h"

uint64_t TIEMultiBitmap::NewId()
{
    static std::atomic<uint64_t> last = 0;
    return ++last;
}

TIEMultiBitmap::TFrame& TIEMultiBitmap::Decoded(int index) const
{
    TFrame& frame = fFrames.at(size_t(index));
    if (!frame.Source)
        return frame;
    std::atomic<bool> failed = false;
    TProgressRec progress(failed);
    auto bitmap = std::make_unique<TIEBitmap>();
    frame.Source->Read(*bitmap, progress);
    if (!failed || !frame.Params)
        frame.Params = bitmap->Params;
    if (!failed) {
        frame.Bitmap = std::move(bitmap);
        frame.Source.reset();
    }
    return frame;
}

std::unique_ptr<TIEBitmap> TIEMultiBitmap::Borrow(int index)
{
    auto bitmap = std::make_unique<TIEBitmap>();
    std::swap(bitmap, Frame(index).Bitmap);
    return bitmap;
}

void TIEMultiBitmap::Return(int index, std::unique_ptr<TIEBitmap> bitmap)
{
    Peek(index).Bitmap = std::move(bitmap);
    Peek(index).Source.reset();
    Modified = true;
}

int TIEMultiBitmap::Add(const TIEBitmap& bitmap)
{
    return Add(std::make_unique<TIEBitmap>(bitmap));
}

int TIEMultiBitmap::Add(std::unique_ptr<TIEBitmap> bitmap)
{
    Insert(Count(), std::move(bitmap));
    return Count() - 1;
}

void TIEMultiBitmap::Insert(int index, std::unique_ptr<TIEBitmap> bitmap)
{
    TFrame frame;
    frame.Bitmap = std::move(bitmap);
    fFrames.insert(fFrames.begin() + std::clamp(index, 0, Count()), std::move(frame));
    Modified = true;
}

void TIEMultiBitmap::Delete(int index)
{
    if (index < 0 || index >= Count())
        return;
    fFrames.erase(fFrames.begin() + index);
    Modified = true;
}

void TIEMultiBitmap::Move(int from, int to)
{
    if (from < 0 || from >= Count() || to < 0 || to >= Count())
        return;
    Modified = true;
    const auto first = fFrames.begin();
    if (from < to)
        std::rotate(first + from, first + from + 1, first + to + 1);
    else
        std::rotate(first + to, first + from, first + from + 1);
}

void TIEMultiBitmap::Swap(int first, int second)
{
    std::swap(Peek(first), Peek(second));
    Modified = true;
}

void TIEMultiBitmap::Clear()
{
    Modified |= !IsEmpty();
    fFrames.clear();
}
