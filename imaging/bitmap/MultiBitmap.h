// A list of images: the frames or pages of one file.
#pragma once

#include "imaging/bitmap/Bitmap.h"

#include <QString>

#include <vector>

class TIEMultiBitmap
{
public:
    struct TFrame
    {
        std::unique_ptr<TIEBitmap> Bitmap;
        int DelayTime = 0; // milliseconds
        TColor Background = clBlack;
        QString Name;
        std::shared_ptr<TIOParams> Params;
    };

    int Count() const { return int(fFrames.size()); }
    bool IsEmpty() const { return fFrames.empty(); }
    TFrame& Frame(int index) { return fFrames.at(size_t(index)); }
    const TFrame& Frame(int index) const { return fFrames.at(size_t(index)); }

    // A frame's image on loan: work on it and give it back. While it is away the frame holds an empty image.
    std::unique_ptr<TIEBitmap> Borrow(int index);
    void Return(int index, std::unique_ptr<TIEBitmap> bitmap);

    int Add(const TIEBitmap& bitmap); // a copy; answers its index
    int Add(std::unique_ptr<TIEBitmap> bitmap);
    void Insert(int index, std::unique_ptr<TIEBitmap> bitmap);
    void Delete(int index);
    void Move(int from, int to);
    void Swap(int first, int second);
    void Clear();

    QString Filename; // that the list was loaded from or saved to
    bool Modified = false; // by the methods above; a load resets it
    std::function<void(int index)> OnImageLoaded;

private:
    std::vector<TFrame> fFrames;
};
