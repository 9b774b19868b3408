// A list of images: the frames or pages of one file.
#pragma once

#include "imaging/bitmap/Bitmap.h"

#include <QDateTime>
#include <QString>

#include <vector>

struct TProgressRec;

// Where a frame that isn't decoded yet comes from. Any thread may ask, several at once.
class TIEFrameSource
{
public:
    virtual ~TIEFrameSource() = default;

    // The bitmap gets the record too. With a size that is `enough` the picture may come reduced.
    virtual void Read(TIEBitmap& bitmap, TProgressRec& progress, QSize enough = {}) const = 0;
    // Without decoding, as a rule.
    virtual std::shared_ptr<TIOParams> ReadRecord() const = 0;
    virtual QSize ReadSize() const = 0;
};

class TIEMultiBitmap
{
public:
    struct TEntry // of the archive that a frame came from
    {
        int Tag = -1; // its index there
        qint64 FileSize = 0;
        QDateTime CreateDate, EditDate;
    };

    struct TFrame
    {
        std::unique_ptr<TIEBitmap> Bitmap;
        int DelayTime = 0; // milliseconds
        TColor Background = clBlack;
        QString Name;
        TEntry Entry;
        std::shared_ptr<TIOParams> Params;
        std::shared_ptr<const TIEFrameSource> Source; // as long as the frame isn't decoded
        uint64_t Id = NewId(); // stays with the frame wherever it moves
    };

    int Count() const { return int(fFrames.size()); }
    bool IsEmpty() const { return fFrames.empty(); }
    // Decodes a frame that still has a source; where that fails, its image is empty and the source stays.
    TFrame& Frame(int index) { return Decoded(index); }
    const TFrame& Frame(int index) const { return Decoded(index); }
    // As it is: with a source, the image is empty and the record may be missing.
    TFrame& Peek(int index) { return fFrames.at(size_t(index)); }
    const TFrame& Peek(int index) const { return fFrames.at(size_t(index)); }
    std::shared_ptr<TIOParams>& Record(int index) const; // read where it is missing
    // Decodes a frame that has a source without keeping its pixels, for work that goes over a long file. They are there
    // until the list changes; empty when they can't be decoded.
    std::shared_ptr<TIEBitmap> Lend(int index) const;

    void Return(int index, std::unique_ptr<TIEBitmap> bitmap); // a changed copy takes the place of the frame's image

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
    static uint64_t NewId();
    TFrame& Decoded(int index) const;

    mutable std::vector<TFrame> fFrames;
};
