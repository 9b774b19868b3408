#include "imaging/documents/layers/LayersFile.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/layers/LayerMerging.h"
#include "imaging/layers/LayerRendering.h"
#include "imaging/processing/resample/Resample.h"

namespace {

constexpr QByteArrayView Magic = "DAZOVIDUZEZOD";
constexpr int FixedHeadSize = 25;
constexpr int SmallestThumbnail = 5;
constexpr int SmallestRecord = 28;

int ThumbnailFormat(int version)
{
    return version < 9030 ? ioPNG : ioJPEG;
}

// From the version up to the thumbnail; answers whether one follows.
bool TransferHead(TIENStream& stream, TIELayersHeader& header, bool hasThumbnail)
{
    stream.Int(header.Version);
    stream.Int(header.Compression);
    stream.Int(header.LayerCount);
    if (header.Version < 7000)
        return false;
    stream.Int(header.MaxWidth);
    stream.Int(header.MaxHeight);
    stream.Text(header.Description);
    if (header.Version >= 8002)
        stream.Bool(header.HasBackground);
    stream.Bool(hasThumbnail);
    return hasThumbnail;
}

// The first files give no size before their thumbnail.
void SkipPng(TIENStream& stream)
{
    constexpr int Signature = 8, Checksum = 4;
    stream.Padding(Signature);
    char chunk[8];
    do {
        stream.Bytes(chunk, sizeof chunk);
        stream.Seek(stream.Position() + IELoadBE32(chunk) + Checksum);
    } while (QByteArrayView(chunk + 4, 4) != "IEND");
}

void ReadThumbnail(TIENStream& stream, TIELayersHeader& header, TIEBitmap* thumbnail)
{
    qint64 start = stream.Position();
    if (header.Version < 7003) {
        SkipPng(stream);
    } else {
        int size = 0;
        stream.Int(size);
        start += 4;
        stream.RaiseUnless(size >= 4 && size - 4 <= stream.Left());
        header.Thumbnail.resize(size - 4);
        stream.Bytes(header.Thumbnail.data(), header.Thumbnail.size());
    }
    if (!thumbnail)
        return;
    stream.End = stream.Position();
    stream.Seek(start);
    IENReadPixels(stream, *thumbnail, ThumbnailFormat(header.Version), false);
}

TIEBitmap MakeThumbnail(TIELayerSpan layers, const TIELayer* alone, bool hasInfo)
{
    const int size = IEGlobalSettings().ThumbnailSize;
    if (size < 1)
        return {};
    TIEBitmap picture;
    if (!alone) {
        picture = IEMergeLayers(layers, IELayersRect(layers), ie24RGB);
    } else if (const QRectF bounds = alone->Bounds(); !bounds.isEmpty()) {
        const double scale = size / std::max(bounds.width(), bounds.height());
        if (const QRect all = IEPixelBounds(bounds, scale); !all.isEmpty())
            picture.FromQImage(IERenderLayer(*alone, all, scale));
    }
    const int width = picture.Width(), height = picture.Height();
    if (std::min(width, height) < (hasInfo ? 1 : SmallestThumbnail))
        return {};
    const double scale = double(size) / (width < height && width > size ? width : height);
    if (scale < 1)
        IEResampleBitmapInPlace(picture, IEGlobalSettings().DefaultResampleFilter, std::max(IERound(width * scale), 1),
            std::max(IERound(height * scale), 1));
    picture.RemoveAlphaChannel(true);
    return picture;
}

} // namespace

void TIELayersHeader::CopyTo(TIOParams& params) const
{
    if (TIOParams info; !Thumbnail.isEmpty() && info.Read(QByteArrayView(Thumbnail), ThumbnailFormat(Version)))
        params.AssignInfo(info);
    params.IEN_Compression = Compression;
    params.IEN_Version = Version;
    params.IEN_LayerCount = LayerCount;
    params.IEN_Description = Description;
    params.ImageCount = 1;
    params.Width = params.OriginalWidth = std::max(MaxWidth, 0);
    params.Height = params.OriginalHeight = std::max(MaxHeight, 0);
}

TIELayersSaving TIELayersSaving::Of(const TIOParams& params)
{
    return { .Record = { false, params.IEN_Compression, params.IEN_SaveAsVersion, params.JPEG_Quality },
        .ExcludeLayer0 = !params.IEN_StoreBackground,
        .SaveThumbnail = true,
        .Description = params.IEN_Description,
        .Info = &params };
}

bool IsIENStream(QIODevice& stream)
{
    const QByteArray head = stream.peek(FixedHeadSize);
    return head.size() == FixedHeadSize && head.startsWith(Magic)
        && int32_t(IELoadLE32(head.constData() + Magic.size())) > 0;
}

bool IEReadLayersHeader(QIODevice& device, TIELayersHeader& header, TIEBitmap* thumbnail, const TProgressRec& progress)
{
    if (!IsIENStream(device))
        return false;
    TIENStream stream(device, TIENStream::Reading, progress);
    stream.Padding(int(Magic.size()));
    header = {};
    if (TransferHead(stream, header, false))
        ReadThumbnail(stream, header, thumbnail);
    else if (thumbnail)
        thumbnail->FreeImage();
    stream.RaiseUnless(header.LayerCount >= 0 && header.LayerCount <= device.size() / SmallestRecord);
    return true;
}

void IEReadLayerRecords(QIODevice& stream, const TIELayersHeader& header, TIELayerList& layers, TProgressRec& progress)
{
    TProgressRec records = progress.Silent();
    const TIEBudgetScope budget(stream, records);
    progress.Start(header.LayerCount + 1);
    for (int i = 0; i < header.LayerCount && progress.Step(i + 1); ++i) {
        const bool isLegacy = header.Version < IENFirstVersionWithKinds;
        auto layer = TIELayer::Make(isLegacy ? ielkImage : IEReadLayerRecordHeader(stream, true, records).Kind);
        if (isLegacy)
            IEReadLegacyLayer(stream, *layer, header.Version, header.Compression, records);
        else
            IEReadLayerRecord(stream, *layer, records);
        layers.push_back(std::move(layer));
    }
}

void IEWriteLayers(QIODevice& device, TIELayerSpan layers, const TIELayersSaving& saving, TProgressRec& progress)
{
    progress.Report(0);
    std::vector<const TIELayer*> chosen;
    for (const auto& layer : layers.subspan(saving.ExcludeLayer0 ? 1 : 0))
        if ((layer->Selected || !saving.SelectedOnly) && !(saving.ExcludeImageLayers && layer->Kind() == ielkImage))
            chosen.push_back(layer.get());
    const bool isAlone = saving.ExcludeLayer0 && chosen.size() == 1;
    const TIEBitmap thumbnail = saving.SaveThumbnail
        ? MakeThumbnail(layers, isAlone ? chosen.front() : nullptr, saving.Info && saving.Info->ContainsInfo())
        : TIEBitmap();

    const QSize largest = IEMaxLayerSize(layers);
    TIELayersHeader header = { IENVersionToWrite(saving.Record.Version), saving.Record.Compression, int(chosen.size()),
        largest.width(), largest.height(), saving.Description, !saving.ExcludeLayer0 };
    TIENStream stream(device, TIENStream::Writing, progress);
    stream.Bytes(Magic.toByteArray().data(), Magic.size());
    if (TransferHead(stream, header, !thumbnail.IsEmpty())) {
        const qint64 start = stream.Position();
        stream.Padding(4);
        IENWritePixels(
            stream, thumbnail, ThumbnailFormat(header.Version), TIELayerRecordOptions().JpegQuality, saving.Info);
        stream.PatchSize(start, start);
    }
    progress.Start(header.LayerCount + 1);
    for (size_t i = 0; i < chosen.size() && progress.Step(int(i) + 1); ++i)
        IEWriteLayerRecord(device, *chosen[i], saving.Record, progress);
}
