#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/cameraraw/CameraRawCodec.h"
#include "imaging/codecs/cameraraw/CameraRawMetadata.h"
#include "imaging/codecs/cameraraw/RawInput.h"
#include "imaging/codecs/jpeg/JpegCodec.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "imaging/processing/enhance/MatchColors.h"
#include "imaging/processing/geometry/Orientation.h"
#include "platform/Streams.h"

namespace {

struct TMemoryDeleter
{
    void operator()(libraw_processed_image_t* image) const { LibRaw::dcraw_clear_mem(image); }
};

int ReportProgress(void* self, LibRaw_progress, int, int)
{
    constexpr int Steps = 15; // about as many as the decoder takes
    TProgressRec& progress = *static_cast<TProgressRec*>(self);
    return !progress.Report(std::min(++progress.Val * 100 / Steps, 100)); // anything but 0 stops it
}

// Rows without padding, red first.
bool TakeBitmap(const libraw_processed_image_t& image, TIEBitmap& bitmap)
{
    const bool isGray = image.colors == 1;
    const size_t rowBytes = size_t(image.width) * image.colors * image.bits / 8;
    const TIEPixelFormat format = image.bits == 8 ? (isGray ? ie8g : ie24RGB) : (isGray ? ie16g : ie48RGB);
    if ((!isGray && image.colors != 3) || (image.bits != 8 && image.bits != 16)
        || rowBytes * image.height > image.data_size || !bitmap.Allocate(image.width, image.height, format))
        return false;
    const uint8_t* from = image.data;
    for (int y = 0; y < image.height; ++y, from += rowBytes) {
        std::memcpy(bitmap.Scanline(y), from, rowBytes);
        if (format == ie24RGB)
            for (TRGB& pixel : std::span(bitmap.Scanline<TRGB>(y), image.width))
                std::swap(pixel.r, pixel.b);
    }
    return true;
}

// Where data is missing or was lost, the decoder fills in one value. No sensor gives that along a whole row, unless it
// is blinded.
bool HasEmptyRows(const libraw_data_t& data)
{
    constexpr int Period = 6; // of all patterns of colours
    constexpr int FewestRows = 8;
    const libraw_image_sizes_t& sizes = data.sizes;
    const int width = std::min(sizes.width, uint16_t(sizes.raw_width - sizes.left_margin));
    const int height = std::min(sizes.height, uint16_t(sizes.raw_height - sizes.top_margin));
    if (!data.rawdata.raw_image || width <= Period)
        return false;
    int rows = 0;
    for (int y = 0; y < height; ++y) {
        const auto* const row = data.rawdata.raw_image
            + size_t(sizes.raw_pitch / sizeof(uint16_t)) * size_t(y + sizes.top_margin) + sizes.left_margin;
        const bool isBlinded = *std::max_element(row, row + Period) > data.color.maximum / 4 * 3;
        rows += !isBlinded && std::equal(row + Period, row + width, row);
    }
    return rows >= std::min(FewestRows, height);
}

class TRawReader
{
public:
    TRawReader(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
        : fInput(stream)
        , fBitmap(bitmap)
        , fParams(params)
        , fProgress(progress)
    { }

    bool Open();
    void FillParams(bool paramsOnly);
    bool ReadPixels();

private:
    void SetOptions();
    bool TakeExifThumbnail();
    bool IsEmbeddedWanted() const;
    bool ReadEmbedded(TIEBitmap& bitmap, QSize atLeast);
    bool Develop();
    void MatchCameraColors();
    void TurnUpright();

    TRawInput fInput;
    std::unique_ptr<LibRaw> fDecoder; // too large for the stack
    TIEBitmap& fBitmap;
    TIOParams& fParams;
    TProgressRec& fProgress;
    int fFlip = 0; // how the camera was held
};

bool TRawReader::Open()
{
    fProgress.Val = 0;
    fInput.seek(0, SEEK_SET);
    fDecoder = std::make_unique<LibRaw>();
    fDecoder->set_progress_handler(ReportProgress, &fProgress);
    fDecoder->set_dataerror_handler(nullptr, nullptr); // it would write to the terminal
#if LIBRAW_COMPILE_CHECK_VERSION(0, 20)
    auto& options = fDecoder->imgdata.params;
#else
    auto& options = fDecoder->imgdata.rawparams;
#endif
    options.shot_select = unsigned(std::max(fParams.ImageIndex, 0));
    const int result = fDecoder->open_datastream(&fInput);
    if (result == LIBRAW_FILE_UNSUPPORTED)
        return fProgress.AbortUnsupported("the raw data of this camera");
    if (result == LIBRAW_REQUEST_FOR_NONEXISTENT_IMAGE)
        return IEAbortNoSuchFrame(fParams.ImageIndex, fProgress);
    if (result != LIBRAW_SUCCESS)
        return false;
    fFlip = fDecoder->imgdata.sizes.flip;
    return fDecoder->imgdata.sizes.width && fDecoder->imgdata.sizes.height;
}

void TRawReader::FillParams(bool paramsOnly)
{
    const libraw_data_t& data = fDecoder->imgdata;
    fParams.Width = fParams.OriginalWidth = data.sizes.width;
    fParams.Height = fParams.OriginalHeight = data.sizes.height;
    fParams.ImageCount = int(std::max(data.idata.raw_count, 1u));
    fParams.BitsPerSample = fParams.NativePixelFormat && !paramsOnly ? 16 : 8;
    fParams.SamplesPerPixel = 3;
    fParams.ColorMap.clear();
    fParams.RAW_Camera = (QByteArray(data.idata.make) + ' ' + data.idata.model + ' ' + data.idata.software).trimmed();
    IECompleteRawMetadata(*fDecoder, fParams);
}

void TRawReader::SetOptions()
{
    libraw_output_params_t& options = fDecoder->imgdata.params;
    options.output_bps = fParams.NativePixelFormat ? 16 : 8;
    options.half_size = fParams.RAW_HalfSize;
    if (fParams.RAW_Interpolation != ieRAWInterpolationLinear)
        options.user_qual = fParams.RAW_Interpolation;
    else if (fParams.RAW_QuickInterpolate)
        options.user_qual = 0;
    options.use_auto_wb = fParams.RAW_UseAutoWB;
    options.use_camera_wb = fParams.RAW_UseCameraWB;
    options.bright = float(fParams.RAW_Bright);
    options.no_auto_bright = !fParams.RAW_AutoBright;
    if (fParams.RAW_Gamma > 0) {
        options.gamm[0] = 1 / fParams.RAW_Gamma;
        options.gamm[1] = fParams.RAW_GammaToeSlope;
    }
    if (fParams.RAW_RedScale > 0 && fParams.RAW_BlueScale > 0) {
        options.aber[0] = 1 / fParams.RAW_RedScale;
        options.aber[2] = 1 / fParams.RAW_BlueScale;
    }
    options.four_color_rgb = fParams.RAW_FourColorRGB;
    options.output_color = fParams.RAW_OutputColorSpace;
    options.highlight = fParams.RAW_Highlight;
    const auto& balance = fParams.RAW_UserWhiteBalance;
    if (std::ranges::any_of(balance, [](double value) { return value != 0; }))
        std::ranges::transform(balance, options.user_mul, [](double value) { return float(value); });
    options.user_flip = 0; // turned at the end, as every picture
}

bool TRawReader::TakeExifThumbnail()
{
    if (!fParams.RAW_GetExifThumbnail || !fParams.EXIF_Bitmap || fParams.EXIF_Bitmap->IsEmpty())
        return false;
    fBitmap.AssignEx(*fParams.EXIF_Bitmap);
    fParams.SetOrientation(1); // as these are kept
    return true;
}

bool TRawReader::IsEmbeddedWanted() const
{
    return fParams.GetThumbnail || fParams.RAW_GetExifThumbnail || fParams.RAW_GetEmbeddedJpeg;
}

// The picture that the camera developed itself. False when there is none of that size.
bool TRawReader::ReadEmbedded(TIEBitmap& bitmap, QSize atLeast)
{
    if (fDecoder->unpack_thumb() != LIBRAW_SUCCESS)
        return false;
    const std::unique_ptr<libraw_processed_image_t, TMemoryDeleter> image(fDecoder->dcraw_make_mem_thumb());
    if (!image)
        return false;
    if (image->type == LIBRAW_IMAGE_BITMAP)
        return image->width >= atLeast.width() && image->height >= atLeast.height() && TakeBitmap(*image, bitmap);
    TIEBlockStream stream(QByteArrayView(image->data, qsizetype(image->data_size)));
    TIOParams options;
    options.GetMetaData = false;
    if (fParams.RAW_EmbeddedJpegLoading == ierlScaled || fParams.RAW_EmbeddedJpegLoading == ierlWICScaled) {
        const QSize box = fParams.RAW_GetExifThumbnail
            ? QSize(200, 150)
            : QSize(fParams.RAW_EmbeddedJpegMinWidth, fParams.RAW_EmbeddedJpegMinHeight);
        options.OptimizeLoadingParams(box.width(), box.height(), false);
    }
    TIEBitmap noPixels;
    std::atomic<bool> failed = false;
    TProgressRec quiet(failed);
    quiet.Budget = fProgress.Budget;
    ReadJpegStream(stream, noPixels, options, quiet, true);
    if (failed || options.OriginalWidth < atLeast.width() || options.OriginalHeight < atLeast.height())
        return false;
    stream.seek(0);
    ReadJpegStream(stream, bitmap, options, quiet);
    if (&bitmap == &fBitmap)
        fParams.JPEG_ScaleUsed = options.JPEG_ScaleUsed;
    return !failed;
}

bool TRawReader::Develop()
{
    const libraw_image_sizes_t& sizes = fDecoder->imgdata.sizes;
    constexpr int WorkingBits = 4 * 16;
    if (!IEClaimDecoded(
            std::max(sizes.raw_width, sizes.width), std::max(sizes.raw_height, sizes.height), WorkingBits, fProgress))
        return false;
    if (fDecoder->unpack() != LIBRAW_SUCCESS)
        return false;
    const bool isPartlyEmpty = HasEmptyRows(fDecoder->imgdata);
    if (fDecoder->dcraw_process() != LIBRAW_SUCCESS)
        return false;
    int width = 0, height = 0, colors = 0, bits = 0;
    fDecoder->get_mem_image_format(&width, &height, &colors, &bits);
    if (colors != 1 && colors != 3)
        return false;
    const TIEPixelFormat format = bits == 8 ? (colors == 1 ? ie8g : ie24RGB) : (colors == 1 ? ie16g : ie48RGB);
    const bool isCopied = fBitmap.Allocate(width, height, format)
        && fDecoder->copy_mem_image(fBitmap.Scanline(0), int(fBitmap.RowLen()), format == ie24RGB) == LIBRAW_SUCCESS;
    const bool complete = isCopied && fDecoder->error_count() == 0 && !isPartlyEmpty; // else parts are missing
    if (complete && format == ie24RGB && fParams.RAW_AutoAdjustColors)
        MatchCameraColors();
    return complete;
}

// Gives the developed picture the colours of one that the camera made.
void TRawReader::MatchCameraColors()
{
    TIEBitmap reference;
    if (fParams.EXIF_Bitmap && !fParams.EXIF_Bitmap->IsEmpty())
        reference.AssignEx(*fParams.EXIF_Bitmap);
    else if (fParams.GetThumbnail || fParams.RAW_GetEmbeddedJpeg || !ReadEmbedded(reference, { 1, 1 }))
        return;
    constexpr int QuarterTurn = 6; // it may be upright, as ours isn't yet, and is cropped to our shape
    if ((reference.Width() < reference.Height()) != (fBitmap.Width() < fBitmap.Height()))
        IEApplyEXIFOrientation(reference, QuarterTurn);
    if (reference.SetPixelFormat(ie24RGB))
        IEMatchColorsTo(reference, fBitmap);
}

// Some cameras turn the embedded picture themselves: it is higher than wide already.
void TRawReader::TurnUpright()
{
    const int orientation = IEOrientationOfFlip(fFlip);
    const bool isUpright = orientation >= 5 && fBitmap.Width() < fBitmap.Height();
    if (isUpright)
        fParams.SetOrientation(1);
    if (!fParams.EnableAdjustOrientation)
        return;
    if (!isUpright)
        IEApplyEXIFOrientation(fBitmap, orientation);
    fBitmap.Change.IsTurned = false;
    fParams.SetOrientationApplied();
}

bool TRawReader::ReadPixels()
{
    if (TakeExifThumbnail())
        return true;
    SetOptions();
    fBitmap.RemoveAlphaChannel();
    const QSize anySize(1, 1);
    const QSize wanted = fParams.GetThumbnail || fParams.RAW_GetExifThumbnail
        ? anySize
        : QSize(fParams.RAW_EmbeddedJpegMinWidth, fParams.RAW_EmbeddedJpegMinHeight);
    // After an error the decoder has given up the file.
    const auto fallBack = [&] { // a small picture is delivered, but doesn't pass for the photo
        return fParams.RAW_FallbackToEmbeddedJpeg && !fProgress.Aborted() && Open() && ReadEmbedded(fBitmap, anySize)
            && (fBitmap.Width() >= wanted.width() || fBitmap.Height() >= wanted.height());
    };
    const bool complete = (IsEmbeddedWanted() && ReadEmbedded(fBitmap, wanted)) || Develop() || fallBack();
    if (fBitmap.IsEmpty())
        return false;
    TurnUpright();
    fParams.Width = fBitmap.Width();
    fParams.Height = fBitmap.Height();
    return complete;
}

// The decoder looks for patterns in files without a signature: spare it, and the user, what surely is none.
bool CanBeRaw(QIODevice& stream)
{
    const QByteArray head = stream.peek(12);
    if (head.size() < 12 || (head.sliced(4).startsWith("ftyp") && !head.endsWith("crx ")))
        return false;
    const char* const others[] = { "RIFF", "DDS ", "%PDF", "PK\x03\x04", "<?xml", "<svg" };
    return std::ranges::none_of(others, [&](const char* signature) { return head.startsWith(signature); });
}

} // namespace

void ReadRawStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    const TIEBudgetScope budget(stream, progress);
    if (IEIOSettings().ActiveCameraRawEngine == ieenNone) {
        progress.AbortUnsupported("its engine is switched off");
        return;
    }
    IEReadRawMetadata(stream, params);
    TRawReader reader(stream, bitmap, params, progress);
    if (!reader.Open()) {
        progress.AbortDamaged("its header can't be read");
        return;
    }
    reader.FillParams(paramsOnly);
    if (!paramsOnly && !reader.ReadPixels())
        progress.AbortDamaged("its raw data can't be decoded");
}

bool IsRawStream(QIODevice& stream)
{
    if (IEIOSettings().ActiveCameraRawEngine == ieenNone || !CanBeRaw(stream))
        return false;
    const qint64 start = stream.pos();
    bool answer = false;
    {
        TRawInput input(stream);
        const auto decoder = std::make_unique<LibRaw>();
        answer = decoder->open_datastream(&input) == LIBRAW_SUCCESS && decoder->imgdata.sizes.width
            && decoder->imgdata.sizes.height;
    }
    stream.seek(start);
    return answer;
}
