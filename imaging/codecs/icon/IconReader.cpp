#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/codecs/bmp/BmpCodec.h"
#include "imaging/codecs/bmp/BmpHeader.h"
#include "imaging/codecs/icon/IconCodec.h"
#include "imaging/codecs/icon/IconDirectory.h"
#include "imaging/codecs/png/PngCodec.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/BufferedReadStream.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/io/streams/FileNotes.h"
#include "imaging/io/streams/StreamHelpers.h"

#include <QIODevice>

#include <bit>

namespace {

constexpr int HeaderSize = 40;
constexpr TRGB Black = { 0, 0, 0 };
constexpr TRGB White = { 255, 255, 255 };

// The bits that so many colours need.
int BitsForColors(int count)
{
    return count > 0 ? std::bit_width(unsigned(count - 1)) : 0;
}

// One image as a bare bitmap: its height counts the rows of colours and those of the mask.
class TIconImageReader
{
public:
    TIconImageReader(
        TIEBufferedReadStream& input, TIEIconKind kind, const TIEIconEntry& entry, TIEBitmap& bitmap, TIOParams& params)
        : fInput(input)
        , fKind(kind)
        , fEntry(entry)
        , fBitmap(bitmap)
        , fParams(params)
        , fBackground(kind == iekiIcon ? params.ICO_Background : params.CUR_Background)
    { }

    bool ReadHeader(bool isResource);
    bool ReadPixels(const TProgressRec& progress);

private:
    void ChooseSize(int headerWidth, int headerHeight);
    size_t PaletteSize() const;
    void ReadPalette();
    bool IsNative() const { return fKind == iekiIcon && fParams.NativePixelFormat; }
    TIEPixelFormat PixelFormat() const;
    void StoreColors(const uint8_t* stored, int y);
    uint8_t IndexAt(const uint8_t* stored, int x) const;
    bool NeedsMask() const;
    void ApplyMask(const uint8_t* mask, int y);
    void FinishAlpha();

    TIEBufferedReadStream& fInput;
    TIEIconKind fKind;
    const TIEIconEntry& fEntry;
    TIEBitmap& fBitmap;
    TIOParams& fParams;
    TRGB fBackground;

    int fWidth = 0;
    int fHeight = 0;
    int fBits = 0;
    std::array<TRGB, 256> fPalette = {};
    TIEBitmap* fAlpha = nullptr;
    uint8_t fGreatestAlpha = 0;
};

// The entry and the image's own header often disagree. Some headers don't count the mask's rows: then there is data for
// all that they say.
void TIconImageReader::ChooseSize(int headerWidth, int headerHeight)
{
    fWidth = headerWidth ? headerWidth : fEntry.RealWidth();
    const bool mayBePlain = headerHeight == fEntry.RealHeight();
    const int64_t paletteSize = fBits <= 8 ? int64_t(4) << fBits : 0;
    const int64_t plainSize = HeaderSize + paletteSize + IEBMPRowLength(fWidth, fBits) * fEntry.RealHeight();
    if (headerHeight == 0)
        fHeight = fEntry.RealHeight();
    else
        fHeight = mayBePlain && plainSize <= fEntry.DataSize ? headerHeight : headerHeight / 2;
}

bool TIconImageReader::ReadHeader(bool isResource)
{
    const QByteArray bytes = fInput.Bytes(HeaderSize);
    TByteReader header(bytes);
    header.Skip(4);
    const int width = header.LE<int32_t>();
    const int height = int(std::min<int64_t>(std::abs(int64_t(header.LE<int32_t>())), 0x7FFFFFFF));
    header.Skip(2);
    fBits = header.LE<uint16_t>();
    header.Skip(8);
    const int xPixelsPerMeter = header.LE<int32_t>();
    const int yPixelsPerMeter = header.LE<int32_t>();
    if (header.Failed() || width < 0)
        return false;

    if (fBits == 0 && fKind == iekiIcon)
        fBits = fEntry.BitsOrHotSpotY;
    if (fBits == 0)
        fBits = BitsForColors(fEntry.ColorCount);
    if (fBits == 0 || fBits > 32)
        return false;
    if (isResource) {
        fWidth = width;
        fHeight = height / 2;
        if (fKind == iekiIcon)
            fParams.ICO_Sizes[0] = QSize(fWidth, fHeight);
    } else {
        ChooseSize(width, height);
    }

    fParams.UpdateDpi(xPixelsPerMeter * 0.0254, yPixelsPerMeter * 0.0254);
    fParams.Width = fParams.OriginalWidth = fWidth;
    fParams.Height = fParams.OriginalHeight = fHeight;
    fParams.BitsPerSample = fKind == iekiIcon ? std::min(fBits, 8) : fBits;
    fParams.SamplesPerPixel = fKind == iekiCursor || fBits <= 8 ? 1 : fBits == 32 ? 4 : 3;
    ReadPalette();
    return true;
}

// A cursor may store only the colours that its entry counts; then it is too short for all of them.
size_t TIconImageReader::PaletteSize() const
{
    const int all = 1 << fBits;
    const int64_t rows = (IEBMPRowLength(fWidth, fBits) + IEBMPRowLength(fWidth, 1)) * fHeight;
    const bool isShort = fKind == iekiCursor && fEntry.ColorCount > 0 && fEntry.ColorCount < std::min(all, 255)
        && fEntry.DataSize < HeaderSize + 4 * all + rows;
    return size_t(isShort ? fEntry.ColorCount : all);
}

void TIconImageReader::ReadPalette()
{
    fParams.ColorMap.clear();
    if (fBits > 8)
        return;
    fParams.ColorMap.resize(PaletteSize());
    for (size_t i = 0; i < fParams.ColorMap.size(); i++) {
        uint8_t entry[4] = {};
        fInput.Read(entry, sizeof(entry));
        fPalette[i] = fParams.ColorMap[i] = { entry[0], entry[1], entry[2] };
    }
}

TIEPixelFormat TIconImageReader::PixelFormat() const
{
    const bool blackAndWhite =
        (fPalette[0] == Black && fPalette[1] == White) || (fPalette[0] == White && fPalette[1] == Black);
    if (fBits == 1 && (IsNative() || blackAndWhite))
        return ie1g;
    return IsNative() && fBits <= 8 ? ie8p : ie24RGB;
}

uint8_t TIconImageReader::IndexAt(const uint8_t* stored, int x) const
{
    switch (fBits) {
    case 1:
        return stored[x >> 3] >> (7 - (x & 7)) & 1;
    case 4:
        return x & 1 ? stored[x >> 1] & 15 : stored[x >> 1] >> 4;
    default:
        return stored[x];
    }
}

void TIconImageReader::StoreColors(const uint8_t* stored, int y)
{
    uint8_t* row = fBitmap.Scanline(y);
    if (fBitmap.PixelFormat() == ie1g) {
        const uint8_t inverted = fPalette[0] == White ? 255 : 0;
        for (int i = 0; i < (fWidth + 7) / 8; i++)
            row[i] = stored[i] ^ inverted;
    } else if (fBitmap.PixelFormat() == ie8p) {
        for (int x = 0; x < fWidth; x++)
            row[x] = IndexAt(stored, x);
    } else if (fBits <= 8) {
        for (int x = 0; x < fWidth; x++)
            fBitmap.Scanline<TRGB>(y)[x] = fPalette[IndexAt(stored, x)];
    } else if (fBits == 24) {
        std::copy_n(stored, size_t(fWidth) * 3, row);
    } else {
        uint8_t* alpha = fAlpha->Scanline(y);
        for (int x = 0; x < fWidth; x++) {
            std::copy_n(stored + x * 4, 3, row + x * 3);
            alpha[x] = stored[x * 4 + 3];
            fGreatestAlpha = std::max(fGreatestAlpha, alpha[x]);
        }
    }
}

// A set bit is a transparent pixel. Older images draw there what inverts the screen: on white that is black.
void TIconImageReader::ApplyMask(const uint8_t* mask, int y)
{
    uint8_t* alpha = fAlpha->Scanline(y);
    uint8_t* row = fBitmap.Scanline(y);
    const bool onWhite = fBackground == White;
    for (int x = 0; x < fWidth; x++) {
        const uint8_t bit = uint8_t(0x80 >> (x & 7));
        const bool transparent = mask[x >> 3] & bit;
        alpha[x] = transparent ? 0 : 255;
        if (!transparent)
            continue;
        if (fBitmap.PixelFormat() == ie1g && onWhite)
            row[x >> 3] ^= bit;
        else if (fBitmap.PixelFormat() == ie24RGB && fBits <= 8)
            fBitmap.Scanline<TRGB>(y)[x] = fBackground;
    }
}

bool TIconImageReader::NeedsMask() const
{
    return fBits != 32 || fGreatestAlpha == 0;
}

void TIconImageReader::FinishAlpha()
{
    if (fBitmap.HasAlphaChannel(true))
        fAlpha->SetFull(false);
    else
        fBitmap.RemoveAlphaChannel();
}

bool TIconImageReader::ReadPixels(const TProgressRec& progress)
{
    constexpr int Depths[] = { 1, 4, 8, 24, 32 };
    if (std::find(std::begin(Depths), std::end(Depths), fBits) == std::end(Depths)) {
        if (IsNative())
            throw EIEException("Unsupported pixel format");
        return progress.AbortUnsupported(QStringLiteral("icons of %1 bits").arg(fBits));
    }
    const int64_t stride = IEBMPRowLength(fWidth, fBits);
    const int64_t maskStride = IEBMPRowLength(fWidth, 1);
    if (fWidth <= 0 || fHeight <= 0 || stride > fInput.Left() / fHeight)
        return false;
    fBitmap.RemoveAlphaChannel();
    if (!IEAllocateDecoded(fBitmap, fWidth, fHeight, PixelFormat(), progress, true))
        return false;
    if (fBitmap.PixelFormat() == ie8p) {
        fBitmap.SetPalette(fPalette);
        fBitmap.SetPaletteUsed(1 << fBits);
    }
    fAlpha = &fBitmap.AlphaChannel();

    std::vector<uint8_t> stored(static_cast<size_t>(stride));
    for (int y = fHeight - 1; y >= 0; y--) {
        fInput.Read(stored.data(), stride);
        StoreColors(stored.data(), y);
    }
    // Without its mask an image is opaque.
    if (NeedsMask() && maskStride * fHeight <= fInput.Left()) {
        stored.resize(size_t(std::max(stride, maskStride)));
        for (int y = fHeight - 1; y >= 0; y--) {
            fInput.Read(stored.data(), maskStride);
            ApplyMask(stored.data(), y);
        }
    } else if (NeedsMask()) {
        fBitmap.RemoveAlphaChannel();
        return true;
    }
    FinishAlpha();
    return true;
}

void FillIconSizes(const std::vector<TIEIconEntry>& entries, TIOParams& params)
{
    params.ICO_Sizes.fill(QSize(0, 0));
    for (size_t i = 0; i < std::min(entries.size(), params.ICO_Sizes.size()); i++) {
        const TIEIconEntry& entry = entries[i];
        params.ICO_Sizes[i] = QSize(entry.RealWidth(), entry.RealHeight());
        params.ICO_BitCount[i] = entry.BitsOrHotSpotY ? entry.BitsOrHotSpotY
            : entry.ColorCount                        ? BitsForColors(entry.ColorCount)
                                                      : 24;
    }
}

struct TIconDirectory
{
    std::once_flag IsRead;
    std::vector<TIEIconEntry> Entries;
    bool HasForeign = false;
};

// Moves to the selected image. False: there is none.
bool SelectImage(TIEBufferedReadStream& input, TIEIconKind kind, TIOParams& params, TIEIconEntry& selected,
    const TProgressRec& progress)
{
    const auto directory = TIEFileNotes::Of(&input.Device())->Get<TIconDirectory>();
    std::call_once(directory->IsRead, [&] {
        const auto isForeign = [](const TIEIconEntry& entry) { return entry.Reserved && entry.Width != entry.Height; };
        TIEIconKind storedKind = {};
        directory->Entries = IEReadIconDirectory(input, storedKind);
        directory->HasForeign = std::ranges::any_of(directory->Entries, isForeign);
    });
    const std::vector<TIEIconEntry>& entries = directory->Entries;
    const int index = kind == iekiIcon ? params.ICO_ImageIndex : params.CUR_ImageIndex;
    if (index < 0 || size_t(index) >= entries.size())
        return !entries.empty() && IEAbortNoSuchFrame(index, progress);
    params.ImageCount = int(entries.size());
    selected = entries[size_t(index)];
    if (kind == iekiIcon) {
        if (directory->HasForeign)
            return false;
        FillIconSizes(entries, params);
    } else {
        params.CUR_XHotSpot = selected.PlanesOrHotSpotX;
        params.CUR_YHotSpot = selected.BitsOrHotSpotY;
    }
    if (int64_t(selected.DataOffset) + HeaderSize >= input.Size())
        return false;
    input.Seek(selected.DataOffset);
    return true;
}

bool ReadImage(TIEBufferedReadStream& input, TIEIconKind kind, TIEBitmap& bitmap, TIOParams& params,
    TProgressRec& progress, bool paramsOnly)
{
    constexpr uint64_t PngSignature = 0x89504E470D0A1A0A;
    TIEIconEntry entry;
    if (params.IsResource) {
        params.ImageCount = 1;
        if (kind == iekiCursor) {
            params.CUR_XHotSpot = input.LE<uint16_t>();
            params.CUR_YHotSpot = input.LE<uint16_t>();
        }
    } else if (!SelectImage(input, kind, params, entry, progress)) {
        return false;
    }

    const int64_t start = input.Position();
    const bool isPng = kind == iekiIcon && input.BE<uint64_t>() == PngSignature;
    input.Seek(start);
    if (kind == iekiIcon)
        params.ICO_Format = isPng ? ieifPNG : ieifICO;
    if (isPng) {
        const int count = params.ImageCount;
        ReadPNGStream(input.Device(), bitmap, params, progress, paramsOnly);
        params.ImageCount = count;
        return true;
    }
    TIconImageReader reader(input, kind, entry, bitmap, params);
    return reader.ReadHeader(params.IsResource) && (paramsOnly || reader.ReadPixels(progress));
}

} // namespace

void ReadICOStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    const TIEBudgetScope budget(stream, progress);
    if (!params.IsResource && IsBMPStream(stream)) {
        ReadBMPStream(stream, bitmap, params, progress, paramsOnly);
        return;
    }
    TIEBufferedReadStream input(stream, 8192, true);
    if (!ReadImage(input, iekiIcon, bitmap, params, progress, paramsOnly))
        progress.AbortDamaged("its directory or an image in it can't be read");
}

void ReadCURStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    const TIEBudgetScope budget(stream, progress);
    TIEBufferedReadStream input(stream, 8192, true);
    if (!ReadImage(input, iekiCursor, bitmap, params, progress, paramsOnly))
        progress.AbortDamaged("its directory or an image in it can't be read");
}
