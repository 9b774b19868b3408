#pragma once

#include "imaging/codecs/png/PngCodec.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/registry/FrameCount.h"

#include <QFile>

// In bits for each colour. Fewer than 8 count as 8.
inline int ColorDepth(const TIEBitmap& picture)
{
    return std::max(picture.BitCount() / std::max(picture.ChannelCount(), 1), 8);
}

// 0: there is no such picture.
inline int ColorDepthOfFile(const QString& path)
{
    TZidarUdIO io;
    return io.ParamsFromFile(path) ? io.Params().BitsPerSample : 0;
}

// Pages or frames, also those of an animated PNG, of which only the first picture is read.
inline int FramesIn(const QString& path)
{
    QFile file(path);
    const int type = IEFileTypeOfFile(path, ieftContentFirst);
    return type == ioPNG && file.open(QIODevice::ReadOnly) ? IEPNGFrameCount(file) : IEGetFileFramesCount(path, type);
}
