#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/jxr/IsolatedWork.h"
#include "imaging/codecs/jxr/JxrCodec.h"
#include "imaging/codecs/jxr/JxrLibrary.h"
#include "imaging/codecs/tiff/TiffCodec.h"
#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/io/metadata/MetadataBlocks.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "imaging/io/tiff/IfdReader.h"
#include "platform/ByteReader.h"

namespace {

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
const TPixels KnownPixels[] = {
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
        std::ranges::find_if(KnownPixels, [&](const TPixels& pixels) { return pixels.Format == format; });
    return found == std::end(KnownPixels) ? nullptr : found;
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

enum TJxrTags {
    tagPixelFormat = 0xBC01,
    tagOrientation = 0xBC02,
    tagWidth = 0xBC80,
    tagHeight = 0xBC81,
    tagWidthResolution = 0xBC82,
    tagHeightResolution = 0xBC83
};

// The library reads the first page only: the header's link skips those before the wanted one.
void DropPagesBefore(QByteArray& file, int index)
{
    constexpr size_t FirstLink = 4, EntrySize = 12;
    for (int i = 0; i < index; i++) {
        TByteReader directory(file);
        directory.Skip(IELoadLE32(file.constData() + FirstLink));
        directory.Skip(directory.LE<uint16_t>() * EntrySize);
        const auto next = directory.LE<uint32_t>();
        IEStoreLE32(file.data() + FirstLink, next);
    }
}

class TJxrReader
{
public:
    explicit TJxrReader(QIODevice& stream)
        : fStream(stream)
        , fStart(stream.pos())
        , fPage(stream, fStart)
    { }

    bool Open(int index, const TProgressRec& progress);
    void FillParams(TIOParams& params);
    bool ReadPixels(TIEBitmap& bitmap, const TIOParams& params, const TProgressRec& progress);

private:
    double Resolution(int tag) const;
    bool Decode(const QByteArray& file, uint8_t* rows, size_t stride, bool alpha) const;

    QIODevice& fStream;
    const qint64 fStart;
    TIETIFFIFDReader fPage; // the container is a TIFF structure
    int fIndex = 0;
    int fCount = 0;
    GUID fFormat = {};
    const TPixels* fPixels = nullptr;
    int fWidth = 0;
    int fHeight = 0;
};

bool TJxrReader::Open(int index, const TProgressRec& progress)
{
    uint64_t first = 0;
    if (!fPage.ReadHeader(first))
        return false;
    if (!fPage.ReadIFD(index, first, fCount))
        return fCount > 0 && IEAbortNoSuchFrame(index, progress);
    fIndex = index;
    const QByteArray format = fPage.ReadRawData(tagPixelFormat);
    const int64_t width = fPage.ReadInteger(tagWidth, 0, 0), height = fPage.ReadInteger(tagHeight, 0, 0);
    if (format.size() != sizeof(fFormat) || width < 1 || height < 1 || width > INT_MAX || height > INT_MAX)
        return false;
    std::memcpy(&fFormat, format.data(), sizeof(fFormat));
    fWidth = int(width);
    fHeight = int(height);
    fPixels = PixelsToConvertTo(fFormat);
    return fPixels || progress.AbortUnsupported("JPEG XR with CMYK or other special pixels");
}

double TJxrReader::Resolution(int tag) const
{
    const QByteArray value = fPage.ReadRawData(tag);
    const float resolution = TByteReader(value, fPage.Order()).Number<float>();
    return std::isfinite(resolution) ? double(resolution) : 0;
}

void TJxrReader::FillParams(TIOParams& params)
{
    params.ImageCount = fCount;
    params.BitsPerSample = fPixels->Bits;
    params.SamplesPerPixel = IEChannelCount(fPixels->Result);
    params.Width = params.OriginalWidth = fWidth;
    params.Height = params.OriginalHeight = fHeight;
    params.ColorMap.clear();
    params.UpdateDpi(Resolution(tagWidthResolution), Resolution(tagHeightResolution));
    IETakeMetadata({ {}, {}, fPage.ReadRawData(TagJxrICC) }, params);
    if (params.GetMetaData) {
        fStream.seek(fStart);
        IELoadEXIFFromTIFFStream(fStream, params, true);
    }
    const int64_t stored = fPage.ReadInteger(tagOrientation, 0, 0);
    const auto found = std::find(JxrOrientations + 1, std::end(JxrOrientations), stored);
    if (found != std::end(JxrOrientations) && (stored || params.EXIF_HasEXIFData))
        params.SetOrientation(int(found - JxrOrientations));
}

bool TJxrReader::Decode(const QByteArray& file, uint8_t* rows, size_t stride, bool alpha) const
{
    WMPStream* input = nullptr;
    PKImageDecode* decoder = nullptr;
    PKFormatConverter* converter = nullptr;
    if (CreateWS_Memory(&input, const_cast<char*>(file.constData()), size_t(file.size())) != WMP_errSuccess
        || PKImageDecode_Create_WMP(&decoder) != WMP_errSuccess || decoder->Initialize(decoder, input) != WMP_errSuccess
        || PKCodecFactory_CreateFormatConverter(&converter) != WMP_errSuccess
        || converter->Initialize(converter, decoder, nullptr, fPixels->Format) != WMP_errSuccess)
        return false;
    CWMImageInfo& info = decoder->WMP.wmiI;
    if (info.cWidth != size_t(fWidth) || info.cHeight != size_t(fHeight))
        return false;
    info.oOrientation = O_NONE; // the picture is turned at the end, like all others
    decoder->WMP.wmiSCP.uAlphaMode = alpha ? 2 : 0; // 2: with the colours
    const PKRect all = { 0, 0, fWidth, fHeight };
    return converter->Copy(converter, &all, rows, U32(stride)) == WMP_errSuccess;
}

bool TJxrReader::ReadPixels(TIEBitmap& bitmap, const TIOParams& params, const TProgressRec& progress)
{
    PKPixelInfo stored = {};
    stored.pGUIDPixFmt = &fFormat;
    if (PixelFormatLookup(&stored, LOOKUP_FORWARD) != WMP_errSuccess)
        return false;
    // Rows are converted in place, so they must hold the larger of both layouts.
    const size_t pixelSize = std::max<size_t>(size_t(fPixels->Size), (stored.cbitUnit + 7) / 8);
    const size_t stride = (size_t(fWidth) * pixelSize + 127) / 128 * 128;
    constexpr int SpareRows = 16; // the decoder works in blocks
    const TIEPixelFormat format = params.NativePixelFormat ? fPixels->NativeResult : fPixels->Result;
    bitmap.RemoveAlphaChannel();
    if (!IEClaimDecoded(double(stride) * (double(fHeight) + SpareRows), progress))
        return false;
    if (!bitmap.Allocate(fWidth, fHeight, format))
        return progress.AbortNoMemory();
    const TSharedMemory rows(stride * size_t(fHeight + SpareRows));
    fStream.seek(fStart);
    QByteArray file = fStream.readAll();
    DropPagesBefore(file, fIndex);
    const bool alpha = stored.grBit & PK_pixfmtHasAlpha;
    const bool complete =
        rows.Data() && IERunIsolated([&] { return Decode(file, rows.Data(), stride, alpha); }, progress);
    const auto isEmpty = [&] {
        return !rows.Data()
            || std::all_of(rows.Data(), rows.Data() + stride * size_t(fHeight), [](uint8_t byte) { return !byte; });
    };
    if (!complete && isEmpty()) {
        bitmap.FreeImage();
        return false;
    }
    for (int y = 0; y < fHeight; y++)
        fPixels->CopyRow(rows.Data() + stride * size_t(y), bitmap, y);
    return complete;
}

} // namespace

void ReadHDPStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    const TIEBudgetScope budget(stream, progress);
    TJxrReader reader(stream);
    if (!IsHDPStream(stream) || !reader.Open(std::max(params.ImageIndex, 0), progress)) {
        progress.AbortDamaged("its header can't be read");
        return;
    }
    reader.FillParams(params);
    if (paramsOnly)
        return;
    if (!reader.ReadPixels(bitmap, params, progress))
        progress.AbortDamaged("its pixels are incomplete");
    if (!bitmap.IsEmpty())
        IEFinishPicture(bitmap, params);
}

int IEHDPFrameCount(QIODevice& stream)
{
    const qint64 start = stream.pos();
    TIETIFFIFDReader page(stream, start);
    uint64_t first = 0;
    int count = 0;
    if (page.ReadHeader(first))
        page.ReadIFD(0, first, count);
    stream.seek(start);
    return count;
}
