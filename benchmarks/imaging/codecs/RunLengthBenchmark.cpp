// Run-length data of the older formats, from memory. The speed is that of the pixels that come out.
#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/pcx/PcxCodec.h"
#include "imaging/codecs/psd/PsdCodec.h"
#include "imaging/codecs/tga/TgaCodec.h"
#include "imaging/io/params/IOParams.h"

#include <QBuffer>

#include <benchmark/benchmark.h>

namespace {

using TReader = void (*)(QIODevice&, TIEBitmap&, TIOParams&, TProgressRec&, bool);
using TWriter = void (*)(QIODevice&, const TIEBitmap&, TIOParams&, TProgressRec&);

// Areas of one colour between shaded ones, as in drawings.
TIEBitmap Drawing()
{
    TIEBitmap bitmap(4000, 3000);
    for (int y = 0; y < 3000; ++y)
        for (int x = 0; x < 4000; ++x) {
            const bool shaded = (x / 200 + y / 200) % 3 == 0;
            bitmap.Scanline<TRGB>(y)[x] = shaded ? TRGB { uint8_t(x), uint8_t(y), uint8_t(x + y) }
                                                 : TRGB { uint8_t(x / 20 * 20), uint8_t(y / 20 * 20), 90 };
        }
    return bitmap;
}

void Decoding(benchmark::State& state, TReader read, TWriter write)
{
    TIOParams params;
    TProgressRec progress;
    QBuffer file;
    file.open(QIODevice::ReadWrite);
    write(file, Drawing(), params, progress);
    file.close();
    file.open(QIODevice::ReadOnly);
    TIEBitmap bitmap;
    for (auto _ : state) {
        file.seek(0);
        read(file, bitmap, params, progress, false);
        benchmark::DoNotOptimize(bitmap.Scanline(0));
    }
    state.SetBytesProcessed(state.iterations() * 4000 * 3000 * 3);
}
BENCHMARK_CAPTURE(Decoding, PCX, ReadPCXStream, WritePCXStream)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Decoding, PSD, ReadPSDStream, WritePSDStream)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Decoding, TGA, ReadTGAStream, WriteTGAStream)->Unit(benchmark::kMillisecond);

} // namespace
