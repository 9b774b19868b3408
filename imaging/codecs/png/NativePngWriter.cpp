#include "imaging/codecs/png/PngLibrary.h"

#include <QIODevice>

#include <vector>

namespace {

constexpr size_t WriteSize = 65536;

class TIENativePngW final : public TIEGenericPngW, private TPngCalls
{
public:
    ~TIENativePngW() override { png_destroy_write_struct(&fPng, &fInfo); }

    bool Comp_create(QIODevice& stream) override;
    void setIHDR(const TIEPNGHeader& header) override;
    void setPalette(std::span<const TRGB> colors) override;
    void setTRNS(std::span<const uint8_t> alpha) override;
    void setPHYS(uint32_t xPixelsPerMeter, uint32_t yPixelsPerMeter) override;
    void setFilter(int filters) override { png_set_filter(fPng, PNG_FILTER_TYPE_BASE, filters); }
    void setBackground(TRGB colorValue, uint8_t colorIndex) override;
    void setCompressionLevel(int level) override { png_set_compression_level(fPng, level); }
    void setBGR() override { png_set_bgr(fPng); }
    void setText(std::span<const TIEPNGText> texts) override;
    bool setICC(const QByteArray& profile) override;
    void setExif(const QByteArray& block) override;
    void Comp_writeInfo() override
    {
        Guarded([this] { png_write_info(fPng, fInfo); });
    }
    int Comp_setInterlaceHandling() override { return png_set_interlace_handling(fPng); }
    void Comp_writeRow(const uint8_t* row) override
    {
        Guarded([this, row] { png_write_row(fPng, row); });
    }
    void Comp_writeEnd() override
    {
        Guarded([this] { png_write_end(fPng, nullptr); }); // all metadata stand before the pixels
    }
    bool ShortWrite() const override { return fShortWrite; }

private:
    static void WriteCallback(png_structp png, png_bytep data, size_t size);

    bool fShortWrite = false;
};

void TIENativePngW::WriteCallback(png_structp png, png_bytep data, size_t size)
{
    TIENativePngW* self = static_cast<TIENativePngW*>(png_get_io_ptr(png));
    if (self->fShortWrite)
        return;
    try {
        self->fShortWrite = self->fStream->write(reinterpret_cast<const char*>(data), qint64(size)) != qint64(size);
    } catch (...) {
        self->fShortWrite = true;
    }
}

bool TIENativePngW::Comp_create(QIODevice& stream)
{
    fStream = &stream;
    fPng = png_create_write_struct(
        PNG_LIBPNG_VER_STRING, static_cast<TPngCalls*>(this), &TPngCalls::ErrorCallback, &TPngCalls::WarningCallback);
    fInfo = fPng ? png_create_info_struct(fPng) : nullptr;
    if (!fInfo)
        return false;
    png_set_write_fn(fPng, this, &WriteCallback, [](png_structp) {});
    png_set_compression_buffer_size(fPng, WriteSize);
    // The library refuses the profile that most sRGB files carry, for a white point that nobody minds.
    png_set_option(fPng, PNG_SKIP_sRGB_CHECK_PROFILE, PNG_OPTION_ON);
    return true;
}

void TIENativePngW::setIHDR(const TIEPNGHeader& header)
{
    Guarded([this, &header] {
        png_set_IHDR(fPng, fInfo, png_uint_32(header.Width), png_uint_32(header.Height), header.BitDepth,
            header.ColorType, header.Interlaced ? PNG_INTERLACE_ADAM7 : PNG_INTERLACE_NONE,
            PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    });
}

void TIENativePngW::setPalette(std::span<const TRGB> colors)
{
    png_color entries[256];
    const int count = int(std::min<size_t>(colors.size(), 256));
    for (int i = 0; i < count; i++)
        entries[i] = { colors[size_t(i)].r, colors[size_t(i)].g, colors[size_t(i)].b };
    Guarded([this, &entries, count] { png_set_PLTE(fPng, fInfo, entries, count); });
}

void TIENativePngW::setTRNS(std::span<const uint8_t> alpha)
{
    Guarded([this, alpha] { png_set_tRNS(fPng, fInfo, alpha.data(), int(alpha.size()), nullptr); });
}

void TIENativePngW::setPHYS(uint32_t xPixelsPerMeter, uint32_t yPixelsPerMeter)
{
    Guarded([=, this] { png_set_pHYs(fPng, fInfo, xPixelsPerMeter, yPixelsPerMeter, PNG_RESOLUTION_METER); });
}

void TIENativePngW::setBackground(TRGB colorValue, uint8_t colorIndex)
{
    // The chunk holds values of the depth of the samples.
    const int greatest = (1 << png_get_bit_depth(fPng, fInfo)) - 1;
    const auto toSample = [greatest](int value) { return png_uint_16((value * greatest + 127) / 255); };
    png_color_16 color;
    color.index = colorIndex;
    color.red = toSample(colorValue.r);
    color.green = toSample(colorValue.g);
    color.blue = toSample(colorValue.b);
    color.gray = toSample((colorValue.r * 21 + colorValue.g * 71 + colorValue.b * 8) / 100);
    Guarded([this, &color] { png_set_bKGD(fPng, fInfo, &color); });
}

void TIENativePngW::setText(std::span<const TIEPNGText> texts)
{
    // The library copies what it is given.
    std::vector<png_text> entries;
    for (const TIEPNGText& text : texts) {
        png_text entry = {};
        entry.compression = text.International ? PNG_ITXT_COMPRESSION_NONE : PNG_TEXT_COMPRESSION_NONE;
        entry.key = const_cast<char*>(text.Key.constData());
        entry.text = const_cast<char*>(text.Text.constData());
        entry.text_length = size_t(text.Text.size());
        entries.push_back(entry);
    }
    Guarded([this, &entries] { png_set_text(fPng, fInfo, entries.data(), int(entries.size())); });
}

bool TIENativePngW::setICC(const QByteArray& profile)
{
    try {
        Guarded([this, &profile] {
            png_set_iCCP(fPng, fInfo, "ICC profile", PNG_COMPRESSION_TYPE_BASE,
                reinterpret_cast<png_const_bytep>(profile.constData()), png_uint_32(profile.size()));
        });
    } catch (const EIEPngException&) {
        return false;
    }
    return true;
}

void TIENativePngW::setExif(const QByteArray& block)
{
    // The library copies the block but wants it writable.
    QByteArray copy = block;
    const png_bytep data = reinterpret_cast<png_bytep>(copy.data());
    Guarded([this, data, &copy] { png_set_eXIf_1(fPng, fInfo, png_uint_32(copy.size()), data); });
}

} // namespace

std::unique_ptr<TIEGenericPngW> IECreateNativePngW()
{
    return std::make_unique<TIENativePngW>();
}
