// A view's layers in files, streams and undo states.
#include "imaging/view/View.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/documents/layers/LayersFile.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/metadata/MetadataBlocks.h"
#include "platform/SafeFile.h"

#include <QFile>

namespace {

// The file has one profile for all its layers.
void FinishColors(TIELayerSpan layers, TIOParams& params)
{
    for (const auto& layer : layers)
        if (TIEBitmap* const bitmap = layer->Bitmap(); bitmap && !bitmap->IsEmpty())
            IEFinishColors(*bitmap, params);
}

} // namespace

void TIEView::LayersSaveToStream(QIODevice& stream, int compression, bool selectedOnly, bool excludeLayer0,
    bool excludeImageLayers, bool saveThumbnail, const TIEProgressEvent& onProgress, int version) const
{
    WaitForImageReady();
    TIELayersSaving saving = { { false, compression, version }, selectedOnly, excludeLayer0, excludeImageLayers,
        saveThumbnail };
    if (fIO) {
        saving.Record.JpegQuality = fIO->Params().JPEG_Quality;
        saving.Description = fIO->Params().IEN_Description;
    }
    TProgressRec progress;
    progress.OnProgress = onProgress;
    IEWriteLayers(stream, fLayers, saving, progress);
}

void TIEView::IOSaveLayers(QIODevice& stream, const TIOParams& params, bool selectedOnly, TProgressRec& progress)
{
    TIELayersSaving saving = TIELayersSaving::Of(params);
    saving.SelectedOnly = selectedOnly;
    IEWriteLayers(stream, fLayers, saving, progress);
}

void TIEView::LayersSaveToFile(const QString& fileName, int compression) const
{
    TSafeFile file(fileName);
    const bool isOpen = file.Open();
    if (isOpen)
        LayersSaveToStream(file.Device(), compression);
    if (!isOpen || !file.Commit())
        throw EIEException(file.Error().toStdString());
}

bool TIEView::LayersLoadFromStream(QIODevice& stream, bool append, const TIEProgressEvent& onProgress)
{
    WaitForImageReady();
    TProgressRec progress;
    progress.OnProgress = onProgress;
    return IOLoadLayers(stream, fIO && !append ? &fIO->Params() : nullptr, append, progress);
}

bool TIEView::LayersLoadFromFile(const QString& fileName, bool append)
{
    QFile file(fileName);
    return file.open(QIODevice::ReadOnly) && LayersLoadFromStream(file, append);
}

bool TIEView::IOLoadLayers(QIODevice& stream, TIOParams* params, bool append, TProgressRec& progress)
{
    progress.Report(0);
    TIELayersHeader header;
    if (!IEReadLayersHeader(stream, header, nullptr, progress))
        return false;
    if (params)
        header.CopyTo(*params);
    TIELayerList layers;
    try {
        IEReadLayerRecords(stream, header, layers, progress);
    } catch (...) {
        if (!layers.empty())
            TakeLoadedLayers(std::move(layers), append, header.HasBackground);
        throw;
    }
    TakeLoadedLayers(std::move(layers), append, header.HasBackground);
    if (params)
        FinishColors(fLayers, *params);
    if (params && header.Version < 7000) {
        params->Width = params->OriginalWidth = BackgroundBitmap().Width();
        params->Height = params->OriginalHeight = BackgroundBitmap().Height();
    }
    return true;
}

void TIEView::TakeLoadedLayers(TIELayerList layers, bool append, bool hasBackground)
{
    LockUpdate();
    if (!append)
        LayersClear(false);
    else if (!layers.empty())
        SelectOnly(-1);
    if (!append && hasBackground && !layers.empty()) {
        const QUuid guid = layers.front()->Guid;
        ReplaceLayer(0, std::move(layers.front()));
        Layer(0).Guid = guid;
        layers.erase(layers.begin());
    }
    const int current = !append ? 0 : layers.empty() ? fCurrentLayer : LayersCount() + int(layers.size()) - 1;
    AppendLayers(std::move(layers));
    if (!append)
        SelectOnly(Layer(0).Selected ? 0 : -1);
    SetLayersCurrent(current);
    UnlockUpdate();
}

void TIEView::SaveLayerState(TIEUndoSource source, QIODevice& stream) const
{
    TIELayerRecordOptions options = { .Compression = IENRaw, .ExactPlace = true };
    if (source == ieuObjectsAndLayers) {
        TProgressRec progress;
        IEWriteLayers(stream, fLayers, { options }, progress);
        return;
    }
    for (int i = 0; i < LayersCount(); ++i) {
        options.MetaOnly = source != ieuFullLayer || i != fCurrentLayer;
        IEWriteLayerRecord(stream, *fLayers[size_t(i)], options);
    }
}

void TIEView::RestoreAllLayers(QIODevice& stream)
{
    std::map<uint64_t, std::shared_ptr<TIEICC>> profiles; // a record holds none
    for (const auto& layer : fLayers)
        if (layer->Bitmap())
            profiles[layer->Id()] = layer->Bitmap()->ColorProfile;
    TProgressRec progress;
    IOLoadLayers(stream, nullptr, false, progress);
    for (const auto& layer : fLayers)
        if (layer->Bitmap())
            layer->Bitmap()->ColorProfile = profiles[layer->Id()];
    Update();
}

void TIEView::RestoreLayerState(TIEUndoSource source, QIODevice& stream)
{
    if (source == ieuObjectsAndLayers) {
        RestoreAllLayers(stream);
        return;
    }
    while (stream.pos() < stream.size()) {
        const TIELayerRecordHeader header = IEReadLayerRecordHeader(stream, true);
        const auto layer = std::ranges::find(fLayers, header.Guid, [](const auto& each) { return each->Guid; });
        if (layer != fLayers.end() && (*layer)->Kind() == header.Kind)
            IEReadLayerRecord(stream, **layer);
        else
            stream.seek(stream.pos() + header.RecordSize);
    }
    if (const int selected = FirstSelectedLayer(); selected >= 0 && !CurrentLayer().Selected)
        SetLayersCurrent(selected); // commands act on the current layer, and users see the selected one
    LayersChanged();
    if (source == ieuFullLayer)
        Update();
}
