#include "imaging/codecs/psd/PsdChannelWriter.h"
#include "imaging/codecs/psd/PsdCodec.h"
#include "imaging/codecs/psd/PsdLayerWriter.h"
#include "imaging/codecs/psd/PsdResources.h"
#include "imaging/io/metadata/MetadataBlocks.h"
#include "imaging/io/params/IOParams.h"
#include "platform/ByteReader.h"

#include <QIODevice>

namespace {

constexpr int LargestSide = 30'000; // beyond that the rows need the large form of the format
constexpr int LargestSideAtAll = 300'000;

// The one palette entry that is transparent; -1 for none, -2 where the transparency is something else.
int TransparentEntry(const TIEBitmap& bitmap)
{
    if (!bitmap.HasAlphaChannel(true))
        return -1;
    std::array<bool, 256> isOpaque = {}, isTransparent = {};
    for (int y = 0; y < bitmap.Height(); ++y) {
        const uint8_t *indexes = bitmap.Scanline(y), *alpha = bitmap.AlphaChannelOpt()->Scanline(y);
        for (int x = 0; x < bitmap.Width(); ++x) {
            if (alpha[x] != 0 && alpha[x] != 255)
                return -2;
            (alpha[x] ? isOpaque : isTransparent)[indexes[x]] = true;
        }
    }
    const auto index = size_t(std::ranges::find(isTransparent, true) - isTransparent.begin());
    return std::ranges::count(isTransparent, true) == 1 && !isOpaque[index] ? int(index) : -2;
}

// Only gray, RGB, CMYK and Lab images can have layers, and with them transparency. ieNull: can't be written.
TIEPixelFormat FormatToWrite(const TIEBitmap& bitmap, bool hasLayers)
{
    switch (bitmap.PixelFormat()) {
    case ie1g:
        return hasLayers || bitmap.HasAlphaChannel(true) ? ie8g : ie1g;
    case ie8p:
        return hasLayers || TransparentEntry(bitmap) == -2 ? ie24RGB : ie8p;
    case ie32RGB:
        return ie24RGB;
    case ie32f:
        return ieNull;
    default:
        return bitmap.PixelFormat();
    }
}

TPSDHeader HeaderFor(const TIEBitmap& bitmap)
{
    constexpr struct
    {
        TIEPixelFormat Format;
        TPSDMode Mode;
        int Depth;
    } Kinds[] = { { ie1g, iepsdBitmap, 1 }, { ie8p, iepsdIndexed, 8 }, { ie8g, iepsdGray, 8 }, { ie16g, iepsdGray, 16 },
        { ie24RGB, iepsdRGB, 8 }, { ie48RGB, iepsdRGB, 16 }, { ieCMYK, iepsdCMYK, 8 }, { ieCIELab, iepsdLab, 8 } };
    TPSDHeader header;
    for (const auto& kind : Kinds)
        if (kind.Format == bitmap.PixelFormat()) {
            header.Mode = kind.Mode;
            header.Depth = kind.Depth;
        }
    header.Channels = bitmap.ChannelCount();
    header.Rows = bitmap.Height();
    header.Columns = bitmap.Width();
    return header;
}

QByteArray ProfileFor(const TPSDHeader& header, TIOParams& params)
{
    return IEProfileToWrite(params,
        header.Mode == iepsdCMYK                                     ? "CMYK"
            : header.Mode == iepsdLab                                ? "Lab "
            : header.Mode == iepsdRGB || header.Mode == iepsdIndexed ? "RGB "
                                                                     : "GRAY");
}

QByteArray ColorModeData(const TIEBitmap& bitmap)
{
    constexpr int PaletteSize = 768;
    QByteArray data(4, '\0');
    if (bitmap.PixelFormat() != ie8p)
        return data;
    IEStoreBE32(data.data(), PaletteSize);
    for (uint8_t TRGB::*const part : { &TRGB::r, &TRGB::g, &TRGB::b })
        for (const TRGB& color : bitmap.Palette())
            data += char(color.*part);
    return data;
}

QByteArray FileStart(
    const TPSDHeader& header, const TIEBitmap& bitmap, TIOParams& params, bool hasAlpha, const TPSDSavedChannels* saved)
{
    QByteArray start(TPSDHeader::Size, '\0');
    header.Write(reinterpret_cast<uint8_t*>(start.data()));
    start += ColorModeData(bitmap);
    TPSDResourceInfo info;
    info.TransparentIndex = bitmap.PixelFormat() == ie8p ? TransparentEntry(bitmap) : -1;
    if (saved)
        info.Channels = saved->Infos;
    if (saved && hasAlpha)
        info.Channels.insert(info.Channels.begin(), { TPSDChannelInfo::NameOfTransparency.toString(), {} });
    const QByteArray resources = IEBuildPSDResources(params, ProfileFor(header, params), info);
    char length[4];
    IEStoreBE32(length, uint32_t(resources.size()));
    return start.append(length, sizeof length) + resources;
}

void PutMergedImage(const TPSDHeader& header, const TIEBitmap& bitmap, bool isBlank, bool hasAlpha,
    const TPSDSavedChannels* saved, TPSDChannelWriter& channels)
{
    const int colors = bitmap.ChannelCount();
    const size_t rowBytes = header.RowBytes(header.Columns);
    channels.Write(header.Channels, header.Rows, rowBytes, [&](int channel, int y, uint8_t* row) {
        if (const int further = channel - colors - hasAlpha; further >= 0) {
            saved->MakeRow(size_t(further), header.Depth, y, row);
            return;
        }
        if (isBlank) {
            std::fill_n(row, rowBytes, uint8_t(header.Mode == iepsdLab && channel > 0 ? 128 : 255));
            return;
        }
        if (channel == colors) {
            IEMakePSDAlphaRow(bitmap, header.Depth, y, row);
            return;
        }
        IEMakePSDColorRow(bitmap, channel, y, row);
        if (hasAlpha && header.Mode == iepsdRGB)
            IEMixPSDRowWithWhite(bitmap, header.Depth, y, row);
    });
}

void Write(QIODevice& stream, const TIEBitmap& image, TIOParams& params, TProgressRec& progress,
    std::vector<TPSDStoredLayer> layers)
{
    const TIEPixelFormat format = FormatToWrite(image, !layers.empty());
    if (image.IsEmpty() || format == ieNull || std::max(image.Width(), image.Height()) > LargestSideAtAll) {
        progress.AbortUnsupported("PSD of this size or pixel format");
        return;
    }
    if (layers.empty())
        params.PSD_HasMergedImage = true;
    TIEBitmap converted;
    const TIEBitmap& bitmap = IEInPixelFormat(image, format, converted);
    const bool hasAlpha = format != ie8p && bitmap.HasAlphaChannel(true);
    // Programs take a further channel for a saved selection, unless there is a layer with transparency.
    if (hasAlpha && layers.empty())
        layers.push_back({ nullptr, &bitmap, nullptr, 0, 0, bitmap.Width(), bitmap.Height() });
    TPSDHeader header = HeaderFor(bitmap);
    const TPSDSavedChannels* saved = params.PSD_SavedChannels.get();
    if (saved && (header.Depth < 8 || saved->Width != header.Columns || saved->Height != header.Rows))
        saved = nullptr;
    header.Channels += hasAlpha + (saved ? int(saved->Rows.size()) : 0);
    int largestSide = std::max(header.Rows, header.Columns);
    for (const TPSDStoredLayer& layer : layers)
        largestSide = std::max({ largestSide, layer.Width, layer.Height });
    header.Version = params.PSD_LargeDocumentFormat || largestSide > LargestSide ? 2 : 1;

    int64_t rows = int64_t(header.Channels) * header.Rows;
    for (const TPSDStoredLayer& layer : layers)
        rows += int64_t(layer.Height) * (bitmap.ChannelCount() + 1) + (layer.Mask ? layer.Mask->Bitmap()->Height() : 0);
    progress.Start(int(std::min<int64_t>(rows, INT_MAX)));

    const QByteArray start = FileStart(header, bitmap, params, hasAlpha, saved);
    if (!IECheckedWrite(stream, start.constData(), start.size(), progress))
        return;
    TPSDChannelWriter channels(stream, progress, header.IsLarge());
    TPSDLayerWriter(stream, header, format, progress).Write(layers, hasAlpha, channels);
    if (!progress.Aborted())
        PutMergedImage(header, bitmap, !params.PSD_HasMergedImage, hasAlpha, saved, channels);
}

} // namespace

void WritePSDStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    Write(stream, bitmap, params, progress, {});
}

void WritePSDLayers(
    QIODevice& stream, const TIEBitmap& merged, TIOParams& params, TProgressRec& progress, const TIELayerList& layers)
{
    Write(stream, merged, params, progress, IEStoredPSDLayers(layers));
}
