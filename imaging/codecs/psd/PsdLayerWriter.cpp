#include "imaging/codecs/psd/PsdLayerWriter.h"

#include "imaging/codecs/psd/PsdLayers.h"
#include "imaging/layers/LayerRendering.h"
#include "imaging/layers/LayerTitle.h"
#include "platform/ByteReader.h"

#include <QIODevice>

#include <cmath>

namespace {

void PutRectangle(QByteArray& data, int left, int top, int width, int height)
{
    for (const int side : { top, left, top + height, left + width })
        IEAppendBE(data, int32_t(side));
}

bool IsLatin(QStringView text)
{
    return std::ranges::all_of(text, [](QChar c) { return c < QChar(0x80) || (c >= QChar(0xA0) && c <= QChar(0xFF)); });
}

bool IsStoredAsItIs(const TIELayer& layer)
{
    const TIEImageLayer* const image = IEAsImageLayer(layer);
    return image && (layer.IsMask ? image->IsPlain() && !layer.MaskInverted : image->IsUpright());
}

// By quarters, or mirrored: its pixels lie on those of the page and go into the file without a loss.
bool IsOnlyTurned(const TIELayer& layer)
{
    const TIEImageLayer* const image = IEAsImageLayer(layer);
    const std::unique_ptr<TIELayer> upright = layer.Clone(false);
    upright->Rotate = 0;
    upright->Flip = fdNone;
    if (!image || layer.MaskInverted || !IEAsImageLayer(*upright)->IsUpright())
        return false;
    const QRect pixels(0, 0, image->Bitmap()->Width(), image->Bitmap()->Height());
    const QSize onPage = IEPixelBounds(image->BitmapTransform().mapRect(QRectF(pixels))).size();
    return onPage == pixels.size() || onPage == pixels.size().transposed();
}

} // namespace

const TIEBitmap& IEInPixelFormat(const TIEBitmap& source, TIEPixelFormat format, TIEBitmap& copy)
{
    if (source.PixelFormat() == format)
        return source;
    copy.FreeImage();
    copy.SetPixelFormat(format);
    copy.CopyAndConvertFormat(source);
    return copy;
}

bool IEPSDKeepsLayers(const TIELayerList& layers)
{
    const QRectF page = IEPageRect(layers);
    return std::ranges::all_of(layers, [&](const auto& layer) {
        const bool hasKey = IEPSDOperation(IEPSDBlendKey(layer->Operation)) == layer->Operation;
        return (IsStoredAsItIs(*layer) || IsOnlyTurned(*layer)) && hasKey
            && (layer->Cropped || page.contains(layer->Bounds()));
    });
}

std::vector<TPSDStoredLayer> IEStoredPSDLayers(const TIELayerList& layers)
{
    std::vector<TPSDStoredLayer> stored;
    for (size_t i = 0; i < layers.size(); ++i) {
        std::shared_ptr<const TIELayer> layer(layers[i].get(), [](const TIELayer*) {});
        if (!IsStoredAsItIs(*layer))
            layer = IERasterizeLayer(*layer, 1, true, { .Below = std::span(layers).first(i) });
        if (layer->Bitmap()->IsEmpty())
            continue;
        if (!layer->IsMask)
            stored.push_back({ layer, layer->Bitmap(), nullptr, int(layer->PosX), int(layer->PosY), layer->Width(),
                layer->Height(), IELayerTitle(*layers[i], int(i)) });
        else if (!stored.empty())
            stored.back().Mask = layer;
    }
    return stored;
}

void TPSDLayerWriter::PutLength(QByteArray& data, int64_t length) const
{
    if (fHeader.IsLarge())
        IEAppendBE(data, uint64_t(length));
    else
        IEAppendBE(data, uint32_t(length));
}

QByteArray TPSDLayerWriter::ExtraData(const TPSDStoredLayer& layer) const
{
    constexpr int MaskSize = 20;
    constexpr qsizetype LongestName = 255;
    QByteArray extra;
    if (layer.Mask) {
        IEAppendBE(extra, uint32_t(MaskSize));
        PutRectangle(extra, int(layer.Mask->PosX), int(layer.Mask->PosY), layer.Mask->Bitmap()->Width(),
            layer.Mask->Bitmap()->Height());
        IEAppendBE(extra, layer.Mask->MaskOutside);
        IEAppendBE(extra, uint8_t(layer.Mask->MaskEnabled ? 0 : 2));
        IEAppendBE(extra, uint16_t(0));
    } else {
        IEAppendBE(extra, uint32_t(0));
    }
    IEAppendBE(extra, uint32_t(0)); // blending ranges
    const QString& name = layer.Name;
    const QByteArray shortName = name.toLatin1().left(LongestName);
    IEAppendBE(extra, uint8_t(shortName.size()));
    extra += shortName;
    while (extra.size() % 4)
        extra += '\1';
    if (name.size() > LongestName || !IsLatin(name)) {
        extra += "8BIMluni";
        IEAppendBE(extra, uint32_t(4 + (name.size() + 1) / 2 * 4));
        IEAppendBE(extra, uint32_t(name.size()));
        for (const QChar c : name)
            IEAppendBE(extra, uint16_t(c.unicode()));
        if (name.size() % 2)
            IEAppendBE(extra, uint16_t(0));
    }
    return extra;
}

QByteArray TPSDLayerWriter::Record(const TPSDStoredLayer& layer) const
{
    constexpr int Transparency = -1, Mask = -2;
    std::vector<int> ids = { Transparency };
    for (int i = 0; i < IEChannelCount(fFormat); ++i)
        ids.push_back(i);
    if (layer.Mask)
        ids.push_back(Mask);

    QByteArray record;
    PutRectangle(record, layer.Left, layer.Top, layer.Width, layer.Height);
    IEAppendBE(record, uint16_t(ids.size()));
    for (size_t i = 0; i < ids.size(); ++i) {
        IEAppendBE(record, int16_t(ids[i]));
        PutLength(record, i < layer.ChannelLengths.size() ? layer.ChannelLengths[i] : 0);
    }
    const TIELayer* const shown = layer.Layer.get();
    record += "8BIM";
    IEAppendBE(record, IEPSDBlendKey(shown ? shown->Operation : ielNormal));
    IEAppendBE(record, uint8_t(shown ? std::lround(std::clamp(shown->TotalOpacity(), 0.0, 1.0) * 255) : 255));
    IEAppendBE(record, uint8_t(0)); // it isn't clipped to the layer below
    IEAppendBE(record, uint8_t(shown && !shown->Visible ? 2 : 0));
    IEAppendBE(record, uint8_t(0));
    const QByteArray extra = ExtraData(layer);
    IEAppendBE(record, uint32_t(extra.size()));
    return record + extra;
}

// From the section's length to the last record. `end` is where the channels end, counted from the start.
QByteArray TPSDLayerWriter::Start(const std::vector<TPSDStoredLayer>& layers, bool hasMergedAlpha, int64_t end) const
{
    const int64_t lengthSize = fHeader.IsLarge() ? 8 : 4;
    constexpr int64_t MaskInformation = 4;
    QByteArray start;
    PutLength(start, std::max<int64_t>(0, end + MaskInformation - lengthSize));
    PutLength(start, std::max<int64_t>(0, end - 2 * lengthSize));
    IEAppendBE(start, int16_t(hasMergedAlpha ? -int(layers.size()) : int(layers.size())));
    for (const TPSDStoredLayer& layer : layers)
        start += Record(layer);
    return start;
}

bool TPSDLayerWriter::PutPixels(TPSDStoredLayer& layer, TPSDChannelWriter& channels) const
{
    TIEBitmap resized, converted;
    const TIEBitmap& shown = layer.Layer ? IELayerPixels(*layer.Layer, resized) : *layer.Bitmap;
    const TIEBitmap& bitmap = IEInPixelFormat(shown, fFormat, converted);
    const size_t rowBytes = fHeader.RowBytes(layer.Width);
    const auto put = [&](int width, int height, const TPSDChannelWriter::TMakeRow& makeRow) {
        layer.ChannelLengths.push_back(channels.Write(1, height, fHeader.RowBytes(width), makeRow));
        return layer.ChannelLengths.back() > 0;
    };
    if (bitmap.Width() != layer.Width || bitmap.Height() != layer.Height || rowBytes == 0) {
        fProgress.AbortNoMemory();
        return false;
    }
    if (!put(layer.Width, layer.Height,
            [&](int, int y, uint8_t* row) { IEMakePSDAlphaRow(bitmap, fHeader.Depth, y, row); }))
        return false;
    for (int channel = 0; channel < bitmap.ChannelCount(); ++channel)
        if (!put(layer.Width, layer.Height,
                [&](int, int y, uint8_t* row) { IEMakePSDColorRow(bitmap, channel, y, row); }))
            return false;
    if (!layer.Mask)
        return true;
    const TIEBitmap& mask = IEInPixelFormat(*layer.Mask->Bitmap(), ie8g, converted);
    return put(mask.Width(), mask.Height(),
        [&](int, int y, uint8_t* row) { IEMakePSDPlaneRow(mask.Scanline(y), mask.Width(), fHeader.Depth, row); });
}

void TPSDLayerWriter::Write(std::vector<TPSDStoredLayer>& layers, bool hasMergedAlpha, TPSDChannelWriter& channels)
{
    const auto put = [this](const QByteArray& data) {
        return IECheckedWrite(fStream, data.constData(), data.size(), fProgress);
    };
    if (layers.empty()) {
        QByteArray nothing;
        PutLength(nothing, 0);
        put(nothing);
        return;
    }
    // The records hold the lengths of the channels that follow them, so they are written once more in the end.
    const qint64 position = fStream.pos();
    if (!put(Start(layers, hasMergedAlpha, 0)))
        return;
    for (TPSDStoredLayer& layer : layers)
        if (!PutPixels(layer, channels))
            return;
    if (fStream.pos() % 2 && !put(QByteArray(1, '\0')))
        return;
    const qint64 end = fStream.pos();
    if (!fHeader.IsLarge() && end - position > UINT32_MAX) {
        fProgress.AbortUnsupported("more than 4 GiB of layers in PSD; PSB can hold them");
        return;
    }
    if (!fStream.seek(position) || !put(Start(layers, hasMergedAlpha, end - position)) || !fStream.seek(end))
        IEAbortWriting(fStream, fProgress);
    put(QByteArray(4, '\0')); // mask information
}
