// One frame of a CT series from memory, window included: the last must take no longer than the first.
#include "imaging/bitmap/Bitmap.h"
#include "imaging/documents/dicom/DicomReader.h"
#include "imaging/documents/dicom/DicomWriter.h"
#include "imaging/io/params/IOParams.h"
#include "platform/Streams.h"

#include <benchmark/benchmark.h>

namespace {

constexpr int Side = 512, Frames = 400;

void Frame(benchmark::State& state, TIEDicomCompression compression, int index)
{
    TIEBitmap bitmap(Side, Side, ie16g);
    for (int y = 0; y < Side; ++y)
        for (int x = 0; x < Side; ++x)
            bitmap.Scanline<uint16_t>(y)[x] = uint16_t(x * y / 64 + x % 7);
    TIOParams params(&bitmap);
    params.SetBitDepthFromPixelFormat(ie16g);
    params.SetDICOM_Compression(compression);
    TProgressRec progress;
    TIEMemoryStream file;
    auto writer = IEDicomWriterCreate(file, params, Frames, true, progress);
    for (int i = 0; i < Frames; ++i)
        IEDicomWriterAddImage(*writer, bitmap);
    IEDicomWriterClose(std::move(writer));
    params.ImageIndex = index;
    for (auto _ : state) {
        file.seek(0);
        ReadDICOMStream(file, bitmap, params, progress);
        benchmark::DoNotOptimize(bitmap.Scanline(0));
    }
}
BENCHMARK_CAPTURE(Frame, FirstNative, iedcUncompressed, 0)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Frame, LastNative, iedcUncompressed, Frames - 1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Frame, LastRLE, iedcRLE, Frames - 1)->Unit(benchmark::kMillisecond);

} // namespace
