#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/bmp/BmpCodec.h"
#include "imaging/codecs/bmp/BmpHeader.h"
#include "imaging/codecs/bmp/BmpRunLength.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/BufferedReadStream.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "platform/ByteReader.h"

#include <QIODevice>

#include <bit>

namespace {

constexpr TRGB Black = { 0, 0, 0 };
constexpr TRGB White = { 255, 255, 255 };

// One colour channel inside a pixel of 16 or 32 bits.
class TMaskedChannel
{
public:
    TMaskedChannel() = default;
    explicit TMaskedChannel(uint32_t mask)
    {
        if (mask == 0)
            return;
        fShift = std::countr_zero(mask);
        const int bits = std::countr_one(mask >> fShift);
        fMask = bits == 32 ? mask : (1u << bits) - 1;
        fDrop = std::max(bits - 8, 0);
        const int greatest = (1 << std::min(bits, 8)) - 1;
        for (int i = 0; i <= greatest; i++)
            fLevels[size_t(i)] = uint8_t((i * 255 + greatest / 2) / greatest);
    }
    uint8_t operator()(uint32_t pixel) const { return fLevels[(pixel >> fShift & fMask) >> fDrop]; }

private:
    int fShift = 0;
    uint32_t fMask = 0;
    int fDrop = 0;
    std::array<uint8_t, 256> fLevels = {};
};

class TBmpReader
{
public:
    TBmpReader(TIEBufferedReadStream& input, const TIEBMPHeader& header, TIEBitmap& bitmap, TIOParams& params,
        TProgressRec& progress, const TIEBMPSource& source)
        : fInput(input)
        , fHeader(header)
        , fBitmap(bitmap)
        , fParams(params)
        , fProgress(progress)
        , fBlockEnd(source.BlockSize > 0 ? source.BlockSize : input.Size())
        , fIgnoreAlpha(source.IgnoreAlpha || header.Masks[3] == 0)
    { }

    void FillParams();
    bool ReadPixels(); // false: the picture is not complete

private:
    using TRowDecoder = void (TBmpReader::*)(const uint8_t* stored, int y);

    // Without padding, which the last row may lack.
    int64_t StoredRowSize() const { return (fHeader.Width * fHeader.Bits + 7) / 8; }
    bool IsGray16() const { return fHeader.Bits == 16 && fHeader.Masks[0] == 0xFFFFFFFF; }
    bool IsBlackAndWhite() const;
    TIEPixelFormat PixelFormat() const;
    TRowDecoder Decoder() const;
    void PreparePalette();
    bool ReadRows(TRowDecoder decode);
    bool ReadRunLengthRows();
    void FinishAlpha();

    void StoreBits(const uint8_t* stored, int y);
    void StoreIndexes(const uint8_t* stored, int y);
    void StorePackedIndexes(const uint8_t* stored, int y);
    void StoreGray16(const uint8_t* stored, int y);
    void Store16(const uint8_t* stored, int y);
    void Store24(const uint8_t* stored, int y);
    void Store32(const uint8_t* stored, int y);
    void StoreMasked32(const uint8_t* stored, int y);

    TIEBufferedReadStream& fInput;
    const TIEBMPHeader& fHeader;
    TIEBitmap& fBitmap;
    TIOParams& fParams;
    TProgressRec& fProgress;
    int64_t fBlockEnd;
    bool fIgnoreAlpha;

    int fWidth = 0;
    int fHeight = 0;
    std::array<TRGB, 256> fPalette = {}; // entries that the file lacks are gray levels
    TMaskedChannel fRed, fGreen, fBlue, fAlpha;
    std::vector<uint8_t> fIndexes;
    TIEBitmap* fAlphaPlane = nullptr;
    uint8_t fLeastAlpha = 255;
    uint8_t fGreatestAlpha = 0;
};

void TBmpReader::FillParams()
{
    fParams.ImageCount = 1;
    fParams.Width = fParams.OriginalWidth = int(fHeader.Width);
    fParams.Height = fParams.OriginalHeight = int(fHeader.Height);
    fParams.BitsPerSample = fHeader.Bits == 16 ? 5 : std::min(fHeader.Bits, 8);
    fParams.SamplesPerPixel = fHeader.Bits <= 8 ? 1 : fHeader.Bits == 32 ? 4 : 3;
    fParams.BMP_Version = fHeader.Version;
    if (fHeader.Coding == iebmpRLE8 || fHeader.Coding == iebmpRLE4)
        fParams.BMP_Compression = ioBMP_RLE;
    else
        fParams.BMP_Compression = ioBMP_UNCOMPRESSED;
    fParams.UpdateDpi(fHeader.XPixelsPerMeter * 0.0254, fHeader.YPixelsPerMeter * 0.0254);
    fParams.ColorMap = fHeader.Palette;
}

bool TBmpReader::IsBlackAndWhite() const
{
    const std::vector<TRGB>& colors = fHeader.Palette;
    return colors.size() == 2
        && ((colors[0] == Black && colors[1] == White) || (colors[0] == White && colors[1] == Black));
}

TIEPixelFormat TBmpReader::PixelFormat() const
{
    const bool native = fParams.NativePixelFormat;
    if (fHeader.Bits == 1)
        return native || IsBlackAndWhite() ? ie1g : ie24RGB;
    if (native && fHeader.Bits <= 8)
        return ie8p;
    if (native && IsGray16())
        return ie16g;
    return native && fHeader.Bits == 32 && fHeader.Masks[3] != 0 ? ie32RGB : ie24RGB;
}

// None for a combination of depth and coding that isn't known.
TBmpReader::TRowDecoder TBmpReader::Decoder() const
{
    const bool plain = fHeader.Coding == iebmpPlain;
    const bool masked = fHeader.Coding == iebmpBitFields || fHeader.Coding == iebmpAlphaFields;
    switch (fHeader.Bits) {
    case 1:
        return !plain                       ? nullptr
            : fBitmap.PixelFormat() == ie1g ? &TBmpReader::StoreBits
                                            : &TBmpReader::StorePackedIndexes;
    case 2:
    case 4:
        return plain ? &TBmpReader::StorePackedIndexes : nullptr;
    case 8:
        return plain ? &TBmpReader::StoreIndexes : nullptr;
    case 16:
        return !plain && !masked ? nullptr : IsGray16() ? &TBmpReader::StoreGray16 : &TBmpReader::Store16;
    case 24:
        return plain ? &TBmpReader::Store24 : nullptr;
    case 32:
        return plain ? &TBmpReader::Store32 : masked ? &TBmpReader::StoreMasked32 : nullptr;
    default:
        return nullptr;
    }
}

void TBmpReader::PreparePalette()
{
    for (size_t i = 0; i < fPalette.size(); i++)
        fPalette[i] = { uint8_t(i), uint8_t(i), uint8_t(i) };
    std::copy_n(fHeader.Palette.begin(), std::min(fHeader.Palette.size(), fPalette.size()), fPalette.begin());
    if (fBitmap.PixelFormat() == ie8p) {
        fBitmap.SetPalette(fPalette);
        fBitmap.SetPaletteUsed(1 << fHeader.Bits);
    }
}

void TBmpReader::StoreBits(const uint8_t* stored, int y)
{
    const uint8_t inverted = !fHeader.Palette.empty() && fHeader.Palette[0] == White ? 255 : 0;
    uint8_t* row = fBitmap.Scanline(y);
    for (int i = 0; i < (fWidth + 7) / 8; i++)
        row[i] = stored[i] ^ inverted;
}

void TBmpReader::StoreIndexes(const uint8_t* stored, int y)
{
    if (fBitmap.PixelFormat() == ie8p) {
        std::copy_n(stored, fWidth, fBitmap.Scanline(y));
        return;
    }
    TRGB* row = fBitmap.Scanline<TRGB>(y);
    for (int x = 0; x < fWidth; x++)
        row[x] = fPalette[stored[x]];
}

void TBmpReader::StorePackedIndexes(const uint8_t* stored, int y)
{
    const int perByte = 8 / fHeader.Bits;
    const int mask = (1 << fHeader.Bits) - 1;
    for (int x = 0; x < fWidth; x++)
        fIndexes[size_t(x)] = uint8_t(stored[x / perByte] >> (perByte - 1 - x % perByte) * fHeader.Bits & mask);
    StoreIndexes(fIndexes.data(), y);
}

void TBmpReader::StoreGray16(const uint8_t* stored, int y)
{
    if (fBitmap.PixelFormat() == ie16g) {
        uint16_t* row = fBitmap.Scanline<uint16_t>(y);
        for (int x = 0; x < fWidth; x++)
            row[x] = IELoadLE16(stored + x * 2);
    } else {
        TRGB* row = fBitmap.Scanline<TRGB>(y);
        for (int x = 0; x < fWidth; x++)
            row[x] = { stored[x * 2 + 1], stored[x * 2 + 1], stored[x * 2 + 1] };
    }
}

void TBmpReader::Store16(const uint8_t* stored, int y)
{
    TRGB* row = fBitmap.Scanline<TRGB>(y);
    for (int x = 0; x < fWidth; x++) {
        const uint32_t pixel = IELoadLE16(stored + x * 2);
        row[x] = { fBlue(pixel), fGreen(pixel), fRed(pixel) };
    }
}

void TBmpReader::Store24(const uint8_t* stored, int y)
{
    std::copy_n(stored, size_t(fWidth) * 3, fBitmap.Scanline(y));
}

// Blue, green, red, alpha, in this order.
void TBmpReader::Store32(const uint8_t* stored, int y)
{
    if (fBitmap.PixelFormat() == ie32RGB) {
        std::copy_n(stored, size_t(fWidth) * 4, fBitmap.Scanline(y));
        return;
    }
    TRGB* row = fBitmap.Scanline<TRGB>(y);
    for (int x = 0; x < fWidth; x++)
        row[x] = { stored[x * 4], stored[x * 4 + 1], stored[x * 4 + 2] };
    if (!fAlphaPlane)
        return;
    uint8_t* alpha = fAlphaPlane->Scanline(y);
    for (int x = 0; x < fWidth; x++) {
        alpha[x] = stored[x * 4 + 3];
        fLeastAlpha = std::min(fLeastAlpha, alpha[x]);
        fGreatestAlpha = std::max(fGreatestAlpha, alpha[x]);
    }
}

void TBmpReader::StoreMasked32(const uint8_t* stored, int y)
{
    for (int x = 0; x < fWidth; x++) {
        const uint32_t pixel = IELoadLE32(stored + x * 4);
        const uint8_t ordered[4] = { fBlue(pixel), fGreen(pixel), fRed(pixel), fAlpha(pixel) };
        std::copy_n(ordered, 4, &fIndexes[size_t(x) * 4]);
    }
    Store32(fIndexes.data(), y);
}

bool TBmpReader::ReadRows(TRowDecoder decode)
{
    const int64_t stride = IEBMPRowLength(fWidth, fHeader.Bits);
    std::vector<uint8_t> stored(static_cast<size_t>(stride));
    for (int k = 0; k < fHeight; k++) {
        if (fInput.Read(stored.data(), stride) < StoredRowSize())
            return false;
        (this->*decode)(stored.data(), fHeader.TopDown ? k : fHeight - 1 - k);
        if (!fProgress.Step(k + 1))
            return false;
    }
    return true;
}

bool TBmpReader::ReadRunLengthRows()
{
    // Some files state a size that is too small: then everything that is there may belong to the picture.
    const int64_t stated = fBlockEnd - fInput.Position();
    const QByteArray codes = fInput.Bytes(stated > 0 ? std::min(stated, fInput.Left()) : fInput.Left());
    const auto storeRow = [this](int k, std::span<const uint8_t> indexes) {
        StoreIndexes(indexes.data(), fHeader.TopDown ? k : fHeight - 1 - k);
        return fProgress.Step(k + 1);
    };
    return IEDecodeBMPRunLength(codes, fHeader.Bits, fWidth, fHeight, storeRow);
}

// Many programs fill the fourth byte with nothing in particular: one value everywhere is no transparency.
void TBmpReader::FinishAlpha()
{
    if (!fAlphaPlane)
        return;
    if (fGreatestAlpha == 0 || fLeastAlpha == 255)
        fBitmap.RemoveAlphaChannel();
    else
        fParams.BMP_HandleTransparency = true;
}

bool TBmpReader::ReadPixels()
{
    const bool runLength =
        (fHeader.Bits == 8 && fHeader.Coding == iebmpRLE8) || (fHeader.Bits == 4 && fHeader.Coding == iebmpRLE4);
    if (!runLength && fInput.Left() < StoredRowSize())
        return false;
    fBitmap.RemoveAlphaChannel();
    if (!IEAllocateDecoded(fBitmap, fHeader.Width, fHeader.Height, PixelFormat(), fProgress, fHeader.Bits == 32))
        return false;
    fWidth = fBitmap.Width();
    fHeight = fBitmap.Height();
    fProgress.Start(fHeight);
    PreparePalette();
    if (runLength)
        return ReadRunLengthRows();

    const TRowDecoder decode = Decoder();
    if (!decode)
        return fProgress.AbortUnsupported("BMP with this compression");
    fRed = TMaskedChannel(fHeader.Masks[0]);
    fGreen = TMaskedChannel(fHeader.Masks[1]);
    fBlue = TMaskedChannel(fHeader.Masks[2]);
    fAlpha = TMaskedChannel(fHeader.Masks[3]);
    fIndexes.resize(size_t(fWidth) * 4);
    if (fHeader.Bits == 32 && fBitmap.PixelFormat() == ie24RGB && !fIgnoreAlpha) {
        fAlphaPlane = &fBitmap.AlphaChannel();
        fAlphaPlane->SetFull(false);
    }
    const bool complete = ReadRows(decode);
    FinishAlpha();
    return complete;
}

// The offset of the pixels and, where it isn't known yet, the size of the whole. False: not a bitmap.
bool ReadFileHeader(TIEBufferedReadStream& input, TIEBMPSource& source, int64_t& pixelOffset)
{
    constexpr uint16_t Signature = 0x4D42; // "BM"
    constexpr uint32_t InfoHeaderSize = 40;
    const int64_t start = input.Position();
    if (input.LE<uint16_t>() != Signature) {
        // The content of the clipboard, saved as it was.
        input.Seek(start);
        source.IsDIB = input.LE<uint32_t>() == InfoHeaderSize;
        input.Seek(start);
        return source.IsDIB;
    }
    const uint32_t totalSize = input.LE<uint32_t>();
    input.Skip(4);
    pixelOffset = input.LE<uint32_t>();
    if (source.BlockSize < 1)
        source.BlockSize = totalSize;
    return true;
}

bool ReadBitmap(TIEBufferedReadStream& input, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress,
    bool paramsOnly, TIEBMPSource source)
{
    int64_t pixelOffset = 0;
    if (!source.IsDIB && !params.IsResource && !ReadFileHeader(input, source, pixelOffset))
        return progress.AbortDamaged("it doesn't begin as a bitmap does");
    params.ColorMap.clear();
    TIEBMPHeader header;
    if (!IEReadBMPHeader(input, pixelOffset, header))
        return header.Coding == iebmpJPEG || header.Coding == iebmpPNG
            ? progress.AbortUnsupported("BMP with JPEG or PNG data inside")
            : progress.AbortDamaged("its header can't be read");
    TBmpReader reader(input, header, bitmap, params, progress, source);
    reader.FillParams();
    return paramsOnly || reader.ReadPixels();
}

} // namespace

void ReadBMPStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly,
    const TIEBMPSource& source)
{
    const TIEBudgetScope budget(stream, progress);
    constexpr int BufferSize = 65536;
    TIEBufferedReadStream input(stream, paramsOnly ? 2048 : BufferSize, true);
    if (!ReadBitmap(input, bitmap, params, progress, paramsOnly, source))
        progress.AbortDamaged("its pixels are incomplete");
}

void ReadBMPStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    ReadBMPStream(stream, bitmap, params, progress, paramsOnly, {});
}

bool IsBMPStream(QIODevice& stream)
{
    constexpr int SizePlace = 14, CodingPlace = 30;
    constexpr uint32_t InfoHeaderSize = 40;
    const QByteArray head = stream.peek(CodingPlace + 4);
    const bool holdsJpegFile = head.size() == CodingPlace + 4
        && IELoadLE32(head.constData() + SizePlace) >= InfoHeaderSize
        && IELoadLE32(head.constData() + CodingPlace) == iebmpJPEG; // which the codec of that finds in it
    return head.size() > SizePlace && head.startsWith("BM") && !holdsJpegFile;
}
