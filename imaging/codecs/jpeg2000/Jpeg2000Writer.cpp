#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/codecs/jpeg2000/Jp2Boxes.h"
#include "imaging/codecs/jpeg2000/Jpeg2000Codec.h"
#include "imaging/codecs/jpeg2000/OpenJpeg.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/settings/IOSettings.h"

#include <vector>

namespace {

// From this rate on a lossless file fits anyway; below it the lossy transform looks better.
constexpr double LosslessRate = 0.5;

// The picture in a format that the file can hold, without transparency. The caller's own stays as it is.
const TIEBitmap& Prepared(const TIEBitmap& bitmap, TIEBitmap& copy)
{
    constexpr TIEPixelFormats Writable(ie1g, ie8g, ie16g, ie24RGB, ie48RGB);
    const bool transparent = bitmap.HasAlphaChannel(true);
    if (Writable.Contains(bitmap.PixelFormat()) && !transparent)
        return bitmap;
    copy.AssignEx(bitmap);
    if (transparent)
        copy.RemoveAlphaChannel(true, clWhite);
    if (!Writable.Contains(copy.PixelFormat()) && !copy.SetPixelFormat(ie24RGB))
        throw EIEException("Pixel format not supported for operation");
    return copy;
}

void TakeBitDepth(TIEPixelFormat format, TIOParams& params)
{
    if (format == ie48RGB) {
        params.BitsPerSample = 16;
        if (params.J2000_ColorSpace == ioJ2000_GrayLev)
            params.J2000_ColorSpace = ioJ2000_RGB;
    } else if (format != ie24RGB) {
        params.BitsPerSample = IEBitsPerPixel(format);
        params.J2000_ColorSpace = ioJ2000_GrayLev;
    }
    params.BitsPerSample = std::clamp(params.BitsPerSample, 1, 16);
}

TOpenJpegImage CreateImage(const TIEBitmap& bitmap, const TIOParams& params)
{
    const bool gray = params.J2000_ColorSpace == ioJ2000_GrayLev;
    opj_image_cmptparm_t components[3] = {};
    for (opj_image_cmptparm_t& component : components) {
        component.dx = component.dy = 1;
        component.w = OPJ_UINT32(bitmap.Width());
        component.h = OPJ_UINT32(bitmap.Height());
        component.prec = OPJ_UINT32(params.BitsPerSample);
    }
    TOpenJpegImage image(opj_image_create(gray ? 1 : 3, components, gray ? OPJ_CLRSPC_GRAY : OPJ_CLRSPC_SRGB));
    if (!image)
        throw std::bad_alloc();
    image->x1 = OPJ_UINT32(bitmap.Width());
    image->y1 = OPJ_UINT32(bitmap.Height());
    return image;
}

void FillGrayRow(const TIEBitmap& bitmap, int y, opj_image_t& image, int greatest)
{
    const TIEGlobalSettings& settings = IEGlobalSettings();
    const int width = bitmap.Width();
    int32_t* to = image.comps[0].data + size_t(y) * size_t(width);
    const uint8_t* bytes = bitmap.Scanline(y);
    switch (bitmap.PixelFormat()) {
    case ie24RGB:
        for (int x = 0; x < width; x++)
            to[x] = settings.RGBToGray(bitmap.Scanline<TRGB>(y)[x]) * greatest / 255;
        break;
    case ie8g:
        std::copy_n(bytes, width, to);
        break;
    case ie16g:
        std::copy_n(bitmap.Scanline<uint16_t>(y), width, to);
        break;
    default:
        for (int x = 0; x < width; x++)
            to[x] = bytes[x >> 3] >> (7 - (x & 7)) & 1;
    }
}

template <typename TColors> void FillColorRow(const TIEBitmap& bitmap, int y, opj_image_t& image, int greatest)
{
    constexpr int64_t Full = std::numeric_limits<decltype(TColors::r)>::max();
    const TColors* from = bitmap.Scanline<TColors>(y);
    const size_t row = size_t(y) * size_t(bitmap.Width());
    for (int x = 0; x < bitmap.Width(); x++) {
        image.comps[0].data[row + size_t(x)] = int32_t(from[x].r * int64_t(greatest) / Full);
        image.comps[1].data[row + size_t(x)] = int32_t(from[x].g * int64_t(greatest) / Full);
        image.comps[2].data[row + size_t(x)] = int32_t(from[x].b * int64_t(greatest) / Full);
    }
}

// False when the work was stopped.
bool Fill(const TIEBitmap& bitmap, opj_image_t& image, TProgressRec& progress)
{
    const int greatest = (1 << image.comps[0].prec) - 1;
    const auto fillRow = image.numcomps == 1 ? FillGrayRow
        : bitmap.PixelFormat() == ie48RGB    ? FillColorRow<TRGB48>
                                             : FillColorRow<TRGB>;
    progress.Start(bitmap.Height());
    for (int y = 0; y < bitmap.Height() && progress.Step(y); y++)
        fillRow(bitmap, y, image, greatest);
    return !progress.Aborted();
}

opj_cparameters_t OptionsFor(const TIEBitmap& bitmap, const TIOParams& params)
{
    constexpr int UsualResolutions = 6;
    const double rate = params.J2000_Quality == 100 ? params.J2000_Rate : params.J2000_Quality / 100;
    opj_cparameters_t options;
    opj_set_default_encoder_parameters(&options);
    options.tcp_numlayers = 1;
    options.cp_disto_alloc = 1;
    const bool canLose = params.BitsPerSample > 1 && rate > 0 && rate < 1; // black and white leave no room for less
    options.tcp_rates[0] = canLose ? float(1 / rate) : 0; // the compression ratio; 0 is lossless
    options.irreversible = canLose && rate < LosslessRate;
    options.prog_order = params.J2000_ScalableBy == ioJ2000_Resolution ? OPJ_RLCP : OPJ_LRCP;
    options.tcp_mct = params.J2000_ColorSpace != ioJ2000_GrayLev;
    options.numresolution = 1;
    while (options.numresolution < UsualResolutions
        && std::min(bitmap.Width(), bitmap.Height()) >> options.numresolution > 0)
        options.numresolution++;
    return options;
}

} // namespace

void WriteJPEG2000Stream(
    QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, TIEJPEG2000Format format)
{
    if (bitmap.IsEmpty())
        throw EIEException("Bitmap is invalid");
    if (IEIOSettings().ActiveJPEG2000Engine == ieenNone) {
        progress.AbortUnsupported("its engine is switched off");
        return;
    }
    TIEBitmap copy;
    const TIEBitmap& source = Prepared(bitmap, copy);
    TakeBitDepth(source.PixelFormat(), params);
    const TOpenJpegImage image = CreateImage(source, params);
    if (!Fill(source, *image, progress))
        return;
    opj_cparameters_t options = OptionsFor(source, params);
    std::optional<TJp2Writer> boxes;
    if (format == iej2JP2)
        boxes.emplace(stream, QSize(source.Width(), source.Height()), int(image->numcomps), params, progress);
    copy.FreeImage();
    const TOpenJpegStream output(stream, progress, false);
    const TOpenJpegCodec codec(opj_create_compress(OPJ_CODEC_J2K));
    constexpr const char* MoreOptions[] = { "GUARD_BITS=3", nullptr }; // with 2, pure colours overflow
    if (!opj_setup_encoder(codec, &options, image.get()) || !opj_encoder_set_extra_options(codec, MoreOptions)
        || !opj_codec_set_threads(codec, IEGlobalSettings().ImageProcMaxThreads)
        || !opj_start_compress(codec, image.get(), output) || !opj_encode(codec, output)
        || !opj_end_compress(codec, output)) {
        progress.Abort(QStringLiteral("The JPEG 2000 encoder failed."));
        return;
    }
    if (boxes)
        boxes->Finish();
    progress.Report(100);
}
