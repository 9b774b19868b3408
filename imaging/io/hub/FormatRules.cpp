#include "imaging/io/hub/FormatRules.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/processing/geometry/Orientation.h"

namespace {

constexpr TIEPixelFormats anyFormat;
constexpr TIEPixelFormats BitsOrColors(ie1g, ie24RGB);
constexpr TIEPixelFormats WithOrWithoutAlpha(ie24RGB, ie32RGB);
constexpr TIEPixelFormats GrayOrDeepColors(ie1g, ie8g, ie16g, ie24RGB, ie48RGB);

TColor BackgroundOfPNG(const TIOParams& params)
{
    return TRGB2TColor(params.PNG_Background);
}

TColor BackgroundOfGIF(const TIOParams& params)
{
    return TRGB2TColor(params.GIF_FlagTranspColor ? params.GIF_TranspColor : params.GIF_Background);
}

constexpr TIEFormatRules FormatRules[] = {
    { ioTIFF, anyFormat, true }, // depends on the compression, see IEFormatsToWrite
    { ioGIF, anyFormat, true, BackgroundOfGIF },
    { ioJPEG, { ie1g, ie8g, ie24RGB } },
    { ioPCX, BitsOrColors },
    { ioBMP, { ie1g, ie8p, ie8g, ie24RGB, ie32RGB } },
    { ioBMPRAW, anyFormat },
    { ioICO, BitsOrColors, true },
    { ioPNG, anyFormat, true, BackgroundOfPNG },
    { ioTGA, BitsOrColors },
    { ioPXM, { ie1g, ie24RGB, ie48RGB } },
    { ioJP2, GrayOrDeepColors, true },
    { ioJ2K, GrayOrDeepColors, true },
    { ioWBMP, BitsOrColors },
    { ioPS, BitsOrColors },
    { ioDCX, BitsOrColors },
    { ioPSD, { ie1g, ie8p, ie8g, ie16g, ie24RGB, ieCMYK, ie48RGB, ieCIELab, ie32RGB }, true },
    { ioDICOM, anyFormat }, // depends on the compression
    { ioIEN, anyFormat, true },
    { ioPDF, anyFormat, true },
    { ioSVG, anyFormat, true },
    { ioHDP, anyFormat, true },
    { ioDDS, anyFormat, true },
    { ioHEIF, WithOrWithoutAlpha, true },
    { ioWEBP, WithOrWithoutAlpha, true },
};
constexpr TIEFormatRules RulesOfPlugIns = { ioUnknown, BitsOrColors };

TIEPixelFormats FormatsForTIFF(const TIOParams& params)
{
    if (params.TIFF_Compression == ioTIFF_OLDJPEG || params.TIFF_Compression == ioTIFF_JPEG)
        return { ie1g, ie8g, ie16g, ie24RGB, ie32f, ieCMYK, ie48RGB };
    return { ie1g, ie8p, ie8g, ie16g, ie24RGB, ie32f, ieCMYK, ie48RGB };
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

// Else transparency would vanish and uncover the colours beneath it.
bool HoldsAlpha(int fileType, TIEPixelFormat format)
{
    constexpr int Without[] = { ioPCX, ioDCX, ioPXM, ioWBMP, ioPS, ioDICOM };
    constexpr int WithoutInBits[] = { ioTIFF, ioTGA, ioBMP };
    return std::ranges::find(Without, fileType) == std::end(Without)
        && (format != ie1g || std::ranges::find(WithoutInBits, fileType) == std::end(WithoutInBits));
}

bool StoresOrientation(int fileType, const TIOParams& params)
{
    const bool hasOwnField = fileType == ioTIFF || fileType == ioHDP || fileType == ioHEIF || fileType == ioIEN;
    const bool isTurnedElsewhere = fileType != ioJP2;
    return hasOwnField || (isTurnedElsewhere && params.EXIF_HasEXIFData && IEMetaInfoSupport(fileType) & ierEXIF);
}

QString KeyOfChosenFormat(int fileType)
{
    return QStringLiteral("Save:PixelFormat:%1").arg(fileType);
}

} // namespace

TIEPixelFormat IEChosenFormat(TIOParams& params, int fileType)
{
    const int format = params.Dict().GetString(KeyOfChosenFormat(fileType)).toInt();
    return format > 0 && format < IEPixelFormatCount ? TIEPixelFormat(format) : ieNull;
}

void IESetChosenFormat(TIOParams& params, int fileType, TIEPixelFormat format)
{
    params.Dict().Remove(KeyOfChosenFormat(fileType));
    if (format != ieNull)
        params.Dict().Insert(KeyOfChosenFormat(fileType), QString::number(format));
}

const TIEFormatRules& IEFormatRulesOf(int fileType)
{
    const auto found = std::ranges::find(FormatRules, fileType, &TIEFormatRules::FileType);
    return found == std::end(FormatRules) ? RulesOfPlugIns : *found;
}

TIEPixelFormats IEFormatsForDICOM(TIEDicomCompression compression)
{
    switch (compression) {
    case iedcRLE:
    case iedcJPEG2000:
    case iedcLosslessJPEG2000:
        return { ie8g, ie16g, ie24RGB };
    case iedcJPEG:
        return { ie8g, ie24RGB };
    default:
        return { ie8g, ie16g, ie24RGB, ie32f }; // single bits are refused by other programs, or shown too dark
    }
}

TIEPixelFormats IEFormatsToWrite(int fileType, const TIOParams& params, const TIEBitmap& bitmap)
{
    switch (fileType) {
    case ioTIFF:
        return FormatsForTIFF(params);
    case ioDICOM:
        return IEFormatsForDICOM(params.DICOM_Compression());
    case ioPNG:
        return FormatsForPNG(bitmap);
    default:
        return IEFormatRulesOf(fileType).Accepted;
    }
}

bool IEAbortUnreadable(int fileType, const TProgressRec& progress)
{
    return progress.Abort(fileType ? QStringLiteral("This image format can't be read.")
                                   : QStringLiteral("This is not a known image format."),
        iefkUnsupported);
}

bool IEHasEngine(int fileType)
{
    const TIEIOSettings& settings = IEIOSettings();
    return (fileType != ioWEBP || settings.ActiveWebPEngine != ieenNone)
        && (fileType != ioHEIF || settings.ActiveHeifEngine != ieenNone);
}

const TIEBitmap* IEPrepareToWrite(
    TIEBitmap& bitmap, TIEBitmap& copy, int fileType, TIOParams& params, bool mayConvert, const TProgressRec& progress)
{
    TIEBitmap* image = &bitmap;
    const auto workOnCopy = [&] {
        copy.AssignEx(*image);
        copy.DitherMethod = bitmap.DitherMethod;
        image = &copy;
    };
    const TIEPixelFormat chosen = IEChosenFormat(params, fileType);
    if (bitmap.HasAlphaChannel(true) && !HoldsAlpha(fileType, chosen ? chosen : bitmap.PixelFormat())) {
        workOnCopy();
        copy.RemoveAlphaChannel(true, clWhite);
    }
    if (chosen && chosen != image->PixelFormat()) {
        workOnCopy();
        if (!copy.SetPixelFormat(chosen)) {
            progress.AbortNoMemory();
            return nullptr;
        }
    }
    const TIEPixelFormats accepted = IEFormatsToWrite(fileType, params, *image);
    if (!accepted.Accepts(image->PixelFormat())) {
        workOnCopy();
        if (!mayConvert || !copy.CheckFormat(accepted, true)) {
            progress.Abort(QStringLiteral("This format can't hold the image's kind of pixels."), iefkUnsupported);
            return nullptr;
        }
    }
    if (params.TIFF_Orientation > 1 && params.TIFF_Orientation <= 8 && !StoresOrientation(fileType, params)) {
        workOnCopy();
        IEApplyEXIFOrientation(copy, params.TIFF_Orientation);
    }
    if (IEFormatRulesOf(fileType).OptimizeAlpha && IEIOSettings().AutoOptimizeOnSave && image->AlphaChannelOpt())
        image->AlphaChannel().SyncFull();
    const bool asksForFourBits =
        params.BitsPerSample == 4 && image->PixelFormat() == ie8p && image->PaletteUsed() <= 16;
    if (IEIOSettings().AutoSetBitDepth)
        params.UpdateBitDepth(image->PixelFormat(), fileType);
    if (asksForFourBits) // no pixel format stands for them
        params.BitsPerSample = 4;
    return image;
}
