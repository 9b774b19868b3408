// Writes the layers' section of a file.
#pragma once

#include "imaging/codecs/psd/PsdChannelWriter.h"
#include "imaging/codecs/psd/PsdHeader.h"
#include "imaging/layers/LayerMerging.h"

struct TPSDStoredLayer
{
    // The layers are the caller's, or drawn copies of those that aren't just pixels.
    std::shared_ptr<const TIELayer> Layer; // none: the whole image is its only layer
    const TIEBitmap* Bitmap = nullptr; // in any format
    std::shared_ptr<const TIELayer> Mask;
    int Left = 0;
    int Top = 0;
    int Width = 0;
    int Height = 0;
    QString Name = QStringLiteral("Layer 1");
    std::vector<int64_t> ChannelLengths = {}; // transparency, colours, mask
};

std::vector<TPSDStoredLayer> IEStoredPSDLayers(const TIELayerList& layers);

// `source` itself where it has the format already, else `copy`.
const TIEBitmap& IEInPixelFormat(const TIEBitmap& source, TIEPixelFormat format, TIEBitmap& copy);

class TPSDLayerWriter
{
public:
    TPSDLayerWriter(QIODevice& stream, const TPSDHeader& header, TIEPixelFormat format, TProgressRec& progress)
        : fStream(stream)
        , fHeader(header)
        , fFormat(format)
        , fProgress(progress)
    { }

    // Nothing but a length of 0 without layers.
    void Write(std::vector<TPSDStoredLayer>& layers, bool hasMergedAlpha, TPSDChannelWriter& channels);

private:
    void PutLength(QByteArray& data, int64_t length) const;
    QByteArray ExtraData(const TPSDStoredLayer& layer) const;
    QByteArray Record(const TPSDStoredLayer& layer) const;
    QByteArray Start(const std::vector<TPSDStoredLayer>& layers, bool hasMergedAlpha, int64_t end) const;
    bool PutPixels(TPSDStoredLayer& layer, TPSDChannelWriter& channels) const;

    QIODevice& fStream;
    const TPSDHeader& fHeader;
    TIEPixelFormat fFormat;
    TProgressRec& fProgress;
};
