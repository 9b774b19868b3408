#include "imaging/io/metadata/MetadataBlocks.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/io/metadata/RowColors.h"
#include "imaging/io/metadata/XmpBlock.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/processing/geometry/Orientation.h"

#include <vector>

namespace {

void ConvertRow(TRGB* colors, int width, TIOParams& params)
{
    ConvertColorFunction(colors, iecmsBGR, colors, iecmsBGR, width, &params);
}

void ConvertRow(TRGBA* pixels, std::vector<TRGB>& colors, TIOParams& params)
{
    for (size_t x = 0; x < colors.size(); x++)
        colors[x] = { pixels[x].b, pixels[x].g, pixels[x].r };
    ConvertRow(colors.data(), int(colors.size()), params);
    for (size_t x = 0; x < colors.size(); x++)
        pixels[x] = { colors[x].b, colors[x].g, colors[x].r, pixels[x].a };
}

void ApplyProfile(TIEBitmap& bitmap, TIOParams& params)
{
    std::vector<TRGB> colors(size_t(bitmap.Width()));
    for (int y = 0; y < bitmap.Height(); y++) {
        if (bitmap.PixelFormat() == ie24RGB)
            ConvertRow(bitmap.Scanline<TRGB>(y), bitmap.Width(), params);
        else
            ConvertRow(bitmap.Scanline<TRGBA>(y), colors, params);
    }
    if (params.InputICCProfile().IsTransforming())
        params.InputICCProfile().FreeTransform();
}

void TakeResolution(TIOParams& params)
{
    constexpr int Centimetres = 3;
    const double scale = params.EXIF_ResolutionUnit == Centimetres ? 2.54 : 1;
    if (params.EXIF_XResolution > 0 && params.EXIF_YResolution > 0)
        params.UpdateDpi(params.EXIF_XResolution * scale, params.EXIF_YResolution * scale);
}

bool IsTurnedSideways(const TIOParams& params)
{
    return params.EnableAdjustOrientation && params.EXIF_Orientation >= 5 && params.EXIF_Orientation <= 8;
}

} // namespace

void IETakeMetadata(const TIEMetadataBlocks& blocks, TIOParams& params)
{
    if (!blocks.ICC.isEmpty())
        params.InputICCProfile().LoadFromBuffer(blocks.ICC);
    if (!params.GetMetaData)
        return;
    if (!blocks.EXIF.isEmpty() && IELoadEXIFFromBuffer(blocks.EXIF, params, blocks.EXIF.startsWith("Exif")))
        TakeResolution(params);
    if (!blocks.XMP.isEmpty())
        params.SetXMP_Info(blocks.XMP);
}

QByteArray IEProfileToWrite(TIOParams& params, QByteArrayView colors)
{
    if (!params.InputICCProfile_Assigned())
        return {};
    const TIEICC& profile = params.InputICCProfile();
    return !profile.IsApplied() && profile.InputColorSpace() == colors && profile.IsValid() ? profile.Raw()
                                                                                            : QByteArray();
}

TIEMetadataBlocks IEMetadataToWrite(TIOParams& params, QByteArrayView colors)
{
    TIEMetadataBlocks blocks;
    if (params.EXIF_HasEXIFData)
        blocks.EXIF = BuildExifBlock(params, false);
    blocks.XMP = IEXMPWithTexts(params);
    blocks.ICC = IEProfileToWrite(params, colors);
    return blocks;
}

QSize IESizeToLoad(const TIOParams& params, QSize size)
{
    if (!params.AutoScaleImport || params.LoadToWidth <= 0 || params.LoadToHeight <= 0)
        return size;
    QSize box(params.LoadToWidth, params.LoadToHeight);
    if (IsTurnedSideways(params))
        box.transpose();
    return size.scaled(box, Qt::KeepAspectRatio).boundedTo(size).expandedTo({ 1, 1 });
}

void IEFinishPicture(TIEBitmap& bitmap, TIOParams& params)
{
    if (bitmap.PixelFormat() == ie32RGB && !params.NativePixelFormat && !bitmap.HasAlphaChannel(true)) {
        bitmap.SetPixelFormat(ie24RGB);
        bitmap.RemoveAlphaChannel();
    }
    const TIEPixelFormat format = bitmap.PixelFormat();
    if (params.InputICCProfile_Assigned()) {
        if (params.EnableCMS && (format == ie24RGB || format == ie32RGB))
            ApplyProfile(bitmap, params);
        else
            bitmap.ColorProfile = std::make_shared<TIEICC>(params.InputICCProfile());
    }
    params.Width = bitmap.Width();
    params.Height = bitmap.Height();
    if (params.EnableAdjustOrientation)
        IETurnUpright(bitmap, params);
}

void IETurnUpright(TIEBitmap& bitmap, TIOParams& params)
{
    if (params.TIFF_Orientation <= 1 || params.TIFF_Orientation > 8)
        return;
    IEApplyEXIFOrientation(bitmap, params.TIFF_Orientation);
    params.SetOrientationApplied(); // else the saved image would be turned again
    params.Width = bitmap.Width();
    params.Height = bitmap.Height();
}
