#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/quantizer/Quantizer.h"
#include "imaging/codecs/bmp/BmpCodec.h"
#include "imaging/codecs/bmp/BmpHeader.h"
#include "imaging/codecs/bmp/BmpRunLength.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/processing/pixels/TwoColors.h"
#include "platform/ByteReader.h"

#include <QIODevice>

#include <vector>

namespace {

constexpr int FileHeaderSize = 14;

class TBmpWriter
{
public:
    TBmpWriter(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
        : fStream(stream)
        , fBitmap(&bitmap)
        , fParams(params)
        , fProgress(progress)
    { }

    void Write();

private:
    using TRowMaker = const uint8_t* (TBmpWriter::*)(int y);

    void FlattenAlpha();
    int ChooseBits() const;
    void PlanRows();
    void PlanOneBit();
    void PlanIndexes();
    bool IndexesFit() const;
    void UseCopy(TIEPixelFormat format);

    bool IsCore() const { return fParams.BMP_Version == ioBMP_BMOS2V1; }
    bool IsRunLength() const;
    uint32_t InfoHeaderSize() const { return IsCore() ? 12 : fParams.BMP_Version == ioBMP_BMOS2V2 ? 64 : 40; }
    void Put(const void* data, qint64 size) { IECheckedWrite(fStream, data, size, fProgress); }
    void PutHeaders(uint32_t totalSize, uint32_t pixelOffset, uint32_t pixelSize);
    void PutPalette();
    void PutRows();

    const uint8_t* StoredRow(int y) { return fBitmap->Scanline(y); }
    const uint8_t* QuantizedRow(int y);
    const uint8_t* PackedRow(const uint8_t* indexes);
    const uint8_t* RowWithAlpha(int y);

    QIODevice& fStream;
    const TIEBitmap* fBitmap;
    TIOParams& fParams;
    TProgressRec& fProgress;

    std::unique_ptr<TIEBitmap> fCopy;
    int fBits = 24;
    TRowMaker fMaker = &TBmpWriter::StoredRow;
    std::unique_ptr<TIEQuantizer> fQuantizer;
    std::vector<uint8_t> fRow;
    std::vector<uint8_t> fPacked;
};

void TBmpWriter::UseCopy(TIEPixelFormat format)
{
    auto copy = std::make_unique<TIEBitmap>(*fBitmap);
    if (!copy->SetPixelFormat(format))
        throw EIEException("Error on creating BMP");
    fCopy = std::move(copy);
    fBitmap = fCopy.get();
}

void TBmpWriter::FlattenAlpha()
{
    const bool keepsIt = fParams.BMP_HandleTransparency && ChooseBits() == 32;
    if (keepsIt || !fBitmap->HasAlphaChannel(true))
        return;
    fCopy = std::make_unique<TIEBitmap>(*fBitmap);
    fCopy->RemoveAlphaChannel(true, clWhite);
    fBitmap = fCopy.get();
}

int TBmpWriter::ChooseBits() const
{
    if (fParams.BitsPerSample == 1 || fParams.BitsPerSample == 4)
        return fParams.BitsPerSample;
    if (fParams.SamplesPerPixel == 1)
        return 8;
    return fBitmap->HasAlphaChannel(true) ? 32 : 24;
}

bool TBmpWriter::IsRunLength() const
{
    return fParams.BMP_Compression == ioBMP_RLE && !IsCore() && (fBits == 4 || fBits == 8);
}

void TBmpWriter::PlanOneBit()
{
    TRGB colors[2] = { { 0, 0, 0 }, { 255, 255, 255 } };
    if (fBitmap->PixelFormat() != ie1g) {
        if (auto bits = IEGetTwoColorBitmap(*fBitmap, colors[0], colors[1])) {
            fCopy = std::move(bits);
            fBitmap = fCopy.get();
        } else {
            UseCopy(ie1g);
            colors[0] = { 0, 0, 0 };
            colors[1] = { 255, 255, 255 };
        }
    }
    fParams.ColorMap.assign(colors, colors + 2);
}

// Can the image's own indexes be stored?
bool TBmpWriter::IndexesFit() const
{
    if (fBitmap->PixelFormat() != ie8p || fBits == 8)
        return fBitmap->PixelFormat() == ie8p;
    uint8_t all = 0;
    for (int y = 0; y < fBitmap->Height(); y++)
        for (int x = 0; x < fBitmap->Width(); x++)
            all |= fBitmap->Scanline(y)[x];
    return all < 16;
}

void TBmpWriter::PlanIndexes()
{
    const size_t count = size_t(1) << fBits;
    fParams.ColorMap.assign(count, {});
    if (IndexesFit()) {
        std::copy_n(fBitmap->Palette().begin(), count, fParams.ColorMap.begin());
    } else if (fBits == 8 && fBitmap->PixelFormat() == ie8g) {
        for (size_t i = 0; i < count; i++)
            fParams.ColorMap[i] = { uint8_t(i), uint8_t(i), uint8_t(i) };
    } else {
        if (fBitmap->PixelFormat() != ie24RGB)
            UseCopy(ie24RGB);
        fQuantizer = std::make_unique<TIEQuantizer>(*fBitmap, fParams.ColorMap, int(count));
        fMaker = &TBmpWriter::QuantizedRow;
    }
}

void TBmpWriter::PlanRows()
{
    if (fBits == 1) {
        PlanOneBit();
    } else if (fBits <= 8) {
        PlanIndexes();
    } else if (fBits == 32) {
        if (fBitmap->PixelFormat() != ie24RGB)
            UseCopy(ie24RGB);
        fMaker = &TBmpWriter::RowWithAlpha;
    } else if (fBits == 24 && fBitmap->PixelFormat() != ie24RGB) {
        UseCopy(ie24RGB);
    }
}

const uint8_t* TBmpWriter::QuantizedRow(int y)
{
    fQuantizer->GetRGBIndexes(fBitmap->Scanline<TRGB>(y), fRow.data(), fBitmap->Width());
    return fRow.data();
}

// Many programs ignore the fourth byte: they get white where nothing is to be seen.
const uint8_t* TBmpWriter::RowWithAlpha(int y)
{
    const TRGB* colors = fBitmap->Scanline<TRGB>(y);
    fPacked.resize(size_t(fBitmap->Width()));
    fBitmap->CopyAlphaRow(y, fPacked.data());
    TRGBA* row = reinterpret_cast<TRGBA*>(fRow.data());
    for (int x = 0; x < fBitmap->Width(); x++)
        row[x] = fPacked[size_t(x)] ? TRGBA { colors[x].b, colors[x].g, colors[x].r, fPacked[size_t(x)] }
                                    : TRGBA { 255, 255, 255, 0 };
    return fRow.data();
}

// Two indexes in each byte, the first in the high half.
const uint8_t* TBmpWriter::PackedRow(const uint8_t* indexes)
{
    fPacked.assign(size_t(IEBMPRowLength(fBitmap->Width(), 4)), 0);
    for (int x = 0; x < fBitmap->Width(); x++)
        fPacked[size_t(x / 2)] |= uint8_t(x & 1 ? indexes[x] & 15 : indexes[x] << 4);
    return fPacked.data();
}

void TBmpWriter::PutHeaders(uint32_t totalSize, uint32_t pixelOffset, uint32_t pixelSize)
{
    const auto perMetre = [](int dpi) { return uint32_t(std::lround(std::max(dpi, 0) / 0.0254)); };
    uint8_t header[FileHeaderSize + 64] = { 'B', 'M' };
    IEStoreLE32(header + 2, totalSize);
    IEStoreLE32(header + 10, pixelOffset);
    uint8_t* info = header + FileHeaderSize;
    IEStoreLE32(info, InfoHeaderSize());
    const uint16_t bits = uint16_t(totalSize ? fBits : 0);
    if (IsCore()) {
        IEStoreLE16(info + 4, uint16_t(fBitmap->Width()));
        IEStoreLE16(info + 6, uint16_t(fBitmap->Height()));
        IEStoreLE16(info + 8, 1);
        IEStoreLE16(info + 10, bits);
    } else {
        IEStoreLE32(info + 4, uint32_t(fBitmap->Width()));
        IEStoreLE32(info + 8, uint32_t(fBitmap->Height()));
        IEStoreLE16(info + 12, 1);
        IEStoreLE16(info + 14, bits);
        IEStoreLE32(info + 16, !IsRunLength() ? iebmpPlain : fBits == 4 ? iebmpRLE4 : iebmpRLE8);
        IEStoreLE32(info + 20, pixelSize);
        IEStoreLE32(info + 24, perMetre(fParams.DpiX));
        IEStoreLE32(info + 28, perMetre(fParams.DpiY));
        IEStoreLE32(info + 32, fBits <= 8 ? 1u << fBits : 0);
        IEStoreLE32(info + 36, fBits <= 24 ? 1u << fBits : 1);
    }
    Put(header, FileHeaderSize + InfoHeaderSize());
}

void TBmpWriter::PutPalette()
{
    const int entrySize = IsCore() ? 3 : 4;
    std::vector<uint8_t> entries;
    for (const TRGB color : fParams.ColorMap) {
        const uint8_t entry[4] = { color.b, color.g, color.r, 0 };
        entries.insert(entries.end(), entry, entry + entrySize);
    }
    Put(entries.data(), qint64(entries.size()));
}

void TBmpWriter::PutRows()
{
    const int width = fBitmap->Width(), height = fBitmap->Height();
    const int64_t stride = IEBMPRowLength(width, fBits);
    fRow.assign(size_t(width) * 4 + 4, 0);
    fProgress.Start(height);
    for (int k = 0; k < height; k++) {
        if (!fProgress.Step(k))
            return;
        const uint8_t* row = (this->*fMaker)(height - 1 - k);
        if (IsRunLength()) {
            const QByteArray codes = IEEncodeBMPRunLength({ row, size_t(width) }, fBits);
            Put(codes.constData(), codes.size());
        } else {
            Put(fBits == 4 ? PackedRow(row) : row, stride);
        }
    }
    constexpr uint8_t EndOfBitmap[2] = { 0, 1 };
    if (IsRunLength())
        Put(EndOfBitmap, 2);
}

void TBmpWriter::Write()
{
    FlattenAlpha();
    fBits = ChooseBits();
    if (IsCore() && (fBitmap->Width() > 0xFFFF || fBitmap->Height() > 0xFFFF)) {
        fProgress.AbortUnsupported("OS/2 bitmaps of more than 65,535 pixels a side");
        return;
    }
    PlanRows();

    // Without the sizes it is no valid file: they are filled in when all went well.
    const qint64 start = fStream.pos();
    PutHeaders(0, 0, 0);
    if (fBits <= 8)
        PutPalette();
    const qint64 pixels = fStream.pos();
    PutRows();
    if (fProgress.Aborted())
        return;
    const qint64 end = fStream.pos();
    if (end - start > 0xFFFFFFFF)
        fProgress.AbortUnsupported("BMP of more than 4 GiB");
    if (fProgress.Aborted() || !fStream.seek(start)) {
        IEAbortWriting(fStream, fProgress);
        return;
    }
    PutHeaders(uint32_t(end - start), uint32_t(pixels - start), uint32_t(end - pixels));
    if (!fStream.seek(end))
        IEAbortWriting(fStream, fProgress);
}

} // namespace

void WriteBMPStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    if (bitmap.IsEmpty())
        throw EIEException("Bitmap is invalid");
    TBmpWriter(stream, bitmap, params, progress).Write();
}
