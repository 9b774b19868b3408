#include "imaging/codecs/postscript/PsWriter.h"
#include "imaging/io/registry/FileFormats.h"

namespace {

// The first page's record gives the document its title and paper.
class TFrameWriter : public TIEFrameWriter
{
public:
    explicit TFrameWriter(QIODevice& stream)
        : fStream(stream)
    { }

    void AddFrame(const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress) override
    {
        if (!fDocument)
            fDocument.emplace(fStream, params, progress);
        fDocument->AddPage(bitmap, params, progress);
    }
    void Finish(TProgressRec& progress) override { fDocument->Finish(progress); }

private:
    QIODevice& fStream;
    std::optional<TIEPSDocument> fDocument;
};

} // namespace

void IERegisterPsFormats(TIEFileFormats& formats)
{
    formats.SetCodec(ioPS, {}, WritePSStream).MakeFrameWriter = [](QIODevice& stream, const TIEFramesToWrite&) {
        return std::make_unique<TFrameWriter>(stream);
    };
}
