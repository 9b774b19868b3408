#include "imaging/bitmap/MultiBitmap.h"

#include "imaging/bitmap/Progress.h"

namespace {

// A record that the frame has already stays, since it may have been edited.
std::unique_ptr<TIEBitmap> ReadFromSource(TIEMultiBitmap::TFrame& frame)
{
    std::atomic<bool> failed = false;
    TProgressRec progress(failed);
    auto bitmap = std::make_unique<TIEBitmap>();
    frame.Source->Read(*bitmap, progress);
    if (failed)
        bitmap->FreeImage();
    if (!frame.Params)
        frame.Params = bitmap->Params;
    bitmap->Params = frame.Params;
    return bitmap;
}

} // namespace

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
    frame.Bitmap = ReadFromSource(frame);
    if (!frame.Bitmap->IsEmpty())
        frame.Source.reset();
    return frame;
}

std::shared_ptr<TIOParams>& TIEMultiBitmap::Record(int index) const
{
    TFrame& frame = fFrames.at(size_t(index));
    if (frame.Source && !frame.Params)
        frame.Params = frame.Source->ReadRecord();
    return frame.Params;
}

std::shared_ptr<TIEBitmap> TIEMultiBitmap::Lend(int index) const
{
    TFrame& frame = fFrames.at(size_t(index));
    if (frame.Source)
        return ReadFromSource(frame);
    return { std::shared_ptr<void>(), frame.Bitmap.get() }; // owns nothing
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
