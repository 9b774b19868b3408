// libjxr, with the definitions it was built with and without the macros it leaves behind.
#pragma once

#include "platform/ByteReader.h"

#include <QIODevice>

#include <algorithm>

#define __ANSI__
#define DISABLE_PERF_MEASUREMENT
#include <JXRGlue.h>
#undef __ANSI__
#undef min
#undef max

constexpr int TagJxrICC = 34675;

// How a stored picture is to be turned, by EXIF orientation.
constexpr uint8_t JxrOrientations[9] = { 0, 0, 2, 3, 1, 6, 4, 5, 7 };

// The library's view of a device, from its present position on.
class TJxrStream : public WMPStream
{
public:
    explicit TJxrStream(QIODevice& device);

private:
    static TJxrStream& Self(WMPStream* stream) { return *static_cast<TJxrStream*>(stream); }

    QIODevice& fDevice;
    const qint64 fStart;
};
