#include "controls/dialogs/formats/SaveSample.h"

#include "imaging/io/hub/IO.h"
#include "imaging/io/multiframe/MultiFrameIO.h"
#include "imaging/io/registry/DialogFilter.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/layers/LayerMerging.h"

#include <QBuffer>

namespace {

TSaveSample SampleOf(TIEBitmap bitmap, const TIOParams* params)
{
    TSaveSample sample { std::make_shared<TIEBitmap>(std::move(bitmap)), std::make_shared<TIOParams>() };
    if (params)
        sample.Params->Assign(*params);
    sample.Params->SetImageIndex(0);
    return sample;
}

const TIELayerList* SeveralLayersOf(TZidarUdIO& io)
{
    const TIELayerList* layers = io.AttachedZidarUd() ? io.AttachedZidarUd()->IOLayers() : nullptr;
    return layers && layers->size() > 1 ? layers : nullptr;
}

void StopWith(TZidarUdIO& io, std::atomic<bool>& stop)
{
    io.OnProgress = [&](int) {
        if (stop)
            io.Abort();
    };
}

} // namespace

TSaveSample TSaveSample::Of(TZidarUdIO& io)
{
    const TIELayerList* layers = SeveralLayersOf(io);
    TIEBitmap pixels = layers ? IEMergeLayers(*layers) : TIEBitmap(io.CheckAttachedBitmap(false));
    TSaveSample sample = WithoutPixels(io);
    sample.Bitmap = std::make_shared<TIEBitmap>(std::move(pixels));
    return sample;
}

TSaveSample TSaveSample::WithoutPixels(TZidarUdIO& io)
{
    TSaveSample sample = SampleOf({}, &io.Params());
    sample.HasLayers = SeveralLayersOf(io) != nullptr;
    return sample;
}

TSaveSample TSaveSample::Of(TZidarUdMIO& io, int frame)
{
    const int count = io.IEMBitmap() ? io.IEMBitmap()->Count() : 0;
    const bool isThere = frame >= 0 && frame < count;
    // Lent: a page that isn't decoded for good goes from file to file as it is stored.
    TSaveSample sample =
        SampleOf(isThere ? TIEBitmap(*io.IEMBitmap()->Lend(frame)) : TIEBitmap(), isThere ? io.Params(frame) : nullptr);
    sample.Bitmap->DitherMethod = io.DefaultDitherMethod;
    sample.Frames = count;
    sample.IsOfList = true;
    return sample;
}

bool TSaveSample::CanBe(int fileType) const
{
    const TIEFileFormatInfo* format = IEFileFormatInfoOf(fileType);
    return (IsOfList && IEMIOCanSave(fileType)) || (Frames == 1 && format && format->WriteFunction);
}

TTrialSave SaveOnTrial(const TSaveSample& sample, int fileType, std::atomic<bool>& stop)
{
    TIEBitmap image(*sample.Bitmap);
    image.Params = sample.Params;
    TZidarUdIO writer(image);
    StopWith(writer, stop);
    QBuffer file;
    file.open(QIODevice::ReadWrite);
    if (!writer.SaveToStream(file, fileType))
        return { 0, nullptr, writer.Error() };
    image.FreeImage();

    auto result = std::make_shared<TIEBitmap>();
    TZidarUdIO reader(*result);
    reader.Params().SetEnableAdjustOrientation(false); // pages are shown as they are stored, and all else is upright
    StopWith(reader, stop);
    file.seek(0);
    return { file.size(), !stop && reader.LoadFromStream(file, fileType) ? result : nullptr, {} };
}
