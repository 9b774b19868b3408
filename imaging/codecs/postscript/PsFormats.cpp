#include "imaging/codecs/postscript/PsWriter.h"
#include "imaging/io/registry/FileFormats.h"

namespace {

// The first page's record gives the document its title and paper.
class TFrameWriter : public TIEFrameWriter
{
public:
    TFrameWriter(QIODevice& stream, const TIOParams& record)
        : fStream(stream)
        , fRecord(record)
    { }

    void AddFrame(const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress) override
    {
        Document(params, progress).AddPage(bitmap, params, progress);
    }
    void Finish(TProgressRec& progress) override { Document(fRecord, progress).Finish(progress); }

private:
    TIEPSDocument& Document(const TIOParams& params, TProgressRec& progress)
    {
        return fDocument ? *fDocument : fDocument.emplace(fStream, params, progress);
    }

    QIODevice& fStream;
    const TIOParams& fRecord; // for a document without pages
    std::optional<TIEPSDocument> fDocument;
};

} // namespace

void IERegisterPsFormats(TIEFileFormats& formats)
{
    formats.SetCodec(ioPS, {}, WritePSStream).MakeFrameWriter = [](QIODevice& stream, const TIEFramesToWrite& all) {
        return std::make_unique<TFrameWriter>(stream, all.Document);
    };
}
