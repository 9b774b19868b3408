#include "imaging/io/hub/FormatRules.h"

#include "imaging/io/hub/IO.h"

namespace {

constexpr TIEPixelFormats anyFormat;
constexpr TIEPixelFormats bitsOrColors(ie1g, ie24RGB);
constexpr TIEPixelFormats withOrWithoutAlpha(ie24RGB, ie32RGB);
constexpr TIEPixelFormats grayOrColors(ie1g, ie8g, ie16g, ie24RGB);

// Files without a density of their own may have one in their EXIF data.
void TakeResolutionFromEXIF(TZidarUdIO&, TIOParams& params, TIEBitmap&)
{
    constexpr int centimetres = 3;
    if (params.DpiX != 1 || params.DpiY != 1)
        return;
    const double factor = params.EXIF_ResolutionUnit == centimetres ? 2.54 : 1;
    constexpr double highest = 1e6;
    params.DpiX = int(std::clamp(params.EXIF_XResolution * factor, 0.0, highest));
    params.DpiY = int(std::clamp(params.EXIF_YResolution * factor, 0.0, highest));
}

void GiveBackground(TZidarUdIO& io, TIOParams& params)
{
    params.PNG_Background = TColor2TRGB(io.Background());
}

void TakeBackground(TZidarUdIO& io, TIOParams& params, TIEBitmap&)
{
    io.SetBackground(TRGB2TColor(params.PNG_Background));
}

void NoteTransparency(TZidarUdIO&, TIOParams& params, TIEBitmap& bitmap)
{
    if (bitmap.HasAlphaChannel())
        params.BMP_HandleTransparency = true;
}

// An icon holds at least the image itself.
void ChooseIconSizes(TIOParams& params, const TIEBitmap& bitmap)
{
    if (params.ICO_Sizes[0].width() > 0)
        return;
    params.ICO_Sizes[0] = QSize(bitmap.Width(), bitmap.Height());
    params.ICO_BitCount[0] = bitmap.BitCount();
    params.ICO_Sizes[1] = QSize();
}

constexpr TIEFormatRules formatRules[] = {
    { ioTIFF, anyFormat, true }, // depends on the compression, see IEFormatsToWrite
    { ioGIF, anyFormat, true },
    { ioJPEG, { ie1g, ie8g, ie24RGB }, false, nullptr, TakeResolutionFromEXIF },
    { ioPCX, bitsOrColors },
    { ioBMP, { ie1g, ie8p, ie8g, ie24RGB, ie32RGB }, false, nullptr, NoteTransparency },
    { ioBMPRAW, anyFormat },
    { ioICO, bitsOrColors, true, nullptr, nullptr, ChooseIconSizes },
    { ioPNG, anyFormat, true, GiveBackground, TakeBackground },
    { ioTGA, bitsOrColors },
    { ioPXM, { ie1g, ie24RGB, ie48RGB } },
    { ioJP2, grayOrColors, true },
    { ioJ2K, grayOrColors, true },
    { ioWBMP, bitsOrColors },
    { ioPS, bitsOrColors },
    { ioDCX, bitsOrColors },
    { ioPSD, anyFormat, true },
    { ioDICOM, anyFormat }, // depends on the compression
    { ioIEN, anyFormat, true },
    { ioPDF, anyFormat, true },
    { ioSVG, anyFormat, true },
    { ioHDP, anyFormat, true },
    { ioDDS, anyFormat, true },
    { ioHEIF, withOrWithoutAlpha, true },
    { ioWEBP, withOrWithoutAlpha, true },
};
constexpr TIEFormatRules rulesOfPlugIns = { ioUnknown, bitsOrColors };

TIEPixelFormats FormatsForTIFF(const TIOParams& params, bool alpha)
{
    switch (params.TIFF_Compression) {
    case ioTIFF_OLDJPEG:
    case ioTIFF_JPEG:
        return { ie1g, ie8g, ie16g, ie24RGB, ie32f, ieCMYK, ie48RGB };
    case ioTIFF_ZIP:
    case ioTIFF_DEFLATE:
    case ioTIFF_UNKNOWN:
        alpha = false;
        break;
    default:
        break;
    }
    return alpha ? TIEPixelFormats(ie1g, ie8p, ie8g, ie16g, ie24RGB, ie32f, ieCMYK)
                 : TIEPixelFormats(ie1g, ie8p, ie8g, ie16g, ie24RGB, ie32f, ieCMYK, ie48RGB);
}

TIEPixelFormats FormatsForDICOM(const TIOParams& params)
{
    switch (params.DICOM_Compression) {
    case iedcRLE:
    case iedcJPEG2000:
    case iedcLosslessJPEG2000:
        return { ie8g, ie16g, ie24RGB };
    case iedcJPEG:
        return { ie8g, ie24RGB };
    default:
        return { ie1g, ie8g, ie16g, ie24RGB, ie32f };
    }
}

// One bit for each pixel leaves no room for transparency in a PNG file.
TIEPixelFormats FormatsForPNG(const TIEBitmap& bitmap)
{
    if (bitmap.PixelFormat() != ie1g || !bitmap.HasAlphaChannel(true))
        return anyFormat;
    const TIEBitmap& alpha = *bitmap.AlphaChannelOpt();
    for (int y = 0; y < alpha.Height(); ++y) {
        const uint8_t* row = alpha.Scanline(y);
        if (std::any_of(row, row + alpha.Width(), [](uint8_t value) { return value != 0 && value != 255; }))
            return { ie24RGB };
    }
    return { ie8p };
}

} // namespace

const TIEFormatRules& IEFormatRulesOf(int fileType)
{
    const auto found = std::ranges::find(formatRules, fileType, &TIEFormatRules::FileType);
    return found == std::end(formatRules) ? rulesOfPlugIns : *found;
}

TIEPixelFormats IEFormatsToWrite(int fileType, const TIOParams& params, const TIEBitmap& bitmap)
{
    switch (fileType) {
    case ioTIFF:
        return FormatsForTIFF(params, bitmap.HasAlphaChannel(true));
    case ioDICOM:
        return FormatsForDICOM(params);
    case ioPNG:
        return FormatsForPNG(bitmap);
    default:
        return IEFormatRulesOf(fileType).Accepted;
    }
}
