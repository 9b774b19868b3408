// Codecs that stand on a library, beside the bare library on the same file. "ratio" is what the codec takes for each
// second of the library.
#include "benchmarks/support/Photo.h"
#include "imaging/codecs/heif/HeifCodec.h"
#include "imaging/codecs/jpeg2000/Jpeg2000Codec.h"
#include "imaging/codecs/webp/WebpCodec.h"
#include "imaging/io/params/IOParams.h"
#include "platform/Streams.h"

#include <benchmark/benchmark.h>

#include <libheif/heif.h>
#include <openjpeg.h>
#include <webp/decode.h>

namespace {

constexpr int Width = 3000;
constexpr int Height = 2000;

template <typename Writer> QByteArray MakeFile(Writer write)
{
    TIEBitmap bitmap = MakePhoto(Width, Height, 4);
    TIOParams params;
    params.J2000_Rate = 0.1;
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    TIEMemoryStream stream;
    write(stream, bitmap, params, progress);
    return stream.data();
}

void DecodeWebP(const QByteArray& file)
{
    WebPDecoderConfig config;
    WebPInitDecoderConfig(&config);
    config.options.use_threads = 1;
    config.output.colorspace = MODE_BGR;
    WebPDecode(reinterpret_cast<const uint8_t*>(file.data()), size_t(file.size()), &config);
    benchmark::DoNotOptimize(config.output.u.RGBA.rgba);
    WebPFreeDecBuffer(&config.output);
}

void DecodeJPEG2000(const QByteArray& file)
{
    struct TBlock
    {
        const QByteArray& Data;
        size_t Position = 0;
    } block { file };
    opj_stream_t* stream = opj_stream_default_create(1);
    opj_stream_set_user_data(stream, &block, nullptr);
    opj_stream_set_user_data_length(stream, size_t(file.size()));
    opj_stream_set_read_function(stream, [](void* to, OPJ_SIZE_T size, void* user) -> OPJ_SIZE_T {
        TBlock& from = *static_cast<TBlock*>(user);
        const size_t count = std::min(size, size_t(from.Data.size()) - from.Position);
        std::copy_n(from.Data.data() + from.Position, count, static_cast<char*>(to));
        from.Position += count;
        return count ? count : OPJ_SIZE_T(-1);
    });
    opj_codec_t* codec = opj_create_decompress(OPJ_CODEC_JP2);
    opj_dparameters_t options;
    opj_set_default_decoder_parameters(&options);
    opj_setup_decoder(codec, &options);
    opj_codec_set_threads(codec, 4);
    opj_image_t* image = nullptr;
    opj_read_header(stream, codec, &image);
    opj_decode(codec, stream, image);
    benchmark::DoNotOptimize(image->comps[0].data);
    opj_image_destroy(image);
    opj_destroy_codec(codec);
    opj_stream_destroy(stream);
}

void DecodeHeif(const QByteArray& file)
{
    heif_context* context = heif_context_alloc();
    heif_context_read_from_memory_without_copy(context, file.data(), size_t(file.size()), nullptr);
    heif_image_handle* handle = nullptr;
    heif_context_get_primary_image_handle(context, &handle);
    heif_image* image = nullptr;
    heif_decode_image(handle, &image, heif_colorspace_RGB, heif_chroma_interleaved_RGB, nullptr);
    benchmark::DoNotOptimize(heif_image_get_plane_readonly(image, heif_channel_interleaved, nullptr));
    heif_image_release(image);
    heif_image_handle_release(handle);
    heif_context_free(context);
}

// Both take turns, and the best of each counts: other work on the machine disturbs these threads.
template <typename Writer, typename Reader, typename Library>
void Compare(benchmark::State& state, Writer write, Reader read, Library decode)
{
    const QByteArray file = MakeFile(write);
    double codec = 1e9, library = 1e9;
    for (auto _ : state) {
        library = std::min(library, Seconds([&] { decode(file); }));
        codec = std::min(codec, Seconds([&] {
            std::atomic<bool> aborting = false;
            TProgressRec progress(aborting, [](int) {});
            TIEBlockStream stream(file);
            TIEBitmap bitmap;
            TIOParams params;
            read(stream, bitmap, params, progress, false);
        }));
    }
    state.counters["ratio"] = codec / library;
    state.counters["ms"] = codec * 1000;
}

void WebP(benchmark::State& state)
{
    Compare(state, WriteWebPStream, ReadWebPStream, DecodeWebP);
}

void JPEG2000(benchmark::State& state)
{
    Compare(
        state, [](auto&... arguments) { WriteJPEG2000Stream(arguments...); }, ReadJPEG2000Stream, DecodeJPEG2000);
}

void Heif(benchmark::State& state)
{
    Compare(state, WriteHeifStream, ReadHeifStream, DecodeHeif);
}

} // namespace

BENCHMARK(WebP)->Iterations(30)->Unit(benchmark::kMillisecond);
BENCHMARK(JPEG2000)->Iterations(6)->Unit(benchmark::kMillisecond);
BENCHMARK(Heif)->Iterations(6)->Unit(benchmark::kMillisecond);
