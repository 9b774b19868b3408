// The layered image file (IEN): a head, a thumbnail, and a record for each layer. Undo states, the clipboard and
// annotations hold layers in the same form. Damaged content raises EIEException.
#pragma once

#include "imaging/documents/layers/LayerRecord.h"

class TIOParams;

struct TIELayersHeader
{
    int Version = 0;
    int Compression = IENZlib;
    int LayerCount = 0;
    int MaxWidth = 0; // of the layers; 0 in files that don't tell
    int MaxHeight = 0;
    QString Description;
    bool HasBackground = true; // the first record is layer 0
    QByteArray Thumbnail = {}; // as read: a JPEG file, which has the metadata and the colour profile of the picture

    void CopyTo(TIOParams& params) const;
};

bool IsIENStream(QIODevice& stream);

// False when the stream holds something else. `thumbnail` ends up empty where the file has none.
[[nodiscard]] bool IEReadLayersHeader(
    QIODevice& stream, TIELayersHeader& header, TIEBitmap* thumbnail = nullptr, const TProgressRec& progress = {});
// The records behind the head, added one by one: after a failure `layers` has those that were whole.
void IEReadLayerRecords(QIODevice& stream, const TIELayersHeader& header, TIELayerList& layers, TProgressRec& progress);

struct TIELayersSaving
{
    TIELayerRecordOptions Record = {};
    bool SelectedOnly = false;
    bool ExcludeLayer0 = false;
    bool ExcludeImageLayers = false;
    bool SaveThumbnail = false;
    QString Description = {};
    const TIOParams* Info = nullptr; // what the thumbnail's file tells of the picture

    static TIELayersSaving Of(const TIOParams& params); // as a file is saved
};

void IEWriteLayers(QIODevice& stream, TIELayerSpan layers, const TIELayersSaving& saving, TProgressRec& progress);
