// An image's format and size in words.
#pragma once

#include <QString>

class TIOParams;

QString FileTypeStr(const TIOParams& params); // "TIFF Image (TIFF LZW)"
QString ImageInfoStr(const TIOParams& params); // "4000 x 3000 pixels, 16M Colors"
