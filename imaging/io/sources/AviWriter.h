// An AVI file that is being written. The old file of its name stays until Close has succeeded.
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/io/sources/VideoModule.h"
#include "platform/SafeFile.h"

#include <QFile>

class TIEBitmap;

// Asked when a caller names no codec; an empty answer cancels. Programs with windows set it at start; without it such
// files are uncompressed.
extern std::function<QByteArray(const QList<TIEAVICodec>& codecs)> IEChooseAVICodec;
// Its answer for the codecs that there are. Who writes beside a window asks before, and names the codec.
QByteArray IEAskForAVICodec();

class TIEAVIWriter
{
public:
    explicit TIEAVIWriter(const QString& fileName);

    static void CheckSoundName(const QString& wavFileName); // raises EIEException

    // Frames of another size than `size` are fitted into it.
    TIECreateAVIFileResult Create(
        QSize size, double rate, QByteArray codec, const QString& wavFileName, const TProgressRec& progress);
    bool AddFrame(const TIEBitmap& bitmap, bool withPalette, const TProgressRec& progress);
    TFileStamp Close(const TProgressRec& progress); // what it has written; a failure raises EIEException too
    bool IsSpoilt() const { return fIsSpoilt; } // a frame has failed

private:
    QString WritingProblem(int code) const;

    TSafeFile fFile;
    QFile fWav;
    std::unique_ptr<TIEAVIEncoder> fEncoder;
    QSize fSize;
    TIEAVIEncoder::TSound fSound = TIEAVIEncoder::SoundAdded;
    bool fIsSpoilt = false;
};
