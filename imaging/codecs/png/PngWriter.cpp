#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/quantizer/Quantizer.h"
#include "imaging/codecs/png/PngCodec.h"
#include "imaging/codecs/png/PngEngine.h"
#include "imaging/codecs/png/PngMetadata.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/processing/pixels/TwoColors.h"
#include "platform/ByteReader.h"

#include <png.h>

#include <optional>
#include <vector>

namespace {

class TPngWriter
{
public:
    TPngWriter(TIEGenericPngW& png, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
        : fPng(png)
        , fBitmap(&bitmap)
        , fParams(params)
        , fProgress(progress)
    { }

    void Write();

private:
    using TMemory = TIEPNGRowMemory;
    using TRowMaker = const uint8_t* (TPngWriter::*)(int y, TMemory& memory) const;

    // What the file will hold
    void Plan();
    void PlanOneBit();
    void PlanColors();
    void PlanDeepColors();
    void PlanGray();
    void PlanPalette();
    void PlanQuantized();
    uint8_t IndexForFirstColor();
    void PlanPaletteWithTransparency();
    std::optional<std::array<uint8_t, 256>> AlphaOfIndexes() const;
    void Use(TIEPNGColorType colorType, int bitDepth, TRowMaker maker);
    void UseCopy(TIEPixelFormat format);

    void SetOptions();
    void WriteRows();

    const uint8_t* StoredRow(int y, TMemory&) const { return fBitmap->Scanline(y); }
    template <typename Pixel> const uint8_t* ColorRow(int y, TMemory& memory) const;
    template <typename Pixel> const uint8_t* RowWithAlpha(int y, TMemory& memory) const;
    template <bool WithAlpha> const uint8_t* DeepRow(int y, TMemory& memory) const;
    const uint8_t* GrayRowOf24(int y, TMemory& memory) const;
    const uint8_t* Gray16RowOf24(int y, TMemory& memory) const;
    const uint8_t* GrayRowOf16(int y, TMemory& memory) const;
    const uint8_t* Gray16Row(int y, TMemory& memory) const;
    const uint8_t* IndexRow(int y, TMemory& memory) const;
    const uint8_t* TransparentIndexRow(int y, TMemory& memory) const;

    TIEGenericPngW& fPng;
    const TIEBitmap* fBitmap;
    TIOParams& fParams;
    TProgressRec& fProgress;

    std::unique_ptr<TIEBitmap> fCopy;
    TIEPNGHeader fHeader;
    TRowMaker fMaker = nullptr;
    std::vector<TRGB> fPalette;
    std::vector<uint8_t> fPaletteAlpha;
    std::unique_ptr<TIEQuantizer> fQuantizer;
    std::array<uint8_t, 256> fIndexes = {}; // for visible pixels: index 0 is that of the transparent ones
};

void TPngWriter::Use(TIEPNGColorType colorType, int bitDepth, TRowMaker maker)
{
    fHeader.ColorType = colorType;
    fHeader.BitDepth = bitDepth;
    fMaker = maker;
}

void TPngWriter::UseCopy(TIEPixelFormat format)
{
    auto copy = std::make_unique<TIEBitmap>(*fBitmap);
    if (!copy->SetPixelFormat(format))
        throw EIEException("Error on creating PNG");
    fCopy = std::move(copy);
    fBitmap = fCopy.get();
}

void TPngWriter::Plan()
{
    const TIEPixelFormat format = fBitmap->PixelFormat();
    const bool transparent = fBitmap->HasAlphaChannel(true);
    if (fParams.SamplesPerPixel != 1 && fParams.BitsPerSample != 1)
        PlanColors();
    else if (fParams.BitsPerSample == 1 && !transparent)
        PlanOneBit();
    else if (transparent && (format == ie8p || format == ie24RGB))
        PlanPaletteWithTransparency();
    else if (transparent)
        PlanColors();
    else if (format == ie8p)
        PlanPalette();
    else if (format == ie8g || format == ie16g || (format == ie24RGB && fBitmap->IsGrayScale()))
        PlanGray();
    else if (format == ie24RGB)
        PlanQuantized();
    else
        PlanColors();
}

void TPngWriter::PlanOneBit()
{
    Use(iepngGray, 1, &TPngWriter::StoredRow);
    if (fBitmap->PixelFormat() == ie1g)
        return;
    TRGB colors[2];
    fCopy = IEGetTwoColorBitmap(*fBitmap, colors[0], colors[1]);
    if (!fCopy) {
        UseCopy(ie1g);
        return;
    }
    fBitmap = fCopy.get();
    if (colors[0] != TRGB { 0, 0, 0 } || colors[1] != TRGB { 255, 255, 255 }) {
        fHeader.ColorType = iepngPalette;
        fPalette.assign(colors, colors + 2);
    }
}

// There is no 16-bit gray with transparency among the files that we write: it becomes three equal colours.
void TPngWriter::PlanDeepColors()
{
    if (fBitmap->PixelFormat() != ie48RGB)
        UseCopy(ie48RGB);
    if (fBitmap->HasAlphaChannel(true))
        Use(iepngRGBA, 16, &TPngWriter::DeepRow<true>);
    else
        Use(iepngRGB, 16, &TPngWriter::DeepRow<false>);
}

void TPngWriter::PlanColors()
{
    if (fParams.BitsPerSample > 8 && (fBitmap->PixelFormat() == ie48RGB || fBitmap->PixelFormat() == ie16g)) {
        PlanDeepColors();
        return;
    }
    if (fBitmap->PixelFormat() != ie24RGB && fBitmap->PixelFormat() != ie32RGB)
        UseCopy(ie24RGB);
    const bool isWide = fBitmap->PixelFormat() == ie32RGB;
    if (fBitmap->HasAlphaChannel(true))
        Use(iepngRGBA, 8, isWide ? &TPngWriter::RowWithAlpha<TRGBA> : &TPngWriter::RowWithAlpha<TRGB>);
    else
        Use(iepngRGB, 8, isWide ? &TPngWriter::ColorRow<TRGBA> : &TPngWriter::ColorRow<TRGB>);
}

void TPngWriter::PlanGray()
{
    const bool deep = fParams.BitsPerSample > 8;
    if (fBitmap->PixelFormat() == ie24RGB)
        Use(iepngGray, deep ? 16 : 8, deep ? &TPngWriter::Gray16RowOf24 : &TPngWriter::GrayRowOf24);
    else if (fBitmap->PixelFormat() == ie16g)
        Use(iepngGray, deep ? 16 : 8, deep ? &TPngWriter::Gray16Row : &TPngWriter::GrayRowOf16);
    else
        Use(iepngGray, 8, &TPngWriter::StoredRow);
}

void TPngWriter::PlanPalette()
{
    Use(iepngPalette, 8, &TPngWriter::StoredRow);
    fPalette.assign(fBitmap->Palette().begin(), fBitmap->Palette().end());
}

void TPngWriter::PlanQuantized()
{
    Use(iepngPalette, 8, &TPngWriter::IndexRow);
    fPalette.resize(256);
    fQuantizer = std::make_unique<TIEQuantizer>(*fBitmap, fPalette, 256);
}

// The alpha value that all pixels of an index share, as in an image that came from a file with a palette.
std::optional<std::array<uint8_t, 256>> TPngWriter::AlphaOfIndexes() const
{
    std::array<int, 256> found;
    found.fill(-1);
    std::vector<uint8_t> alpha(size_t(fBitmap->Width()));
    for (int y = 0; y < fBitmap->Height(); y++) {
        const uint8_t* indexes = fBitmap->Scanline(y);
        fBitmap->CopyAlphaRow(y, alpha.data());
        for (size_t x = 0; x < alpha.size(); x++) {
            int& known = found[indexes[x]];
            if (known >= 0 && known != alpha[x])
                return {};
            known = alpha[x];
        }
    }
    std::array<uint8_t, 256> result;
    std::transform(found.begin(), found.end(), result.begin(), [](int value) { return uint8_t(value & 255); });
    return result;
}

// Entry 0 becomes the transparent one, so its colour moves to one that no visible pixel has, else to the nearest.
uint8_t TPngWriter::IndexForFirstColor()
{
    const int threshold = IEGlobalSettings().DefaultAlphaThreshold;
    std::array<bool, 256> isSeen = {};
    std::vector<uint8_t> alpha(size_t(fBitmap->Width()));
    for (int y = 0; y < fBitmap->Height(); y++) {
        const uint8_t* indexes = fBitmap->Scanline(y);
        fBitmap->CopyAlphaRow(y, alpha.data());
        for (size_t x = 0; x < alpha.size(); x++)
            isSeen[indexes[x]] |= alpha[x] >= threshold;
    }
    const auto free = std::find(isSeen.begin() + 1, isSeen.end(), false);
    if (free == isSeen.end())
        return uint8_t(1 + IEFindNearestColor(std::span(fPalette).subspan(1), fPalette[0]));
    const auto index = uint8_t(free - isSeen.begin());
    fPalette[index] = fPalette[0];
    return index;
}

void TPngWriter::PlanPaletteWithTransparency()
{
    if (fBitmap->PixelFormat() == ie24RGB) {
        // Entry 0 is the transparent one.
        std::vector<TRGB> colors(255);
        fQuantizer = std::make_unique<TIEQuantizer>(*fBitmap, colors, 255);
        fPalette.assign(1, fParams.PNG_Background);
        fPalette.insert(fPalette.end(), colors.begin(), colors.begin() + 255);
        fPaletteAlpha.assign(1, 0);
        for (size_t i = 0; i < 255; i++)
            fIndexes[i] = uint8_t(i + 1);
        Use(iepngPalette, 8, &TPngWriter::TransparentIndexRow);
    } else if (const auto alpha = AlphaOfIndexes()) {
        PlanPalette();
        fPaletteAlpha.assign(alpha->begin(), alpha->end());
    } else if (IEHasPartialAlpha(*fBitmap)) {
        PlanColors();
    } else {
        PlanPalette();
        fPaletteAlpha.assign(1, 0);
        for (size_t i = 1; i < 256; i++)
            fIndexes[i] = uint8_t(i);
        fIndexes[0] = IndexForFirstColor();
        fMaker = &TPngWriter::TransparentIndexRow;
    }
}

template <typename Pixel> const uint8_t* TPngWriter::ColorRow(int y, TMemory& memory) const
{
    const Pixel* colors = fBitmap->Scanline<Pixel>(y);
    uint8_t* row = memory.Row.data();
    for (int x = 0; x < fHeader.Width; x++) {
        row[x * 3] = colors[x].r;
        row[x * 3 + 1] = colors[x].g;
        row[x * 3 + 2] = colors[x].b;
    }
    return row;
}

template <typename Pixel> const uint8_t* TPngWriter::RowWithAlpha(int y, TMemory& memory) const
{
    const Pixel* colors = fBitmap->Scanline<Pixel>(y);
    fBitmap->CopyAlphaRow(y, memory.Alpha.data());
    uint8_t* row = memory.Row.data();
    for (int x = 0; x < fHeader.Width; x++) {
        row[x * 4] = colors[x].r;
        row[x * 4 + 1] = colors[x].g;
        row[x * 4 + 2] = colors[x].b;
        row[x * 4 + 3] = memory.Alpha[size_t(x)];
    }
    return row;
}

template <bool WithAlpha> const uint8_t* TPngWriter::DeepRow(int y, TMemory& memory) const
{
    const TRGB48* colors = fBitmap->Scanline<TRGB48>(y);
    if (WithAlpha)
        fBitmap->CopyAlphaRow(y, memory.Alpha.data());
    uint8_t* row = memory.Row.data();
    for (int x = 0; x < fHeader.Width; x++) {
        for (const uint16_t level : { colors[x].r, colors[x].g, colors[x].b }) {
            IEStoreBE16(row, level);
            row += 2;
        }
        if (WithAlpha) {
            row[0] = row[1] = memory.Alpha[size_t(x)];
            row += 2;
        }
    }
    return memory.Row.data();
}

const uint8_t* TPngWriter::GrayRowOf24(int y, TMemory& memory) const
{
    const TRGB* colors = fBitmap->Scanline<TRGB>(y);
    for (int x = 0; x < fHeader.Width; x++)
        memory.Row[size_t(x)] = colors[x].g;
    return memory.Row.data();
}

const uint8_t* TPngWriter::Gray16RowOf24(int y, TMemory& memory) const
{
    const TRGB* colors = fBitmap->Scanline<TRGB>(y);
    for (int x = 0; x < fHeader.Width; x++)
        memory.Row[size_t(x) * 2] = memory.Row[size_t(x) * 2 + 1] = colors[x].g;
    return memory.Row.data();
}

const uint8_t* TPngWriter::GrayRowOf16(int y, TMemory& memory) const
{
    const uint16_t* levels = fBitmap->Scanline<uint16_t>(y);
    for (int x = 0; x < fHeader.Width; x++)
        memory.Row[size_t(x)] = uint8_t(levels[x] >> 8);
    return memory.Row.data();
}

const uint8_t* TPngWriter::Gray16Row(int y, TMemory& memory) const
{
    const uint16_t* levels = fBitmap->Scanline<uint16_t>(y);
    for (int x = 0; x < fHeader.Width; x++)
        IEStoreBE16(&memory.Row[size_t(x) * 2], levels[x]);
    return memory.Row.data();
}

const uint8_t* TPngWriter::IndexRow(int y, TMemory& memory) const
{
    fQuantizer->GetRGBIndexes(fBitmap->Scanline<TRGB>(y), memory.Row.data(), fHeader.Width);
    return memory.Row.data();
}

const uint8_t* TPngWriter::TransparentIndexRow(int y, TMemory& memory) const
{
    const int threshold = IEGlobalSettings().DefaultAlphaThreshold;
    fBitmap->CopyAlphaRow(y, memory.Alpha.data());
    if (fQuantizer)
        fQuantizer->GetRGBIndexes(fBitmap->Scanline<TRGB>(y), memory.Row.data(), fHeader.Width);
    else
        std::copy_n(fBitmap->Scanline(y), fHeader.Width, memory.Row.data());
    for (size_t x = 0; x < memory.Alpha.size(); x++)
        memory.Row[x] = memory.Alpha[x] < threshold ? 0 : fIndexes[memory.Row[x]];
    return memory.Row.data();
}

void TPngWriter::SetOptions()
{
    constexpr int Filters[] = { PNG_FILTER_NONE, PNG_FILTER_SUB, PNG_FILTER_PAETH, PNG_FILTER_UP, PNG_FILTER_AVG,
        PNG_ALL_FILTERS }; // by TIOPNGFilter
    fHeader.Width = fBitmap->Width();
    fHeader.Height = fBitmap->Height();
    fHeader.Interlaced = fParams.PNG_Interlaced;
    fPng.setIHDR(fHeader);
    if (!fPalette.empty())
        fPng.setPalette(fPalette);
    if (!fPaletteAlpha.empty())
        fPng.setTRNS(fPaletteAlpha);
    const auto perMetre = [](int dpi) { return uint32_t(std::lround(std::max(dpi, 0) / 0.0254)); };
    fPng.setPHYS(perMetre(fParams.DpiX), perMetre(fParams.DpiY));
    const bool isIndexed = !fPalette.empty() || fHeader.BitDepth < 8; // the best filter of such a row is none
    fPng.setFilter(isIndexed && fParams.PNG_Filter == ioPNG_FILTER_ALL ? PNG_FILTER_NONE : Filters[fParams.PNG_Filter]);
    fPng.setBackground(fParams.PNG_Background, uint8_t(IEFindNearestColor(fPalette, fParams.PNG_Background)));
    fPng.setCompressionLevel(std::clamp(fParams.PNG_Compression, 0, 9));
    IEWritePNGMetadata(fPng, fParams, fHeader.ColorType == iepngGray ? "GRAY" : "RGB ");
}

void TPngWriter::WriteRows()
{
    constexpr size_t LargestPixel = 8;
    const auto width = size_t(fHeader.Width);
    const auto makeRow = [&](int y, TMemory& memory) {
        memory.Row.resize(width * LargestPixel);
        memory.Alpha.resize(width);
        return (this->*fMaker)(y, memory);
    };
    fPng.Comp_writePixels(makeRow, fProgress);
}

void TPngWriter::Write()
{
    Plan();
    SetOptions();
    fParams.BitsPerSample = fHeader.BitDepth;
    fParams.SamplesPerPixel = fHeader.ColorType == iepngGray || fHeader.ColorType == iepngPalette ? 1 : 3;
    fPng.Comp_writeInfo();
    WriteRows();
}

} // namespace

void WritePNGStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    if (bitmap.IsEmpty())
        throw EIEException("Bitmap is invalid");
    if (IEIOSettings().ActivePNGEngine == ieenNone) {
        progress.AbortUnsupported("its engine is switched off");
        return;
    }
    const std::unique_ptr<TIEGenericPngW> png = IECreateNativePngW();
    try {
        if (!png->Comp_create(stream))
            throw EIEPngException("Out of memory");
        TPngWriter(*png, bitmap, params, progress).Write();
    } catch (const EIEPngException&) {
        throw EIEException("Error on creating PNG");
    }
}
