#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Vectorise.h"
#include "imaging/codecs/png/PngCodec.h"
#include "imaging/codecs/png/PngEngine.h"
#include "imaging/codecs/png/PngMetadata.h"
#include "imaging/io/metadata/MetadataBlocks.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/io/streams/DecodingBudget.h"

#include <QIODevice>

#include <vector>

namespace {

// Answers whether every pixel is opaque.
IE_VECTORISED bool SplitAlpha(const TRGBA* source, TRGB* __restrict colors, uint8_t* __restrict alpha, int width)
{
    uint8_t all = 255;
    for (int x = 0; x < width; x++) {
        colors[x] = { source[x].b, source[x].g, source[x].r };
        alpha[x] = source[x].a;
        all &= source[x].a;
    }
    return all == 255;
}

class TPngReader
{
public:
    TPngReader(TIEGenericPngR& png, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
        : fPng(png)
        , fBitmap(bitmap)
        , fParams(params)
        , fProgress(progress)
    { }

    void ReadHeader();
    void ReadPixels();

private:
    void FillParams();
    void ReadColorMap();

    bool KeepsFormat() const; // no conversion to 24 bits
    void SetTransformations();
    TIEPixelFormat PixelFormat() const;
    bool PrepareImage();
    bool ReadRows(); // false: stopped
    void FinishInterlacedRows();
    uint8_t* RowTarget(int y);
    void FinishRow(int y);
    template <typename Sample> void SetTransparentLevel(int y, int level);
    void SetTransparentBits(int y, int level);
    void SetPaletteAlpha(int y);

    TIEGenericPngR& fPng;
    TIEBitmap& fBitmap;
    TIOParams& fParams;
    TProgressRec& fProgress;

    TIEPNGHeader fHeader;
    int fPasses = 1;
    bool fHasAlphaSamples = false;
    int fTransparentGray = -1; // for formats that keep their samples
    std::array<uint8_t, 256> fPaletteAlpha = {};
    bool fUsesPaletteAlpha = false;

    TIEBitmap* fAlpha = nullptr;
    bool fOpaque = true;
    TIEBitmap fInterlacedRows; // a row is complete only after the last pass
    std::vector<uint8_t> fRow;
};

void TPngReader::ReadHeader()
{
    fPng.Decomp_readInfo();
    fHeader = fPng.Decomp_getIHDR();
    fParams.PNG_Background = fPng.Decomp_getBackground(fParams.PNG_Background);
    FillParams();
    ReadColorMap();
}

void TPngReader::FillParams()
{
    constexpr int Samples[7] = { 1, 1, 3, 1, 2, 1, 4 }; // by colour type
    fParams.ImageCount = 1;
    fParams.Width = fParams.OriginalWidth = fHeader.Width;
    fParams.Height = fParams.OriginalHeight = fHeader.Height;
    fParams.BitsPerSample = fHeader.ColorType == iepngPalette ? 8 : fHeader.BitDepth;
    fParams.SamplesPerPixel = Samples[fHeader.ColorType];
    fParams.PNG_Interlaced = fHeader.Interlaced;
    fParams.UpdateDpi(fPng.Decomp_getXPixelsPerMeter() * 0.0254, fPng.Decomp_getYPixelsPerMeter() * 0.0254);
}

void TPngReader::ReadColorMap()
{
    fParams.ColorMap.clear();
    if (fHeader.ColorType != iepngPalette)
        return;
    std::array<TRGB, 256> colors;
    const int count = fPng.Decomp_getPalette(colors);
    fParams.ColorMap.assign(colors.begin(), colors.begin() + count);
}

bool TPngReader::KeepsFormat() const
{
    if (fHeader.ColorType == iepngGray && fHeader.BitDepth == 1)
        return true;
    return fParams.NativePixelFormat && fHeader.BitDepth >= 8
        && (fHeader.ColorType == iepngGray || fHeader.ColorType == iepngPalette);
}

void TPngReader::SetTransformations()
{
    if (KeepsFormat()) {
        fTransparentGray = fPng.Decomp_getTransparentGray();
        const std::span<const uint8_t> alpha = fPng.Decomp_getTRNS();
        fUsesPaletteAlpha = fHeader.ColorType == iepngPalette && !alpha.empty();
        fPaletteAlpha.fill(255);
        std::copy_n(alpha.begin(), std::min(alpha.size(), fPaletteAlpha.size()), fPaletteAlpha.begin());
        if (fHeader.BitDepth == 16)
            fPng.Decomp_setSwap();
    } else {
        if (fHeader.BitDepth < 8 || fHeader.ColorType == iepngPalette)
            fPng.Decomp_setExpand();
        if (fHeader.BitDepth == 16)
            fPng.Decomp_setStrip16();
        if (fHeader.ColorType == iepngGray || fHeader.ColorType == iepngGrayAlpha)
            fPng.Decomp_setGrayToRGB();
        fPng.Decomp_setBGR();
        fPng.Decomp_setTRNStoAlpha();
    }
    fPasses = fPng.Decomp_setInterlaceHandling();
    fPng.Decomp_readUpdateInfo();
    fHasAlphaSamples = fPng.Decomp_getChannels() == 4;
}

TIEPixelFormat TPngReader::PixelFormat() const
{
    if (!KeepsFormat())
        return ie24RGB;
    if (fHeader.ColorType == iepngPalette)
        return ie8p;
    return fHeader.BitDepth == 1 ? ie1g : fHeader.BitDepth == 8 ? ie8g : ie16g;
}

bool TPngReader::PrepareImage()
{
    const bool hasAlpha = fHasAlphaSamples || fTransparentGray >= 0 || fUsesPaletteAlpha;
    if (hasAlpha && !IEClaimDecoded(fHeader.Width, fHeader.Height, 8, fProgress))
        return false;
    fBitmap.RemoveAlphaChannel();
    if (!fBitmap.Allocate(fHeader.Width, fHeader.Height, PixelFormat()))
        return fProgress.AbortNoMemory();
    if (fBitmap.PixelFormat() == ie8p) {
        fBitmap.SetPalette(fParams.ColorMap);
        fBitmap.SetPaletteUsed(256);
    }
    if (hasAlpha) {
        fAlpha = &fBitmap.AlphaChannel();
        fAlpha->SetFull(false);
    }
    if (fHasAlphaSamples && fPasses == 1)
        fRow.resize(size_t(fHeader.Width) * 4);
    else if (fHasAlphaSamples && !fInterlacedRows.Allocate(fHeader.Width, fHeader.Height, ie32RGB))
        return fProgress.AbortNoMemory();
    return true;
}

uint8_t* TPngReader::RowTarget(int y)
{
    if (!fHasAlphaSamples)
        return fBitmap.Scanline(y);
    return fPasses == 1 ? fRow.data() : fInterlacedRows.Scanline(y);
}

template <typename Sample> void TPngReader::SetTransparentLevel(int y, int level)
{
    const Sample* samples = fBitmap.Scanline<Sample>(y);
    uint8_t* alpha = fAlpha->Scanline(y);
    for (int x = 0; x < fHeader.Width; x++)
        alpha[x] = samples[x] == level ? 0 : 255;
}

void TPngReader::SetTransparentBits(int y, int level)
{
    const uint8_t* bits = fBitmap.Scanline(y);
    uint8_t* alpha = fAlpha->Scanline(y);
    for (int x = 0; x < fHeader.Width; x++)
        alpha[x] = (bits[x >> 3] >> (7 - (x & 7)) & 1) == level ? 0 : 255;
}

void TPngReader::SetPaletteAlpha(int y)
{
    const uint8_t* indexes = fBitmap.Scanline(y);
    uint8_t* alpha = fAlpha->Scanline(y);
    for (int x = 0; x < fHeader.Width; x++)
        alpha[x] = fPaletteAlpha[indexes[x]];
}

void TPngReader::FinishRow(int y)
{
    if (!fAlpha)
        return;
    if (fHasAlphaSamples)
        fOpaque &= SplitAlpha(reinterpret_cast<const TRGBA*>(RowTarget(y)), fBitmap.Scanline<TRGB>(y),
            fAlpha->Scanline(y), fHeader.Width);
    else if (fUsesPaletteAlpha)
        SetPaletteAlpha(y);
    else if (fHeader.BitDepth == 1)
        SetTransparentBits(y, fTransparentGray);
    else if (fHeader.BitDepth == 8)
        SetTransparentLevel<uint8_t>(y, fTransparentGray);
    else
        SetTransparentLevel<uint16_t>(y, fTransparentGray);
}

// What came before the last pass, when that one was not reached.
void TPngReader::FinishInterlacedRows()
{
    if (fPasses > 1)
        for (int y = 0; y < fHeader.Height; y++)
            FinishRow(y);
}

bool TPngReader::ReadRows()
{
    fProgress.Start(fHeader.Height * fPasses);
    for (int pass = 0; pass < fPasses; pass++) {
        for (int y = 0; y < fHeader.Height; y++) {
            fPng.Decomp_readRow(RowTarget(y));
            if (pass == fPasses - 1)
                FinishRow(y);
            if (!fProgress.Step(pass * fHeader.Height + y + 1))
                return false;
        }
    }
    return true;
}

void TPngReader::ReadPixels()
{
    if (!IEClaimDecoded(fHeader.Width, fHeader.Height, IEBitsPerPixel(PixelFormat()), fProgress))
        return;
    fPng.Decomp_inflate();
    SetTransformations(); // the library takes memory for its rows
    if (!PrepareImage())
        return;
    bool complete = false;
    try {
        complete = ReadRows();
    } catch (const EIEPngException&) {
        fProgress.AbortDamaged("its pixels are incomplete");
    }
    if (complete) {
        if (fHasAlphaSamples && fOpaque)
            fAlpha->SetFull(true);
        try {
            fPng.Decomp_readEnd();
        } catch (const EIEPngException&) {
            // The picture is complete.
        }
    } else {
        FinishInterlacedRows();
    }
    IEFinishColors(fBitmap, fParams);
    if (fParams.EnableAdjustOrientation)
        IETurnUpright(fBitmap, fParams);
}

std::unique_ptr<TIEGenericPngR> CreateReader()
{
    return IEIOSettings().ActivePNGEngine == ieenNone ? nullptr : IECreateNativePngR();
}

} // namespace

void ReadPNGStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    const TIEBudgetScope budget(stream, progress);
    const std::unique_ptr<TIEGenericPngR> png = CreateReader();
    if (!png || !png->Decomp_create(stream)) {
        png ? progress.AbortNoMemory() : progress.AbortUnsupported("its engine is switched off");
        return;
    }
    try {
        IEReadPNGMetaChunks(stream, params);
        TPngReader reader(*png, bitmap, params, progress);
        reader.ReadHeader();
        if (!paramsOnly)
            reader.ReadPixels();
    } catch (const EIEPngException&) {
        progress.AbortDamaged("its header can't be read");
    }
}

bool IsPNGStream(QIODevice& stream)
{
    constexpr char Signature[] = "\x89PNG";
    return IEIOSettings().ActivePNGEngine != ieenNone && stream.peek(4) == QByteArrayView(Signature, 4);
}
