#include "imaging/io/hub/FormatRules.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/icc/PictureColors.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/registry/Formats.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/processing/geometry/Orientation.h"

namespace {

// Else transparency would vanish and uncover the colours beneath it.
bool HoldsAlpha(int fileType, TIEPixelFormat format)
{
    const TIEAlphaHeld alpha = IEFormatOf(fileType).Alpha;
    return alpha != ieahNone && (alpha != ieahNotInBits || format != ie1g);
}

bool StoresOrientation(int fileType, const TIOParams& params)
{
    const TIEFormat& format = IEFormatOf(fileType);
    return format.HoldsOneOf(iehOrientation) || (format.HoldsOneOf(iehOrientationInEXIF) && params.EXIF_HasEXIFData);
}

// The record still says what the file was, from which most readers make pictures of three colours. Of a PDF page nobody
// knows it before.
bool MayBeGray(const TIOParams& params, int fileType)
{
    return (params.FileType == ioPDF && fileType != ioDICOM) // whose frames have one format
        || (params.SamplesPerPixel == 1 && params.BitsPerSample >= 8 && params.ColorMap.empty());
}

bool HasOnlyBlackAndWhite(const TIEBitmap& gray)
{
    for (int y = 0; y < gray.Height(); ++y)
        if (!std::all_of(
                gray.Scanline(y), gray.Scanline(y) + gray.Width(), [](uint8_t v) { return v == 0 || v == 255; }))
            return false;
    return true;
}

bool HoldsProfile(int fileType, const TIEICC& profile, TIEPixelFormat format)
{
    const bool isGray = IEIsGrayFormat(format);
    return IEFormatOf(fileType).HoldsOneOf(ierICC) && IEDescribesColors(profile, format)
        && (isGray || format == ieCMYK || format == ieCIELab || profile.InputColorSpace() != "GRAY")
        && (!isGray || profile.InputColorSpace() == "GRAY");
}

// Of numbers that the file can't explain.
bool NeedsConversion(int fileType, TIOParams& params, TIEPixelFormat before, TIEPixelFormat after)
{
    if (!params.InputICCProfile_Assigned() || params.InputICCProfile().IsApplied())
        return false;
    const TIEICC& profile = params.InputICCProfile();
    return IEDescribesColors(profile, before) && !HoldsProfile(fileType, profile, after)
        && IEColorsDiffer(profile, params.OutputICCProfile());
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

TIEPixelFormats IEFormatsToWrite(int fileType, const TIOParams& params, const TIEBitmap& bitmap)
{
    const auto& ofCodec = IECodecSlotsOf(fileType).PixelsToWrite;
    return ofCodec ? ofCodec(params, bitmap) : IEFormatOf(fileType).Pixels;
}

bool IEAbortUnreadable(int fileType, const TProgressRec& progress)
{
    return progress.Abort(fileType ? QStringLiteral("This image format can't be read.")
                                   : QStringLiteral("This is not a known image format."),
        iefkUnsupported);
}

const TIEBitmap* IEPrepareToWrite(
    TIEBitmap& bitmap, TIEBitmap& copy, int fileType, TIOParams& params, bool mayConvert, const TProgressRec& progress)
{
    TIEBitmap* image = &bitmap;
    const auto workOnCopy = [&] {
        copy.AssignEx(*image);
        copy.Change = image->Change;
        copy.DitherMethod = bitmap.DitherMethod;
        image = &copy;
    };
    const TIEPixelFormat chosen = IEChosenFormat(params, fileType);
    bool isConverted = false;
    const auto convertFor = [&](TIEPixelFormat format) {
        if (isConverted || !NeedsConversion(fileType, params, bitmap.PixelFormat(), format))
            return;
        workOnCopy();
        isConverted = IEConvertColors(copy, params.InputICCProfile(), params.OutputICCProfile());
    };
    // As soon as it's known: what is blended, reduced to a palette or made of inks differs with the colours.
    if (chosen || !IEFormatOf(fileType).HoldsOneOf(ierICC))
        convertFor(chosen);
    if (bitmap.HasAlphaChannel(true) && !HoldsAlpha(fileType, chosen ? chosen : bitmap.PixelFormat())) {
        workOnCopy();
        if (chosen || !HoldsAlpha(fileType, ie24RGB))
            copy.RemoveAlphaChannel(true, clWhite);
        else
            copy.SetPixelFormat(ie24RGB);
    }
    if (chosen && chosen != image->PixelFormat()) {
        workOnCopy();
        if (!copy.SetPixelFormat(chosen)) {
            progress.AbortNoMemory();
            return nullptr;
        }
    }
    const TIEPixelFormats accepted = IEFormatsToWrite(fileType, params, *image);
    if (!chosen && MayBeGray(params, fileType) && image->PixelFormat() == ie24RGB && accepted.Accepts(ie8g)
        && !image->HasAlphaChannel(true) && image->IsGrayScale()) {
        workOnCopy();
        copy.SetPixelFormat(ie8g);
        if (fileType == ioPDF && HasOnlyBlackAndWhite(copy)) // a fax, which takes a tenth so
            copy.SetPixelFormat(ie1g);
    }
    if (!accepted.Accepts(image->PixelFormat())) {
        workOnCopy();
        if (!mayConvert || !copy.CheckFormat(accepted, true)) {
            progress.Abort(QStringLiteral("This format can't hold the image's kind of pixels."), iefkUnsupported);
            return nullptr;
        }
    }
    convertFor(image->PixelFormat());
    if (image->PixelFormat() == ieCMYK && bitmap.PixelFormat() != ieCMYK && IEGlobalSettings().UseCMYKProfile) {
        copy.ColorProfile = std::make_shared<TIEICC>();
        copy.ColorProfile->Assign_CMYKProfile(); // by which the inks were mixed
    }
    if (const int orientation = params.OrientationOf(bitmap);
        orientation > 1 && orientation <= 8 && !StoresOrientation(fileType, params)) {
        workOnCopy();
        IEApplyEXIFOrientation(copy, orientation);
    }
    if (IEIOSettings().AutoOptimizeOnSave && image->AlphaChannelOpt())
        image->AlphaChannel().SyncFull();
    const bool asksForFourBits =
        params.BitsPerSample == 4 && image->PixelFormat() == ie8p && image->PaletteUsed() <= 16;
    if (IEIOSettings().AutoSetBitDepth)
        params.UpdateBitDepth(image->PixelFormat(), fileType);
    params.BMP_HandleTransparency |= chosen == ie32RGB;
    if (asksForFourBits) // no pixel format stands for them
        params.BitsPerSample = 4;
    return image;
}
