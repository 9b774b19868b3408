// Large TIFF pages through the codec, beside the usual library on the same file. "ratio" is what the codec takes for
// each second of the library.
#include "benchmarks/support/Photo.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/codecs/tiff/TiffCodec.h"
#include "imaging/io/metadata/RowColors.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/tiff/TiffPageWriter.h"
#include "platform/Streams.h"

#include <benchmark/benchmark.h>

#include <tiffio.h>

namespace {

// Lines of something like text.
TIEBitmap MakeScan()
{
    constexpr int Width = 4960, Height = 7016;
    TIEBitmap bitmap(Width, Height, ie1g);
    bitmap.Fill(clWhite);
    uint32_t noise = 1;
    for (int line = 200; line < Height - 200; line += 80)
        for (int x = 300; x < Width - 300; x += 34) {
            noise = noise * 1664525 + 1013904223;
            const int top = line + int(noise >> 28), right = x + 8 + int(noise >> 24 & 15);
            if (noise >> 20 & 7) {
                bitmap.FillRect(x, top, x + 5, line + 40, clBlack);
                bitmap.FillRect(x, line + 20, right, line + 24, clBlack);
            }
        }
    return bitmap;
}

QByteArray MakeFile(TIOTIFFCompression compression)
{
    const TIEBitmap bitmap = compression == ioTIFF_G4FAX ? MakeScan() : MakePhoto(4000, 3000, 2);
    TIOParams params;
    params.UpdateBitDepth(bitmap.PixelFormat(), ioTIFF);
    params.TIFF_Compression = compression;
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    TIEMemoryStream stream;
    WriteTIFFStream(stream, bitmap, params, progress);
    return stream.data();
}

struct TMemoryFile
{
    const QByteArray& Data;
    toff_t Position = 0;
};

tsize_t ReadMemory(thandle_t handle, tdata_t to, tsize_t size)
{
    auto& file = *static_cast<TMemoryFile*>(handle);
    const tsize_t count = std::clamp<tsize_t>(file.Data.size() - tsize_t(file.Position), 0, size);
    std::copy_n(file.Data.constData() + file.Position, count, static_cast<char*>(to));
    file.Position += toff_t(count);
    return count;
}

toff_t SeekMemory(thandle_t handle, toff_t offset, int from)
{
    auto& file = *static_cast<TMemoryFile*>(handle);
    const toff_t start = from == SEEK_SET ? 0 : from == SEEK_CUR ? file.Position : toff_t(file.Data.size());
    return file.Position = start + offset;
}

// As a program would that uses it in the plain way: strip by strip, then row by row into the picture.
void ReadWithLibrary(const QByteArray& data)
{
    TMemoryFile file { data };
    const auto size = [](thandle_t handle) { return toff_t(static_cast<TMemoryFile*>(handle)->Data.size()); };
    const auto map = [](thandle_t handle, tdata_t* memory, toff_t* length) {
        const QByteArray& content = static_cast<TMemoryFile*>(handle)->Data;
        *memory = const_cast<char*>(content.constData());
        *length = toff_t(content.size());
        return 1;
    };
    const auto write = [](thandle_t, tdata_t, tsize_t) -> tsize_t { return 0; };
    TIFF* tiff = TIFFClientOpen(
        "memory", "r", &file, ReadMemory, write, SeekMemory, [](thandle_t) { return 0; }, size, map,
        [](thandle_t, tdata_t, toff_t) {});
    uint32_t width = 0, height = 0, rowsPerStrip = 0;
    TIFFGetField(tiff, TIFFTAG_IMAGEWIDTH, &width);
    TIFFGetField(tiff, TIFFTAG_IMAGELENGTH, &height);
    TIFFGetField(tiff, TIFFTAG_ROWSPERSTRIP, &rowsPerStrip);
    const size_t rowBytes = size_t(TIFFScanlineSize(tiff));
    const bool isFax = rowBytes < width;
    TIEBitmap bitmap(int(width), int(height), isFax ? ie1g : ie24RGB);
    TIEPixelStore strip;
    strip.Allocate(size_t(TIFFStripSize(tiff)), ieMemory);
    for (uint32_t y = 0; y < height; ++y) {
        if (y % rowsPerStrip == 0)
            TIFFReadEncodedStrip(tiff, y / rowsPerStrip, strip.Data(), TIFFStripSize(tiff));
        const uint8_t* from = strip.Data() + y % rowsPerStrip * rowBytes;
        if (isFax)
            std::transform(from, from + rowBytes, bitmap.Scanline(int(y)), std::bit_not<uint8_t>());
        else
            ConvertColorFunction(from, iecmsRGB, bitmap.Scanline(int(y)), iecmsBGR, int(width), nullptr);
    }
    benchmark::DoNotOptimize(bitmap.Scanline(0));
    TIFFClose(tiff);
}

void ReadWithCodec(const QByteArray& file)
{
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting, [](int) {});
    TIEBlockStream stream(file);
    TIEBitmap bitmap;
    TIOParams params;
    ReadTIFFStream(stream, bitmap, params, progress);
    benchmark::DoNotOptimize(bitmap.Scanline(0));
}

// In turns, so that both meet the same machine; the best of each counts.
void Decoding(benchmark::State& state)
{
    IEGlobalSettings().ImageProcMaxThreads = int(state.range(1));
    const QByteArray file = MakeFile(TIOTIFFCompression(state.range(0)));
    double codec = 1e9, library = 1e9;
    for (auto _ : state) {
        codec = std::min(codec, Seconds([&] { ReadWithCodec(file); }));
        state.PauseTiming();
        library = std::min(library, Seconds([&] { ReadWithLibrary(file); }));
        state.ResumeTiming();
    }
    state.counters["ratio"] = codec / library;
    state.counters["ms"] = codec * 1000;
    state.counters["MB"] = double(file.size()) / 1e6;
}
BENCHMARK(Decoding)
    ->ArgNames({ "compression", "threads" })
    ->ArgsProduct({ { ioTIFF_UNCOMPRESSED, ioTIFF_PACKBITS, ioTIFF_LZW, ioTIFF_ZIP, ioTIFF_G4FAX }, { 1, 4 } })
    ->Iterations(9)
    ->Unit(benchmark::kMillisecond);

// The last page of a thousand.
void OpeningALatePage(benchmark::State& state)
{
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    TIEMemoryStream page, stream;
    TIOParams params;
    params.UpdateBitDepth(ie8g, ioTIFF);
    WriteTIFFStream(page, TIEBitmap(200, 200, ie8g), params, progress);
    TTIFFPageWriter pages(stream, std::endian::little, 42, progress);
    for (int i = 0; i < 1000; ++i) {
        page.seek(0);
        pages.AddFile(page);
    }
    for (auto _ : state) {
        TIEBitmap bitmap;
        TIOParams read;
        read.TIFF_ImageIndex = 999;
        stream.seek(0);
        ReadTIFFStream(stream, bitmap, read, progress);
        benchmark::DoNotOptimize(bitmap.Scanline(0));
    }
}
BENCHMARK(OpeningALatePage)->Unit(benchmark::kMicrosecond);

} // namespace
