#include "tests/support/Codecs.h"

#include "imaging/codecs/wbmp/WbmpCodec.h"

#include <gtest/gtest.h>

TEST(WbmpCodec, WhatItWritesComesBack)
{
    TIEBitmap bits = Rainbow(200, 100), back;
    bits.SetPixelFormat(ie1g);
    TIOParams params;
    const QByteArray file = WriteWith(WriteWBMPStream, bits, params);
    EXPECT_EQ(file.first(5), QByteArray("\0\0\x81\x48\x64", 5));
    EXPECT_TRUE(ReadWith(ReadWBMPStream, file, back, params));
    EXPECT_EQ(CountDifferent(back, bits), 0);
}

TEST(WbmpCodec, ALargeImageIsWrittenSmallAndStaysLarge)
{
    const TIEBitmap large = Rainbow(300, 100);
    TIOParams params;
    TIEBitmap back;
    EXPECT_TRUE(ReadWith(ReadWBMPStream, WriteWith(WriteWBMPStream, large, params), back, params));
    EXPECT_EQ(back.Width(), 255);
    EXPECT_EQ(back.Height(), 85);
    EXPECT_EQ(large.Width(), 300);
}

TEST(WbmpCodec, DamageIsNoticed)
{
    const QByteArray files[] = { {}, QByteArray("\1\0\1\1\x80", 5), QByteArray("\0\0\0\1\x80", 5),
        QByteArray("\0\0\xFF\xFF\xFF\xFF\1\x80", 8), QByteArray("\0\0\1\2\x80", 5) };
    for (const QByteArray& file : files) {
        TIEBitmap bitmap;
        TIOParams params;
        EXPECT_FALSE(ReadWith(ReadWBMPStream, file, bitmap, params)) << file.toHex().toStdString();
    }
}
