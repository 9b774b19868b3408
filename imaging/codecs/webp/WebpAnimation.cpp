#include "imaging/codecs/webp/WebpAnimation.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/webp/WebpContainer.h"
#include "imaging/io/streams/DecodingBudget.h"

#include <QIODevice>

#include <webp/demux.h>

void TWebPAnimation::TDeleter::operator()(WebPAnimDecoder* decoder) const
{
    WebPAnimDecoderDelete(decoder);
}

bool TWebPAnimation::GoTo(int index, TProgressRec& progress)
{
    if (!fDecoder) {
        WebPAnimDecoderOptions options;
        if (!WebPAnimDecoderOptionsInit(&options))
            return false;
        options.color_mode = MODE_BGRA;
        options.use_threads = 1;
        const WebPData data = { reinterpret_cast<const uint8_t*>(fFile.constData()), size_t(fFile.size()) };
        fDecoder.reset(WebPAnimDecoderNew(&data, &options));
        fDecoded = 0;
        if (!fDecoder)
            return false;
    }
    if (index < fDecoded - 1) {
        WebPAnimDecoderReset(fDecoder.get());
        fDecoded = 0;
    }
    progress.Start(index + 1);
    while (fDecoded <= index) {
        uint8_t* pixels = nullptr;
        int time = 0;
        if (!WebPAnimDecoderGetNext(fDecoder.get(), &pixels, &time))
            return false;
        fPixels = pixels;
        fDecoded++;
        if (!progress.Step(fDecoded))
            return false;
    }
    return true;
}

bool TWebPAnimation::Decode(
    QIODevice& stream, const TWebPContainer& file, int index, TIEBitmap& bitmap, TProgressRec& progress)
{
    constexpr int DecoderBits = 2 * 32; // a new one has two canvases
    if ((!fDecoder && !IEClaimDecoded(file.Width, file.Height, DecoderBits, progress))
        || !IEAllocateDecoded(bitmap, file.Width, file.Height, ie32RGB, progress))
        return false;
    if (!fDecoder)
        fFile = stream.read(file.Size);
    const bool complete = GoTo(index, progress);
    if (!fPixels) {
        bitmap.FreeImage();
    } else { // of a damaged file, the last frame that could be read
        const size_t rowSize = size_t(bitmap.Width()) * sizeof(TRGBA);
        for (int y = 0; y < bitmap.Height(); y++)
            std::copy_n(fPixels + rowSize * size_t(y), rowSize, bitmap.Scanline(y));
    }
    // Nobody goes on after the last frame or an error.
    if (!complete || !WebPAnimDecoderHasMoreFrames(fDecoder.get())) {
        fDecoder.reset();
        fPixels = nullptr;
        fFile.clear();
    }
    return complete;
}
