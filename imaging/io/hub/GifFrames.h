// What the hub keeps of a GIF animation between two loads.
#pragma once

#include "imaging/bitmap/MultiBitmap.h"
#include "imaging/codecs/gif/GifReader.h"

#include <QDateTime>
#include <QFileInfo>

class TIEGIFFrames
{
public:
    explicit TIEGIFFrames(const QFileInfo& file);

    bool IsOf(const QFileInfo& file) const;

    TIEGIFReader Reader;
    TIEMultiBitmap All; // every picture, once it was asked for

private:
    QString fPath;
    QDateTime fTime;
    qint64 fSize;
};
