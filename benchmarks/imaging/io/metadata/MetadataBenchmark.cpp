#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/io/metadata/RowColors.h"
#include "imaging/io/params/ExifValues.h"
#include "imaging/io/params/IOParams.h"

#include <benchmark/benchmark.h>

namespace {

constexpr int Width = 4096;

// Rows of mixed colours; memcpy of a row tells what the memory alone takes.
void ConvertRow(benchmark::State& state, TIECMSColorSpace from, TIECMSColorSpace to)
{
    std::vector<uint8_t> input(size_t(Width) * 6), output(input.size());
    for (size_t i = 0; i < input.size(); ++i)
        input[i] = uint8_t(i * 2654435761u >> 13);
    for (auto _ : state) {
        IEDefaultConvertColorFunction(input.data(), from, output.data(), to, Width, nullptr);
        benchmark::DoNotOptimize(output.data());
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * Width);
}
BENCHMARK_CAPTURE(ConvertRow, Copy, iecmsBGR, iecmsBGR);
BENCHMARK_CAPTURE(ConvertRow, RGB, iecmsRGB, iecmsBGR);
BENCHMARK_CAPTURE(ConvertRow, Gray, iecmsGray8, iecmsBGR);
BENCHMARK_CAPTURE(ConvertRow, RGB48, iecmsRGB48, iecmsBGR);
BENCHMARK_CAPTURE(ConvertRow, CMYK, iecmsCMYK, iecmsBGR);
BENCHMARK_CAPTURE(ConvertRow, ToCMYK, iecmsBGR, iecmsCMYK);
BENCHMARK_CAPTURE(ConvertRow, Lab, iecmsCIELab, iecmsBGR);
BENCHMARK_CAPTURE(ConvertRow, ToLab, iecmsBGR, iecmsCIELab);
BENCHMARK_CAPTURE(ConvertRow, YCbCr, iecmsYCBCR, iecmsBGR);
BENCHMARK_CAPTURE(ConvertRow, ToGray, iecmsBGR, iecmsGray8);

void ProfileRow(benchmark::State& state)
{
    TIEICC adobe, srgb;
    adobe.Assign_AdobeRGB1998();
    srgb.Assign_sRGBProfile();
    std::vector<TRGB> input(Width), output(Width);
    for (size_t i = 0; i < input.size(); ++i)
        input[i] = { uint8_t(i * 7), uint8_t(i * 31 >> 3), uint8_t(i * 131 >> 5) };
    for (auto _ : state)
        adobe.Transform(srgb, iecmsBGR, iecmsBGR, input.data(), output.data(), Width);
    state.SetItemsProcessed(state.iterations() * Width);
}
BENCHMARK(ProfileRow);

QByteArray PhotoBlock(bool withThumbnail)
{
    TIOParams params;
    params.EXIF_HasEXIFData = true;
    params.EXIF_Make = "A maker of cameras";
    params.EXIF_Model = "One of its cameras";
    params.EXIF_DateTimeOriginal = "2024:01:31 15:45:00";
    for (const TIEExifNumber& number : IEExifNumbers())
        IESetExifTag(params, number.Tag, true);
    SetEXIF_GPSLatitude(params, 48.1);
    SetEXIF_GPSLongitude(params, 11.5);
    if (withThumbnail)
        params.EXIF_Bitmap = std::make_unique<TIEBitmap>(160, 120);
    return BuildExifBlock(params, true);
}

void ReadExif(benchmark::State& state, bool withThumbnail)
{
    const QByteArray block = PhotoBlock(withThumbnail);
    TIOParams params;
    for (auto _ : state)
        IELoadEXIFFromBuffer(block, params, true);
}
BENCHMARK_CAPTURE(ReadExif, Values, false);
BENCHMARK_CAPTURE(ReadExif, WithThumbnail, true);

} // namespace
