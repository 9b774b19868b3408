// Large PNG images through the codec, beside the bare library on the same file. "ratio" is what the codec takes for
// each second of the library.
#include "benchmarks/support/Photo.h"
#include "imaging/codecs/png/PngCodec.h"
#include "imaging/io/params/IOParams.h"
#include "platform/Streams.h"

#include <benchmark/benchmark.h>

#include <png.h>

namespace {

constexpr int Width = 4000;
constexpr int Height = 3000;

enum TKind { opaque, transparent, interlaced };

QByteArray MakeFile(TKind kind)
{
    TIEBitmap bitmap = MakePhoto(Width, Height, 2);
    if (kind == transparent) {
        TIEBitmap& alpha = bitmap.AlphaChannel();
        alpha.SetFull(false);
        for (int y = 0; y < Height; ++y)
            std::fill_n(alpha.Scanline(y), Width, uint8_t(y / 12));
    }
    TIOParams params;
    params.PNG_Filter = ioPNG_FILTER_ALL;
    params.PNG_Interlaced = kind == interlaced;
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    TIEMemoryStream stream;
    WritePNGStream(stream, bitmap, params, progress);
    return stream.data();
}

void ReadWithLibrary(const QByteArray& file)
{
    png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    QByteArrayView left = file;
    png_set_read_fn(png, &left, [](png_structp p, png_bytep data, size_t size) {
        auto* view = static_cast<QByteArrayView*>(png_get_io_ptr(p));
        std::copy_n(view->data(), size, data);
        *view = view->sliced(qsizetype(size));
    });
    png_read_info(png, info);
    png_set_bgr(png);
    const int passes = png_set_interlace_handling(png);
    png_read_update_info(png, info);
    const size_t rowSize = png_get_rowbytes(png, info);
    std::vector<uint8_t> pixels(passes > 1 ? rowSize * Height : rowSize);
    for (int pass = 0; pass < passes; ++pass)
        for (size_t y = 0; y < Height; ++y)
            png_read_row(png, passes > 1 ? &pixels[y * rowSize] : pixels.data(), nullptr);
    png_read_end(png, info);
    benchmark::DoNotOptimize(pixels.data());
    png_destroy_read_struct(&png, &info, nullptr);
}

void ReadWithCodec(const QByteArray& file, bool paramsOnly = false)
{
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting, [](int) {});
    TIEBlockStream stream(file);
    TIEBitmap bitmap;
    TIOParams params;
    ReadPNGStream(stream, bitmap, params, progress, paramsOnly);
    benchmark::DoNotOptimize(bitmap.Scanline(0));
}

// In turns, so that both meet the same machine; the best of each counts.
void Decoding(benchmark::State& state)
{
    const QByteArray file = MakeFile(TKind(state.range(0)));
    double codec = 1e9, library = 1e9;
    for (auto _ : state) {
        codec = std::min(codec, Seconds([&] { ReadWithCodec(file); }));
        state.PauseTiming();
        library = std::min(library, Seconds([&] { ReadWithLibrary(file); }));
        state.ResumeTiming();
    }
    state.counters["ratio"] = codec / library;
    state.counters["MB"] = double(file.size()) / 1e6;
}
BENCHMARK(Decoding)
    ->ArgName("kind")
    ->Arg(opaque)
    ->Arg(transparent)
    ->Arg(interlaced)
    ->Iterations(9)
    ->Unit(benchmark::kMillisecond);

void ParamsOnly(benchmark::State& state)
{
    const QByteArray file = MakeFile(opaque);
    for (auto _ : state)
        ReadWithCodec(file, true);
}
BENCHMARK(ParamsOnly)->Unit(benchmark::kMicrosecond);

} // namespace
