// What is about to be saved, as a copy that can be written on trial beside the window.
#pragma once

#include "imaging/bitmap/Bitmap.h"

#include <atomic>

class TZidarUdIO;
class TZidarUdMIO;

struct TSaveSample
{
    static TSaveSample Of(TZidarUdIO& io); // with its layers merged
    static TSaveSample WithoutPixels(TZidarUdIO& io);
    static TSaveSample Of(TZidarUdMIO& io, int frame); // stands for all frames
    bool CanBe(int fileType) const; // a list of one also what holds no others

    std::shared_ptr<TIEBitmap> Bitmap;
    std::shared_ptr<TIOParams> Params;
    int Frames = 1;
    bool HasLayers = false;
    bool IsOfList = false;
};

struct TTrialSave
{
    qint64 Bytes = 0;
    std::shared_ptr<TIEBitmap> Result; // as it reads back; none for a format that is only written
    QString Error; // why it can't be saved so
};

// Into memory; changes the record as a save does. For one thread at a time.
TTrialSave SaveOnTrial(const TSaveSample& sample, int fileType, std::atomic<bool>& stop);
