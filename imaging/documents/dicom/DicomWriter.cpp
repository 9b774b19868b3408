#include "imaging/documents/dicom/DicomWriter.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/codecs/jpeg/JpegCodec.h"
#include "imaging/codecs/jpeg2000/Jpeg2000Codec.h"
#include "imaging/codecs/packbits/PackBits.h"
#include "imaging/documents/dicom/DicomDataSet.h"
#include "imaging/documents/dicom/DicomElementWriter.h"
#include "imaging/documents/dicom/DicomPreparation.h"
#include "imaging/io/params/IOParams.h"
#include "platform/ByteReader.h"
#include "platform/CopyRange.h"
#include "platform/Streams.h"

#include <cmath>

namespace {

using TContext = TIEDicomWriteContext;

bool Write(TContext& context, QByteArrayView bytes)
{
    return IECheckedWrite(context.Stream, bytes.data(), bytes.size(), context.Progress);
}

void Patch(TContext& context, int64_t position, int64_t value)
{
    if (value >= DicomUndefinedLength)
        throw EIEException("DICOM saving: the pixel data can't be larger than 4 GB");
    char bytes[4];
    IEStore(bytes, uint32_t(value), context.LittleEndian() ? std::endian::little : std::endian::big);
    const qint64 end = context.Stream.pos();
    if (!context.Stream.seek(position) || !Write(context, { bytes, 4 }) || !context.Stream.seek(end))
        IEAbortWriting(context.Stream, context.Progress);
}

// Fills a value up to an even length, which goes into the four bytes before it.
void EndValue(TContext& context, int64_t start)
{
    if ((context.Stream.pos() - start) % 2)
        Write(context, { "", 1 });
    Patch(context, start - 4, context.Stream.pos() - start);
}

// Pixel data holds integers only: 0 to 1 becomes their whole range.
void FloatsToIntegers(QByteArray& bytes)
{
    for (char* sample = bytes.begin(); sample != bytes.end(); sample += sizeof(float)) {
        const double level = std::fmin(std::fmax(double(IELoad<float>(sample, std::endian::native)), 0.0), 1.0);
        IEStoreLE32(sample, uint32_t(level * UINT32_MAX + 0.5));
    }
}

void WriteNative(TContext& context, const TIEBitmap& bitmap)
{
    const int pixelSize = bitmap.BitCount() / 8;
    QByteArray bytes(qsizetype(bitmap.Width()) * pixelSize, Qt::Uninitialized);
    context.Progress.Start(bitmap.Height());
    for (int y = 0; y < bitmap.Height(); ++y) {
        std::memcpy(bytes.data(), bitmap.Scanline(y), size_t(bytes.size()));
        if (bitmap.PixelFormat() == ie32f)
            FloatsToIntegers(bytes);
        if (bitmap.PixelFormat() == ie24RGB) // red first
            IEDicomSwapWords(bytes.data(), size_t(bytes.size()), pixelSize);
        else if (!context.LittleEndian() && pixelSize > 1) // OW, whatever the size of a sample
            IEDicomSwapWords(bytes.data(), size_t(bytes.size()), 2);
        if (!Write(context, bytes) || !context.Progress.Step(y + 1))
            return;
    }
}

// A segment for each byte of a pixel: red before blue, high before low. PS3.5, annex G.
void WriteRunLengths(TContext& context, const TIEBitmap& bitmap)
{
    constexpr int HeaderSize = 64, ShortestRun = 3;
    const int segments = bitmap.BitCount() / 8;
    QByteArray data(HeaderSize, 0);
    IEStoreLE32(data.data(), uint32_t(segments));
    std::vector<uint8_t> row(size_t(bitmap.Width()));
    context.Progress.Start(segments * bitmap.Height());
    for (int segment = 0; segment < segments; ++segment) {
        IEStoreLE32(data.data() + 4 + 4 * segment, uint32_t(data.size()));
        for (int y = 0; y < bitmap.Height() && context.Progress.Step(segment * bitmap.Height() + y + 1); ++y) {
            const uint8_t* from = bitmap.Scanline(y) + segments - 1 - segment;
            for (size_t x = 0; x < row.size(); ++x)
                row[x] = from[x * size_t(segments)];
            IEPackBits(row, data, ShortestRun);
        }
        data.append(data.size() % 2, '\0');
    }
    Write(context, data);
}

void WriteJpegKinds(TContext& context, const TIEBitmap& bitmap)
{
    TIOParams params;
    params.UpdateBitDepth(bitmap.PixelFormat(), context.Compression == iedcJPEG ? ioJPEG : ioJ2K);
    params.JPEG_Quality = context.JPEGQuality;
    params.J2000_Rate = context.Compression == iedcJPEG2000 ? context.J2000Rate : 1;
    TIEMemoryStream data;
    if (context.Compression == iedcJPEG)
        WriteJpegStream(data, bitmap, params, context.Progress);
    else
        WriteJPEG2000Stream(data, bitmap, params, context.Progress, iej2CodeStream);
    Write(context, data.data());
}

void BeginPixelData(TContext& context, const TIEBitmap& bitmap)
{
    const TDicomCoding coding { !context.LittleEndian() };
    const bool hasWords = !context.IsCompressed() && bitmap.BitCount() > 8 && bitmap.ChannelCount() == 1;
    Write(context, coding.Head(dkPixelData, hasWords ? dvOW : dvOB, DicomUndefinedLength));
    context.ImageTagLengthPos = context.Stream.pos() - 4;
    if (context.IsCompressed()) {
        const QByteArray offsets(qsizetype(context.ImagesCount) * 4, 0);
        Write(context, coding.Head(dkItem, dvUnknown, uint32_t(offsets.size())));
        context.FrameIndexPos = context.Stream.pos();
        Write(context, offsets);
    }
    context.FirstImagePos = context.Stream.pos();
}

} // namespace

TIEPixelFormats IEDicomPixelsToWrite(TIEDicomCompression compression)
{
    switch (compression) {
    case iedcRLE:
    case iedcJPEG2000:
    case iedcLosslessJPEG2000:
        return { ie8g, ie16g, ie24RGB };
    case iedcJPEG:
        return { ie8g, ie24RGB };
    default:
        return { ie8g, ie16g, ie24RGB, ie32f }; // single bits are refused by other programs, or shown too dark
    }
}

std::unique_ptr<TIEDicomWriteContext> IEDicomWriterCreate(
    QIODevice& stream, TIOParams& params, int imagesCount, bool prepareTags, const TProgressRec& progress)
{
    if (prepareTags)
        IEPrepareDicomTags(params, imagesCount);
    const TIEDicomTags& tags = params.DICOM_Tags();
    auto context = std::make_unique<TContext>(TContext { stream, progress, imagesCount, 0, params.DICOM_Compression(),
        params.DICOM_JPEGQuality, params.DICOM_J2000Rate });
    const TDicomCoding coding { !context->LittleEndian() };
    Write(*context, QByteArray(DicomPreambleSize, 0) + "DICM" + coding.Elements(tags));
    return context;
}

void IEDicomWriterAddImage(TIEDicomWriteContext& context, const TIEBitmap& bitmap, QIODevice* encodedStream)
{
    if (context.AddedImages == context.ImagesCount)
        return;
    if (!encodedStream && !IEDicomPixelsToWrite(context.Compression).Contains(bitmap.PixelFormat()))
        throw EIEException("Unsupported pixel format");
    if (context.AddedImages == 0)
        BeginPixelData(context, bitmap);
    if (context.IsCompressed()) {
        Patch(context, context.FrameIndexPos + 4 * int64_t(context.AddedImages),
            context.Stream.pos() - context.FirstImagePos);
        Write(context, TDicomCoding().Head(dkItem, dvUnknown, 0));
    }
    ++context.AddedImages;
    const int64_t start = context.Stream.pos();
    if (encodedStream) {
        if (!IECopyRange(*encodedStream, 0, context.Stream, encodedStream->size()))
            IEAbortWriting(context.Stream, context.Progress);
    } else if (!context.IsCompressed()) {
        WriteNative(context, bitmap);
    } else if (context.Compression == iedcRLE) {
        WriteRunLengths(context, bitmap);
    } else {
        WriteJpegKinds(context, bitmap);
    }
    if (context.IsCompressed())
        EndValue(context, start);
}

void IEDicomWriterClose(std::unique_ptr<TIEDicomWriteContext> context)
{
    if (!context || context->AddedImages == 0)
        return;
    if (context->IsCompressed())
        Write(*context, TDicomCoding().Head(dkSequenceEnd, dvUnknown, 0));
    else
        EndValue(*context, context->ImageTagLengthPos + 4);
}
