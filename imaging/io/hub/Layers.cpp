// Files with layers, for a view that has them.
#include "imaging/codecs/psd/PsdCodec.h"
#include "imaging/io/hub/IO.h"

bool TZidarUdIO::LoadsLayers(int fileType) const
{
    return fileType == ioPSD && fView && fView->IOLayers() && Params().PSD_LoadLayers && !Params().GetThumbnail;
}

void TZidarUdIO::ReadLayers(QIODevice& stream, bool replace, TProgressRec& progress)
{
    TIOParams& params = Params();
    TIELayerList layers;
    TIEBitmap merged;
    ReadPSDLayers(stream, merged, params, progress, layers);
    if (layers.empty() && !merged.IsEmpty())
        layers.push_back(std::make_unique<TIEImageLayer>(std::move(merged)));
    fView->IOPlaceLayers(std::move(layers), replace, params.Width, params.Height);
}

const TIELayerList* TZidarUdIO::LayersToSave(int fileType) const
{
    const TIELayerList* const layers = fileType == ioPSD && fView ? fView->IOLayers() : nullptr;
    return layers && layers->size() > 1 ? layers : nullptr;
}
