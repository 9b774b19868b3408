#include "imaging/codecs/tiff/TiffContext.h"

#include "imaging/codecs/jpeg/JpegLayout.h"
#include "imaging/io/metadata/ExifTagTables.h"
#include "platform/ByteReader.h"

#include <algorithm>

namespace {

constexpr int64_t LargestSide = 1 << 27;
constexpr int MostSamples = 64;

int ToInt(int64_t value)
{
    return int(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX));
}

} // namespace

TTIFFReaderContext::TTIFFReaderContext(const TIETIFFIFDReader& directory)
    : MainIFD(directory)
{
    const auto number = [this](int tag, int value) { return ToInt(MainIFD.ReadInteger(tag, 0, value)); };
    ImageWidth = number(tagImageWidth, 0);
    ImageHeight = number(tagImageLength, 0);
    Compression = number(tagCompression, iecompNone);
    Predictor = number(tagPredictor, 1);
    FillOrder = number(tagFillOrder, 1) == 2 ? 2 : 1;
    T4Options = number(tagT4Options, 0);
    PlanarConfiguration = number(tagPlanarConfiguration, 1);
    for (size_t i = 0; i < 2; ++i)
        if (const int64_t factor = MainIFD.ReadInteger(tagYCbCrSubSampling, int64_t(i), 2); factor > 0)
            YCbCrSubSampling[i] = ToInt(factor);
    JPEGTables = MainIFD.ReadRawData(tagJPEGTables);
    IsFromLookMolli = MainIFD.ReadString(tagSoftware).startsWith("Look@Molli v1.1");
    ReadSamples();
    ReadColorMap();
    ReadStrips();
    if (IsInJPEGStream()) {
        Compression = iecompOldJPEG;
        BitsPerSample = 8;
    }

    const bool isPackedColor = SamplesPerPixel == 1 && BitsPerSample == 16 && SampleFormat != iesfFloat;
    const bool lacksColors = PhotometricInterpretation == iephPalette ? ColorMap.empty()
        : PhotometricInterpretation == iephRGB                        ? SamplesPerPixel < 3 && !isPackedColor
                                                                      : PhotometricInterpretation == iephMask;
    if (lacksColors)
        PhotometricInterpretation = iephBlackIsZero;
}

// Some early writers name another compression, or none. A smaller picture in the stream is only a thumbnail.
bool TTIFFReaderContext::IsInJPEGStream() const
{
    constexpr int64_t LongestHeader = 1 << 18;
    const auto stream = uint64_t(MainIFD.ReadInteger(tagJPEGData, 0, 0));
    if (stream == 0 || IsJPEG() || Compression == iecompLZW || MainIFD.ReadInteger(tagJPEGProc, 0, 0) >= 2)
        return false;
    QByteArray header(std::min(MainIFD.BytesFrom(stream), LongestHeader), '\0');
    MainIFD.ReadAt(stream, header.data(), header.size());
    const TJpegLayout layout(header);
    return std::ranges::any_of(layout.Head(), [&](const TJpegSegment& segment) {
        const QByteArrayView frame = layout.Data(segment); // precision, height, width
        return segment.Marker >= 0xC0 && segment.Marker <= 0xC2 && frame.size() >= 5
            && IELoadBE16(frame.data() + 1) >= ImageHeight && IELoadBE16(frame.data() + 3) >= ImageWidth;
    });
}

void TTIFFReaderContext::SelectTile(int tile)
{
    const auto select = [&](std::vector<int64_t>& values) {
        std::vector<int64_t> selected;
        for (int plane = 0; plane < Planes(); ++plane)
            if (const size_t i = size_t(plane) * size_t(StripsInPlane()) + size_t(tile);
                tile < StripsInPlane() && i < values.size())
                selected.push_back(values[i]);
        values = selected;
    };
    select(StripOffsets);
    select(StripByteCounts);
    ImageWidth = StripWidth;
    ImageHeight = StripHeight;
}

void TTIFFReaderContext::ReadSamples()
{
    std::vector<int64_t> bits = MainIFD.ReadArrayIntegers(tagBitsPerSample);
    SamplesPerPixel = ToInt(MainIFD.ReadInteger(tagSamplesPerPixel, 0, std::max<int64_t>(1, int64_t(bits.size()))));
    ExtraSamples = MainIFD.ReadArrayIntegers(tagExtraSamples);
    SampleFormat = ToInt(MainIFD.ReadInteger(tagSampleFormat, 0, iesfUnsigned));
    if (SampleFormat != iesfSigned && SampleFormat != iesfFloat)
        SampleFormat = iesfUnsigned;

    // Some writers tell the depths of more samples than there are.
    bits.resize(std::min(bits.size(), size_t(std::clamp(SamplesPerPixel, 1, MostSamples))));
    if (!bits.empty())
        BitsPerSample = std::ranges::all_of(bits, [&](int64_t b) { return b == bits[0]; }) ? ToInt(bits[0]) : -1;

    const bool isPlainColor = SamplesPerPixel >= 3;
    PhotometricInterpretation = ToInt(MainIFD.ReadInteger(tagPhotometric, 0, isPlainColor ? iephRGB : iephBlackIsZero));
    if (PhotometricInterpretation == iephRGB && SamplesPerPixel == 1 && BitsPerSample == 1)
        PhotometricInterpretation = Compression <= iecompCCITTG4 ? iephWhiteIsZero : iephBlackIsZero;

    // One sample is a level of gray, also in masks, unless it is an index or packs three colours.
    const bool isPacked = PhotometricInterpretation == iephRGB && SamplesPerPixel == 1 && BitsPerSample == 16
        && SampleFormat != iesfFloat;
    if (PhotometricInterpretation <= iephICCLab && PhotometricInterpretation != iephPalette && !IsGray() && !isPacked
        && ColorSamples() == 1)
        PhotometricInterpretation = iephBlackIsZero;
}

// The reds of all colours, the greens, the blues; as bytes by some writers.
void TTIFFReaderContext::ReadColorMap()
{
    const std::vector<int64_t> values = MainIFD.ReadArrayIntegers(tagColorMap);
    if (values.empty() || BitsPerSample < 1 || BitsPerSample > 8)
        return;
    const size_t count = size_t(1) << BitsPerSample;
    const auto value = [&](size_t i) { return i < values.size() ? values[i] : 0; };
    const bool areBytes = std::ranges::all_of(values, [](int64_t v) { return v < 256; });
    const int shift = areBytes ? 0 : 8;
    ColorMap.resize(count);
    for (size_t i = 0; i < count; ++i)
        ColorMap[i] = { uint8_t(value(i + 2 * count) >> shift), uint8_t(value(i + count) >> shift),
            uint8_t(value(i) >> shift) };
}

void TTIFFReaderContext::ReadStrips()
{
    const int tileWidth = ToInt(MainIFD.ReadInteger(tagTileWidth, 0, 0));
    const int tileHeight = ToInt(MainIFD.ReadInteger(tagTileLength, 0, 0));
    IsTiled = tileWidth > 0 && tileHeight > 0;
    StripWidth = IsTiled ? tileWidth : ImageWidth;
    StripHeight = IsTiled ? tileHeight : ToInt(MainIFD.ReadInteger(tagRowsPerStrip, 0, ImageHeight));
    if (!IsTiled && (StripHeight <= 0 || StripHeight > ImageHeight))
        StripHeight = ImageHeight;
    const bool hasTileOffsets = IsTiled && MainIFD.Has(tagTileOffsets);
    StripOffsets = MainIFD.ReadArrayIntegers(hasTileOffsets ? int(tagTileOffsets) : int(tagStripOffsets));
    StripByteCounts = MainIFD.ReadArrayIntegers(hasTileOffsets ? int(tagTileByteCounts) : int(tagStripByteCounts));
}

bool TTIFFReaderContext::IsValid() const
{
    const auto isSide = [](int size) { return size > 0 && size <= LargestSide; };
    return isSide(ImageWidth) && isSide(ImageHeight) && isSide(StripWidth) && isSide(StripHeight)
        && SamplesPerPixel >= 1 && SamplesPerPixel <= MostSamples && BitsPerSample >= 1 && BitsPerSample <= 64
        && int64_t(StripsAcross()) * StripsDown() <= INT32_MAX / MostSamples
        && (!IsTiled || int64_t(RowBytes()) * StripHeight <= int64_t(1) << 31)
        && (BitsPerSample > 1 || StripWidth % 8 == 0 || StripsAcross() == 1)
        && std::ranges::all_of(YCbCrSubSampling, [](int factor) { return factor <= 4; });
}

int TTIFFReaderContext::ColorSamples() const
{
    switch (PhotometricInterpretation) {
    case iephRGB:
        return SamplesPerPixel < 3 ? 1 : 3;
    case iephYCbCr:
    case iephCIELab:
    case iephICCLab:
        return 3;
    case iephCMYK:
        return 4;
    default:
        return 1;
    }
}

int TTIFFReaderContext::AlphaSample() const
{
    const int colors = ColorSamples();
    const bool isKnown = MainIFD.Has(tagExtraSamples);
    for (int i = 0; i < SamplesPerPixel - colors; ++i)
        if (isKnown ? size_t(i) < ExtraSamples.size() && (ExtraSamples[size_t(i)] == 1 || ExtraSamples[size_t(i)] == 2)
                    : PhotometricInterpretation != iephCMYK)
            return colors + i; // who doesn't say what the sample is means alpha
    return -1;
}

int TTIFFReaderContext::RowsOfStrip(int strip) const
{
    return IsTiled ? StripHeight : std::min(StripHeight, ImageHeight - strip % StripsInPlane() * StripHeight);
}

size_t TTIFFReaderContext::RowBytes() const
{
    const size_t samples = IsPlanar() ? 1 : size_t(SamplesPerPixel);
    return (size_t(StripWidth) * samples * size_t(BitsPerSample) + 7) / 8;
}

size_t TTIFFReaderContext::StripBytes(int rows) const
{
    if (!IsSubSampled())
        return RowBytes() * size_t(rows);
    const auto [across, down] = YCbCrSubSampling;
    const auto blocks = [](int size, int factor) { return size_t(size + factor - 1) / size_t(factor); };
    return blocks(StripWidth, across) * blocks(rows, down) * size_t(across * down + 2);
}
