// Frames in the JPEG and JPEG 2000 transfer syntaxes: DICOM PS3.5, section 8.2.
#include "imaging/codecs/deepjpeg/DeepJpeg.h"
#include "imaging/codecs/jpeg/JpegCodec.h"
#include "imaging/codecs/jpeg2000/Jpeg2000Codec.h"
#include "imaging/documents/dicom/DicomSamples.h"
#include "imaging/io/params/IOParams.h"
#include "platform/Streams.h"

namespace {

bool Agrees(TDicomFrame& frame, int width, int height, int components, int precision)
{
    const TDicomImage& image = frame.Image;
    return (width == image.Width && height == image.Height && components == image.SamplesPerPixel
               && precision <= std::max(image.BitsAllocated, 8) && image.BitsAllocated > 1 && image.BitsStored <= 16)
        || frame.Progress.AbortDamaged("its compressed pixels are not those that its tags describe");
}

bool DecodeDeep(TDeepJpegDecoder& decoder, TDicomFrame& frame)
{
    const TJpegFrame& header = decoder.Frame();
    if (!Agrees(frame, header.Width, header.Height, decoder.ComponentCount(), header.Precision))
        return false;
    frame.Image.BitsStored = std::min(frame.Image.BitsStored, header.Precision);
    if (!decoder.Decode() || !frame.Allocate())
        return false;
    const size_t components = size_t(decoder.ComponentCount()), width = size_t(header.Width);
    for (int y = 0; y < header.Height; ++y) {
        if (frame.Bitmap.PixelFormat() == ie16g) {
            std::copy_n(decoder.Row(0, y), width, frame.Bitmap.Scanline<uint16_t>(y));
            continue;
        }
        for (size_t i = 0; i < components; ++i) {
            const uint16_t* samples = decoder.Row(int(i), y);
            uint8_t* to = frame.Bitmap.Scanline(y) + components - 1 - i;
            for (size_t x = 0; x < width; ++x)
                to[x * components] = uint8_t(samples[x]);
        }
    }
    return true;
}

// The library goes by the markers; without one the photometric interpretation becomes one.
QByteArray WithColorMarker(QByteArrayView data, bool isYCbCr)
{
    QByteArray marker("\xFF\xEE\0\x0E"
                      "Adobe\0\x64\0\0\0\0",
        15);
    return data.toByteArray().insert(2, marker.append(char(isYCbCr)));
}

// The first component of a code stream's SIZ segment says so: T.800, A.5.1.
bool HasSignedSamples(QByteArrayView data)
{
    constexpr qsizetype DepthOffset = 42;
    const qsizetype start = data.indexOf("\xFF\x4F\xFF\x51");
    return start >= 0 && start + DepthOffset < data.size() && data[start + DepthOffset] & 0x80;
}

// The codec scales samples to fill their word, and signed ones from the lowest value on.
template <typename Sample> void ScaleBack(TIEBitmap& bitmap, int precision, bool isSigned)
{
    const int shift = int(sizeof(Sample)) * 8 - precision, sign = isSigned ? 1 << (precision - 1) : 0;
    const size_t count = size_t(bitmap.Width()) * size_t(bitmap.ChannelCount());
    for (int y = 0; y < bitmap.Height() && (shift || sign); ++y)
        for (Sample& sample : std::span(bitmap.Scanline<Sample>(y), count))
            sample = Sample(sample >> shift ^ sign);
}

} // namespace

bool IEDecodeDicomLosslessJpeg(QByteArrayView data, TDicomFrame& frame)
{
    constexpr qsizetype Shortest = 32;
    TDeepJpegDecoder decoder(data, frame.Progress);
    if (data.size() < Shortest || !decoder.ReadHeader() || !decoder.Frame().IsLossless())
        return frame.Progress.AbortDamaged("its pixel data is not lossless JPEG");
    return DecodeDeep(decoder, frame);
}

bool IEDecodeDicomJpeg(QByteArrayView data, TDicomFrame& frame)
{
    TDeepJpegDecoder decoder(data, frame.Progress);
    if (!decoder.ReadHeader())
        return false;
    if (decoder.Frame().IsDeep())
        return DecodeDeep(decoder, frame);

    TDicomImage& image = frame.Image;
    QByteArray marked;
    if (decoder.ComponentCount() == 3 && !decoder.Frame().IsYCbCr && !decoder.ComponentsAreNamedRGB())
        data = marked = WithColorMarker(data, image.PhotometricInterpretation != "RGB");
    TIEBlockStream stream(data);
    TIOParams params;
    params.JPEG_Scale = ioJPEG_FULLSIZE;
    TJpegReadOptions options;
    options.NativePixelFormat = true;
    TIEJpegReader().Read(stream, frame.Bitmap, params, frame.Progress, options);
    if (frame.Progress.Aborted())
        return false;
    if (frame.Bitmap.PixelFormat() == ieCMYK)
        return frame.Progress.AbortUnsupported("DICOM with four samples a pixel");
    image.BitsStored = 8;
    image.SamplesPerPixel = frame.Bitmap.ChannelCount();
    if (image.SamplesPerPixel == 3)
        image.PhotometricInterpretation = "RGB";
    return true;
}

bool IEDecodeDicomJpeg2000(QByteArrayView data, TDicomFrame& frame)
{
    const QString tooDeep = QStringLiteral("DICOM in JPEG 2000 with samples of this depth");
    if (frame.Image.BitsStored > 16)
        return frame.Progress.AbortUnsupported(tooDeep);
    TIEBlockStream stream(data);
    TIOParams params;
    params.NativePixelFormat = true;
    ReadJPEG2000Stream(stream, frame.Bitmap, params, frame.Progress);
    if (frame.Progress.Aborted())
        return false;
    TDicomImage& image = frame.Image;
    const TIEPixelFormat format = frame.Bitmap.PixelFormat();
    if (format == ie48RGB || params.BitsPerSample > 16)
        return frame.Progress.AbortUnsupported(tooDeep);
    image.BitsStored = params.BitsPerSample;
    image.SamplesPerPixel = frame.Bitmap.ChannelCount();
    if (params.J2000_ColorSpace == ioJ2000_YCbCr) // converted already
        image.PhotometricInterpretation = "RGB";
    if (format == ie16g)
        ScaleBack<uint16_t>(frame.Bitmap, image.BitsStored, HasSignedSamples(data));
    else if (format != ie1g)
        ScaleBack<uint8_t>(frame.Bitmap, image.BitsStored, HasSignedSamples(data));
    return true;
}
