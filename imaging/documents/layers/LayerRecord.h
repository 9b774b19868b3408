// One layer in a stream: size, version, kind, identity, properties and content. Failures raise EIEException.
#pragma once

#include "imaging/documents/layers/LayerPixels.h"
#include "imaging/layers/Layer.h"

struct TIELayerRecordHeader
{
    int RecordSize = 0;
    int Version = 0;
    TIELayerKind Kind = ielkImage;
    QUuid Guid;
};

struct TIELayerRecordOptions
{
    bool MetaOnly = false; // without pixels
    int Compression = IENZlib;
    int Version = IENCurrentVersion; // also for any below 9010
    int JpegQuality = 80;
    bool ExactPlace = false; // for undo only, with IENRaw: files know whole pixels, and no such field
};

int IENVersionToWrite(int wanted);

void IEWriteLayerRecord(
    QIODevice& stream, const TIELayer& layer, const TIELayerRecordOptions& options, const TProgressRec& progress = {});

TIELayerRecordHeader IEReadLayerRecordHeader(
    QIODevice& stream, bool restorePosition, const TProgressRec& progress = {});
// Into a layer of the record's kind, which keeps its pixels where the record has none.
void IEReadLayerRecord(QIODevice& stream, TIELayer& layer, const TProgressRec& progress = {});
// Of a file whose version is below 6400; into an image layer.
void IEReadLegacyLayer(QIODevice& stream, TIELayer& layer, int version, int compression, const TProgressRec& progress);
