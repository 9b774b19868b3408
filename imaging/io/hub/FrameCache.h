// What the hub keeps of a GIF animation or an archive between two loads.
#pragma once

#include "imaging/io/registry/CodecSlots.h"
#include "platform/FileId.h"

class TIEFrameCache
{
public:
    TIEFrameCache(const QString& path, const TFileStamp& stamp, std::unique_ptr<TIEFrameReader> reader);

    bool IsOf(const QString& path, const TFileStamp& stamp) const { return path == fPath && stamp == fStamp; }

    const std::unique_ptr<TIEFrameReader> Reader;
    TIEMultiBitmap All; // every picture, once it was asked for

private:
    const QString fPath;
    const TFileStamp fStamp;
};
