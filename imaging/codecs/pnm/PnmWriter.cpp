#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/codecs/pnm/PnmCodec.h"
#include "imaging/io/metadata/RowColors.h"
#include "imaging/io/params/IOParams.h"
#include "platform/ByteReader.h"

#include <QIODevice>

namespace {

// What the file holds, and the bitmap that its rows are made from.
struct TForm
{
    const char* Magic;
    const char* Maximum;
    TIEPixelFormat Source;
    int BitsOfPixel;
    void (*MakeRow)(const TIEBitmap& bitmap, int y, std::vector<uint8_t>& row);
};

void MakeBits(const TIEBitmap& bitmap, int y, std::vector<uint8_t>& row)
{
    std::transform(bitmap.Scanline(y), bitmap.Scanline(y) + row.size(), row.begin(),
        [](uint8_t bits) { return uint8_t(~bits); }); // there 1 is black
}

void MakeGray(const TIEBitmap& bitmap, int y, std::vector<uint8_t>& row)
{
    ConvertColorFunction(bitmap.Scanline(y), iecmsBGR, row.data(), iecmsGray8, bitmap.Width(), nullptr);
}

void CopyGray(const TIEBitmap& bitmap, int y, std::vector<uint8_t>& row)
{
    std::copy_n(bitmap.Scanline(y), row.size(), row.begin());
}

void MakeColors(const TIEBitmap& bitmap, int y, std::vector<uint8_t>& row)
{
    const TRGB* pixels = bitmap.Scanline<TRGB>(y);
    for (size_t x = 0; x < size_t(bitmap.Width()); x++) {
        row[x * 3] = pixels[x].r;
        row[x * 3 + 1] = pixels[x].g;
        row[x * 3 + 2] = pixels[x].b;
    }
}

void MakeWideColors(const TIEBitmap& bitmap, int y, std::vector<uint8_t>& row)
{
    const uint16_t* samples = bitmap.Scanline<uint16_t>(y);
    for (size_t i = 0; i < row.size() / 2; i++)
        IEStoreBE16(&row[i * 2], samples[i]);
}

void WidenColors(const TIEBitmap& bitmap, int y, std::vector<uint8_t>& row)
{
    const TRGB* pixels = bitmap.Scanline<TRGB>(y);
    for (size_t x = 0; x < size_t(bitmap.Width()); x++) {
        row[x * 6] = row[x * 6 + 1] = pixels[x].r;
        row[x * 6 + 2] = row[x * 6 + 3] = pixels[x].g;
        row[x * 6 + 4] = row[x * 6 + 5] = pixels[x].b;
    }
}

TForm ChooseForm(TIEPixelFormat format, const TIOParams& params)
{
    const bool single = params.SamplesPerPixel == 1;
    if (format == ie1g || (single && params.BitsPerSample == 1))
        return { "P4 ", "", ie1g, 1, MakeBits };
    if (format == ie8g)
        return { "P5 ", " 255", ie8g, 8, CopyGray };
    if (single && params.BitsPerSample == 8)
        return { "P5 ", " 255", ie24RGB, 8, MakeGray };
    if (format == ie16g && single)
        return { "P5 ", " 65535", ie16g, 16, MakeWideColors };
    if (format == ie48RGB)
        return { "P6 ", " 65535", ie48RGB, 48, MakeWideColors };
    if (params.BitsPerSample == 16)
        return { "P6 ", " 65535", ie24RGB, 48, WidenColors };
    return { "P6 ", " 255", ie24RGB, 24, MakeColors };
}

QByteArray Header(const TForm& form, const TIEBitmap& bitmap, const TIOParams& params)
{
    QByteArray header = form.Magic;
    for (const QString& comment : params.PXM_Comments)
        header += "\n# " + QString(comment).replace(u'\n', u' ').replace(u'\r', u' ').toUtf8() + '\n';
    return header + QByteArray::number(bitmap.Width()) + ' ' + QByteArray::number(bitmap.Height()) + form.Maximum
        + '\n';
}

} // namespace

void WritePXMStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    if (bitmap.IsEmpty())
        throw EIEException("Bitmap is invalid");
    const TForm form = ChooseForm(bitmap.PixelFormat(), params);
    TIEBitmap converted;
    const bool isReady = bitmap.PixelFormat() == form.Source;
    if (!isReady) {
        converted = bitmap;
        converted.SetPixelFormat(form.Source);
    }
    const TIEBitmap& source = isReady ? bitmap : converted;
    const QByteArray header = Header(form, source, params);
    IECheckedWrite(stream, header.constData(), header.size(), progress);
    std::vector<uint8_t> row((size_t(source.Width()) * size_t(form.BitsOfPixel) + 7) / 8);
    progress.Start(source.Height());
    for (int y = 0; y < source.Height(); y++) {
        form.MakeRow(source, y, row);
        if (!IECheckedWrite(stream, row.data(), qint64(row.size()), progress) || !progress.Step(y + 1))
            return;
    }
}
