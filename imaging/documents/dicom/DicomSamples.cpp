// Native and run-length coded pixel data: DICOM PS3.5, section 8.1.1 and annex G.
#include "imaging/documents/dicom/DicomSamples.h"

#include "imaging/io/streams/DecodingBudget.h"
#include "platform/ByteReader.h"

namespace {

bool HasHalfChroma(const TDicomImage& image)
{
    return image.PhotometricInterpretation == "YBR_FULL_422" && image.SamplesPerPixel == 3 && image.BitsAllocated == 8
        && image.PlanarConfiguration == 0;
}

// The lowest bit comes first, and rows follow each other without a gap.
void UnpackBits(const uint8_t* data, size_t bit, int width, uint8_t* row)
{
    std::fill_n(row, (width + 7) / 8, 0);
    for (int x = 0; x < width; ++x, ++bit)
        row[x / 8] |= uint8_t((data[bit / 8] >> bit % 8 & 1) << (7 - x % 8));
}

template <typename Sample> void Unpack12Bits(const uint8_t* data, size_t bit, int width, Sample* row)
{
    for (int x = 0; x < width; ++x, bit += 12)
        row[x] = Sample(IELoadLE16(data + bit / 8) >> bit % 8 & 0xFFF);
}

// Two pixels in Y1 Y2 Cb Cr.
void UnpackHalfChroma(const uint8_t* data, size_t pixel, int width, TRGB* row)
{
    for (int x = 0; x < width; ++x, ++pixel) {
        const uint8_t* pair = data + pixel / 2 * 4;
        row[x] = { pair[3], pair[2], pair[pixel % 2] };
    }
}

template <typename Word> void UnpackWords(const uint8_t* data, int y, TDicomFrame& frame)
{
    const TDicomImage& image = frame.Image;
    const bool isHighBitSound = image.HighBit >= image.BitsStored && image.HighBit < image.BitsAllocated;
    const int shift = isHighBitSound ? image.HighBit + 1 - image.BitsStored : 0;
    const size_t width = size_t(image.Width), first = size_t(y) * width;
    const auto word = [=](size_t index) {
        return IELoad<Word>(data + index * sizeof(Word), std::endian::little) >> shift;
    };
    const auto copy = [&]<typename Sample>(Sample* __restrict row) {
        for (size_t x = 0; x < width; ++x)
            row[x] = Sample(word(first + x));
    };
    if (image.SamplesPerPixel == 3) {
        const size_t step = image.PlanarConfiguration == 1 ? 1 : 3,
                     plane = step == 1 ? width * size_t(image.Height) : 1;
        TRGB* row = frame.Bitmap.Scanline<TRGB>(y);
        for (size_t x = 0, at = first * step; x < width; ++x, at += step)
            row[x] = { uint8_t(word(at + 2 * plane)), uint8_t(word(at + plane)), uint8_t(word(at)) };
    } else if (image.BitsStored <= 8) {
        copy(frame.Bitmap.Scanline(y));
    } else if (image.BitsStored <= 16) {
        copy(frame.Bitmap.Scanline<uint16_t>(y));
    } else {
        copy(frame.Bitmap.Scanline<uint32_t>(y));
    }
}

void UnpackRow(const uint8_t* data, size_t firstBit, int y, TDicomFrame& frame)
{
    const TDicomImage& image = frame.Image;
    const size_t pixel = size_t(y) * size_t(image.Width);
    uint8_t* row = frame.Bitmap.Scanline(y);
    if (image.BitsAllocated == 1)
        UnpackBits(data, firstBit + pixel, image.Width, row);
    else if (image.BitsAllocated == 12 && image.BitsStored <= 8)
        Unpack12Bits(data, firstBit + pixel * 12, image.Width, row);
    else if (image.BitsAllocated == 12)
        Unpack12Bits(data, firstBit + pixel * 12, image.Width, frame.Bitmap.Scanline<uint16_t>(y));
    else if (HasHalfChroma(image))
        UnpackHalfChroma(data, pixel, image.Width, frame.Bitmap.Scanline<TRGB>(y));
    else if (image.BitsAllocated <= 8)
        UnpackWords<uint8_t>(data, y, frame);
    else if (image.BitsAllocated <= 16)
        UnpackWords<uint16_t>(data, y, frame);
    else
        UnpackWords<uint32_t>(data, y, frame);
}

// Fills every `step`th byte. False when the segment holds too few.
bool UnpackSegment(TByteReader segment, uint8_t* to, size_t count, size_t step)
{
    while (count > 0 && segment.Left() >= 2) {
        const auto control = int8_t(segment.Byte());
        if (control == -128)
            continue;
        const size_t length =
            std::min(count, control < 0 ? size_t(1 - control) : std::min(size_t(control) + 1, segment.Left()));
        if (control < 0) {
            const uint8_t byte = segment.Byte();
            for (size_t i = 0; i < length; ++i)
                to[i * step] = byte;
        } else {
            const char* bytes = segment.Bytes(length).data();
            for (size_t i = 0; i < length; ++i)
                to[i * step] = uint8_t(bytes[i]);
        }
        count -= length;
        to += count ? length * step : 0;
    }
    return count == 0;
}

} // namespace

bool TDicomFrame::Allocate()
{
    const TIEPixelFormat format = Image.SamplesPerPixel == 3 ? ie24RGB
        : Image.BitsAllocated == 1                           ? ie1g
        : Image.BitsStored <= 8                              ? ie8g
        : Image.BitsStored <= 16                             ? ie16g
                                                             : ie32f;
    return IEAllocateDecoded(Bitmap, Image.Width, Image.Height, format, Progress);
}

int64_t IEDicomFrameBits(const TDicomImage& image)
{
    const int64_t pixels = int64_t(image.Width) * image.Height;
    if (HasHalfChroma(image))
        return (pixels + 1) / 2 * 32;
    const int bits = image.BitsAllocated;
    return pixels * image.SamplesPerPixel
        * (bits == 1 || bits == 12 ? bits : int(std::bit_ceil(unsigned(std::max(bits, 8)))));
}

bool IEUnpackDicomNative(QByteArrayView data, int firstBit, TDicomFrame& frame)
{
    if (data.size() * 8 < firstBit + IEDicomFrameBits(frame.Image))
        return frame.Progress.AbortDamaged("its pixel data is cut off");
    if (!frame.Allocate())
        return false;
    frame.Progress.Start(frame.Image.Height);
    for (int y = 0; y < frame.Image.Height; ++y) {
        UnpackRow(reinterpret_cast<const uint8_t*>(data.data()), size_t(firstBit), y, frame);
        if (!frame.Progress.Step(y + 1))
            return false;
    }
    return true;
}

// A segment for each byte of each component, the most significant first.
bool IEDecodeDicomRLE(QByteArrayView data, TDicomFrame& frame)
{
    constexpr size_t MostFromOneByte = 64;
    TDicomImage& image = frame.Image;
    if (image.BitsAllocated > 16)
        return frame.Progress.AbortUnsupported("run-length coded DICOM with 32-bit samples");
    const size_t bytes = image.BitsAllocated > 8 ? 2 : 1, segments = bytes * size_t(image.SamplesPerPixel);
    const size_t pixels = size_t(image.Width) * size_t(image.Height);
    if (pixels * segments > size_t(data.size()) * MostFromOneByte)
        return frame.Progress.AbortDamaged("its pixel data is cut off");
    QByteArray planes(qsizetype(pixels * segments), Qt::Uninitialized);
    TByteReader header(data);
    header.Skip(4);
    for (size_t i = 0; i < segments; ++i) {
        TByteReader segment(data);
        segment.Seek(header.LE<uint32_t>());
        auto* plane = reinterpret_cast<uint8_t*>(planes.data()) + i / bytes * bytes * pixels;
        if (!UnpackSegment(segment, plane + (bytes - 1 - i % bytes), pixels, bytes))
            return frame.Progress.AbortDamaged("its pixel data is cut off");
    }
    image.PlanarConfiguration = 1;
    image.BitsAllocated = int(bytes) * 8;
    return IEUnpackDicomNative(planes, 0, frame);
}
