#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/Progress.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/codecs/png/PngLibrary.h"
#include "imaging/codecs/png/PngStripes.h"
#include "platform/ByteReader.h"

#include <QIODevice>

#include <deque>
#include <libdeflate.h>
#include <zlib.h>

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
    void setFilter(int filters) override;
    void setBackground(TRGB colorValue, uint8_t colorIndex) override;
    void setCompressionLevel(int level) override;
    void setText(std::span<const TIEPNGText> texts) override;
    bool setICC(const QByteArray& profile) override;
    void setExif(const QByteArray& block) override;
    void Comp_writeInfo() override
    {
        Guarded([this] { png_write_info(fPng, fInfo); });
    }
    void Comp_writePixels(const TIEPNGRows& rows, TProgressRec& progress) override;

private:
    static void WriteCallback(png_structp png, png_bytep data, size_t size);
    void Write(const void* data, size_t size);
    void WriteChunk(const char* type, std::initializer_list<std::span<const uint8_t>> parts);
    void WriteRows(const TIEPNGRows& rows, TProgressRec& progress);
    void WriteStripes(const TIEPNGRows& rows, TProgressRec& progress);

    TPngCoding fCoding;
    bool fShortWrite = false;
};

void TIENativePngW::WriteCallback(png_structp png, png_bytep data, size_t size)
{
    static_cast<TIENativePngW*>(png_get_io_ptr(png))->Write(data, size);
}

void TIENativePngW::Write(const void* data, size_t size)
{
    if (fShortWrite)
        return;
    try {
        fShortWrite = fStream->write(static_cast<const char*>(data), qint64(size)) != qint64(size);
    } catch (...) {
        fShortWrite = true;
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
    fCoding.Width = header.Width;
    fCoding.Height = header.Height;
    fCoding.PixelBits = png_get_channels(fPng, fInfo) * header.BitDepth;
}

void TIENativePngW::setFilter(int filters)
{
    png_set_filter(fPng, PNG_FILTER_TYPE_BASE, filters);
    fCoding.Filters = filters;
}

void TIENativePngW::setCompressionLevel(int level)
{
    png_set_compression_level(fPng, level);
    fCoding.Level = level;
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

void TIENativePngW::Comp_writePixels(const TIEPNGRows& rows, TProgressRec& progress)
{
    const bool isInterlaced = png_get_interlace_type(fPng, fInfo) != PNG_INTERLACE_NONE;
    isInterlaced ? WriteRows(rows, progress) : WriteStripes(rows, progress);
    if (fShortWrite)
        IEAbortWriting(*fStream, progress);
}

void TIENativePngW::WriteRows(const TIEPNGRows& rows, TProgressRec& progress)
{
    const int passes = png_set_interlace_handling(fPng);
    TIEPNGRowMemory memory;
    progress.Start(fCoding.Height * passes);
    for (int done = 0; done < fCoding.Height * passes; done++) {
        const uint8_t* const row = rows(done % fCoding.Height, memory);
        Guarded([this, row] { png_write_row(fPng, row); });
        if (fShortWrite || !progress.Step(done + 1))
            return;
    }
    Guarded([this] { png_write_end(fPng, nullptr); }); // all metadata stand before the pixels
}

void TIENativePngW::WriteChunk(const char* type, std::initializer_list<std::span<const uint8_t>> parts)
{
    size_t size = 0;
    for (const auto& part : parts)
        size += part.size();
    uint8_t number[4];
    IEStoreBE32(number, uint32_t(size));
    Write(number, sizeof number);
    Write(type, 4);
    uint32_t checksum = libdeflate_crc32(0, type, 4);
    for (const auto& part : parts) {
        Write(part.data(), part.size());
        if (!part.empty()) // the library takes no data for a new beginning
            checksum = libdeflate_crc32(checksum, part.data(), part.size());
    }
    IEStoreBE32(number, checksum);
    Write(number, sizeof number);
}

// Each stripe becomes a chunk, which readers join.
void TIENativePngW::WriteStripes(const TIEPNGRows& rows, TProgressRec& progress)
{
    constexpr int StripesOfThread = 8; // before they are written
    constexpr uint8_t Heads[][2] = { { 0x78, 0x01 }, { 0x78, 0x5E }, { 0x78, 0x9C }, { 0x78, 0xDA } };
    const int level = fCoding.Level;
    const std::span<const uint8_t> head = Heads[level < 2 ? 0 : level < 6 ? 1 : level == 6 ? 2 : 3];
    const int threads = IEGlobalSettings().ImageProcThreads(int64_t(fCoding.Width) * fCoding.Height);
    const int rowsOfStripe = fCoding.RowsOfStripe();
    std::deque<TPngCompressor> compressors;
    for (int i = 0; i < threads; i++)
        compressors.emplace_back(fCoding, rows);
    uLong checksum = 1;
    progress.Start(fCoding.Height);
    for (int done = 0; done < fCoding.Height;) {
        const int end =
            int(std::min<int64_t>(int64_t(done) + int64_t(rowsOfStripe) * threads * StripesOfThread, fCoding.Height));
        std::vector<TPngStripe> stripes(size_t((end - done + rowsOfStripe - 1) / rowsOfStripe));
        std::atomic<size_t> next = 0;
        const auto compress = [&](int, int, int thread) {
            for (size_t i; (i = next++) < stripes.size();) {
                const int from = done + int(i) * rowsOfStripe;
                stripes[i] = compressors[size_t(thread)].Compress(from, std::min(from + rowsOfStripe, end));
            }
        };
        TIEThreadPool::RunStripes(threads, threads, compress);
        for (const TPngStripe& stripe : stripes) {
            const bool isFirst = done == 0 && &stripe == &stripes.front();
            const bool isLast = end == fCoding.Height && &stripe == &stripes.back();
            checksum = adler32_combine(checksum, stripe.Checksum, z_off_t(stripe.Size));
            uint8_t number[4];
            IEStoreBE32(number, uint32_t(checksum));
            using TPart = std::span<const uint8_t>;
            WriteChunk("IDAT", { isFirst ? head : TPart(), stripe.Compressed, isLast ? TPart(number) : TPart() });
        }
        done = end;
        if (fShortWrite || !progress.Step(done))
            return;
    }
    WriteChunk("IEND", {});
}

} // namespace

std::unique_ptr<TIEGenericPngW> IECreateNativePngW()
{
    return std::make_unique<TIENativePngW>();
}
