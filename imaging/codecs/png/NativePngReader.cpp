#include "imaging/codecs/png/PngInflating.h"
#include "imaging/codecs/png/PngLibrary.h"

#include <QIODevice>

namespace {

// What the library reads at once. A file that is cut off loses it.
size_t ReadSize(const QIODevice& stream)
{
    return size_t(std::clamp<qint64>(stream.size() / 64, 64, 65536));
}

class TIENativePngR final : public TIEGenericPngR, private TPngCalls
{
public:
    ~TIENativePngR() override { png_destroy_read_struct(&fPng, &fInfo, nullptr); }

    bool Decomp_create(QIODevice& stream) override;
    void Decomp_readInfo() override;
    TIEPNGHeader Decomp_getIHDR() override;
    TRGB Decomp_getBackground(TRGB defaultValue) override;
    int Decomp_getXPixelsPerMeter() override { return int(png_get_x_pixels_per_meter(fPng, fInfo)); }
    int Decomp_getYPixelsPerMeter() override { return int(png_get_y_pixels_per_meter(fPng, fInfo)); }
    int Decomp_getPalette(std::span<TRGB, 256> colors) override;
    std::span<const uint8_t> Decomp_getTRNS() override;
    int Decomp_getTransparentGray() override;
    void Decomp_inflate() override;
    void Decomp_setExpand() override { png_set_expand(fPng); }
    void Decomp_setStrip16() override { png_set_strip_16(fPng); }
    void Decomp_setPacking() override { png_set_packing(fPng); }
    void Decomp_setGrayToRGB() override { png_set_gray_to_rgb(fPng); }
    void Decomp_setBGR() override { png_set_bgr(fPng); }
    void Decomp_setSwap() override
    {
        if constexpr (std::endian::native == std::endian::little)
            png_set_swap(fPng);
    }
    void Decomp_setTRNStoAlpha() override { png_set_tRNS_to_alpha(fPng); }
    int Decomp_setInterlaceHandling() override { return png_set_interlace_handling(fPng); }
    void Decomp_readUpdateInfo() override
    {
        Guarded([this] { png_read_update_info(fPng, fInfo); });
    }
    int Decomp_getChannels() override { return png_get_channels(fPng, fInfo); }
    void Decomp_readRow(uint8_t* row) override
    {
        Guarded([this, row] { png_read_row(fPng, row, nullptr); });
    }
    void Decomp_readEnd() override
    {
        Guarded([this] { png_read_end(fPng, nullptr); });
    }

private:
    static void ReadCallback(png_structp png, png_bytep data, size_t size);
    bool Read(uint8_t* data, size_t size);

    std::unique_ptr<TPngInflater> fInflater;
};

void TIENativePngR::ReadCallback(png_structp png, png_bytep data, size_t size)
{
    bool complete = false;
    try {
        complete = static_cast<TIENativePngR*>(png_get_io_ptr(png))->Read(data, size);
    } catch (...) { }
    if (!complete)
        png_error(png, "Unexpected end of the file");
}

bool TIENativePngR::Read(uint8_t* data, size_t size)
{
    const size_t inflated = fInflater ? fInflater->Read(data, size) : 0;
    const auto left = qint64(size - inflated);
    return left == 0 || fStream->read(reinterpret_cast<char*>(data + inflated), left) == left;
}

bool TIENativePngR::Decomp_create(QIODevice& stream)
{
    fPng = png_create_read_struct(
        PNG_LIBPNG_VER_STRING, static_cast<TPngCalls*>(this), &TPngCalls::ErrorCallback, &TPngCalls::WarningCallback);
    fInfo = fPng ? png_create_info_struct(fPng) : nullptr;
    if (!fInfo)
        return false;
    fStream = &stream;
    png_set_read_fn(fPng, this, &ReadCallback);
    png_set_compression_buffer_size(fPng, ReadSize(stream));
    png_set_option(fPng, PNG_MAXIMUM_INFLATE_WINDOW, PNG_OPTION_ON); // some files tell a smaller one than they use
    // The codec reads the metadata by itself: the library need not inflate it too.
    constexpr png_byte OwnChunks[] = "tEXt\0zTXt\0iTXt\0iCCP\0eXIf\0sPLT\0hIST";
    png_set_keep_unknown_chunks(fPng, PNG_HANDLE_CHUNK_NEVER, OwnChunks, sizeof(OwnChunks) / 5);
    return true;
}

void TIENativePngR::Decomp_readInfo()
{
    Guarded([this] { png_read_info(fPng, fInfo); });
}

void TIENativePngR::Decomp_inflate()
{
    const size_t size = (1 + png_get_rowbytes(fPng, fInfo)) * png_get_image_height(fPng, fInfo);
    if (png_get_interlace_type(fPng, fInfo) == PNG_INTERLACE_NONE)
        fInflater = TPngInflater::Create(*fStream, size);
    if (!fInflater)
        return;
    png_set_crc_action(fPng, PNG_CRC_QUIET_USE, PNG_CRC_NO_CHANGE);
#ifdef PNG_IGNORE_ADLER32 // newer versions check it, which takes longer
    png_set_option(fPng, PNG_IGNORE_ADLER32, PNG_OPTION_ON);
#endif
}

TIEPNGHeader TIENativePngR::Decomp_getIHDR()
{
    TIEPNGHeader header;
    header.Width = int(png_get_image_width(fPng, fInfo));
    header.Height = int(png_get_image_height(fPng, fInfo));
    header.BitDepth = png_get_bit_depth(fPng, fInfo);
    header.ColorType = TIEPNGColorType(png_get_color_type(fPng, fInfo));
    header.Interlaced = png_get_interlace_type(fPng, fInfo) != PNG_INTERLACE_NONE;
    return header;
}

TRGB TIENativePngR::Decomp_getBackground(TRGB defaultValue)
{
    png_color_16p color = nullptr;
    if (!png_get_bKGD(fPng, fInfo, &color))
        return defaultValue;
    // The values have the depth of the samples; a palette's are bytes.
    const bool indexed = png_get_color_type(fPng, fInfo) == PNG_COLOR_TYPE_PALETTE;
    const int greatest = indexed ? 255 : (1 << png_get_bit_depth(fPng, fInfo)) - 1;
    const auto toByte = [greatest](int value) { return IELimit255((value * 255 + greatest / 2) / greatest); };
    return { toByte(color->blue), toByte(color->green), toByte(color->red) };
}

int TIENativePngR::Decomp_getPalette(std::span<TRGB, 256> colors)
{
    png_colorp entries = nullptr;
    int count = 0;
    if (!png_get_PLTE(fPng, fInfo, &entries, &count))
        return 0;
    count = std::min(count, 256);
    for (int i = 0; i < count; i++)
        colors[size_t(i)] = { entries[i].blue, entries[i].green, entries[i].red };
    return count;
}

std::span<const uint8_t> TIENativePngR::Decomp_getTRNS()
{
    png_bytep alpha = nullptr;
    int count = 0;
    if (!png_get_tRNS(fPng, fInfo, &alpha, &count, nullptr) || !alpha)
        return {};
    return { alpha, size_t(count) };
}

int TIENativePngR::Decomp_getTransparentGray()
{
    png_color_16p color = nullptr;
    if (png_get_color_type(fPng, fInfo) != PNG_COLOR_TYPE_GRAY || !png_get_tRNS(fPng, fInfo, nullptr, nullptr, &color)
        || !color)
        return -1;
    return color->gray;
}

} // namespace

std::unique_ptr<TIEGenericPngR> IECreateNativePngR()
{
    return std::make_unique<TIENativePngR>();
}
