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

// NV12: a plane of luminance, then one of pairs of U and V at half the size. A stride of 0 means rows padded to 4
// bytes. Without `topDown` the frame's first row is the bottom one. Answers as above.
[[nodiscard]] bool IENV12ToBitmap(QByteArrayView data, TIEBitmap& bitmap, bool topDown, int stride = 0);
