#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/codecs/webp/WebpCodec.h"
#include "imaging/io/metadata/MetadataBlocks.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/settings/IOSettings.h"

#include <webp/encode.h>
#include <webp/mux.h>

#include <memory>

namespace {

struct TPicture : WebPPicture
{
    TPicture()
    {
        if (!WebPPictureInit(this))
            throw EIEException("WebP encoding failed");
        WebPMemoryWriterInit(&Encoded);
        writer = WebPMemoryWrite;
        custom_ptr = &Encoded;
    }
    ~TPicture()
    {
        WebPPictureFree(this);
        WebPMemoryWriterClear(&Encoded);
    }
    TPicture(const TPicture&) = delete;
    TPicture& operator=(const TPicture&) = delete;

    WebPMemoryWriter Encoded;
};

[[noreturn]] void RaiseFailureOf(const WebPPicture& picture)
{
    const bool lacksMemory = picture.error_code == VP8_ENC_ERROR_OUT_OF_MEMORY
        || picture.error_code == VP8_ENC_ERROR_BITSTREAM_OUT_OF_MEMORY;
    throw EIEException(lacksMemory ? "WebP encoding failed: not enough memory" : "WebP encoding failed");
}

struct TMuxDeleter
{
    void operator()(WebPMux* mux) const { WebPMuxDelete(mux); }
};

int ReportProgress(int percent, const WebPPicture* picture)
{
    return static_cast<TProgressRec*>(picture->user_data)->Report(percent);
}

WebPConfig ConfigFor(const TIOParams& params)
{
    WebPConfig config;
    const double quality = params.ImageQuality > 1 ? params.ImageQuality : params.ImageQuality * 100;
    if (!WebPConfigInit(&config))
        throw EIEException("WebP encoding failed");
    config.quality = float(std::clamp(quality, 0.0, 100.0));
    config.thread_level = 1;
    if (params.Lossless) {
        config.lossless = 1;
        config.exact = 1; // the colours of invisible pixels too
        config.quality = 70; // the effort
    }
    return config;
}

void Import(const TIEBitmap& bitmap, TPicture& picture)
{
    const bool alpha = bitmap.HasAlphaChannel(true);
    const TIEPixelFormat format = alpha ? ie32RGB : ie24RGB;
    TIEBitmap converted;
    const TIEBitmap* source = &bitmap;
    if (bitmap.PixelFormat() != format && !(bitmap.PixelFormat() == ie32RGB && !alpha)) {
        converted.AssignEx(bitmap);
        if (!converted.SetPixelFormat(format))
            throw EIEException("Pixel format not supported for operation");
        source = &converted;
    }
    const auto import = source->PixelFormat() == ie24RGB ? WebPPictureImportBGR
        : alpha                                          ? WebPPictureImportBGRA
                                                         : WebPPictureImportBGRX;
    picture.width = bitmap.Width();
    picture.height = bitmap.Height();
    if (!import(&picture, source->Scanline(0), int(source->RowLen())))
        RaiseFailureOf(picture);
}

// The encoded picture alone, or in a container with its metadata.
void WriteFile(const WebPData& picture, const TIEMetadataBlocks& metadata, QIODevice& stream, TProgressRec& progress)
{
    if (metadata.IsEmpty()) {
        IECheckedWrite(stream, picture.bytes, qint64(picture.size), progress);
        return;
    }
    const std::unique_ptr<WebPMux, TMuxDeleter> mux(WebPMuxNew());
    bool complete = mux && WebPMuxSetImage(mux.get(), &picture, 0) == WEBP_MUX_OK;
    const auto add = [&](const char* chunk, const QByteArray& block) {
        const WebPData data = { reinterpret_cast<const uint8_t*>(block.data()), size_t(block.size()) };
        complete = complete && (block.isEmpty() || WebPMuxSetChunk(mux.get(), chunk, &data, 0) == WEBP_MUX_OK);
    };
    add("ICCP", metadata.ICC);
    add("EXIF", metadata.EXIF);
    add("XMP ", metadata.XMP);
    WebPData file = {};
    if (!complete || WebPMuxAssemble(mux.get(), &file) != WEBP_MUX_OK)
        throw EIEException("WebP encoding failed");
    IECheckedWrite(stream, file.bytes, qint64(file.size), progress);
    WebPDataClear(&file);
}

} // namespace

void WriteWebPStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    if (bitmap.IsEmpty())
        throw EIEException("Bitmap is invalid");
    if (std::max(bitmap.Width(), bitmap.Height()) > WEBP_MAX_DIMENSION)
        throw EIEException("WebP images can't be larger than 16383 pixels in either direction");
    if (IEIOSettings().ActiveWebPEngine == ieenNone) {
        progress.AbortUnsupported("its engine is switched off");
        return;
    }
    const WebPConfig config = ConfigFor(params);
    TPicture picture;
    picture.use_argb = config.lossless;
    picture.progress_hook = ReportProgress;
    picture.user_data = &progress;
    Import(bitmap, picture);
    if (!WebPEncode(&config, &picture) || picture.Encoded.size == 0) {
        if (picture.error_code != VP8_ENC_ERROR_USER_ABORT)
            RaiseFailureOf(picture);
        progress.Abort();
        return;
    }
    WriteFile({ picture.Encoded.mem, picture.Encoded.size }, IEMetadataToWrite(params), stream, progress);
}
