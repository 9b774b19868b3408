#include "imaging/documents/pdf/PdfImages.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/codecs/fax/Fax.h"
#include "imaging/codecs/jpeg/JpegCodec.h"
#include "imaging/codecs/lzw/Lzw.h"
#include "imaging/codecs/postscript/PsFilters.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/processing/analysis/Sample.h"
#include "imaging/processing/pixels/HiddenColors.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <QBuffer>

namespace {

using TRow = std::span<const uint8_t>;

// Packed bits, shades of gray, or red, green and blue.
void ForEachRow(const TIEBitmap& bitmap, TProgressRec& progress, const std::function<void(TRow)>& take)
{
    const size_t width = size_t(bitmap.Width());
    std::vector<TRGB> colors(width);
    progress.Start(bitmap.Height());
    for (int y = 0; y < bitmap.Height() && progress.Step(y); ++y) {
        if (bitmap.PixelFormat() == ie1g || bitmap.PixelFormat() == ie8g) {
            take({ bitmap.Scanline(y), bitmap.PixelFormat() == ie1g ? (width + 7) / 8 : width });
            continue;
        }
        bitmap.CopyColorRow(y, colors.data());
        for (TRGB& color : colors)
            std::swap(color.r, color.b);
        take({ reinterpret_cast<const uint8_t*>(colors.data()), 3 * width });
    }
}

// Writes the data, and tells the dictionary how they are read.
struct TImageCoder
{
    const TIEBitmap& Bitmap;
    TIEPDFDictionaryObject& Dictionary;
    QIODevice& Output;
    TProgressRec& Progress;

    void Raw() const
    {
        ForEachRow(Bitmap, Progress, [&](TRow row) { IEPDFWrite(Output, row); });
    }

    void RunLength() const
    {
        QByteArray rows;
        ForEachRow(Bitmap, Progress, [&](TRow row) { rows.append(QByteArrayView(row)); });
        IEPDFWrite(Output, IERunLengthEncode(rows));
        Dictionary.AddNew<TIEPDFArrayObject>("Filter").Items.push_back(IEPDFName("RunLengthDecode"));
    }

    void LZW() const
    {
        TIELZWEncoder encoder(Output, Progress, ielzwTIFF);
        ForEachRow(Bitmap, Progress, [&](TRow row) { encoder.Encode(row); });
        encoder.Finish();
        Dictionary.Add("Filter", IEPDFName("LZWDecode"));
    }

    // The coder takes our white for black, and "BlackIs1" turns that back.
    void Fax(TIECCITTCoding coding) const
    {
        TIECCITTEncoder encoder(Output, Progress, Bitmap.Width(), coding);
        ForEachRow(Bitmap, Progress, [&](TRow row) { encoder.EncodeRow(row.data()); });
        encoder.Finish();
        Dictionary.Add("Filter", IEPDFName("CCITTFaxDecode"));
        auto& options = Dictionary.AddNew<TIEPDFDictionaryObject>("DecodeParms");
        options.Add("K", IEPDFInteger(coding == ieccG4 ? -1 : 1));
        options.Add("BlackIs1", IEPDFBoolean(true));
        options.Add("Columns", IEPDFInteger(Bitmap.Width()));
        options.Add("Rows", IEPDFInteger(Bitmap.Height()));
        options.Add("EndOfLine", IEPDFBoolean(false));
        options.Add("Uncompressed", IEPDFBoolean(true));
        options.Add("EncodedByteAlign", IEPDFBoolean(false));
        options.Add("EndOfBlock", IEPDFBoolean(false));
    }

    // With all colour detail, or letters beside a photo turn grayish, and without the photograph's metadata.
    void JPEG(const TIOParams& params) const
    {
        TIOParams options;
        options.AssignCompressionInfo(params);
        options.JPEG_Quality = IEPDFQualityOf(params);
        options.JPEG_CromaSubsampling = ioJPEG_NONE;
        if (options.JPEG_ColorSpace == ioJPEG_CMYK || options.JPEG_ColorSpace == ioJPEG_YCbCrK)
            options.JPEG_ColorSpace = ioJPEG_YCbCr;
        WriteJpegStream(Output, Bitmap, options, Progress);
        Dictionary.Add("Filter", IEPDFName("DCTDecode"));
    }

    void Encode(TIOPDFCompression compression, const TIOParams& params) const
    {
        if (compression == ioPDF_LZW)
            LZW();
        else if (compression == ioPDF_JPEG)
            JPEG(params);
        else if (compression == ioPDF_UNCOMPRESSED)
            Raw();
        else if (compression == ioPDF_RLE)
            RunLength();
        else
            Fax(compression == ioPDF_G4FAX ? ieccG4 : ieccG32D);
    }
};

std::unique_ptr<TIEPDFStreamObject> NewImageObject()
{
    auto object = std::make_unique<TIEPDFStreamObject>();
    object->dict.Add("Type", IEPDFName("XObject"));
    object->dict.Add("Subtype", IEPDFName("Image"));
    return object;
}

void DescribeSamples(TIEPDFDictionaryObject& dictionary, const TIEBitmap& bitmap, bool isGray, int bits)
{
    dictionary.Add("ColorSpace", IEPDFName(isGray ? "DeviceGray" : "DeviceRGB"));
    dictionary.Add("BitsPerComponent", IEPDFInteger(bits));
    dictionary.Add("Width", IEPDFInteger(bitmap.Width()));
    dictionary.Add("Height", IEPDFInteger(bitmap.Height()));
}

std::unique_ptr<TIEPDFStreamObject> SoftMaskOf(const TIEBitmap& bitmap, const std::shared_ptr<QIODevice>& cache)
{
    auto mask = NewImageObject();
    DescribeSamples(mask->dict, bitmap, true, 8);
    mask->dict.Add("Filter", IEPDFName("LZWDecode"));
    mask->FlushToCache(cache, [&](QIODevice& output) {
        TProgressRec progress;
        TIELZWEncoder encoder(output, progress, ielzwTIFF);
        std::vector<uint8_t> row(size_t(bitmap.Width()));
        for (int y = 0; y < bitmap.Height(); ++y) {
            bitmap.CopyAlphaRow(y, row.data());
            encoder.Encode(row);
        }
        encoder.Finish();
    });
    return mask;
}

// The colours beneath transparent pixels could be read in the file, and JPEG would mix them into the edge beside them.
TIEBitmap WithoutHiddenColors(const TIEBitmap& bitmap)
{
    TIEBitmap opaque;
    opaque.AssignEx(bitmap);
    IECheckMemory(!opaque.IsEmpty() && (opaque.PixelFormat() == ie8g || opaque.SetPixelFormat(ie24RGB)));
    const TIEHiddenColors covered(opaque);
    opaque.RemoveAlphaChannel();
    return opaque;
}

// These hold no transparency: a layer that has some goes into the file as colours.
bool IsBits(const TIEBitmap& bitmap)
{
    return bitmap.PixelFormat() == ie1g && !bitmap.HasAlphaChannel(true);
}

constexpr int UsualQuality = 80;

bool IsSmallWithoutLoss(const TIEBitmap& bitmap)
{
    constexpr int MostTimes = 2;
    const TIEBitmap sample = IESampleOf(bitmap);
    TIOParams usual;
    usual.JPEG_Quality = UsualQuality;
    const auto size = [&](TIOPDFCompression compression) {
        QBuffer output;
        output.open(QIODevice::WriteOnly);
        TIEPDFDictionaryObject dictionary;
        TProgressRec progress;
        TImageCoder { sample, dictionary, output, progress }.Encode(compression, usual);
        return output.size();
    };
    return size(ioPDF_LZW) <= MostTimes * size(ioPDF_JPEG);
}

} // namespace

bool IEIsPDFCompressionOpen(TIOPDFCompression chosen)
{
    return chosen == ioPDF_G4FAX || chosen == ioPDF_G3FAX2D;
}

// A lower one may be left in the record from a photo that was to be mailed.
int IEPDFQualityOf(const TIOParams& params)
{
    return IEIsPDFCompressionOpen(params.PDF_Compression) ? std::max(params.JPEG_Quality, UsualQuality)
                                                          : params.JPEG_Quality;
}

TIOPDFCompression IEPDFCompressionOf(const TIEBitmap& bitmap, TIOPDFCompression chosen)
{
    constexpr int LongestSideOfJPEG = 65500;
    const bool isOpen = IEIsPDFCompressionOpen(chosen);
    if (IsBits(bitmap))
        return chosen == ioPDF_JPEG ? ioPDF_G3FAX2D : chosen;
    if (!isOpen && chosen != ioPDF_JPEG)
        return chosen;
    const bool isTooLong = std::max(bitmap.Width(), bitmap.Height()) > LongestSideOfJPEG;
    return isTooLong || (isOpen && IsSmallWithoutLoss(bitmap)) ? ioPDF_LZW : ioPDF_JPEG;
}

TIEPDFImage IEEncodePDFImage(
    const TIEBitmap& bitmap, TIOParams& params, const std::shared_ptr<QIODevice>& cache, TProgressRec& progress)
{
    if (bitmap.IsEmpty())
        throw EIEException("Bitmap is invalid");
    const bool isBits = IsBits(bitmap);
    params.BitsPerSample = isBits ? 1 : 8;
    params.SamplesPerPixel = isBits ? 1 : 3;
    const TIOPDFCompression compression = IEPDFCompressionOf(bitmap, params.PDF_Compression);
    if (isBits)
        params.PDF_Compression = compression;

    TIEPDFImage image = { NewImageObject(),
        !isBits && bitmap.HasAlphaChannel(true) ? SoftMaskOf(bitmap, cache) : nullptr };
    TIEPDFDictionaryObject& dictionary = image.Pixels->dict;
    const TIEBitmap opaque = !isBits && bitmap.HasAlphaChannel() ? WithoutHiddenColors(bitmap) : TIEBitmap();
    image.Pixels->FlushToCache(cache, [&](QIODevice& output) {
        TImageCoder { opaque.IsEmpty() ? bitmap : opaque, dictionary, output, progress }.Encode(compression, params);
    });
    const bool isGray =
        compression == ioPDF_JPEG ? params.JPEG_ColorSpace == ioJPEG_GRAYLEV : bitmap.PixelFormat() == ie8g;
    DescribeSamples(dictionary, bitmap, isBits || isGray, params.BitsPerSample);
    return image;
}
