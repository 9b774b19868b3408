// A format of one line and a gray level for each row, for trying the hub without a real codec.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Progress.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"

#include <functional>

constexpr int TestFileType = 5001; // "x.tst"

// "TST width height dpiX dpiY\n", then a byte for each row.
inline QByteArray TestImage(int width, int height, int dpiX = 100, int dpiY = 100)
{
    QByteArray image = "TST " + QByteArray::number(width) + ' ' + QByteArray::number(height) + ' '
        + QByteArray::number(dpiX) + ' ' + QByteArray::number(dpiY) + '\n';
    for (int y = 0; y < height; ++y)
        image += char(y + 1);
    return image;
}

struct TTestFormat
{
    std::function<void(int row)> OnRow; // while reading
    int Reads = 0;

    TTestFormat()
    {
        TIEFileFormatInfo format;
        format.FileType = TestFileType;
        format.Extensions = "TST";
        format.ReadFunction = std::bind_front(&TTestFormat::Read, this);
        format.WriteFunction = Write;
        format.TryFunction = [](QIODevice& stream) { return stream.peek(4) == "TST "; };
        IERegisterFileFormat(format);
    }
    ~TTestFormat() { IEUnregisterFileFormat(TestFileType); }

    void Read(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
    {
        ++Reads;
        const QList<QByteArray> header = stream.readLine().trimmed().split(' ');
        if (header.size() != 5 || header[0] != "TST")
            return progress.Abort();
        params.Width = header[1].toInt();
        params.Height = header[2].toInt();
        params.DpiX = header[3].toInt();
        params.DpiY = header[4].toInt();
        if (paramsOnly)
            return;
        if (!bitmap.Allocate(params.Width, params.Height, ie24RGB))
            return progress.Abort();
        progress.Start(params.Height);
        for (int y = 0; y < params.Height; ++y) {
            char level;
            if (!stream.getChar(&level))
                return progress.Abort();
            std::memset(bitmap.Scanline(y), level, bitmap.RowLen());
            if (OnRow)
                OnRow(y);
            if (!progress.Step(y + 1))
                return;
        }
    }

    static void Write(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
    {
        EXPECT_EQ(bitmap.PixelFormat(), ie24RGB);
        const QByteArray header = TestImage(bitmap.Width(), 0, params.DpiX, params.DpiY)
                                      .replace(" 0 ", ' ' + QByteArray::number(bitmap.Height()) + ' ');
        IECheckedWrite(stream, header.constData(), header.size(), progress);
        for (int y = 0; y < bitmap.Height(); ++y) {
            IECheckedWrite(stream, bitmap.Scanline(y), 1, progress);
            if (bitmap.Scanline(y)[0] == FailingLevel)
                return progress.Abort();
        }
    }
    static constexpr int FailingLevel = 99;
};
