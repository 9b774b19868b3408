#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/jxr/JxrCodec.h"
#include "imaging/codecs/jxr/JxrLibrary.h"
#include "imaging/codecs/tiff/TiffCodec.h"
#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/io/metadata/MetadataBlocks.h"
#include "imaging/io/params/IOParams.h"
#include "platform/ByteReader.h"

#include <vector>

namespace {

// Even an empty picture needs a few bits for each block of 16 x 16 pixels.
constexpr int64_t harmlessPixels = 64 << 20;
constexpr int64_t greatestPixelsPerByte = 4096;

void CopyRow24(const uint8_t* from, TIEBitmap& bitmap, int y)
{
    std::copy_n(from, size_t(bitmap.Width()) * 3, bitmap.Scanline(y));
}

void CopyRow24Swapped(const uint8_t* from, TIEBitmap& bitmap, int y)
{
    TRGB* to = bitmap.Scanline<TRGB>(y);
    for (int x = 0; x < bitmap.Width(); x++, from += 3)
        to[x] = { from[2], from[1], from[0] };
}

void CopyRow32(const uint8_t* from, TIEBitmap& bitmap, int y)
{
    TRGB* to = bitmap.Scanline<TRGB>(y);
    for (int x = 0; x < bitmap.Width(); x++, from += 4)
        to[x] = { from[0], from[1], from[2] };
}

void CopyRowWithAlpha(const uint8_t* from, TIEBitmap& bitmap, int y)
{
    std::copy_n(from, size_t(bitmap.Width()) * 4, bitmap.Scanline(y));
}

void CopyRowWithAlphaSwapped(const uint8_t* from, TIEBitmap& bitmap, int y)
{
    TRGBA* to = bitmap.Scanline<TRGBA>(y);
    for (int x = 0; x < bitmap.Width(); x++, from += 4)
        to[x] = { from[2], from[1], from[0], from[3] };
}

void CopyGrayRow(const uint8_t* from, TIEBitmap& bitmap, int y)
{
    std::copy_n(from, bitmap.Width(), bitmap.Scanline(y));
}

void CopyDeepGrayRow(const uint8_t* from, TIEBitmap& bitmap, int y)
{
    if (bitmap.PixelFormat() == ie16g)
        std::copy_n(from, size_t(bitmap.Width()) * 2, bitmap.Scanline(y));
    else
        for (int x = 0; x < bitmap.Width(); x++)
            bitmap.Scanline(y)[x] = from[2 * x + 1];
}

void CopyDeepRow(const uint8_t* from, TIEBitmap& bitmap, int y)
{
    if (bitmap.PixelFormat() == ie48RGB) {
        std::copy_n(from, size_t(bitmap.Width()) * 6, bitmap.Scanline(y));
        return;
    }
    TRGB* to = bitmap.Scanline<TRGB>(y);
    for (int x = 0; x < bitmap.Width(); x++, from += 6)
        to[x] = { from[5], from[3], from[1] };
}

struct TPixels
{
    const GUID& Format;
    int Size; // bytes of a pixel
    int Bits; // of a sample
    TIEPixelFormat Result;
    TIEPixelFormat NativeResult;
    void (*CopyRow)(const uint8_t* from, TIEBitmap& bitmap, int y);
};

// What is taken as it comes; all else goes through the library's conversion to one of these.
const TPixels knownPixels[] = {
    { GUID_PKPixelFormat24bppBGR, 3, 8, ie24RGB, ie24RGB, CopyRow24 },
    { GUID_PKPixelFormat24bppRGB, 3, 8, ie24RGB, ie24RGB, CopyRow24Swapped },
    { GUID_PKPixelFormat32bppBGR, 4, 8, ie24RGB, ie24RGB, CopyRow32 },
    { GUID_PKPixelFormat32bppBGRA, 4, 8, ie32RGB, ie32RGB, CopyRowWithAlpha },
    { GUID_PKPixelFormat32bppRGBA, 4, 8, ie32RGB, ie32RGB, CopyRowWithAlphaSwapped },
    { GUID_PKPixelFormat8bppGray, 1, 8, ie8g, ie8g, CopyGrayRow },
    { GUID_PKPixelFormat16bppGray, 2, 16, ie8g, ie16g, CopyDeepGrayRow },
    { GUID_PKPixelFormat48bppRGB, 6, 16, ie24RGB, ie48RGB, CopyDeepRow },
};

const TPixels* FindPixels(const GUID& format)
{
    const auto found =
        std::ranges::find_if(knownPixels, [&](const TPixels& pixels) { return pixels.Format == format; });
    return found == std::end(knownPixels) ? nullptr : found;
}

const TPixels* PixelsToConvertTo(const GUID& format)
{
    if (const TPixels* pixels = FindPixels(format))
        return pixels;
    const GUID* target = nullptr;
    for (U32 i = 0; PKFormatConverter_EnumConversions(&format, i, &target) == WMP_errSuccess; i++)
        if (const TPixels* pixels = FindPixels(*target))
            return pixels;
    return nullptr;
}

class TJxrReader
{
public:
    explicit TJxrReader(QIODevice& stream)
        : fStream(stream)
        , fStart(stream.pos())
        , fInput(stream)
    { }

    bool Open();
    void FillParams(TIOParams& params);
    bool ReadPixels(TIEBitmap& bitmap, const TIOParams& params);

private:
    QIODevice& fStream;
    const qint64 fStart;
    TJxrStream fInput;
    TJxr<PKImageDecode> fDecoder;
    GUID fFormat = {};
    const TPixels* fPixels = nullptr;
    int fWidth = 0;
    int fHeight = 0;
    int fOrientation = O_NONE;
};

bool TJxrReader::Open()
{
    PKImageDecode* decoder = nullptr;
    if (PKImageDecode_Create_WMP(&decoder) != WMP_errSuccess)
        return false;
    fDecoder.reset(decoder);
    if (decoder->Initialize(decoder, &fInput) != WMP_errSuccess
        || decoder->GetPixelFormat(decoder, &fFormat) != WMP_errSuccess)
        return false;
    // As stored: the picture is turned at the end, like all others.
    CWMImageInfo& info = decoder->WMP.wmiI;
    fOrientation = info.oOrientation;
    info.oOrientation = O_NONE;
    if (info.cWidth < 1 || info.cHeight < 1 || info.cWidth > INT_MAX || info.cHeight > INT_MAX)
        return false;
    fWidth = int(info.cWidth);
    fHeight = int(info.cHeight);
    fPixels = PixelsToConvertTo(fFormat);
    return fPixels;
}

void TJxrReader::FillParams(TIOParams& params)
{
    params.ImageCount = 1;
    params.BitsPerSample = fPixels->Bits;
    params.SamplesPerPixel = IEChannelCount(fPixels->Result);
    params.Width = params.OriginalWidth = fWidth;
    params.Height = params.OriginalHeight = fHeight;
    params.ColorMap.clear();
    Float dpiX = 0, dpiY = 0;
    if (fDecoder->GetResolution(fDecoder.get(), &dpiX, &dpiY) == WMP_errSuccess)
        params.UpdateDpi(double(dpiX), double(dpiY));

    TIEMetadataBlocks blocks;
    constexpr U32 greatestProfile = 64 << 20;
    U32 size = 0;
    if (fDecoder->GetColorContext(fDecoder.get(), nullptr, &size) == WMP_errSuccess && size && size < greatestProfile) {
        blocks.ICC.resize(qsizetype(size));
        if (fDecoder->GetColorContext(fDecoder.get(), reinterpret_cast<U8*>(blocks.ICC.data()), &size)
            != WMP_errSuccess)
            blocks.ICC.clear();
    }
    IETakeMetadata(blocks, params);
    if (params.GetMetaData) { // the container is a TIFF structure
        const qint64 position = fStream.pos();
        fStream.seek(fStart);
        IELoadEXIFFromTIFFStream(fStream, params, true);
        fStream.seek(position);
    }
    const auto found = std::find(jxrOrientations + 1, std::end(jxrOrientations), fOrientation);
    if (found != std::end(jxrOrientations) && (fOrientation || params.EXIF_HasEXIFData))
        params.SetOrientation(int(found - jxrOrientations));
}

bool TJxrReader::ReadPixels(TIEBitmap& bitmap, const TIOParams& params)
{
    const int64_t pixels = int64_t(fWidth) * fHeight;
    if (pixels > harmlessPixels && pixels / greatestPixelsPerByte > fStream.size() - fStart)
        return false;
    bitmap.RemoveAlphaChannel();
    if (!bitmap.Allocate(fWidth, fHeight, params.NativePixelFormat ? fPixels->NativeResult : fPixels->Result))
        return false;
    PKFormatConverter* converter = nullptr;
    if (PKCodecFactory_CreateFormatConverter(&converter) != WMP_errSuccess)
        return false;
    const TJxr<PKFormatConverter> owner(converter);
    if (converter->Initialize(converter, fDecoder.get(), nullptr, fPixels->Format) != WMP_errSuccess)
        return false;
    PKPixelInfo stored = {};
    stored.pGUIDPixFmt = &fFormat;
    if (PixelFormatLookup(&stored, LOOKUP_FORWARD) != WMP_errSuccess)
        return false;
    fDecoder->WMP.wmiSCP.uAlphaMode = stored.grBit & PK_pixfmtHasAlpha ? 2 : 0; // 2: with the colours

    // Rows are converted in place, so they must hold the larger of both layouts.
    const size_t pixelSize = std::max<size_t>(size_t(fPixels->Size), (stored.cbitUnit + 7) / 8);
    const size_t stride = (size_t(fWidth) * pixelSize + 127) / 128 * 128;
    constexpr int spareRows = 16; // the decoder works in blocks
    std::vector<uint8_t> rows(stride * size_t(fHeight + spareRows));
    const PKRect all = { 0, 0, fWidth, fHeight };
    const bool complete = fDecoder->Copy(fDecoder.get(), &all, rows.data(), U32(stride)) == WMP_errSuccess;
    if (!complete && !fDecoder->WMP.bHasAlpha && fDecoder->WMP.ctxSC)
        ImageStrDecTerm(fDecoder->WMP.ctxSC); // the library forgets it after an error
    if (converter->Convert(converter, &all, rows.data(), U32(stride)) != WMP_errSuccess)
        return false;
    for (int y = 0; y < fHeight; y++)
        fPixels->CopyRow(rows.data() + stride * size_t(y), bitmap, y);
    return complete;
}

} // namespace

void ReadHDPStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    TJxrReader reader(stream);
    if (!IsHDPStream(stream) || !reader.Open()) {
        progress.Abort();
        return;
    }
    reader.FillParams(params);
    if (paramsOnly)
        return;
    if (!reader.ReadPixels(bitmap, params))
        progress.Abort();
    if (!bitmap.IsEmpty())
        IEFinishPicture(bitmap, params);
}
