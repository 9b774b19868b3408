// Files with layers, for a view that has them.
#include "imaging/io/hub/IOWork.h"
#include "imaging/io/metadata/TrueRecord.h"
#include "imaging/io/metadata/TrueXmp.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/layers/ImageLayer.h"

#include <QIODevice>
#include <QScopedValueRollback>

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
    // The view may lay them over a background of this size.
    if (layers.empty() || IEClaimDecoded(params.Width, params.Height, 24, progress))
        fView->IOPlaceLayers(std::move(layers), replace, params.Width, params.Height);
}

const TIELayerList* TZidarUdIO::LayersToSave(int fileType) const
{
    const TIECodecSlots& slots = IECodecSlotsOf(fileType);
    const TIELayerList* const layers = (slots.WriteLayers || fileType == ioIEN) && fView ? fView->IOLayers() : nullptr;
    return layers && layers->size() >= slots.FewestLayersToWrite ? layers : nullptr;
}

// ---- The layered file

bool TZidarUdIO::IsViewsOwnFormat(int fileType) const
{
    return fileType == ioIEN && fView && fView->IOLayers();
}

bool TZidarUdIO::LoadViewsLayers(QIODevice& stream, const QString& fileName)
{
    const TIEIOWork work(*this, ieftBeforeLoad);
    TIOParams& params = Params();
    const bool isNewDocument = !fAppendLayers || params.Filename.isEmpty();
    if (isNewDocument) {
        params.ResetInfo();
        params.Filename = fileName;
        params.FileType = ioIEN;
    }
    TIEDecodingBudget budget(stream.size() - stream.pos());
    RunCodec([&](TProgressRec& progress) {
        progress.Budget = SharedBudget ? SharedBudget : &budget;
        if (!fView->IOLoadLayers(stream, isNewDocument ? &params : nullptr, fAppendLayers, progress))
            progress.AbortDamaged("it is no layered file");
        else if (isNewDocument) {
            params.KeepAsRead();
            IERememberFaces(params, CheckAttachedBitmap(false));
        }
    });
    if (fAppendLayers)
        return !fAborting;
    params.UpdateDpi(-1, -1);
    Update();
    if (!fAborting)
        ResetModified(true);
    return !fAborting;
}

bool TZidarUdIO::SaveViewsLayers(QIODevice& stream)
{
    const TIEIOWork work(*this, ieftBeforeSave);
    if (!RunCodec([&](TProgressRec& progress) {
            fView->IOSaveLayers(stream, *IETrueRecord(Params(), *fView->IOLayers()), fSelectedLayersOnly, progress);
        }))
        return false;
    Params().FileType = ioIEN;
    return true;
}

bool TZidarUdIO::LoadFromFileIEN(const QString& fileName, bool append)
{
    const QScopedValueRollback mode(fAppendLayers, append);
    return LoadFromFile(fileName, int(ioIEN));
}

bool TZidarUdIO::LoadFromStreamIEN(QIODevice& stream, bool append)
{
    const QScopedValueRollback mode(fAppendLayers, append);
    return LoadFromStream(stream, ioIEN);
}

bool TZidarUdIO::SaveToFileIEN(const QString& fileName, bool selectedOnly)
{
    const QScopedValueRollback mode(fSelectedLayersOnly, selectedOnly);
    return SaveToFile(fileName, ioIEN);
}

bool TZidarUdIO::SaveToStreamIEN(QIODevice& stream, bool selectedOnly)
{
    const QScopedValueRollback mode(fSelectedLayersOnly, selectedOnly);
    return SaveToStream(stream, ioIEN);
}
