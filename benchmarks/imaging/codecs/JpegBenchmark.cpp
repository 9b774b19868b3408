// A 24-megapixel photograph through the codec, beside the bare library on the same file. "ratio" is what the codec
// takes for each second of the library.
#include "benchmarks/support/Photo.h"
#include "imaging/io/hub/IO.h"

#include <QTemporaryFile>

#include <benchmark/benchmark.h>

#include <cstdio>
#include <jpeglib.h>

namespace {

constexpr int Width = 6000;
constexpr int Height = 4000;

const QString& Photograph()
{
    static QTemporaryFile file("XXXXXX.jpg");
    static const QString name = [] {
        TIEBitmap bitmap = MakePhoto(Width, Height, 4);
        file.open();
        TZidarUdIO io(bitmap);
        io.Params().JPEG_Quality = 90;
        if (!io.SaveToStream(file, ioJPEG))
            qFatal("%s", qPrintable(io.Error()));
        file.flush();
        return file.fileName();
    }();
    return name;
}

void ReadWithLibrary(int scale)
{
    std::FILE* file = std::fopen(qPrintable(Photograph()), "rb");
    jpeg_decompress_struct info;
    jpeg_error_mgr errors;
    info.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&info);
    jpeg_stdio_src(&info, file);
    jpeg_read_header(&info, TRUE);
    info.scale_denom = unsigned(scale);
    info.out_color_space = JCS_EXT_BGR;
    jpeg_start_decompress(&info);
    // Into the same row again and again: without the memory for an image there is nothing but the library's own work.
    std::vector<uint8_t> pixels(size_t(info.output_width) * 3);
    uint8_t* row = pixels.data();
    while (info.output_scanline < info.output_height)
        jpeg_read_scanlines(&info, &row, 1);
    benchmark::DoNotOptimize(row);
    jpeg_finish_decompress(&info);
    jpeg_destroy_decompress(&info);
    std::fclose(file);
}

void ReadWithHub(TIOJPEGScale scale)
{
    TZidarUdIO io;
    io.Params().JPEG_Scale = scale;
    benchmark::DoNotOptimize(io.LoadFromFile(Photograph()));
}

// In turns, so that both meet the same machine; the best of each counts.
void Decoding(benchmark::State& state)
{
    const bool small = state.range(0) == 8;
    const TIOJPEGScale scale = small ? ioJPEG_EIGHTH : ioJPEG_FULLSIZE;
    Photograph();
    double hub = 1e9, library = 1e9;
    for (auto _ : state) {
        hub = std::min(hub, Seconds([&] { ReadWithHub(scale); }));
        state.PauseTiming();
        library = std::min(library, Seconds([&] { ReadWithLibrary(small ? 8 : 1); }));
        state.ResumeTiming();
    }
    state.counters["ratio"] = hub / library;
}
BENCHMARK(Decoding)->Arg(1)->Arg(8)->Iterations(15)->Unit(benchmark::kMillisecond);

void ParamsOnly(benchmark::State& state)
{
    for (auto _ : state)
        TZidarUdIO().ParamsFromFile(Photograph());
}
BENCHMARK(ParamsOnly)->Unit(benchmark::kMicrosecond);

} // namespace
