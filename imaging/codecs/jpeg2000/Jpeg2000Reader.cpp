#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/codecs/jpeg2000/Jp2Boxes.h"
#include "imaging/codecs/jpeg2000/Jpeg2000Codec.h"
#include "imaging/codecs/jpeg2000/OpenJpeg.h"
#include "imaging/codecs/jpeg2000/SizeHeader.h"
#include "imaging/io/metadata/MetadataBlocks.h"
#include "imaging/io/metadata/RowColors.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/io/streams/DecodingBudget.h"

#include <QIODevice>

#include <vector>

namespace {

constexpr int GreatestReduce = 5;
constexpr int Opacity = 1, PremultipliedOpacity = 2; // types in channel definitions

// One component of the decoded image, as rows of samples from 0 to the greatest value.
class TComponent
{
public:
    TComponent(const opj_image_comp_t& component, int width, int height)
        : fComponent(component)
        , fWidth(width)
        , fHeight(height)
        , fBits(int(component.prec))
        , fOffset(component.sgnd ? 1 << (component.prec - 1) : 0)
    { }

    // Chroma can have fewer samples than there are pixels.
    const int32_t* Row(int y)
    {
        const int64_t row = int64_t(y) * fComponent.h / fHeight;
        const int32_t* samples = fComponent.data + row * fComponent.w;
        if (int(fComponent.w) == fWidth)
            return samples;
        fRow.resize(size_t(fWidth));
        for (int x = 0; x < fWidth; x++)
            fRow[size_t(x)] = samples[int64_t(x) * fComponent.w / fWidth];
        return fRow.data();
    }

    // Every `step`th byte or word of the destination.
    void CopyRow(int y, uint8_t* to, int step);
    void CopyRow(int y, uint16_t* to, int step);

private:
    const opj_image_comp_t& fComponent;
    const int fWidth;
    const int fHeight;
    const int fBits;
    const int fOffset;
    std::vector<int32_t> fRow;
};

template <typename Scale, typename Sample>
void CopySamples(const int32_t* from, Sample* __restrict to, int step, int width, int offset, int greatest, Scale scale)
{
    for (int x = 0; x < width; x++)
        to[x * step] = Sample(scale(std::clamp(from[x] + offset, 0, greatest)));
}

void TComponent::CopyRow(int y, uint8_t* to, int step)
{
    const int greatest = int((1u << fBits) - 1);
    if (fBits >= 8)
        CopySamples(Row(y), to, step, fWidth, fOffset, greatest, [down = fBits - 8](int v) { return v >> down; });
    else
        CopySamples(Row(y), to, step, fWidth, fOffset, greatest, [greatest](int v) { return v * 255 / greatest; });
}

void TComponent::CopyRow(int y, uint16_t* to, int step)
{
    const int greatest = int((1u << fBits) - 1);
    if (fBits >= 16)
        CopySamples(Row(y), to, step, fWidth, fOffset, greatest, [down = fBits - 16](int v) { return v >> down; });
    else
        CopySamples(Row(y), to, step, fWidth, fOffset, greatest,
            [greatest](int v) { return uint32_t(v) * 65535u / uint32_t(greatest); });
}

class TJpeg2000Reader
{
public:
    TJpeg2000Reader(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
        : fStream(stream)
        , fBitmap(bitmap)
        , fParams(params)
        , fProgress(progress)
        , fStart(stream.pos())
    { }

    bool ReadParams();
    bool ReadPixels();

private:
    enum TColors { Gray, RGB, YCbCr, CMYK, Unsupported };

    bool Decode(bool strict, bool headerOnly);
    bool DecodeDamaged();
    int Reduction(opj_codec_t* codec, QSize size) const;
    bool SortComponents();
    QSize Size() const { return { int(Color(0).w), int(Color(0).h) }; }
    const opj_image_comp_t& Color(size_t i) const { return fImage->comps[fColorComponents[i]]; }
    TIEPixelFormat PixelFormat() const;
    void CopyGray();
    template <typename Sample, int Red, int Blue> void CopyRGB();
    void CopyConverted(TIECMSColorSpace space);
    void CopyBits();
    void CopyAlpha();

    QIODevice& fStream;
    TIEBitmap& fBitmap;
    TIOParams& fParams;
    TProgressRec& fProgress;
    const qint64 fStart;
    std::optional<TJpeg2000Demand> fDemand;
    TOpenJpegImage fImage;
    TColors fColors = Unsupported;
    std::vector<uint32_t> fColorComponents;
    int fAlphaComponent = -1;
};

bool TJpeg2000Reader::Decode(bool strict, bool headerOnly)
{
    fStream.seek(fStart);
    const bool isFile = IsJP2Stream(fStream);
    if (!isFile && !IsJ2KStream(fStream))
        return false;
    // Where a damaged file ends before a tile's data, the library takes the failed read for a huge one.
    const QByteArray endOfCodeStream("\xFF\xD9");
    const TOpenJpegStream input(fStream, fProgress, true, strict ? QByteArray() : endOfCodeStream);
    const TOpenJpegCodec codec(opj_create_decompress(isFile ? OPJ_CODEC_JP2 : OPJ_CODEC_J2K));
    opj_dparameters_t options;
    opj_set_default_decoder_parameters(&options);
    opj_image_t* image = nullptr;
    if (!opj_setup_decoder(codec, &options) || !opj_decoder_set_strict_mode(codec, strict)
        || (strict && !headerOnly && !opj_codec_set_threads(codec, IEGlobalSettings().ImageProcMaxThreads))
        || !opj_read_header(input, codec, &image))
        return false;
    fImage.reset(image);
    if (!SortComponents())
        return false;
    if (headerOnly)
        return true;
    if (const int reduction = Reduction(codec, Size()))
        opj_set_decoded_resolution_factor(codec, OPJ_UINT32(reduction));
    if (!opj_decode(codec, input, image))
        return false;
    opj_end_decompress(codec, input); // the picture is complete
    return std::all_of(image->comps, image->comps + image->numcomps, [](const opj_image_comp_t& component) {
        return component.data && component.w && component.h;
    }) && SortComponents(); // a palette is applied by now
}

// A second attempt gives the parts that can be read: on this thread, since the library's own threads then read and free
// what others still use.
bool TJpeg2000Reader::DecodeDamaged()
{
    if (fProgress.Aborted() || !fStream.seek(fStart))
        return false;
    return fProgress.Budget->Take(IELongestTilePart(fStream)) && Decode(false, false);
}

int TJpeg2000Reader::Reduction(opj_codec_t* codec, QSize size) const
{
    int reduce = fParams.J2000_Reduce;
    if (reduce < 0) {
        const QSize box(fParams.LoadToWidth, fParams.LoadToHeight);
        const QSize wanted = box.isEmpty() ? size : size.scaled(box, Qt::KeepAspectRatio);
        for (reduce = 0; reduce < GreatestReduce && size.width() >> (reduce + 1) >= wanted.width()
             && size.height() >> (reduce + 1) >= wanted.height();)
            reduce++;
    }
    opj_codestream_info_v2_t* info = opj_get_cstr_info(codec);
    if (!info)
        return 0;
    for (uint32_t i = 0; i < info->nbcomps && info->m_default_tile_info.tccp_info; i++)
        reduce = std::min(reduce, int(info->m_default_tile_info.tccp_info[i].numresolutions) - 1);
    opj_destroy_cstr_info(&info);
    return std::max(reduce, 0);
}

// Tells colours from transparency, by the file's definitions or by the usual order. What is defined as neither, as a
// saved selection, isn't seen.
bool TJpeg2000Reader::SortComponents()
{
    fColorComponents.clear();
    fAlphaComponent = -1;
    bool hasOthers = false;
    for (uint32_t i = 0; i < fImage->numcomps; i++) {
        if (fImage->comps[i].prec < 1 || fImage->comps[i].prec > 31)
            return false;
        const int type = fImage->comps[i].alpha;
        if (type == Opacity || type == PremultipliedOpacity)
            fAlphaComponent = int(i);
        else if (type == 0)
            fColorComponents.push_back(i);
        else
            hasOthers = true;
    }
    const bool isCMYK = fImage->color_space == OPJ_CLRSPC_CMYK;
    if (fAlphaComponent < 0 && !hasOthers
        && (fColorComponents.size() == 2 || (fColorComponents.size() == 4 && !isCMYK))) {
        fAlphaComponent = int(fColorComponents.back());
        fColorComponents.pop_back();
    }
    const size_t count = fColorComponents.size();
    const bool isYCbCr = fImage->color_space == OPJ_CLRSPC_SYCC || fImage->color_space == OPJ_CLRSPC_EYCC;
    fColors = isCMYK && count == 4 ? CMYK : count >= 3 ? (isYCbCr ? YCbCr : RGB) : count >= 1 ? Gray : Unsupported;
    return fColors != Unsupported && !Size().isEmpty();
}

bool TJpeg2000Reader::ReadParams()
{
    fDemand = IEReadJpeg2000Demand(fStream);
    if (!fDemand || !IEClaimDecoded(fDemand->HeaderBytes, fProgress) || !Decode(true, true))
        return fProgress.AbortDamaged("its header can't be read");
    fParams.ImageCount = 1;
    fParams.BitsPerSample = int(Color(0).prec);
    fParams.SamplesPerPixel = fColors == Gray ? 1 : fColors == CMYK ? 4 : 3;
    fParams.J2000_ColorSpace = fColors == Gray ? ioJ2000_GrayLev : fColors == YCbCr ? ioJ2000_YCbCr : ioJ2000_RGB;
    fParams.UpdateDpi(dpiResetToDefault);
    fParams.ColorMap.clear();
    fParams.Width = fParams.OriginalWidth = Size().width();
    fParams.Height = fParams.OriginalHeight = Size().height();
    if (fStream.seek(fStart) && IsJP2Stream(fStream))
        IEReadJp2Metadata(fStream, fParams);
    return true;
}

TIEPixelFormat TJpeg2000Reader::PixelFormat() const
{
    const uint32_t bits = Color(0).prec;
    if (fColors != Gray)
        return fColors == RGB && bits > 8 && fParams.NativePixelFormat ? ie48RGB : ie24RGB;
    return bits == 1 ? ie1g : bits <= 8 ? ie8g : ie16g;
}

bool TJpeg2000Reader::ReadPixels()
{
    fStream.seek(fStart);
    if (!IEClaimDecoded(fDemand->SampleBytes + IEReadPartitionDemand(fStream), fProgress))
        return false;
    const bool complete = Decode(true, false);
    if (!complete && !DecodeDamaged())
        return false;
    fBitmap.RemoveAlphaChannel();
    if (!fBitmap.Allocate(Size().width(), Size().height(), PixelFormat()))
        return fProgress.AbortNoMemory();
    fProgress.Start(fBitmap.Height());
    if (fBitmap.PixelFormat() == ie1g)
        CopyBits();
    else if (fColors == Gray)
        CopyGray();
    else if (fBitmap.PixelFormat() == ie48RGB)
        CopyRGB<uint16_t, 0, 2>();
    else if (fColors == RGB)
        CopyRGB<uint8_t, 2, 0>();
    else
        CopyConverted(fColors == CMYK ? iecmsCMYK : iecmsYCBCR);
    if (fAlphaComponent >= 0)
        CopyAlpha();
    if (fColors == CMYK)
        fParams.FreeInputICCProfile(); // it doesn't belong to the converted pixels
    IEFinishPicture(fBitmap, fParams);
    return complete;
}

void TJpeg2000Reader::CopyBits()
{
    TComponent level(Color(0), fBitmap.Width(), fBitmap.Height());
    std::vector<uint8_t> levels(size_t(fBitmap.Width()));
    for (int y = 0; y < fBitmap.Height(); y++) {
        level.CopyRow(y, levels.data(), 1);
        uint8_t* row = fBitmap.Scanline(y);
        for (size_t x = 0; x < levels.size(); x++)
            row[x >> 3] |= uint8_t((levels[x] ? 0x80 : 0) >> (x & 7));
    }
}

void TJpeg2000Reader::CopyGray()
{
    TComponent level(Color(0), fBitmap.Width(), fBitmap.Height());
    for (int y = 0; y < fBitmap.Height() && fProgress.Step(y + 1); y++) {
        if (fBitmap.PixelFormat() == ie8g)
            level.CopyRow(y, fBitmap.Scanline(y), 1);
        else
            level.CopyRow(y, fBitmap.Scanline<uint16_t>(y), 1);
    }
}

template <typename Sample, int Red, int Blue> void TJpeg2000Reader::CopyRGB()
{
    const int width = fBitmap.Width(), height = fBitmap.Height();
    TComponent red(Color(0), width, height), green(Color(1), width, height), blue(Color(2), width, height);
    for (int y = 0; y < height && fProgress.Step(y + 1); y++) {
        Sample* row = fBitmap.Scanline<Sample>(y);
        red.CopyRow(y, row + Red, 3);
        green.CopyRow(y, row + 1, 3);
        blue.CopyRow(y, row + Blue, 3);
    }
}

void TJpeg2000Reader::CopyConverted(TIECMSColorSpace space)
{
    const int width = fBitmap.Width(), height = fBitmap.Height();
    const int count = space == iecmsCMYK ? 4 : 3;
    std::vector<TComponent> components;
    for (int i = 0; i < count; i++)
        components.emplace_back(Color(size_t(i)), width, height);
    std::vector<uint8_t> row(size_t(width) * size_t(count));
    for (int y = 0; y < height && fProgress.Step(y + 1); y++) {
        for (int i = 0; i < count; i++)
            components[size_t(i)].CopyRow(y, row.data() + i, count);
        if (space == iecmsCMYK)
            for (uint8_t& ink : row)
                ink = uint8_t(~ink);
        IEConvertDecodedRow(row.data(), space, fBitmap.Scanline<TRGB>(y), width, fParams);
    }
}

void TJpeg2000Reader::CopyAlpha()
{
    TIEBitmap& alpha = fBitmap.AlphaChannel();
    TComponent component(fImage->comps[fAlphaComponent], alpha.Width(), alpha.Height());
    for (int y = 0; y < alpha.Height(); y++)
        component.CopyRow(y, alpha.Scanline(y), 1);
    alpha.SyncFull();
}

} // namespace

void ReadJPEG2000Stream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    const TIEBudgetScope budget(stream, progress);
    TJpeg2000Reader reader(stream, bitmap, params, progress);
    if (IEIOSettings().ActiveJPEG2000Engine == ieenNone)
        progress.AbortUnsupported("its engine is switched off");
    else if (reader.ReadParams() && !paramsOnly && !reader.ReadPixels())
        progress.AbortDamaged("its pixels are incomplete");
}

bool IsJP2Stream(QIODevice& stream)
{
    constexpr char SignatureBox[] = "\0\0\0\x0CjP  \r\n\x87\n";
    return stream.peek(12) == QByteArrayView(SignatureBox, 12);
}

bool IsJ2KStream(QIODevice& stream)
{
    constexpr char StartOfCodeStream[] = "\xFF\x4F\xFF\x51";
    return stream.peek(4) == QByteArrayView(StartOfCodeStream, 4);
}
