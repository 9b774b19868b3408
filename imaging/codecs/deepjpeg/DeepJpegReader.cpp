#include "imaging/codecs/deepjpeg/DeepJpegReader.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/deepjpeg/DeepJpeg.h"
#include "imaging/codecs/jpeg/JpegSegments.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/BufferedReadStream.h"
#include "imaging/io/streams/DecodingBudget.h"

namespace {

// Where the precision stands; -1 for other images.
int64_t FindDeepFrame(TIEBufferedReadStream input)
{
    input.Skip(2);
    while (input.Byte() == 0xFF) {
        int marker = input.Byte();
        while (marker == 0xFF)
            marker = input.Byte();
        const int length = input.BE<uint16_t>();
        if ((marker & 0xF0) == 0xC0 && marker != 0xC4 && marker != 0xCC)
            return input.Left() > 0 && (input.Byte() == 12 || marker == 0xC3) ? input.Position() - 1 : -1;
        if (marker == 0xDA || length < 2)
            break;
        input.Skip(length - 2);
    }
    return -1;
}

TIOJPEGColorspace ColorSpaceOf(const TDeepJpegDecoder& decoder)
{
    const TJpegFrame& frame = decoder.Frame();
    if (decoder.ComponentCount() == 1)
        return ioJPEG_GRAYLEV;
    if (decoder.ComponentCount() == 4)
        return frame.IsYCbCr.value_or(false) ? ioJPEG_YCbCrK : ioJPEG_CMYK;
    return frame.IsYCbCr.value_or(!frame.IsLossless() && !decoder.ComponentsAreNamedRGB()) ? ioJPEG_YCbCr : ioJPEG_RGB;
}

// A row of 16-bit samples, a pixel's components together, without colour differences.
void ScaledRow(TDeepJpegDecoder& decoder, int y, bool isYCbCr, uint16_t* to)
{
    const int count = decoder.ComponentCount(), precision = decoder.Frame().Precision;
    const float middle = float(1 << (precision - 1)), scale = 65535 / (2 * middle - 1);
    const uint16_t* rows[4] = {};
    for (int i = 0; i < count; ++i)
        rows[i] = decoder.Row(i, y);
    for (int x = 0; x < decoder.Frame().Width; ++x) {
        float samples[4] = {};
        for (int i = 0; i < count; ++i)
            samples[i] = rows[i][x];
        if (isYCbCr) {
            const float luma = samples[0], blue = samples[1] - middle, red = samples[2] - middle;
            samples[0] = luma + 1.402f * red;
            samples[1] = luma - 0.34414f * blue - 0.71414f * red;
            samples[2] = luma + 1.772f * blue;
            for (int i = 0; i < 3 && count == 4; ++i)
                samples[i] = 2 * middle - 1 - samples[i];
        }
        for (int i = 0; i < count; ++i)
            *to++ = uint16_t(std::clamp(samples[i] * scale + 0.5f, 0.f, 65535.f));
    }
}

bool CopySamples(TDeepJpegDecoder& decoder, TIEBitmap& bitmap, TIOJPEGColorspace colors, const TProgressRec& progress)
{
    const int count = decoder.ComponentCount();
    const TIEPixelFormat format = count == 1 ? ie16g : count == 3 ? ie48RGB : ieCMYK;
    if (!IEAllocateDecoded(bitmap, decoder.Frame().Width, decoder.Frame().Height, format, progress))
        return false;
    std::vector<uint16_t> inks(format == ieCMYK ? size_t(bitmap.Width()) * 4 : 0);
    for (int y = 0; y < bitmap.Height(); ++y) {
        ScaledRow(decoder, y, colors == ioJPEG_YCbCr || colors == ioJPEG_YCbCrK,
            inks.empty() ? bitmap.Scanline<uint16_t>(y) : inks.data());
        std::ranges::transform(inks, bitmap.Scanline(y), [](uint16_t ink) { return uint8_t(ink >> 8); });
    }
    return true;
}

void FillParams(const TDeepJpegDecoder& decoder, TIOParams& params)
{
    const TJpegFrame& frame = decoder.Frame();
    params.Width = params.OriginalWidth = frame.Width;
    params.Height = params.OriginalHeight = frame.Height;
    params.DpiX = frame.DpiX;
    params.DpiY = frame.DpiY;
    params.ImageCount = params.JPEG_ScaleUsed = 1;
    params.BitsPerSample = frame.Precision;
    params.SamplesPerPixel = decoder.ComponentCount();
    params.JPEG_ColorSpace = ColorSpaceOf(decoder);
    params.JPEG_Progressive = frame.Process == 0xC2;
    params.ColorMap.clear();
}

} // namespace

QByteArray IEDeepJpegAsOrdinary(QIODevice& stream)
{
    const qint64 position = stream.pos(), begin = IEFindJpegSOI(stream);
    const int64_t precision =
        begin >= 0 && stream.seek(begin) ? FindDeepFrame(TIEBufferedReadStream(stream, 1024)) : -1;
    QByteArray bytes = precision >= 0 && stream.seek(begin) ? stream.readAll() : QByteArray();
    stream.seek(position);
    if (precision < 0 || bytes.size() <= precision - begin)
        return {};
    bytes[precision - begin - 3] = '\xC1';
    bytes[precision - begin] = 8;
    return bytes;
}

int ReadDeepJpegStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, bool nativePixelFormat,
    TProgressRec& progress, bool paramsOnly)
{
    params.JPEG_WarningTot = params.JPEG_WarningCode = 0;
    const qint64 begin = IEFindJpegSOI(stream);
    const QByteArray data = begin >= 0 && stream.seek(begin) ? stream.readAll() : QByteArray();
    TDeepJpegDecoder decoder(data, progress);
    if (!decoder.ReadHeader())
        return 0;
    FillParams(decoder, params);
    if (decoder.ComponentCount() == 2 || decoder.ComponentCount() > 4)
        return progress.AbortUnsupported(QStringLiteral("JPEG with %1 components").arg(decoder.ComponentCount()));
    if (paramsOnly || (!decoder.Decode() && !decoder.HasSamples())
        || !CopySamples(decoder, bitmap, params.JPEG_ColorSpace, progress))
        return 0;
    if (!nativePixelFormat && !bitmap.SetPixelFormat(ie24RGB))
        progress.AbortNoMemory();
    return bitmap.Height();
}
