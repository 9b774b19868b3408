#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/webp/WebpAnimation.h"
#include "imaging/codecs/webp/WebpCodec.h"
#include "imaging/codecs/webp/WebpContainer.h"
#include "imaging/io/params/AnimationLoops.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/io/streams/FileNotes.h"

#include <webp/decode.h>

#include <memory>

namespace {

constexpr int Pieces = 20; // after each of which the reader can be stopped

struct TDeleter
{
    void operator()(WebPIDecoder* decoder) const { WebPIDelete(decoder); }
};

const uint8_t* Bytes(const QByteArray& data)
{
    return reinterpret_cast<const uint8_t*>(data.constData());
}

// Decodes straight into the bitmap's rows. After false, those that were reached are there.
bool DecodePicture(const QByteArray& data, QSize size, TIEBitmap& bitmap, TProgressRec& progress)
{
    WebPDecoderConfig config;
    if (!WebPInitDecoderConfig(&config) || WebPGetFeatures(Bytes(data), size_t(data.size()), &config.input))
        return false;
    const bool alpha = config.input.has_alpha;
    if (!IEClaimDecoded(config.input.width, config.input.height, alpha ? 32 : 24, progress)) // also to reduce it
        return false;
    if (!bitmap.Allocate(size.width(), size.height(), alpha ? ie32RGB : ie24RGB))
        return progress.AbortNoMemory();
    config.options.use_threads = 1;
    if (size != QSize(config.input.width, config.input.height)) {
        config.options.use_scaling = 1;
        config.options.scaled_width = size.width();
        config.options.scaled_height = size.height();
    }
    config.output.colorspace = alpha ? MODE_BGRA : MODE_BGR;
    config.output.is_external_memory = 1;
    config.output.u.RGBA = { bitmap.Scanline(0), int(bitmap.RowLen()), bitmap.RowLen() * size_t(size.height()) };

    const std::unique_ptr<WebPIDecoder, TDeleter> decoder(WebPIDecode(nullptr, 0, &config));
    if (!decoder)
        return false;
    VP8StatusCode status = VP8_STATUS_SUSPENDED;
    progress.Start(Pieces);
    for (int i = 1; i <= Pieces && status == VP8_STATUS_SUSPENDED; i++) {
        status = WebPIUpdate(decoder.get(), Bytes(data), size_t(data.size()) * i / Pieces);
        if (!progress.Step(i))
            return false;
    }
    return status == VP8_STATUS_OK;
}

TIEWicCodecInfo CodecInfo()
{
    const int version = WebPGetDecoderVersion();
    return { QStringLiteral("LibWebP"), QStringLiteral("Google Inc."),
        QStringLiteral("%1.%2.%3").arg(version >> 16).arg(version >> 8 & 255).arg(version & 255) };
}

void FillParams(const TWebPContainer& file, TIOParams& params)
{
    params.ImageCount = file.FrameCount;
    params.BitsPerSample = 8;
    params.SamplesPerPixel = file.HasAlpha ? 4 : 3;
    params.Width = params.OriginalWidth = file.Width;
    params.Height = params.OriginalHeight = file.Height;
    params.ColorMap.clear();
    params.Lossless = file.IsLossless; // and so it stays
    if (file.IsAnimation) {
        constexpr int Unit = 10; // milliseconds
        params.GIF_DelayTime = file.Durations[size_t(std::clamp(params.ImageIndex, 0, file.FrameCount - 1))] / Unit;
        IESetAnimationLoops(params, file.Runs == 1 ? -1 : std::max(file.Runs - 1, 0));
    }
    params.UpdateDpi(dpiResetToDefault);
    params.WIC_CodecInfo = CodecInfo();
    IETakeMetadata(file.Metadata, params);
}

struct TWebPFile
{
    std::mutex Mutex;
    TWebPContainer Container;
    TWebPAnimation Animation;
};

bool DecodePixels(TWebPFile& file, QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    const TWebPContainer& container = file.Container;
    if (container.IsAnimation)
        return file.Animation.Decode(
            stream, container, std::clamp(params.ImageIndex, 0, container.FrameCount - 1), bitmap, progress);
    const QSize size = IESizeToLoad(params, { container.Width, container.Height });
    return DecodePicture(stream.read(container.Size), size, bitmap, progress);
}

} // namespace

void ReadWebPStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    const TIEBudgetScope budget(stream, progress);
    if (!IsWebPStream(stream))
        stream.seek(0);
    const auto file = TIEFileNotes::Of(&stream)->Get<TWebPFile>();
    const std::lock_guard lock(file->Mutex);
    if (IEIOSettings().ActiveWebPEngine == ieenNone) {
        progress.AbortUnsupported("its engine is switched off");
        return;
    }
    if (file->Container.FrameCount == 0 && !file->Container.Read(stream)) {
        progress.AbortDamaged("its header can't be read");
        return;
    }
    FillParams(file->Container, params);
    if (paramsOnly)
        return;
    bitmap.RemoveAlphaChannel();
    if (!DecodePixels(*file, stream, bitmap, params, progress))
        progress.AbortDamaged("its pixels are incomplete");
    if (bitmap.IsEmpty())
        return;
    IEFinishPicture(bitmap, params);
    params.SamplesPerPixel = bitmap.ChannelCount();
}

bool IsWebPStream(QIODevice& stream)
{
    const QByteArray head = stream.peek(12);
    return head.startsWith("RIFF") && head.endsWith("WEBP");
}

int IEWebPFrameCount(QIODevice& stream)
{
    TWebPContainer file;
    return file.Read(stream) ? file.FrameCount : 0;
}
