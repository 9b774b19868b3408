// The setters of the record that keep several fields together.
#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/Formats.h"

namespace {

// Resolutions above this come from damaged files.
constexpr double MaxDpi = 1'000'000;

bool IsResolution(double dpi)
{
    return dpi >= 1.5 && dpi <= MaxDpi;
}

struct TBitDepth
{
    int BitsPerSample;
    int SamplesPerPixel;
    TIOJPEGColorspace JPEG;
    TIOJ2000ColorSpace J2000;
    TIOTIFFPhotometInterpret TIFF;
};

constexpr TBitDepth BitDepths[IEPixelFormatCount] = {
    {}, // ieNull
    { 1, 1, ioJPEG_GRAYLEV, ioJ2000_GrayLev, ioTIFF_BLACKISZERO }, // ie1g
    { 8, 1, ioJPEG_YCbCr, ioJ2000_RGB, ioTIFF_RGBPALETTE }, // ie8p
    { 8, 1, ioJPEG_GRAYLEV, ioJ2000_GrayLev, ioTIFF_BLACKISZERO }, // ie8g
    { 16, 1, ioJPEG_GRAYLEV, ioJ2000_GrayLev, ioTIFF_BLACKISZERO }, // ie16g
    { 8, 3, ioJPEG_YCbCr, ioJ2000_RGB, ioTIFF_RGB }, // ie24RGB
    { 32, 1, ioJPEG_GRAYLEV, ioJ2000_GrayLev, ioTIFF_BLACKISZERO }, // ie32f
    { 8, 4, ioJPEG_CMYK, ioJ2000_RGB, ioTIFF_CMYK }, // ieCMYK
    { 16, 3, ioJPEG_YCbCr, ioJ2000_RGB, ioTIFF_RGB }, // ie48RGB
    { 8, 3, ioJPEG_YCbCr, ioJ2000_RGB, ioTIFF_CIELAB }, // ieCIELab
    { 8, 4, ioJPEG_YCbCr, ioJ2000_RGB, ioTIFF_RGB }, // ie32RGB
};

} // namespace

void TIOParams::SetWidth(int width)
{
    Width = LoadToWidth = width;
}

void TIOParams::SetHeight(int height)
{
    Height = LoadToHeight = height;
}

void TIOParams::SetOrientation(int orientation)
{
    EXIF_Orientation = TIFF_Orientation = orientation;
    EXIF_AppliedOrientation = 0;
}

void TIOParams::SetOrientationApplied()
{
    const int applied = TIFF_Orientation;
    SetOrientation(1);
    EXIF_AppliedOrientation = applied;
}

int TIOParams::OrientationOf(const TIEBitmap& picture) const
{
    return picture.Change.IsTurned ? 1 : TIFF_Orientation;
}

void TIOParams::SetEnableAdjustOrientation(bool enable)
{
    EnableAdjustOrientation = TIFF_EnableAdjustOrientation = JPEG_EnableAdjustOrientation = enable;
}

void TIOParams::SetGetThumbnail(bool get)
{
    GetThumbnail = JPEG_GetExifThumbnail = RAW_GetExifThumbnail = IEN_GetThumbnail = get;
}

void TIOParams::SetJPEG_GetExifThumbnail(bool get)
{
    JPEG_GetExifThumbnail = GetThumbnail = get;
}

void TIOParams::SetImageQuality(double quality)
{
    if (quality > 2 && quality <= 100)
        quality /= 100;
    ImageQuality = std::clamp(quality, 0.0, 1.0);
    JPEG_Quality = TIFF_JPEGQuality = DICOM_JPEGQuality = int(std::lround(ImageQuality * 100));
}

int TIOParams::ImageDelayTime() const
{
    switch (FileType) {
    case ioAVI:
        return int(std::lround(AVI_FrameDelayTime));
    case ioWMV:
    case ioMPEG:
        return int(std::lround(MEDIAFILE_FrameDelayTime));
    case ioDICOM:
        return int(std::lround(DICOM_FrameTime()));
    default:
        return IEFormatOf(FileType).HoldsOneOf(iehDelays) ? GIF_DelayTime * 10 : 0;
    }
}

void TIOParams::SetImageDelayTime(int milliseconds)
{
    switch (FileType) {
    case ioAVI:
        AVI_FrameDelayTime = milliseconds;
        break;
    case ioWMV:
    case ioMPEG:
        MEDIAFILE_FrameDelayTime = milliseconds;
        break;
    case ioDICOM:
        SetDICOM_FrameTime(milliseconds);
        break;
    default:
        if (IEFormatOf(FileType).HoldsOneOf(iehDelays))
            GIF_DelayTime = milliseconds / 10;
    }
}

void TIOParams::UpdateDpi(double x, double y)
{
    const auto update = [this](double wanted, int standard, int& dpi, double& resolution, double& assumed) {
        const double stated = wanted > -1 ? wanted : dpi;
        dpi = IsResolution(stated) ? int(std::lround(stated)) : standard;
        // Readers write DpiX and DpiY alone, and only EXIF data of the file may say something else.
        if (wanted > -1 || resolution <= 0 || (!EXIF_HasEXIFData && std::trunc(resolution) != dpi)) {
            resolution = dpi;
            assumed = 0;
        }
        if (wanted <= -1 && !IsResolution(stated))
            assumed = dpi;
    };
    update(x, IEGlobalSettings().DefaultDpiX, DpiX, EXIF_XResolution, EXIF_AssumedResolution[0]);
    update(y, IEGlobalSettings().DefaultDpiY, DpiY, EXIF_YResolution, EXIF_AssumedResolution[1]);
}

void TIOParams::UpdateDpi(TIEDpiAction action)
{
    const double value = action == dpiResetToDefault ? 0 : -1;
    UpdateDpi(value, value);
}

void TIOParams::SetEXIF_XResolution(double resolution)
{
    UpdateDpi(std::trunc(resolution), -1);
    if (DpiX == std::trunc(resolution)) // else it was impossible
        EXIF_XResolution = resolution;
}

void TIOParams::SetEXIF_YResolution(double resolution)
{
    UpdateDpi(-1, std::trunc(resolution));
    if (DpiY == std::trunc(resolution))
        EXIF_YResolution = resolution;
}

void TIOParams::UpdateBitDepth(TIEPixelFormat format, int outputFileType)
{
    if (format != ieNull) {
        const TBitDepth& depth = BitDepths[format];
        BitsPerSample = depth.BitsPerSample;
        SamplesPerPixel = depth.SamplesPerPixel;
        JPEG_ColorSpace = depth.JPEG;
        J2000_ColorSpace = depth.J2000;
        TIFF_PhotometInterpret = depth.TIFF;
    }
    TIFF_JPEGColorSpace = JPEG_ColorSpace;
    if (outputFileType == ioGIF || outputFileType == ioPCX) {
        BitsPerSample = std::min(BitsPerSample, 8);
        SamplesPerPixel = std::min(SamplesPerPixel, 3);
    }
}

void TIOParams::SetBitDepthFromPixelFormat(TIEPixelFormat format)
{
    // Other than in UpdateBitDepth, three samples of 8 bits stand for every format that has no other entry here.
    switch (format) {
    case ie1g:
    case ie8p:
    case ie8g:
    case ie16g:
    case ie32f:
    case ie32RGB:
        BitsPerSample = BitDepths[format].BitsPerSample;
        SamplesPerPixel = BitDepths[format].SamplesPerPixel;
        break;
    default:
        BitsPerSample = 8;
        SamplesPerPixel = 3;
    }
    if (format == ie8g)
        JPEG_ColorSpace = ioJPEG_GRAYLEV;
}

void TIOParams::OptimizeLoadingParams(int displayWidth, int displayHeight, bool allowThumbnails)
{
    const TIOParamDefaults& defaults = IEIOParamDefaults();
    const bool scaled = displayWidth >= 1 && displayHeight >= 1;
    const auto fits = [=](int width, int height) { return scaled && displayWidth <= width && displayHeight <= height; };
    const int thumbnailSize = IEGlobalSettings().ThumbnailSize;

    AutoScaleImport = scaled;
    LoadToWidth = displayWidth;
    LoadToHeight = displayHeight;
    SetJPEG_GetExifThumbnail(allowThumbnails && fits(120, 120));
    RAW_GetExifThumbnail = allowThumbnails && fits(150, 100);
    IEN_GetThumbnail = fits(thumbnailSize, thumbnailSize);
    JPEG_Scale = scaled ? ioJPEG_AUTOCALC : defaults.JPEG_Scale;
    JPEG_DCTMethod = defaults.JPEG_DCTMethod;
    J2000_Reduce = scaled ? -1 : 0;
    RAW_HalfSize = scaled ? fits(1400, 1400) : defaults.RAW_HalfSize;
    RAW_GetEmbeddedJpeg = scaled || defaults.RAW_GetEmbeddedJpeg;
    RAW_EmbeddedJpegMinWidth = scaled ? displayWidth : defaults.RAW_EmbeddedJpegMinWidth;
    RAW_EmbeddedJpegMinHeight = scaled ? displayHeight : defaults.RAW_EmbeddedJpegMinHeight;
    RAW_EmbeddedJpegLoading = scaled ? ierlScaled : defaults.RAW_EmbeddedJpegLoading;
}
