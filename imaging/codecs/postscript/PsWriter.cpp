#include "imaging/codecs/postscript/PsWriter.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/codecs/fax/Fax.h"
#include "imaging/codecs/jpeg/JpegCodec.h"
#include "imaging/codecs/postscript/PsFilters.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/params/Resolution.h"
#include "imaging/io/registry/Formats.h"

#include <QBuffer>
#include <QLocale>

namespace {

// What tells an interpreter how to read the pixels, and the pixels.
struct TImageData
{
    QByteArrayList Source;
    QByteArray Encoded;
    qint64 Count = 0; // of characters that hold data

    void Add(QByteArrayView data) { Count += IEASCII85Encode(data, Encoded); }
};

// What could end the comment or isn't plain text is left out.
QByteArray TitleText(const QByteArray& title)
{
    constexpr qsizetype Longest = 200;
    QByteArray text;
    for (const char c : title.left(Longest))
        if (c >= ' ' && c <= '~')
            text += c;
    return text;
}

TImageData EncodeBits(const TIEBitmap& bitmap, TIOPSCompression compression, TProgressRec& progress)
{
    const int width = bitmap.Width(), height = bitmap.Height(), rowSize = (width + 7) / 8;
    TImageData data;
    QBuffer codes;
    codes.open(QIODevice::WriteOnly);
    progress.Start(height);
    if (compression == ioPS_RLE) {
        for (int y = 0; y < height && progress.Step(y); y++)
            codes.write(bitmap.Scanline<char>(y), rowSize);
        data.Source += "currentfile /ASCII85Decode filter /RunLengthDecode filter";
        data.Add(IERunLengthEncode(codes.data()));
        return data;
    }
    // White pixels go in and come out as 1.
    const bool isGroup3 = compression == ioPS_G3FAX2D;
    TIECCITTEncoder encoder(codes, progress, width, isGroup3 ? ieccG32D : ieccG4);
    for (int y = 0; y < height && progress.Step(y); y++)
        encoder.EncodeRow(bitmap.Scanline(y));
    encoder.Finish();
    codes.write(QByteArray((4 - codes.size() % 4) % 4, '\0'));
    data.Source += "currentfile /ASCII85Decode filter << /K " + QByteArray(isGroup3 ? "1" : "-1")
        + " /BlackIs1 true /Columns " + QByteArray::number(width) + " /Rows " + QByteArray::number(height)
        + " /EndOfLine false /Uncompressed true /EncodedByteAlign false /EndOfBlock false >> /CCITTFaxDecode filter";
    data.Add(codes.data());
    return data;
}

TImageData EncodeJPEG(const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    QBuffer file;
    file.open(QIODevice::ReadWrite);
    const TIOJPEGColorspace colorSpace = std::exchange(params.JPEG_ColorSpace, ioJPEG_YCbCr); // three channels
    WriteJpegStream(file, bitmap, params, progress);
    params.JPEG_ColorSpace = colorSpace;
    TImageData data;
    data.Source = { "currentfile /ASCII85Decode filter << >> /DCTDecode filter", "false 3" };
    data.Add(file.data());
    return data;
}

// Each channel of each row by itself, as the three procedures read them.
TImageData EncodeColors(const TIEBitmap& bitmap, TProgressRec& progress)
{
    const int width = bitmap.Width();
    TImageData data;
    for (const char* name : { "rstr", "gstr", "bstr" })
        data.Source += "/" + QByteArray(name) + ' ' + QByteArray::number(width) + " string def";
    for (const char* name : { "rstr", "gstr", "bstr" })
        data.Source +=
            "{currentfile /ASCII85Decode filter /RunLengthDecode filter " + QByteArray(name) + " readstring pop}";
    data.Source += "true 3";
    QByteArray samples(width, '\0');
    progress.Start(bitmap.Height());
    for (int y = 0; y < bitmap.Height() && progress.Step(y); y++) {
        const TRGB* const row = bitmap.Scanline<TRGB>(y);
        for (const auto channel : { &TRGB::r, &TRGB::g, &TRGB::b }) {
            std::transform(row, row + width, samples.begin(), [=](TRGB color) { return char(color.*channel); });
            data.Add(IERunLengthEncode(samples));
        }
    }
    return data;
}

} // namespace

TIEPSDocument::TIEPSDocument(QIODevice& stream, const TIOParams& params, TProgressRec& progress)
    : fStream(stream)
{
    const QString now = QLocale::c().toString(QDateTime::currentDateTime(), "ddd MMM dd hh:mm:ss yyyy");
    const QByteArray corner =
        QByteArray::number(params.PS_PaperWidth - 1) + ' ' + QByteArray::number(params.PS_PaperHeight - 1);
    PutLine("%!PS-Adobe-3.0", progress);
    PutLine("%%Creator: ZidarUd", progress);
    PutLine("%%Title: " + TitleText(params.PS_Title), progress);
    PutLine("%%CreationDate: " + now.toLatin1(), progress);
    PutLine("%%DocumentData: Clean7Bit", progress);
    PutLine("%%LanguageLevel: 2", progress);
    fPageCountPosition = stream.pos();
    PutPageCount(progress);
    PutLine("%%BoundingBox: 0 0 " + corner, progress);
    PutLine("%%EndComments", progress);
}

void TIEPSDocument::PutLine(QByteArrayView text, const TProgressRec& progress)
{
    const QByteArray line = text.toByteArray() + "\r\n";
    IECheckedWrite(fStream, line.constData(), line.size(), progress);
}

// Always as long, so that it can be written again.
void TIEPSDocument::PutPageCount(const TProgressRec& progress)
{
    PutLine("%%Pages: " + QByteArray::number(fPageCount).leftJustified(6), progress);
}

void TIEPSDocument::AddPage(const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    if (bitmap.IsEmpty())
        throw EIEException("Bitmap is invalid");
    const bool isBits = bitmap.PixelFormat() == ie1g;
    TIEBitmap converted;
    if (!isBits && bitmap.PixelFormat() != ie24RGB) {
        converted = bitmap;
        converted.SetPixelFormat(ie24RGB);
    }
    const TIEBitmap& source = converted.IsEmpty() ? bitmap : converted;
    params.BitsPerSample = isBits ? 1 : 8;
    params.SamplesPerPixel = isBits ? 1 : 3;
    // Fax codings are for bits. What a lossy file had already loses no more that can be seen.
    if (!isBits && params.PS_Compression != ioPS_RLE && IEFormatOf(params.FileType).IsLossy)
        params.PS_Compression = ioPS_JPEG;
    const TImageData data = isBits           ? EncodeBits(source, params.PS_Compression, progress)
        : params.PS_Compression == ioPS_JPEG ? EncodeJPEG(source, params, progress)
                                             : EncodeColors(source, progress);
    if (progress.Aborted())
        return;

    const QSize shape = IESizeInSquarePixels({ source.Width(), source.Height() }, params);
    const int paperWidth = std::max(params.PS_PaperWidth, 1), paperHeight = std::max(params.PS_PaperHeight, 1);
    const double scale = std::min(double(paperHeight) / shape.height(), double(paperWidth) / shape.width());
    const auto fitted = [=](int size, int paper) { return std::clamp(int(std::lround(size * scale)), 1, paper); };
    const auto text = [](int number) { return QByteArray::number(number); };
    const QByteArray number = text(++fPageCount), columns = text(source.Width()), rows = text(source.Height());
    PutLine("%%Page: " + number + ' ' + number, progress);
    PutLine("0 " + text(paperHeight) + " translate", progress);
    PutLine(text(fitted(shape.width(), paperWidth)) + " -" + text(fitted(shape.height(), paperHeight)) + " scale",
        progress);
    PutLine(columns + ' ' + rows + ' ' + text(params.BitsPerSample), progress);
    PutLine("[ " + columns + " 0 0 " + rows + " 0 0 ]", progress);
    for (const QByteArray& line : data.Source)
        PutLine(line, progress);
    PutLine("%%BeginData:      " + QByteArray::number(data.Count) + " ASCII Bytes", progress);
    PutLine(isBits ? "image" : "colorimage", progress);
    IECheckedWrite(fStream, data.Encoded.constData(), data.Encoded.size(), progress);
    PutLine("%%EndData", progress);
    PutLine("showpage", progress);
}

void TIEPSDocument::Finish(const TProgressRec& progress)
{
    PutLine("%%Trailer", progress);
    PutLine("%%EOF", progress);
    const qint64 end = fStream.pos();
    if (!fStream.seek(fPageCountPosition))
        IEAbortWriting(fStream, progress);
    PutPageCount(progress);
    fStream.seek(end);
}

void WritePSStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    TIEPSDocument document(stream, params, progress);
    document.AddPage(bitmap, params, progress);
    document.Finish(progress);
}
