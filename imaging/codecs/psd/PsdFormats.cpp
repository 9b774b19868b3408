#include "imaging/codecs/psd/PsdCodec.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"

void IERegisterPsdFormats(TIEFileFormats& formats)
{
    TIECodecSlots& slots = formats.SetCodec(ioPSD, ReadPSDStream, WritePSDStream, IsPSDStream);
    slots.LayerLoading = [](const TIOParams& params) {
        if (!params.PSD_LoadLayers || params.GetThumbnail)
            return iellMerged;
        return params.PSD_ReplaceLayers ? iellReplace : iellAppend;
    };
    slots.ReadLayers = ReadPSDLayers;
    slots.WriteLayers = WritePSDLayers;
    slots.FewestLayersToWrite = 2;
    slots.KeepsLayers = IEPSDKeepsLayers;
}
