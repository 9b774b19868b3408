// The layers of a file: their records, and behind those the channels of all of them.
#pragma once

#include "imaging/codecs/psd/PsdCodec.h"
#include "imaging/codecs/psd/PsdHeader.h"
#include "imaging/layers/LayerMerging.h"

class TIEBufferedReadStream;
class TIOParams;
struct TProgressRec;

// Blend modes as files name them, "mul ".
TIERenderOperation IEPSDOperation(uint32_t key);
uint32_t IEPSDBlendKey(TIERenderOperation operation); // of those that files don't know, the normal one's

struct TPSDLayersInfo
{
    int Count = 0; // layers that the file has
    bool HasMergedAlpha = false; // the merged image's first further channel is its transparency
    int64_t Position = 0; // of the first record
    int64_t End = 0; // of the layers
    int64_t SectionEnd = 0; // the merged image follows
};

// From the position where the section's length stands.
TPSDLayersInfo IEReadPSDLayersInfo(TIEBufferedReadStream& input, const TPSDHeader& header);

// Whether the layers look otherwise than they do when read: effects, clipping, adjustments and the like are left out,
// and some blend modes of other programs have other colours.
bool IEHasUnreadPSDParts(
    TIEBufferedReadStream& input, const TPSDHeader& header, const TPSDLayersInfo& info, bool isOwnFile);

// Without the saved selections.
TPSDContents IEReadPSDLayersContents(
    TIEBufferedReadStream& input, const TPSDHeader& header, const TPSDLayersInfo& info);

// Each layer with its pixels in the file's own format. With PSD_SelectLayer in the record, that layer alone. False
// when not all of it was there.
bool IEReadPSDLayers(TIEBufferedReadStream& input, const TPSDHeader& header, const TPSDLayersInfo& info,
    const TIOParams& params, const TProgressRec& progress, TIELayerList& layers);
