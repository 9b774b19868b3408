#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/codecs/jxr/JxrCodec.h"
#include "imaging/codecs/jxr/JxrLibrary.h"
#include "imaging/io/metadata/ExifTags.h"
#include "imaging/io/metadata/MakersBytes.h"
#include "imaging/io/metadata/MetadataBlocks.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/tiff/IfdReader.h"
#include "imaging/io/tiff/IfdWriter.h"
#include "platform/Streams.h"

namespace {

constexpr int TagXMP = 700;
constexpr int PlacesOfPixels[] = { 48320, 48322 }; // of the colours and of the alpha plane
constexpr int TagsWithOwnPlace[] = { 274, 282, 283, 296 }; // orientation and resolution: JPEG XR has tags of its own

void Check(ERR error)
{
    if (error != WMP_errSuccess)
        throw EIEException("JPEG XR encoding failed");
}

struct TEncoderDeleter
{
    void operator()(PKImageEncode* encoder) const { encoder->Release(&encoder); }
};
using TEncoderOwner = std::unique_ptr<PKImageEncode, TEncoderDeleter>;

const GUID& FormatOf(TIEPixelFormat format)
{
    switch (format) {
    case ie8g:
        return GUID_PKPixelFormat8bppGray;
    case ie16g:
        return GUID_PKPixelFormat16bppGray;
    case ie48RGB:
        return GUID_PKPixelFormat48bppRGB;
    case ie32RGB:
        return GUID_PKPixelFormat32bppBGRA;
    default:
        return GUID_PKPixelFormat24bppBGR;
    }
}

// The picture in a format that the file can hold. The caller's own stays as it is.
const TIEBitmap& Prepared(const TIEBitmap& bitmap, TIEBitmap& copy)
{
    TIEPixelFormat format = bitmap.PixelFormat();
    if (bitmap.HasAlphaChannel(true))
        format = ie32RGB;
    else if (format == ie1g)
        format = ie8g;
    else if (!TIEPixelFormats(ie8g, ie16g, ie48RGB).Contains(format))
        format = ie24RGB;
    if (format == bitmap.PixelFormat())
        return bitmap;
    copy.AssignEx(bitmap);
    if (!copy.SetPixelFormat(format))
        throw EIEException("Pixel format not supported for operation");
    return copy;
}

// The steps to which values are rounded grow with the index; 1 keeps them all. Eyes see less of colour than of light.
CWMIStrCodecParam OptionsFor(const TIOParams& params, bool alpha)
{
    constexpr double Coarsest = 96;
    const double quality = params.ImageQuality > 1 ? params.ImageQuality / 100 : params.ImageQuality;
    const double loss = params.Lossless ? 0 : 1 - std::clamp(quality, 0.0, 1.0);
    const auto light = U8(1 + loss * Coarsest), colour = U8(light + loss * Coarsest / 2);
    CWMIStrCodecParam options = {};
    options.cfColorFormat = YUV_444;
    options.bdBitDepth = BD_LONG;
    options.bfBitstreamFormat = FREQUENCY;
    options.bProgressiveMode = 1;
    options.olOverlap = OL_ONE;
    options.sbSubband = SB_ALL;
    options.uAlphaMode = alpha ? 2 : 0;
    options.uiDefaultQPIndex = options.uiDefaultQPIndexYLP = options.uiDefaultQPIndexYHP = light;
    options.uiDefaultQPIndexU = options.uiDefaultQPIndexULP = options.uiDefaultQPIndexUHP = colour;
    options.uiDefaultQPIndexV = options.uiDefaultQPIndexVLP = options.uiDefaultQPIndexVHP = colour;
    options.uiDefaultQPIndexAlpha = 1;
    return options;
}

// The library counts the bytes of the alpha plane from the start of the file, not from that of the plane.
void CorrectSizeOfAlpha(QByteArray& file)
{
    constexpr int PlaceOfDirectory = 4, EntrySize = 12, PlaceOfValue = 8, OffsetOfAlpha = 48322, SizeOfAlpha = 48323;
    char* const directory = file.data() + IELoadLE32(file.data() + PlaceOfDirectory);
    uint32_t offset = 0;
    for (char* entry = directory + 2; entry < directory + 2 + IELoadLE16(directory) * EntrySize; entry += EntrySize) {
        if (IELoadLE16(entry) == OffsetOfAlpha)
            offset = IELoadLE32(entry + PlaceOfValue);
        if (IELoadLE16(entry) == SizeOfAlpha)
            IEStoreLE32(entry + PlaceOfValue, uint32_t(file.size()) - offset);
    }
}

QByteArray Encode(const TIEBitmap& bitmap, const TIOParams& params)
{
    TIEMemoryStream output;
    TJxrStream stream(output);
    PKImageEncode* encoder = nullptr;
    Check(PKImageEncode_Create_WMP(&encoder));
    {
        const TEncoderOwner owner(encoder);
        CWMIStrCodecParam options = OptionsFor(params, bitmap.PixelFormat() == ie32RGB);
        Check(encoder->Initialize(encoder, &stream, &options, sizeof(options)));
        encoder->WMP.wmiSCP_Alpha.uiDefaultQPIndex = options.uiDefaultQPIndexAlpha;
        Check(encoder->SetPixelFormat(encoder, FormatOf(bitmap.PixelFormat())));
        Check(encoder->SetSize(encoder, bitmap.Width(), bitmap.Height()));
        if (params.EXIF_Orientation >= 1 && params.EXIF_Orientation <= 8)
            encoder->WMP.oOrientation = ORIENTATION(JxrOrientations[params.EXIF_Orientation]);
        Check(encoder->SetResolution(encoder, Float(params.DpiX), Float(params.DpiY)));
        Check(encoder->WritePixels(
            encoder, U32(bitmap.Height()), const_cast<U8*>(bitmap.Scanline(0)), U32(bitmap.RowLen())));
    }
    QByteArray file = output.data();
    CorrectSizeOfAlpha(file);
    return file;
}

void InsertMakersBytes(QByteArray& file, const TIETIFFIFDReader& old, TIETIFFIFDWriter& page, const QByteArray& bytes)
{
    constexpr int HeaderSize = 8;
    if (bytes.isEmpty())
        return;
    for (const int tag : PlacesOfPixels)
        if (old.Has(tag)) {
            page.Remove(tag);
            page.WriteSingleLong(tag, uint32_t(old.ReadInteger(tag, 0, 0) + bytes.size()));
        }
    page.LeaveMovables();
    file.insert(HeaderSize, bytes);
}

// The container is a TIFF structure of one directory. A new one with the metadata takes its place, at the end.
void AddMetadata(QByteArray& file, TIOParams& params, bool isGray)
{
    const TIEMetadataBlocks metadata = IEMetadataToWrite(params, isGray ? "GRAY" : "RGB ");
    TIETIFFIFDReader directory(file);
    uint64_t first = 0;
    if (metadata.IsEmpty() || !directory.ReadHeader(first) || !directory.ReadIFD(first))
        return;
    TIETIFFIFDWriter page;
    for (int i = 0; i < directory.NumTags(); i++)
        page.WriteArrayOfByte(directory.GetTag(i), TIETagType(directory.GetDataType(i)), directory.GetRawData(i));
    if (!metadata.EXIF.isEmpty()) {
        IEWriteEXIFTags(page, params);
        for (const int tag : TagsWithOwnPlace)
            page.Remove(tag);
        InsertMakersBytes(file, directory, page, IEMakersBytes(params));
    }
    page.WriteArrayOfByte(TagXMP, ttByte, metadata.XMP);
    page.WriteArrayOfByte(TagJxrICC, ttUndefined, metadata.ICC);
    file.resize(file.size() + file.size() % 2, '\0');
    const auto position = uint32_t(file.size());
    file += page.Layout(position);
    constexpr int PlaceOfPosition = 4;
    IEStoreLE32(file.data() + PlaceOfPosition, position);
}

} // namespace

void WriteHDPStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    if (bitmap.IsEmpty())
        throw EIEException("Bitmap is invalid");
    TIEBitmap copy;
    const TIEBitmap& source = Prepared(bitmap, copy);
    QByteArray file = Encode(source, params);
    AddMetadata(file, params, source.PixelFormat() == ie8g || source.PixelFormat() == ie16g);
    IECheckedWrite(stream, file.constData(), file.size(), progress);
}
