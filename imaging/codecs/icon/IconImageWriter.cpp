#include "imaging/codecs/icon/IconImageWriter.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/quantizer/Quantizer.h"
#include "imaging/codecs/bmp/BmpHeader.h"
#include "imaging/codecs/png/PngCodec.h"
#include "imaging/io/params/IOParams.h"
#include "platform/ByteReader.h"

#include <QIODevice>

#include <vector>

namespace {

void WritePng(QIODevice& stream, const TIEBitmap& bitmap, int bits, const TIOParams& params, TProgressRec& progress)
{
    TIOParams png;
    png.DpiX = params.DpiX;
    png.DpiY = params.DpiY;
    png.BitsPerSample = std::min(bits, 8);
    png.SamplesPerPixel = bits <= 8 ? 1 : bits / 8;
    png.PNG_Filter = ioPNG_FILTER_ALL;
    TProgressRec quiet = progress;
    quiet.OnProgress = {};
    WritePNGStream(stream, bitmap, png, quiet);
}

class TBareBitmapWriter
{
public:
    TBareBitmapWriter(QIODevice& stream, const TIEBitmap& bitmap, const TIEIconImageForm& form, const TIOParams& params,
        TProgressRec& progress)
        : fStream(stream)
        , fSource(bitmap)
        , fForm(form)
        , fParams(params)
        , fProgress(progress)
    { }

    void Write();

private:
    const TIEBitmap& Converted(TIEPixelFormat format);
    void MakeIndexes();
    void MakeIndexRow(int y);

    void Put(const void* data, qint64 size) { IECheckedWrite(fStream, data, size, fProgress); }
    void PutHeader();
    void PutColors();
    void PutPalette();
    void PutMask();

    QIODevice& fStream;
    const TIEBitmap& fSource;
    const TIEIconImageForm& fForm;
    const TIOParams& fParams;
    TProgressRec& fProgress;

    const int fThreshold = IEGlobalSettings().DefaultAlphaThreshold;
    TIEBitmap fCopy;
    const TIEBitmap* fColors = nullptr;
    std::vector<TRGB> fPalette;
    std::unique_ptr<TIEQuantizer> fQuantizer;
    std::vector<uint8_t> fAlpha;
    std::vector<uint8_t> fIndexes;
};

const TIEBitmap& TBareBitmapWriter::Converted(TIEPixelFormat format)
{
    if (fSource.PixelFormat() == format)
        return fSource;
    fCopy = fSource;
    if (!fCopy.SetPixelFormat(format))
        fProgress.AbortNoMemory();
    return fCopy;
}

// An image with a palette of its own keeps it where that is short enough.
void TBareBitmapWriter::MakeIndexes()
{
    const size_t count = size_t(1) << fForm.Bits;
    fPalette.assign(count, {});
    if (fSource.PixelFormat() == ie8p && size_t(fSource.PaletteUsed()) <= count) {
        fColors = &fSource;
        std::copy_n(fSource.Palette().begin(), count, fPalette.begin());
        return;
    }
    fColors = &Converted(ie24RGB);
    const std::span<TRGB> colors = std::span(fPalette).subspan(fForm.ReserveIndex ? 1 : 0);
    fQuantizer = std::make_unique<TIEQuantizer>(*fColors, colors, int(colors.size()));
}

void TBareBitmapWriter::MakeIndexRow(int y)
{
    const int width = fColors->Width();
    if (!fQuantizer) {
        std::copy_n(fColors->Scanline(y), width, fIndexes.begin());
        return;
    }
    fQuantizer->GetRGBIndexes(fColors->Scanline<TRGB>(y), fIndexes.data(), width);
    if (!fForm.ReserveIndex)
        return;
    fSource.CopyAlphaRow(y, fAlpha.data());
    for (size_t x = 0; x < fAlpha.size(); x++)
        fIndexes[x] = fAlpha[x] < fThreshold ? 0 : fIndexes[x] + 1;
}

void TBareBitmapWriter::PutHeader()
{
    const auto perMetre = [](int dpi) { return uint32_t(std::lround(std::max(dpi, 0) / 0.0254)); };
    const int width = fSource.Width(), height = fSource.Height();
    uint8_t header[40] = {};
    IEStoreLE32(header, sizeof(header));
    IEStoreLE32(header + 4, uint32_t(width));
    IEStoreLE32(header + 8, uint32_t(height) * 2); // colours and mask
    IEStoreLE16(header + 12, 1);
    IEStoreLE16(header + 14, uint16_t(fForm.Bits));
    if (fForm.Bits <= 8)
        IEStoreLE32(header + 20, uint32_t(height * (IEBMPRowLength(width, fForm.Bits) + IEBMPRowLength(width, 1))));
    IEStoreLE32(header + 24, perMetre(fParams.DpiX));
    IEStoreLE32(header + 28, perMetre(fParams.DpiY));
    Put(header, sizeof(header));
}

void TBareBitmapWriter::PutPalette()
{
    for (const TRGB color : fPalette) {
        const uint8_t entry[4] = { color.b, color.g, color.r, 0 };
        Put(entry, sizeof(entry));
    }
}

void TBareBitmapWriter::PutColors()
{
    const int width = fSource.Width();
    const size_t stride = size_t(IEBMPRowLength(width, fForm.Bits));
    std::vector<uint8_t> row(stride);
    for (int y = fSource.Height() - 1; y >= 0; y--) {
        std::fill(row.begin(), row.end(), uint8_t(0));
        if (fForm.Bits <= 8 && fForm.Bits > 1)
            MakeIndexRow(y);
        switch (fForm.Bits) {
        case 4:
            for (int x = 0; x < width; x++)
                row[size_t(x / 2)] |= uint8_t(x & 1 ? fIndexes[size_t(x)] & 15 : fIndexes[size_t(x)] << 4);
            break;
        case 8:
            std::copy_n(fIndexes.begin(), width, row.begin());
            break;
        case 32:
            fSource.CopyAlphaRow(y, fAlpha.data());
            for (int x = 0; x < width; x++) {
                const TRGB color = fColors->Scanline<TRGB>(y)[x];
                const uint8_t pixel[4] = { color.b, color.g, color.r, fAlpha[size_t(x)] };
                std::copy_n(pixel, 4, &row[size_t(x) * 4]);
            }
            break;
        default:
            std::copy_n(fColors->Scanline(y), (width * fForm.Bits + 7) / 8, row.begin());
        }
        Put(row.data(), qint64(stride));
    }
}

void TBareBitmapWriter::PutMask()
{
    std::vector<uint8_t> row(size_t(IEBMPRowLength(fSource.Width(), 1)));
    for (int y = fSource.Height() - 1; y >= 0; y--) {
        std::fill(row.begin(), row.end(), uint8_t(0));
        fSource.CopyAlphaRow(y, fAlpha.data());
        for (size_t x = 0; x < fAlpha.size(); x++)
            if (fAlpha[x] < fThreshold)
                row[x / 8] |= uint8_t(0x80 >> x % 8);
        Put(row.data(), qint64(row.size()));
    }
}

void TBareBitmapWriter::Write()
{
    fAlpha.resize(size_t(fSource.Width()));
    fIndexes.resize(size_t(fSource.Width()));
    if (fForm.Bits == 1) {
        fColors = &Converted(ie1g);
        fPalette = { { 0, 0, 0 }, { 255, 255, 255 } };
    } else if (fForm.Bits <= 8) {
        MakeIndexes();
    } else {
        fColors = &Converted(ie24RGB);
    }
    if (fProgress.Aborted())
        return;
    PutHeader();
    PutPalette();
    PutColors();
    PutMask();
}

} // namespace

void IEWriteIconImage(QIODevice& stream, const TIEBitmap& bitmap, const TIEIconImageForm& form, const TIOParams& params,
    TProgressRec& progress)
{
    if (form.AsPng)
        WritePng(stream, bitmap, form.Bits, params, progress);
    else
        TBareBitmapWriter(stream, bitmap, form, params, progress).Write();
}
