// Files that a module opens once and then hands out frame by frame, in any order: documents, videos, archives.
#pragma once

#include "imaging/io/registry/CodecSlots.h"

#include <QIODevice>

// What stands in another stream from some position on. A module keeps this one while the other comes and goes.
class TIEStreamWindow : public QIODevice
{
public:
    void LookAt(QIODevice& stream); // from its present position
    qint64 size() const override { return fSize; }

protected:
    qint64 readData(char* data, qint64 size) override;
    qint64 writeData(const char*, qint64) override { return -1; }

private:
    QIODevice* fStream = nullptr;
    qint64 fStart = 0;
    qint64 fSize = 0;
};

class TIEContainerReader : public TIEFrameReader
{
public:
    int Count(QIODevice& stream, TProgressRec& progress); // 0, and the work aborted, when it can't be opened
    // Frame params.ImageIndex; without a bitmap only its record.
    void Read(QIODevice& stream, TIEBitmap* bitmap, TIOParams& params, TProgressRec& progress);
    void Read(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress) final
    {
        Read(stream, &bitmap, params, progress);
    }

protected:
    virtual int Open(QIODevice& stream, TProgressRec& progress) = 0; // answers the count
    virtual void ReadFrame(int index, TIEBitmap* bitmap, TIOParams& params, TProgressRec& progress) = 0;

private:
    TIEStreamWindow fWindow;
    int fCount = 0;
};
