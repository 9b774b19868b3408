// The layered file for hubs that have no view: one merged picture.
#include "imaging/documents/layers/LayersFile.h"
#include "imaging/io/metadata/MetadataBlocks.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/layers/LayerMerging.h"
#include "imaging/layers/LayerRendering.h"

namespace {

// Layers without pixels cost a file nothing, however large they are drawn.
bool ClaimDrawing(TIELayerSpan layers, const QRect& area, const TProgressRec& progress)
{
    double pixels = 4.0 * area.width() * area.height();
    for (const auto& layer : layers) {
        const QRect part = IEPixelBounds(layer->Bounds()) & area;
        pixels += double(part.width()) * part.height();
    }
    return IEClaimDecoded(pixels, progress);
}

void ReadMerged(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    TIELayersHeader header;
    if (!IEReadLayersHeader(stream, header, params.IEN_GetThumbnail && !paramsOnly ? &bitmap : nullptr, progress)) {
        progress.AbortDamaged("it is no layered file");
        return;
    }
    params.UpdateDpi(dpiResetToDefault);
    header.CopyTo(params);
    params.BitsPerSample = 8;
    params.SamplesPerPixel = 3;
    if (paramsOnly || (params.IEN_GetThumbnail && bitmap.Width() > 1))
        return;
    TIELayerList layers;
    if (!header.HasBackground)
        layers.push_back(TIELayer::Make(ielkImage));
    IERunGuarded(progress, [&] { IEReadLayerRecords(stream, header, layers, progress); }); // what was read is shown
    const QRect area = layers.empty() ? QRect() : IELayersRect(layers);
    if (area.isEmpty() || !ClaimDrawing(layers, area, progress))
        return;
    bitmap.AssignEx(IEMergeLayers(layers, area));
    if (bitmap.IsEmpty())
        progress.AbortNoMemory();
    params.OriginalWidth = bitmap.Width();
    params.OriginalHeight = bitmap.Height();
    IEFinishPicture(bitmap, params);
}

void WriteOneLayer(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    TIELayerList layers;
    layers.push_back(std::make_unique<TIEImageLayer>(bitmap));
    TIELayersSaving saving = TIELayersSaving::Of(params);
    saving.ExcludeLayer0 = false; // it is all there is
    IEWriteLayers(stream, layers, saving, progress);
}

} // namespace

void IERegisterLayersFormats(TIEFileFormats& formats)
{
    formats.SetCodec(ioIEN, ReadMerged, WriteOneLayer, IsIENStream).KeepsLayers = [](const TIELayerList&) {
        return true;
    };
}
