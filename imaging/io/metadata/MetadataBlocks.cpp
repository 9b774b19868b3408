#include "imaging/io/metadata/MetadataBlocks.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/icc/PictureColors.h"
#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/io/metadata/RowColors.h"
#include "imaging/io/metadata/Twins.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/processing/geometry/Orientation.h"

namespace {

void TakeResolution(TIOParams& params)
{
    constexpr int Centimetres = 3;
    const double scale = params.EXIF_ResolutionUnit == Centimetres ? 2.54 : 1;
    if (params.EXIF_XResolution > 0 && params.EXIF_YResolution > 0)
        params.UpdateDpi(params.EXIF_XResolution * scale, params.EXIF_YResolution * scale);
}

bool ManagesColors(TIOParams& params)
{
    const TIEICC* const profile = params.EnableCMS ? IEProfileOfPicture(params) : nullptr;
    return profile && IEColorsDiffer(*profile, params.OutputICCProfile());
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

bool IEWillTurnSideways(const TIOParams& params)
{
    return params.EnableAdjustOrientation && IELiesOnItsSide(params.TIFF_Orientation);
}

QSize IESizeToLoad(const TIOParams& params, QSize size)
{
    if (!params.AutoScaleImport || params.LoadToWidth <= 0 || params.LoadToHeight <= 0)
        return size;
    QSize box(params.LoadToWidth, params.LoadToHeight);
    if (IEWillTurnSideways(params))
        box.transpose();
    return size.scaled(box, Qt::KeepAspectRatio).boundedTo(size).expandedTo({ 1, 1 });
}

void IEExpectFinishedColors(TIOParams& params)
{
    if (ManagesColors(params))
        IEProfileOfPicture(params)->SetApplied();
}

void IEFinishColors(TIEBitmap& bitmap, TIOParams& params)
{
    bitmap.ColorProfile.reset();
    TIEICC* const profile = IEProfileOfPicture(params);
    if (!profile)
        return;
    if (profile->IsTransforming()) // inks or Lab colours became others
        profile->FreeTransform();
    else if (ManagesColors(params) && IEConvertColors(bitmap, *profile, params.OutputICCProfile()))
        profile->SetApplied();
    else if (IEDescribesColors(*profile, bitmap.PixelFormat()))
        bitmap.ColorProfile = std::make_shared<TIEICC>(*profile);
}

void IEFinishPicture(TIEBitmap& bitmap, TIOParams& params)
{
    if (bitmap.PixelFormat() == ie32RGB && !params.NativePixelFormat && !bitmap.HasAlphaChannel(true)) {
        bitmap.SetPixelFormat(ie24RGB);
        bitmap.RemoveAlphaChannel();
    }
    IEFinishColors(bitmap, params);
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
    bitmap.Change.IsTurned = false;
    params.Width = bitmap.Width();
    params.Height = bitmap.Height();
}
