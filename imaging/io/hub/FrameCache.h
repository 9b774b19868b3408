// What the hub keeps of a GIF animation or an archive between two loads.
#pragma once

#include "imaging/io/registry/CodecSlots.h"

#include <QDateTime>
#include <QFileInfo>

class TIEFrameCache
{
public:
    TIEFrameCache(const QFileInfo& file, std::unique_ptr<TIEFrameReader> reader);

    bool IsOf(const QFileInfo& file) const;

    const std::unique_ptr<TIEFrameReader> Reader;
    TIEMultiBitmap All; // every picture, once it was asked for

private:
    QString fPath;
    QDateTime fTime;
    qint64 fSize;
};
