#include "imaging/codecs/raw/RawBitmap.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/codecs/metafile/MetafileTests.h"
#include "imaging/io/params/IOParams.h"
#include "platform/ByteReader.h"
#include "platform/Streams.h"

#include <gtest/gtest.h>

namespace {

QByteArray Write(const TIEBitmap& bitmap, TIOParams& params)
{
    TIEMemoryStream stream;
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    WriteBMPRAWStream(stream, bitmap, params, progress);
    EXPECT_FALSE(aborting);
    return stream.data();
}

bool Read(const QByteArray& data, TIEBitmap& bitmap, TIOParams& params)
{
    TIEBlockStream stream(data);
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    ReadBMPRAWStream(stream, bitmap, params, progress);
    return !aborting;
}

TIEBitmap Picture(TIEPixelFormat format)
{
    TIEBitmap bitmap(5, 3, format);
    for (int y = 0; y < 3; y++)
        for (int i = 0; i < 5 * bitmap.BitCount() / 8; i++)
            bitmap.Scanline(y)[i] = uint8_t(y * 70 + i * 7 + 1);
    if (format == ie32f)
        for (int x = 0; x < 5; x++)
            bitmap.Scanline<float>(1)[x] = float(x) / 7 - 0.1f;
    return bitmap;
}

} // namespace

TEST(RawBitmap, OrdersChannelsAndRows)
{
    TIEBitmap bitmap(2, 2);
    for (int i = 0; i < 4; i++)
        bitmap.SetPixels(i % 2, i / 2, { uint8_t(0x30 + i), uint8_t(0x20 + i), uint8_t(0x10 + i) });
    struct TCase
    {
        TIOBMPRAWChannelOrder Order;
        TIOBMPRAWPlanes Planes;
        int Align;
        const char* Data;
    };
    const TCase cases[] = {
        { coRGB, plInterleaved, 8, "102030112131122232132333" },
        { coBGR, plInterleaved, 8, "302010312111322212332313" },
        { coRGB, plInterleaved, 32, "1020301121310000 1222321323330000" },
        { coRGB, plPlanar, 8, "10111213 20212223 30313233" },
        { coBGR, plPlanar, 24, "303100323300 202100222300 101100121300" },
    };
    for (const TCase& c : cases) {
        TIOParams params;
        params.BMPRAW_ChannelOrder = c.Order;
        params.BMPRAW_Planes = c.Planes;
        params.BMPRAW_RowAlign = c.Align;
        EXPECT_EQ(Write(bitmap, params).toHex(), QByteArray::fromHex(c.Data).toHex());
    }
}

TEST(RawBitmap, ReadsWhatItWrote)
{
    for (const TIEPixelFormat format : { ie1g, ie8p, ie8g, ie16g, ie24RGB, ie32f, ieCMYK, ie48RGB })
        for (const TIOBMPRAWPlanes planes : { plInterleaved, plPlanar })
            for (const TIOBMPRAWDataFormat form : { dfBinary, dfTextDecimal, dfTextHex }) {
                SCOPED_TRACE(testing::Message()
                    << IEPixelFormatName(format) << ", planes " << int(planes) << ", form " << int(form));
                const TIEBitmap picture = Picture(format);
                TIOParams params;
                params.BMPRAW_Planes = planes;
                params.BMPRAW_DataFormat = form;
                params.BMPRAW_RowAlign = 64;
                if (format == ie32f && form == dfTextHex) {
                    EXPECT_THROW(Write(picture, params), EIEException);
                    continue;
                }
                const QByteArray data = "header" + Write(picture, params);
                params.BMPRAW_HeaderSize = 6;
                TIEBitmap read(5, 3, format);
                EXPECT_TRUE(Read(data, read, params));
                for (int y = 0; y < 3; y++)
                    EXPECT_EQ(std::memcmp(read.Scanline(y), picture.Scanline(y), size_t(5 * read.BitCount() / 8)), 0);
            }
}

TEST(RawBitmap, ReadsNumbersHoweverTheyAreSeparated)
{
    TIOParams params;
    params.BMPRAW_DataFormat = dfTextDecimal;
    for (const char* text : { "12 7\r\n300", "12,7,300", "{\t12;\t7;\t300 }" }) {
        TIEBitmap bitmap(3, 1, ie16g);
        EXPECT_TRUE(Read(text, bitmap, params));
        const uint16_t* row = bitmap.Scanline<uint16_t>(0);
        EXPECT_EQ((std::vector<int>(row, row + 3)), (std::vector { 12, 7, 300 }));
    }
    TIEBitmap bitmap(3, 1, ie16g);
    EXPECT_FALSE(Read("12 7", bitmap, params));
    params.BMPRAW_RowAlign = 0;
    EXPECT_FALSE(Read("12 7 300", bitmap, params));
}

TEST(Metafiles, AreRecognised)
{
    const QByteArray plain = QByteArray::fromHex("0100 0900 0003 00000000 0000 00000000 0000") + QByteArray(10, '\0');
    const QByteArray placeable = QByteArray::fromHex("D7CDC69A") + QByteArray(18, '\0') + plain;
    QByteArray enhanced(108, '\0');
    enhanced[0] = 1;
    enhanced.replace(40, 4, " EMF");
    QByteArray other = plain;
    other[0] = 2;
    struct TCase
    {
        QByteArray File;
        bool IsWMF, IsEMF;
    };
    const TCase cases[] = { { plain, true, false }, { placeable, true, false }, { other, false, false },
        { enhanced, false, true }, { placeable.left(30), false, false }, { {}, false, false } };
    for (const TCase& c : cases) {
        TIEBlockStream stream(c.File);
        EXPECT_EQ(IsWMFStream(stream), c.IsWMF);
        EXPECT_EQ(IsEMFStream(stream), c.IsEMF);
    }
}
