#include "imaging/documents/pdf/PdfBuilder.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"

namespace {

class TFrameWriter : public TIEFrameWriter
{
public:
    TFrameWriter(QIODevice& stream, const TIOParams& document)
        : fStream(stream)
        , fDocument(document)
    { }

    void AddFrame(const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress) override
    {
        fBuilder.AddPageWithImage(bitmap, params, progress);
    }
    void AddLayers(const TIELayerList& layers, const TIOParams& params, TProgressRec& progress) override
    {
        fBuilder.AddPageWithLayers(layers, params, progress);
    }
    void Finish(TProgressRec& progress) override
    {
        if (!progress.Aborted())
            fBuilder.SaveToStream(fStream, TIEPDFInfo::Of(fDocument));
    }

private:
    QIODevice& fStream;
    const TIOParams& fDocument;
    TIEPDFBuilder fBuilder;
};

void WritePDFStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    TFrameWriter writer(stream, params);
    writer.AddFrame(bitmap, params, progress);
    writer.Finish(progress);
}

void WritePDFLayers(
    QIODevice& stream, const TIEBitmap&, TIOParams& params, TProgressRec& progress, const TIELayerList& layers)
{
    TFrameWriter writer(stream, params);
    writer.AddLayers(layers, params, progress);
    writer.Finish(progress);
}

} // namespace

void IERegisterPdfFormats(TIEFileFormats& formats)
{
    TIECodecSlots& slots = formats.SetCodec(ioPDF, {}, WritePDFStream);
    slots.WriteLayers = WritePDFLayers;
    slots.FewestLayersToWrite = 2;
    slots.MakeFrameWriter = [](QIODevice& stream, const TIEFramesToWrite& frames) {
        return std::make_unique<TFrameWriter>(stream, frames.Document);
    };
}
