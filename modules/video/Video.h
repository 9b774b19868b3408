#pragma once

#include "imaging/io/sources/VideoModule.h"

constexpr const char* VideoContainers = "avi,mov,matroska,asf,mpeg,mpegts,mpegvideo";

class TTimedDecoder : public TIEVideoDecoder
{
public:
    virtual int IndexAt(double seconds) const = 0; // the frame that is seen so long after the first
};

std::unique_ptr<TTimedDecoder> MakeVideoDecoder(QIODevice& stream);
std::unique_ptr<TIEAVIEncoder> MakeAVIEncoder(QIODevice& stream);
QList<TIEAVICodec> ListAVICodecs();
