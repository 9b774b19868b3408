#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/quantizer/Quantizer.h"
#include "imaging/codecs/tga/TgaCodec.h"
#include "imaging/codecs/tga/TgaExtension.h"
#include "imaging/codecs/tga/TgaHeader.h"
#include "imaging/codecs/tga/TgaRunLength.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/processing/pixels/TwoColors.h"

#include <QIODevice>

namespace {

class TWriter
{
public:
    TWriter(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
        : fStream(stream)
        , fBitmap(&bitmap)
        , fParams(params)
        , fProgress(progress)
    { }

    void Write();

private:
    int ChooseDepth() const;
    bool IsBlackAndWhite() const { return fParams.SamplesPerPixel == 1 && fParams.BitsPerSample == 1; }
    void Plan();
    void PutHeader();
    void MakeRow(int y);
    void MakeGraysOfBits(const uint8_t* bits);
    void MakeIndexes(const TRGB* pixels);
    void MakeColorsWithAlpha(const TRGB* pixels, int y);
    void Put(const void* data, qint64 size) { IECheckedWrite(fStream, data, size, fProgress); }

    QIODevice& fStream;
    const TIEBitmap* fBitmap;
    TIOParams& fParams;
    TProgressRec& fProgress;
    TIETGAHeader fHeader;
    TIEBitmap fCopy;
    std::unique_ptr<TIEQuantizer> fQuantizer;
    std::vector<uint8_t> fRow;
};

int TWriter::ChooseDepth() const
{
    if (fParams.SamplesPerPixel != 1)
        return fBitmap->HasAlphaChannel(true) ? 32 : 24;
    return fParams.BitsPerSample == 4 ? 4 : 8; // hardly any program reads single bits
}

void TWriter::Plan()
{
    fHeader.Depth = ChooseDepth();
    fHeader.Width = fBitmap->Width();
    fHeader.Height = fBitmap->Height();
    fHeader.X = fParams.TGA_XPos;
    fHeader.Y = fParams.TGA_YPos;
    fParams.TGA_Compressed = fParams.TGA_Compressed && (fHeader.Depth == 8 || fHeader.Depth == 24);
    fHeader.RunLength = fParams.TGA_Compressed;
    if (IsBlackAndWhite() && fBitmap->PixelFormat() != ie1g) {
        TRGB dark, light;
        fCopy = std::move(*IEMake1BitBitmap(*fBitmap, dark, light));
        fBitmap = &fCopy;
    } else if (!IsBlackAndWhite() && fBitmap->PixelFormat() != ie24RGB) {
        fCopy = *fBitmap;
        fCopy.SetPixelFormat(ie24RGB);
        fBitmap = &fCopy;
    }
    if (fHeader.Depth == 32) {
        fHeader.AlphaBits = 8;
    } else if (IsBlackAndWhite()) {
        fHeader.Type = TIETGAHeader::Gray;
    } else if (fHeader.Depth <= 8) {
        const bool isGray = fHeader.Depth == 8 && fParams.TGA_GrayLevel;
        fHeader.Type = isGray ? TIETGAHeader::Gray : TIETGAHeader::Mapped;
        fHeader.HasColorMap = !isGray;
        fHeader.ColorCount = 1 << fHeader.Depth;
        fHeader.ColorBits = 24;
        if (!isGray) {
            fParams.ColorMap.assign(size_t(fHeader.ColorCount), {});
            fQuantizer = std::make_unique<TIEQuantizer>(*fBitmap, fParams.ColorMap, fHeader.ColorCount);
        }
    }
    fRow.resize(fHeader.BytesOfRow());
}

void TWriter::PutHeader()
{
    constexpr qsizetype LongestText = 254;
    const QByteArray text = fParams.TGA_Descriptor.left(LongestText);
    fHeader.TextLength = int(text.size()) + 1;
    uint8_t header[TIETGAHeader::Size];
    fHeader.Write(header);
    Put(header, sizeof header);
    Put(text.constData(), text.size() + 1); // with its zero
    if (fHeader.HasColorMap)
        Put(fParams.ColorMap.data(), qint64(fParams.ColorMap.size() * sizeof(TRGB)));
}

void TWriter::MakeGraysOfBits(const uint8_t* bits)
{
    for (size_t x = 0; x < fRow.size(); x++)
        fRow[x] = bits[x / 8] << x % 8 & 0x80 ? 255 : 0;
}

void TWriter::MakeIndexes(const TRGB* pixels)
{
    const int width = fHeader.Width;
    if (!fQuantizer) {
        std::transform(pixels, pixels + width, fRow.begin(),
            [](TRGB color) { return uint8_t(IEGlobalSettings().RGBToGray(color)); });
    } else if (fHeader.Depth == 8) {
        fQuantizer->GetRGBIndexes(pixels, fRow.data(), width);
    } else {
        std::ranges::fill(fRow, uint8_t(0));
        for (int x = 0; x < width; x++)
            fRow[size_t(x / 2)] |= uint8_t(fQuantizer->GetRGBIndex(pixels[x]) << (x & 1 ? 0 : 4));
    }
}

void TWriter::MakeColorsWithAlpha(const TRGB* pixels, int y)
{
    std::vector<uint8_t> alpha(size_t(fHeader.Width));
    fBitmap->CopyAlphaRow(y, alpha.data());
    TRGBA* const row = reinterpret_cast<TRGBA*>(fRow.data());
    for (size_t x = 0; x < alpha.size(); x++)
        row[x] = { pixels[x].b, pixels[x].g, pixels[x].r, alpha[x] };
}

void TWriter::MakeRow(int y)
{
    const TRGB* const pixels = fBitmap->Scanline<TRGB>(y);
    if (IsBlackAndWhite())
        MakeGraysOfBits(fBitmap->Scanline(y));
    else if (fHeader.Depth == 32)
        MakeColorsWithAlpha(pixels, y);
    else if (fHeader.Depth == 4 || fHeader.Depth == 8)
        MakeIndexes(pixels);
    else
        std::copy_n(fBitmap->Scanline(y), fRow.size(), fRow.begin());
}

void TWriter::Write()
{
    const qint64 start = fStream.pos();
    Plan();
    PutHeader();
    fProgress.Start(fHeader.Height);
    for (int y = 0; y < fHeader.Height; y++) {
        MakeRow(y);
        if (fHeader.RunLength) {
            QByteArray packets;
            IEEncodeTGARow(fRow, fHeader.BytesOfUnit(), packets);
            Put(packets.constData(), packets.size());
        } else {
            Put(fRow.data(), qint64(fRow.size()));
        }
        if (!fProgress.Step(y + 1))
            return;
    }
    const qint64 position = fStream.pos() - start;
    const QByteArray extension = IEMakeTGAExtension(fParams, unsigned(position));
    if (position <= 0xFFFFFFFF)
        Put(extension.constData(), extension.size());
}

} // namespace

void WriteTGAStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    if (bitmap.IsEmpty())
        throw EIEException("Bitmap is invalid");
    if (bitmap.Width() > 0xFFFF || bitmap.Height() > 0xFFFF)
        progress.AbortUnsupported("TGA of more than 65,535 pixels a side");
    else
        TWriter(stream, bitmap, params, progress).Write();
}
