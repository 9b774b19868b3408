#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/heif/HeifCodec.h"
#include "imaging/codecs/heif/HeifFile.h"
#include "imaging/io/metadata/MetadataBlocks.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/io/streams/FileNotes.h"
#include "platform/ByteReader.h"

namespace {

struct TKnownHeifFile
{
    std::mutex Mutex;
    THeifFile File;
};

QSize SizeOf(const heif_image_handle* picture)
{
    return { heif_image_handle_get_width(picture), heif_image_handle_get_height(picture) };
}

QByteArray MetadataBlock(const heif_image_handle* picture, heif_item_id id)
{
    constexpr size_t GreatestSize = 64 << 20;
    const size_t size = heif_image_handle_get_metadata_size(picture, id);
    QByteArray block(qsizetype(std::min(size, GreatestSize)), '\0');
    if (size == 0 || size > GreatestSize
        || heif_image_handle_get_metadata(picture, id, block.data()).code != heif_error_Ok)
        return {};
    return block;
}

// The block begins with the distance to the TIFF header, counted from behind that number.
QByteArray ExifOf(const QByteArray& block)
{
    TByteReader reader(block);
    const uint32_t distance = reader.BE<uint32_t>();
    reader.Skip(distance);
    return reader.Failed() ? QByteArray() : block.last(qsizetype(reader.Left()));
}

TIEMetadataBlocks MetadataOf(const heif_image_handle* picture)
{
    TIEMetadataBlocks blocks;
    const int count = heif_image_handle_get_number_of_metadata_blocks(picture, nullptr);
    std::vector<heif_item_id> ids(size_t(std::max(count, 0)));
    heif_image_handle_get_list_of_metadata_block_IDs(picture, nullptr, ids.data(), count);
    for (const heif_item_id id : ids) {
        const QByteArrayView type = heif_image_handle_get_metadata_type(picture, id);
        const QByteArrayView content = heif_image_handle_get_metadata_content_type(picture, id);
        if (type == "Exif" && blocks.EXIF.isEmpty())
            blocks.EXIF = ExifOf(MetadataBlock(picture, id));
        else if (type == "mime" && content == "application/rdf+xml" && blocks.XMP.isEmpty())
            blocks.XMP = MetadataBlock(picture, id);
    }
    const size_t profileSize = heif_image_handle_get_raw_color_profile_size(picture);
    blocks.ICC.resize(qsizetype(profileSize));
    if (profileSize && heif_image_handle_get_raw_color_profile(picture, blocks.ICC.data()).code != heif_error_Ok)
        blocks.ICC.clear();
    return blocks;
}

void FillParams(const THeifFile& file, const heif_image_handle* picture, TIOParams& params)
{
    const QSize size = SizeOf(picture);
    params.ImageCount = file.PictureCount();
    params.BitsPerSample = std::max(8, heif_image_handle_get_luma_bits_per_pixel(picture));
    params.SamplesPerPixel = heif_image_handle_has_alpha_channel(picture) ? 4 : 3;
    params.Width = params.OriginalWidth = size.width();
    params.Height = params.OriginalHeight = size.height();
    params.ColorMap.clear();
    params.UpdateDpi(dpiResetToDefault);
    params.WIC_CodecInfo = { QStringLiteral("libheif"), {}, QString::fromLatin1(heif_get_version()) };
    IETakeMetadata(MetadataOf(picture), params);
    // The library turns the picture by what the file says elsewhere; this value is for information.
    if (params.EXIF_Orientation > 0)
        params.SetOrientation(1);
}

// The smallest thumbnail that will do in place of the picture, else the picture.
THeifPicture PictureToDecode(THeifPicture picture, const TIOParams& params)
{
    const QSize wanted = IESizeToLoad(params, SizeOf(picture.get()));
    const int count = heif_image_handle_get_number_of_thumbnails(picture.get());
    std::vector<heif_item_id> ids(size_t(std::max(count, 0)));
    heif_image_handle_get_list_of_thumbnail_IDs(picture.get(), ids.data(), count);
    THeifPicture found;
    for (const heif_item_id id : ids) {
        heif_image_handle* handle = nullptr;
        if (heif_image_handle_get_thumbnail(picture.get(), id, &handle).code != heif_error_Ok)
            continue;
        THeifPicture thumbnail(handle);
        const QSize size = SizeOf(handle);
        const bool suffices = size.width() >= wanted.width() && size.height() >= wanted.height();
        if (suffices && (!found || size.width() < SizeOf(found.get()).width()))
            found = std::move(thumbnail);
    }
    return found ? std::move(found) : std::move(picture);
}

THeif<heif_image> Decode(const heif_image_handle* picture, heif_chroma chroma, bool deep, TProgressRec& progress)
{
    const THeif<heif_decoding_options> options(heif_decoding_options_alloc());
    options->convert_hdr_to_8bit = !deep;
    options->progress_user_data = &progress;
    options->start_progress = [](heif_progress_step, int steps, void* user) {
        static_cast<TProgressRec*>(user)->Start(steps);
    };
    options->on_progress = [](heif_progress_step, int step, void* user) {
        static_cast<TProgressRec*>(user)->Step(step);
    };
    heif_image* image = nullptr;
    const heif_error error = heif_decode_image(picture, &image, heif_colorspace_RGB, chroma, options.get());
    if (error.code == heif_error_Unsupported_feature)
        progress.AbortUnsupported("HEIF with this coding");
    return THeif<heif_image>(image);
}

void CopyRow(const uint8_t* from, TRGB* to, int width)
{
    for (int x = 0; x < width; x++, from += 3)
        to[x] = { from[2], from[1], from[0] };
}

void CopyRow(const uint8_t* from, TRGBA* to, int width)
{
    for (int x = 0; x < width; x++, from += 4)
        to[x] = { from[2], from[1], from[0], from[3] };
}

void CopyDeepRow(const uint8_t* from, TRGB48* to, int width, int bits)
{
    const auto scaled = [up = 16 - bits, down = 2 * bits - 16](const uint8_t* word) {
        const uint32_t value = IELoadLE16(word);
        return uint16_t(value << up | value >> down);
    };
    for (int x = 0; x < width; x++, from += 6)
        to[x] = { scaled(from), scaled(from + 2), scaled(from + 4) };
}

bool ReadPixels(const heif_image_handle* picture, TIEBitmap& bitmap, const TIOParams& params, TProgressRec& progress)
{
    const bool alpha = heif_image_handle_has_alpha_channel(picture);
    const bool deep = params.NativePixelFormat && params.BitsPerSample > 8 && !alpha;
    const heif_chroma chroma = deep ? heif_chroma_interleaved_RRGGBB_LE
        : alpha                     ? heif_chroma_interleaved_RGBA
                                    : heif_chroma_interleaved_RGB;
    const TIEPixelFormat format = deep ? ie48RGB : alpha ? ie32RGB : ie24RGB;
    if (!IEClaimDecoded(SizeOf(picture).width(), SizeOf(picture).height(), IEBitsPerPixel(format), progress))
        return false;
    const THeif<heif_image> image = Decode(picture, chroma, deep, progress);
    int stride = 0;
    const uint8_t* rows =
        image ? heif_image_get_plane_readonly(image.get(), heif_channel_interleaved, &stride) : nullptr;
    if (!rows)
        return false;
    const int width = heif_image_get_width(image.get(), heif_channel_interleaved);
    const int height = heif_image_get_height(image.get(), heif_channel_interleaved);
    const int bits = heif_image_get_bits_per_pixel_range(image.get(), heif_channel_interleaved);
    bitmap.RemoveAlphaChannel();
    if (!bitmap.Allocate(width, height, format))
        return progress.AbortNoMemory();
    for (int y = 0; y < height; y++, rows += stride) {
        if (deep)
            CopyDeepRow(rows, bitmap.Scanline<TRGB48>(y), width, std::clamp(bits, 8, 16));
        else if (alpha)
            CopyRow(rows, bitmap.Scanline<TRGBA>(y), width);
        else
            CopyRow(rows, bitmap.Scanline<TRGB>(y), width);
    }
    return true;
}

} // namespace

void ReadHeifStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    const TIEBudgetScope budget(stream, progress);
    if (IEIOSettings().ActiveHeifEngine == ieenNone) {
        progress.AbortUnsupported("its engine is switched off");
        return;
    }
    const auto known = TIEFileNotes::Of(&stream)->Get<TKnownHeifFile>();
    const std::lock_guard lock(known->Mutex);
    THeifFile& file = known->File;
    file.Open(stream);
    THeifPicture picture;
    if (file.IsOpen())
        picture = file.Picture(std::clamp(params.ImageIndex, 0, file.PictureCount() - 1));
    if (!picture) {
        progress.AbortDamaged("its header can't be read");
        return;
    }
    FillParams(file, picture.get(), params);
    if (paramsOnly)
        return;
    picture = PictureToDecode(std::move(picture), params);
    if (!ReadPixels(picture.get(), bitmap, params, progress)) {
        progress.AbortDamaged("its pixels can't be decoded");
        return;
    }
    IEFinishPicture(bitmap, params);
}

bool IsHeifStream(QIODevice& stream)
{
    const QByteArray head = stream.peek(64);
    if (head.size() < 12) // the library says "maybe"
        return false;
    const auto type = heif_check_filetype(reinterpret_cast<const uint8_t*>(head.data()), int(head.size()));
    return type == heif_filetype_yes_supported || type == heif_filetype_maybe;
}

int IEHeifFrameCount(QIODevice& stream)
{
    return THeifFile(stream).PictureCount();
}
