#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/codecs/heif/HeifCodec.h"
#include "imaging/codecs/heif/HeifFile.h"
#include "imaging/io/metadata/MetadataBlocks.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/settings/IOSettings.h"

namespace {

constexpr int ThumbnailSize = 320; // as cameras have it: folders of large pictures show quickly

void Check(const heif_error& error)
{
    if (error.code != heif_error_Ok)
        throw EIEException(error.message);
}

void CopyRow(const TRGB* from, uint8_t* to, int width)
{
    for (int x = 0; x < width; x++, to += 3) {
        to[0] = from[x].r;
        to[1] = from[x].g;
        to[2] = from[x].b;
    }
}

void CopyRow(const TRGBA* from, uint8_t* to, int width)
{
    for (int x = 0; x < width; x++, to += 4) {
        to[0] = from[x].r;
        to[1] = from[x].g;
        to[2] = from[x].b;
        to[3] = from[x].a;
    }
}

THeif<heif_image> Import(const TIEBitmap& bitmap)
{
    const bool alpha = bitmap.HasAlphaChannel(true);
    const TIEPixelFormat format = alpha ? ie32RGB : ie24RGB;
    TIEBitmap converted;
    const TIEBitmap* source = &bitmap;
    if (bitmap.PixelFormat() != format) {
        converted.AssignEx(bitmap);
        if (!converted.SetPixelFormat(format))
            throw EIEException("Pixel format not supported for operation");
        source = &converted;
    }
    const int width = bitmap.Width(), height = bitmap.Height();
    heif_image* image = nullptr;
    Check(heif_image_create(width, height, heif_colorspace_RGB,
        alpha ? heif_chroma_interleaved_RGBA : heif_chroma_interleaved_RGB, &image));
    THeif<heif_image> result(image);
    Check(heif_image_add_plane(image, heif_channel_interleaved, width, height, 8));
    int stride = 0;
    uint8_t* rows = heif_image_get_plane(image, heif_channel_interleaved, &stride);
    for (int y = 0; y < height; y++, rows += stride) {
        if (alpha)
            CopyRow(source->Scanline<TRGBA>(y), rows, width);
        else
            CopyRow(source->Scanline<TRGB>(y), rows, width);
    }
    return result;
}

THeif<heif_encoder> CreateEncoder(heif_context* context, const TIOParams& params)
{
    heif_encoder* encoder = nullptr;
    Check(heif_context_get_encoder_for_format(
        context, params.HEIF_HEVCCompression ? heif_compression_HEVC : heif_compression_AV1, &encoder));
    THeif<heif_encoder> result(encoder);
    if (params.HEIF_HEVCCompression) // the library's choice takes twice the time for files of the same size
        Check(heif_encoder_set_parameter(encoder, "preset", "fast"));
    const double quality = params.ImageQuality > 1 ? params.ImageQuality : params.ImageQuality * 100;
    Check(heif_encoder_set_lossy_quality(encoder, std::clamp(int(std::lround(quality)), 0, 100)));
    Check(heif_encoder_set_lossless(encoder, params.Lossless));
    if (params.Lossless)
        Check(heif_encoder_set_parameter(encoder, "chroma", "444"));
    return result;
}

// Red, green and blue are stored as they are: the usual conversion would round.
void KeepRGB(heif_image* image)
{
    const THeif<heif_color_profile_nclx> colors(heif_nclx_color_profile_alloc());
    colors->matrix_coefficients = heif_matrix_coefficients_RGB_GBR;
    colors->full_range_flag = 1;
    Check(heif_image_set_nclx_color_profile(image, colors.get()));
}

void AddMetadata(heif_context* context, const heif_image_handle* picture, const TIEMetadataBlocks& metadata)
{
    if (!metadata.EXIF.isEmpty())
        Check(heif_context_add_exif_metadata(context, picture, metadata.EXIF.data(), int(metadata.EXIF.size())));
    if (!metadata.XMP.isEmpty())
        Check(heif_context_add_XMP_metadata(context, picture, metadata.XMP.data(), int(metadata.XMP.size())));
}

struct TOutput
{
    QIODevice& Stream;
    TProgressRec& Progress;

    static heif_error Write(heif_context*, const void* data, size_t size, void* self)
    {
        const TOutput& output = *static_cast<TOutput*>(self);
        if (IECheckedWrite(output.Stream, data, qint64(size), output.Progress))
            return { heif_error_Ok, heif_suberror_Unspecified, "" };
        return { heif_error_Encoding_error, heif_suberror_Cannot_write_output_data, "The file can't be written" };
    }
};

} // namespace

void WriteHeifStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    if (bitmap.IsEmpty())
        throw EIEException("Bitmap is invalid");
    if (IEIOSettings().ActiveHeifEngine == ieenNone) {
        progress.AbortUnsupported("its engine is switched off");
        return;
    }
    constexpr int MostReadable = 32768; // the library writes larger ones, but opens none
    if (std::max(bitmap.Width(), bitmap.Height()) > MostReadable) {
        progress.AbortUnsupported("HEIF of more than 32,768 pixels a side");
        return;
    }
    const THeif<heif_context> context(heif_context_alloc());
    const THeif<heif_encoder> encoder = CreateEncoder(context.get(), params);
    const THeif<heif_image> image = Import(bitmap);
    const TIEMetadataBlocks metadata = IEMetadataToWrite(params);
    if (!metadata.ICC.isEmpty())
        Check(heif_image_set_raw_color_profile(image.get(), "prof", metadata.ICC.data(), size_t(metadata.ICC.size())));

    if (params.Lossless)
        KeepRGB(image.get());

    const THeif<heif_encoding_options> options(heif_encoding_options_alloc());
    // Readers go by the file's own turn, not by the EXIF data.
    if (params.EXIF_Orientation > 1 && params.EXIF_Orientation <= 8)
        options->image_orientation = heif_orientation(params.EXIF_Orientation);
    heif_image_handle* handle = nullptr;
    Check(heif_context_encode_image(context.get(), image.get(), encoder.get(), options.get(), &handle));
    const THeifPicture picture(handle);
    AddMetadata(context.get(), handle, metadata);
    if (std::min(bitmap.Width(), bitmap.Height()) > ThumbnailSize) {
        heif_image_handle* thumbnail = nullptr;
        Check(heif_context_encode_thumbnail(
            context.get(), image.get(), handle, encoder.get(), options.get(), ThumbnailSize, &thumbnail));
        heif_image_handle_release(thumbnail);
    }

    TOutput output { stream, progress };
    heif_writer writer = { 1, TOutput::Write };
    Check(heif_context_write(context.get(), &writer, &output));
}
