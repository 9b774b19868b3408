// The layouts of luminance and colour difference in which video frames come.
#pragma once

#include <QByteArrayView>

class TIEBitmap;

constexpr uint32_t IEFourCC(const char (&code)[5])
{
    return uint32_t(uint8_t(code[0])) | uint32_t(uint8_t(code[1])) << 8 | uint32_t(uint8_t(code[2])) << 16
        | uint32_t(uint8_t(code[3])) << 24;
}

bool IEIsVideoLayout(uint32_t code);
// Fills an ie24RGB bitmap. False, and nothing written, when the data are too short.
bool IEReadVideoPixels(uint32_t code, QByteArrayView data, TIEBitmap& bitmap);
