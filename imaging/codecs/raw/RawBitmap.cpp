#include "imaging/codecs/raw/RawBitmap.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/codecs/raw/RawText.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/BufferedReadStream.h"
#include "imaging/io/streams/BufferedWriteStream.h"
#include "imaging/io/streams/DecodingBudget.h"

#include <numeric>
#include <vector>

namespace {

// How the samples of a bitmap lie in the data.
struct TRawLayout
{
    int Width = 0;
    int Height = 0;
    std::vector<int> Channels; // the bitmap's channels in the order of the data
    int SampleSize = 1;
    bool IsFloat = false;
    bool Planar = false;
    int RowAlign = 8;
    TIOBMPRAWDataFormat Format = dfBinary;

    int Planes() const { return Planar ? int(Channels.size()) : 1; }
    int SamplesPerRow() const { return Planar ? Width : Width * int(Channels.size()); }
    int64_t RowSize() const
    {
        const int64_t bits = int64_t(SamplesPerRow()) * SampleSize * 8;
        return (bits + RowAlign - 1) / RowAlign * (RowAlign / 8);
    }
    int64_t RowPadding() const { return RowSize() - int64_t(SamplesPerRow()) * SampleSize; }
};

bool DescribeLayout(const TIEBitmap& bitmap, const TIOParams& params, TRawLayout& layout)
{
    const TIEPixelFormat format = bitmap.PixelFormat();
    if (bitmap.IsEmpty() || format == ie32RGB || format == ieCIELab || params.BMPRAW_RowAlign <= 0
        || params.BMPRAW_RowAlign % 8 != 0)
        return false;
    layout.Width = format == ie1g ? (bitmap.Width() + 7) / 8 : bitmap.Width(); // eight pixels are one sample
    layout.Height = bitmap.Height();
    layout.Channels.resize(size_t(bitmap.ChannelCount()));
    std::iota(layout.Channels.begin(), layout.Channels.end(), 0);
    const bool redFirst = params.BMPRAW_ChannelOrder == coRGB;
    if ((format == ie24RGB && redFirst) || (format == ie48RGB && !redFirst))
        std::reverse(layout.Channels.begin(), layout.Channels.end());
    layout.SampleSize = format == ie16g || format == ie48RGB ? 2 : format == ie32f ? 4 : 1;
    layout.IsFloat = format == ie32f;
    layout.Planar = params.BMPRAW_Planes == plPlanar && layout.Channels.size() > 1;
    layout.RowAlign = params.BMPRAW_RowAlign;
    layout.Format = params.BMPRAW_DataFormat;
    if (layout.IsFloat && layout.Format == dfTextHex)
        throw EIEException("Format unsupported");
    return true;
}

// Goes over the places in a bitmap's row where the samples of one row of the data belong.
template <typename Visit> void ForEachSample(const TRawLayout& layout, int plane, Visit visit)
{
    const int count = int(layout.Channels.size());
    if (layout.Planar) {
        for (int x = 0; x < layout.Width; x++)
            visit(size_t(x * count + layout.Channels[size_t(plane)]) * size_t(layout.SampleSize));
    } else {
        for (int x = 0; x < layout.Width; x++)
            for (int channel : layout.Channels)
                visit(size_t(x * count + channel) * size_t(layout.SampleSize));
    }
}

bool ReadBinaryRow(TIEBufferedReadStream& input, const TRawLayout& layout, int plane, uint8_t* row)
{
    std::vector<uint8_t> data(size_t(layout.SamplesPerRow()) * size_t(layout.SampleSize));
    const int64_t got = input.Read(data.data(), int64_t(data.size()));
    size_t at = 0;
    ForEachSample(layout, plane, [&](size_t offset) {
        if (int64_t(at) + layout.SampleSize <= got)
            std::copy_n(&data[at], layout.SampleSize, row + offset);
        at += size_t(layout.SampleSize);
    });
    input.Skip(layout.RowPadding());
    return got == int64_t(data.size());
}

bool ReadTextRow(TIEBufferedReadStream& input, const TRawLayout& layout, int plane, uint8_t* row)
{
    bool complete = true;
    ForEachSample(layout, plane, [&](size_t offset) {
        const QByteArray text = IEReadRawNumber(input, layout.Format, layout.IsFloat);
        if (text.isEmpty())
            complete = false;
        else
            IEStoreRawNumber(text, layout.Format, layout.SampleSize, row + offset);
    });
    return complete;
}

void WriteBinaryRow(TIEBufferedWriteStream& output, const TRawLayout& layout, int plane, const uint8_t* row)
{
    ForEachSample(layout, plane, [&](size_t offset) { output.Write(row + offset, layout.SampleSize); });
    for (int64_t i = 0; i < layout.RowPadding(); i++)
        output.Byte(0);
}

void WriteTextRow(TIEBufferedWriteStream& output, const TRawLayout& layout, int plane, const uint8_t* row)
{
    ForEachSample(layout, plane, [&](size_t offset) {
        const QByteArray line = IERawNumberText(row + offset, layout.Format, layout.SampleSize) + '\n';
        output.Write(line.constData(), line.size());
    });
}

// Rows from the top, of each plane in turn. False when `transfer` failed or the user stopped.
template <typename Transfer> bool ForEachRow(const TRawLayout& layout, TProgressRec& progress, Transfer transfer)
{
    progress.Start(layout.Height * layout.Planes());
    for (int plane = 0; plane < layout.Planes(); plane++)
        for (int y = 0; y < layout.Height; y++)
            if (!progress.Step(plane * layout.Height + y) || !transfer(plane, y))
                return false;
    return progress.Report(100);
}

} // namespace

void ReadBMPRAWStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    const TIEBudgetScope budget(stream, progress);
    TRawLayout layout;
    if (!DescribeLayout(bitmap, params, layout)) {
        progress.AbortUnsupported("raw pixels of this size, format or row alignment");
        return;
    }
    if (paramsOnly)
        return;
    TIEBufferedReadStream input(stream);
    input.Skip(std::max(params.BMPRAW_HeaderSize, 0));
    const auto readRow = layout.Format == dfBinary ? ReadBinaryRow : ReadTextRow;
    if (!ForEachRow(
            layout, progress, [&](int plane, int y) { return readRow(input, layout, plane, bitmap.Scanline(y)); }))
        progress.AbortDamaged("its pixels are incomplete");
}

void WriteBMPRAWStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    TRawLayout layout;
    if (!DescribeLayout(bitmap, params, layout)) {
        progress.AbortUnsupported("raw pixels of this size, format or row alignment");
        return;
    }
    TIEBufferedWriteStream output(stream);
    const auto writeRow = layout.Format == dfBinary ? WriteBinaryRow : WriteTextRow;
    const bool complete = ForEachRow(layout, progress, [&](int plane, int y) {
        writeRow(output, layout, plane, bitmap.Scanline(y));
        return !output.Failed();
    });
    if (!output.Flush() || !complete)
        IEAbortWriting(stream, progress);
}
