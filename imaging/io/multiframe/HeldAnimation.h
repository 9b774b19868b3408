// An animation that is too long to be kept decoded. Each frame builds on those before it, so reading goes on from the
// nearest of a few states that are kept.
#pragma once

#include "imaging/io/registry/CodecSlots.h"

#include <map>
#include <mutex>

class QFile;

// A reader that can be held in this way.
class TIEAnimationReader : public TIEFrameReader
{
public:
    // Of the picture that the record's ImageIndex names. The file's structure is read only the first time.
    virtual void ReadRecord(QIODevice& stream, TIOParams& params, TProgressRec& progress) = 0;
    virtual int DelayOf(int number) = 0; // milliseconds. For all frames in turn, after the first was read
    virtual std::unique_ptr<TIEAnimationReader> Copy() const = 0; // goes on from the same frame
};

class TIEHeldAnimation
{
public:
    // nullptr: it isn't one, or is short enough.
    static std::unique_ptr<TIEHeldAnimation> Hold(QFile& file, int fileType);

    void Read(QIODevice& file, int number, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress);
    void ReadRecord(QIODevice& file, TIOParams& params, TProgressRec& progress); // while another thread draws, too

private:
    std::mutex fMutex;
    std::map<int, std::unique_ptr<TIEAnimationReader>> fKept; // by the next frame that they draw
    std::unique_ptr<TIEAnimationReader> fReader;
    int fNext = 0; // that fReader draws
    int fInterval = 1; // between two states
    std::mutex fRecordsMutex;
    std::unique_ptr<TIEAnimationReader> fRecords; // draws nothing
};
