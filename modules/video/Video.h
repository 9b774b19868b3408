#pragma once

#include "imaging/io/sources/VideoModule.h"

std::unique_ptr<TIEVideoDecoder> MakeVideoDecoder(QIODevice& stream);
std::unique_ptr<TIESoundDecoder> MakeSoundDecoder(QIODevice& film, const std::atomic<bool>& stopped);
std::unique_ptr<TIEAVIEncoder> MakeAVIEncoder(QIODevice& stream);
QList<TIEAVICodec> ListAVICodecs();
