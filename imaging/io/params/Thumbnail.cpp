#include "imaging/io/params/Thumbnail.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/libjpeg/NativeJpeg.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/processing/geometry/Orientation.h"
#include "imaging/processing/resample/Resample.h"
#include "platform/Streams.h"

namespace {

constexpr int Quality = 85;

bool DecodeJPEG(const QByteArray& data, TIEBitmap& bitmap)
{
    std::atomic<bool> aborting = false;
    TIEBlockStream stream(data);
    try {
        TIENativeJPEG jpeg;
        jpeg.CreateErrorManager(&aborting);
        jpeg.Decomp_CreateDecompress();
        jpeg.Decomp_SetupReadStream(stream);
        jpeg.Decomp_ReadHeader(true);
        const int width = jpeg.Decomp_GetImageWidth(), height = jpeg.Decomp_GetImageHeight();
        if (!IEAllocateDecoded(bitmap, width, height, ie24RGB, {}))
            return false;
        jpeg.Decomp_SetOutColorSpace(iejcRGB);
        jpeg.Decomp_StartDecompress();
        while (jpeg.Decomp_GetOutputScanline() < height) {
            uint8_t* row = bitmap.Scanline(jpeg.Decomp_GetOutputScanline());
            jpeg.Decomp_ReadScanlines(&row, 1);
        }
        jpeg.Decomp_FinishDecompress();
        return true;
    } catch (const EIEJpegException&) {
        return false;
    }
}

QByteArray EncodeJPEG(const TIEBitmap& bitmap)
{
    std::atomic<bool> aborting = false;
    TIEMemoryStream stream;
    try {
        TIENativeJPEG jpeg;
        jpeg.CreateErrorManager(&aborting);
        jpeg.Comp_CreateCompress();
        jpeg.Comp_SetupWriteStream(stream);
        jpeg.Comp_SetImageSize(bitmap.Width(), bitmap.Height());
        jpeg.Comp_SetInColorSpace(iejcRGB);
        jpeg.Comp_SetDefaults();
        jpeg.Comp_SetQuality(Quality, true);
        jpeg.Comp_SetOptimizeCoding(true);
        jpeg.Comp_SetWriteJFIFHeader(false);
        jpeg.Comp_StartCompress(true);
        for (int y = 0; y < bitmap.Height(); ++y) {
            const uint8_t* row = bitmap.Scanline(y);
            jpeg.Comp_WriteScanlines(&row, 1);
        }
        jpeg.Comp_FinishCompress();
        return stream.data();
    } catch (const EIEJpegException&) {
        return {};
    }
}

bool IsSameImage(const TIEBitmap& a, const TIEBitmap& b)
{
    if (a.Width() != b.Width() || a.Height() != b.Height() || a.PixelFormat() != b.PixelFormat())
        return false;
    for (int y = 0; y < a.Height(); ++y)
        if (std::memcmp(a.Scanline(y), b.Scanline(y), size_t(a.Width()) * size_t(a.BitCount()) / 8) != 0)
            return false;
    return true;
}

} // namespace

TIEThumbnail::TIEThumbnail() = default;
TIEThumbnail::TIEThumbnail(TIEThumbnail&& source) noexcept = default;
TIEThumbnail::~TIEThumbnail() = default;

TIEThumbnail::TIEThumbnail(std::unique_ptr<TIEBitmap> bitmap)
    : fBitmap(std::move(bitmap))
{ }

TIEThumbnail::TIEThumbnail(const TIEThumbnail& source)
    : fStored(source.fStored)
    , fOrientation(source.fOrientation)
    , fBitmap(source.fBitmap ? std::make_unique<TIEBitmap>(*source.fBitmap) : nullptr)
    , fIsDecoded(source.fIsDecoded)
{ }

TIEThumbnail& TIEThumbnail::operator=(TIEThumbnail source) noexcept
{
    fStored.swap(source.fStored);
    fBitmap.swap(source.fBitmap);
    std::swap(fOrientation, source.fOrientation);
    std::swap(fIsDecoded, source.fIsDecoded);
    return *this;
}

TIEBitmap* TIEThumbnail::get() const
{
    if (!fIsDecoded) {
        fIsDecoded = true;
        fBitmap = std::make_unique<TIEBitmap>();
        if (DecodeJPEG(fStored, *fBitmap))
            IEApplyEXIFOrientation(*fBitmap, fOrientation);
        else
            fBitmap->FreeImage();
    }
    return fBitmap.get();
}

void TIEThumbnail::SetStored(const QByteArray& jpeg, int orientation)
{
    fStored = jpeg;
    fOrientation = orientation;
    fBitmap.reset();
    fIsDecoded = false;
}

QByteArray TIEThumbnail::Stored(int orientation) const
{
    if (!fIsDecoded && orientation == fOrientation)
        return fStored;
    if (!get() || fBitmap->IsEmpty())
        return {};
    TIEBitmap stored;
    if (!fStored.isEmpty() && DecodeJPEG(fStored, stored)) {
        IEApplyEXIFOrientation(stored, orientation);
        if (IsSameImage(stored, *fBitmap))
            return fStored;
    }
    stored = *fBitmap;
    IERevertEXIFOrientation(stored, orientation);
    return stored.SetPixelFormat(ie24RGB) ? EncodeJPEG(stored) : QByteArray();
}

bool TIEThumbnail::IsSame(const TIEThumbnail& other) const
{
    if (!fIsDecoded && !other.fIsDecoded && fOrientation == other.fOrientation && fStored == other.fStored)
        return true;
    return get() && other.get() ? IsSameImage(*fBitmap, *other.fBitmap) : get() == other.get();
}

TIEThumbnail IEMakeThumbnail(
    const TIEBitmap& picture, QSize box, TResampleFilter filter, int orientation, bool fillsBox)
{
    auto thumbnail = std::make_unique<TIEBitmap>();
    const QSize size = QSize(picture.Width(), picture.Height())
                           .scaled(box, fillsBox ? Qt::IgnoreAspectRatio : Qt::KeepAspectRatio)
                           .expandedTo({ 1, 1 });
    if (picture.IsEmpty() || !thumbnail->Allocate(size.width(), size.height(), picture.PixelFormat()))
        return thumbnail;
    picture.CopyPaletteTo(*thumbnail);
    IEResampleBitmapInto(picture, *thumbnail, filter);
    thumbnail->RemoveAlphaChannel(true); // thumbnails are stored without
    thumbnail->SetPixelFormat(ie24RGB);
    IEApplyEXIFOrientation(*thumbnail, orientation); // it is kept upright, also where the picture isn't
    return thumbnail;
}
