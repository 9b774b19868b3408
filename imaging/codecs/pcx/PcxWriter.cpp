#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/quantizer/Quantizer.h"
#include "imaging/codecs/pcx/PcxCodec.h"
#include "imaging/codecs/pcx/PcxHeader.h"
#include "imaging/codecs/pcx/PcxRunLength.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/processing/pixels/TwoColors.h"

#include <QIODevice>

namespace {

class TWriter
{
public:
    TWriter(QIODevice& stream, const TIEBitmap& bitmap, const TIOParams& params, TProgressRec& progress)
        : fStream(stream)
        , fBitmap(&bitmap)
        , fProgress(progress)
    {
        fHeader.Version = params.PCX_Version;
        fHeader.RunLength = params.PCX_Compression == ioPCX_RLE;
        fHeader.Width = bitmap.Width();
        fHeader.Height = bitmap.Height();
        fHeader.DpiX = params.DpiX;
        fHeader.DpiY = params.DpiY;
        fHeader.Palette = {};
    }

    void Write(int bitsOfPixel)
    {
        Plan(bitsOfPixel);
        fHeader.LineSize = (fHeader.Width * fHeader.Bits + 7) / 8;
        fLine.resize(size_t(fHeader.LineSize));
        fHeader.LineSize += fHeader.LineSize % 2;
        uint8_t header[TIEPCXHeader::Size];
        fHeader.Write(header);
        IECheckedWrite(fStream, header, sizeof header, fProgress);
        fProgress.Start(fHeader.Height);
        for (int y = 0; y < fHeader.Height; y++) {
            if (!fProgress.Step(y))
                return;
            for (int plane = 0; plane < fHeader.Planes; plane++) {
                MakeLine(y, plane);
                PutLine();
            }
        }
        if (bitsOfPixel == 8)
            PutTrailingPalette();
    }

private:
    void Plan(int bitsOfPixel)
    {
        const bool isColor = bitsOfPixel == 24;
        fHeader.Bits = isColor ? 8 : bitsOfPixel;
        fHeader.Planes = isColor ? 3 : 1;
        fHeader.PaletteInfo = !isColor;
        if (bitsOfPixel == 1) {
            TakeBits();
        } else if (fBitmap->PixelFormat() != ie24RGB) {
            fCopy = *fBitmap;
            fCopy.SetPixelFormat(ie24RGB);
        }
        if (!fCopy.IsEmpty())
            fBitmap = &fCopy;
        if (bitsOfPixel == 4 || bitsOfPixel == 8)
            fQuantizer = std::make_unique<TIEQuantizer>(*fBitmap, fColors, 1 << bitsOfPixel);
        if (bitsOfPixel == 4)
            std::copy_n(fColors.begin(), 16, fHeader.Palette.begin());
    }

    void TakeBits()
    {
        if (fBitmap->PixelFormat() != ie1g) {
            if (const auto bits = IEGetTwoColorBitmap(*fBitmap, fHeader.Palette[0], fHeader.Palette[1])) {
                fCopy = std::move(*bits);
                return;
            }
            fCopy = *fBitmap;
            fCopy.SetPixelFormat(ie1g);
        }
        fHeader.Palette[0] = { 0, 0, 0 };
        fHeader.Palette[1] = { 255, 255, 255 };
    }

    void MakeLine(int y, int plane)
    {
        if (fHeader.Bits == 1) {
            std::copy_n(fBitmap->Scanline(y), fLine.size(), fLine.begin());
            return;
        }
        const TRGB* pixels = fBitmap->Scanline<TRGB>(y);
        if (fHeader.Planes == 3) {
            const auto channel = plane == 0 ? &TRGB::r : plane == 1 ? &TRGB::g : &TRGB::b;
            std::transform(pixels, pixels + fHeader.Width, fLine.begin(), [=](TRGB color) { return color.*channel; });
        } else if (fHeader.Bits == 8) {
            fQuantizer->GetRGBIndexes(pixels, fLine.data(), fHeader.Width);
        } else {
            std::ranges::fill(fLine, uint8_t(0));
            for (int x = 0; x < fHeader.Width; x++)
                fLine[size_t(x / 2)] |= uint8_t(fQuantizer->GetRGBIndex(pixels[x]) << (x & 1 ? 0 : 4));
        }
    }

    void PutLine()
    {
        fOutput.clear();
        if (fHeader.RunLength) {
            IEEncodePCXLine(fLine, fOutput);
        } else {
            fOutput.append(reinterpret_cast<const char*>(fLine.data()), qsizetype(fLine.size()));
            fOutput.resize(fHeader.LineSize, '\0');
        }
        IECheckedWrite(fStream, fOutput.constData(), fOutput.size(), fProgress);
    }

    void PutTrailingPalette()
    {
        constexpr char Mark = 12;
        QByteArray palette(1, Mark);
        for (const TRGB color : fColors)
            palette.append(char(color.r)).append(char(color.g)).append(char(color.b));
        IECheckedWrite(fStream, palette.constData(), palette.size(), fProgress);
    }

    QIODevice& fStream;
    const TIEBitmap* fBitmap;
    TProgressRec& fProgress;
    TIEPCXHeader fHeader;
    TIEBitmap fCopy;
    std::array<TRGB, 256> fColors;
    std::unique_ptr<TIEQuantizer> fQuantizer;
    std::vector<uint8_t> fLine; // of one plane
    QByteArray fOutput;
};

} // namespace

void WritePCXStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    if (bitmap.IsEmpty())
        throw EIEException("Bitmap is invalid");
    params.SamplesPerPixel = std::min(params.SamplesPerPixel, 3);
    const int bits = params.BitsPerSample == 1 ? 1 : params.BitsPerSample * params.SamplesPerPixel;
    const bool isKnown = bits == 1 || bits == 4 || bits == 8 || bits == 24;
    constexpr int LongestSide = 0xFFFE; // the length of a row is even and has 16 bits
    if (isKnown && std::max(bitmap.Width(), bitmap.Height()) <= LongestSide)
        TWriter(stream, bitmap, params, progress).Write(bits);
    else
        progress.AbortUnsupported(isKnown ? "PCX of more than 65,534 pixels a side" : "PCX of this bit depth");
}
