// Files with layers, for a view that has them.
#include "imaging/io/hub/IO.h"
#include "imaging/io/registry/FileFormats.h"

TIELayerLoading TZidarUdIO::LayerLoading(int fileType) const
{
    const TIECodecSlots& slots = IECodecSlotsOf(fileType);
    if (!slots.ReadLayers || !fView || !fView->IOLayers())
        return iellMerged;
    const TIELayerLoading wanted = slots.LayerLoading ? slots.LayerLoading(Params()) : iellReplace;
    return wanted == iellAppend && CheckAttachedBitmap(false).IsEmpty() ? iellReplace : wanted;
}

void TZidarUdIO::ReadLayers(int fileType, QIODevice& stream, bool replace, TProgressRec& progress)
{
    TIOParams& params = Params();
    TIELayerList layers;
    TIEBitmap merged;
    IECodecSlotsOf(fileType).ReadLayers(stream, merged, params, progress, layers);
    if (layers.empty() && !merged.IsEmpty())
        layers.push_back(std::make_unique<TIEImageLayer>(std::move(merged)));
    fView->IOPlaceLayers(std::move(layers), replace, params.Width, params.Height);
}

const TIELayerList* TZidarUdIO::LayersToSave(int fileType) const
{
    const TIECodecSlots& slots = IECodecSlotsOf(fileType);
    const TIELayerList* const layers = slots.WriteLayers && fView ? fView->IOLayers() : nullptr;
    return layers && layers->size() >= slots.FewestLayersToWrite ? layers : nullptr;
}
