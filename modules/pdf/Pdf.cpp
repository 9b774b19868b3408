// Pages of PDF files, through Qt PDF.
#include "imaging/io/sources/PdfModule.h"
#include "platform/Module.h"

#include <QPdfDocument>

namespace {

class TDocument : public TIEPDFDocument
{
public:
    TOpened Open(QIODevice& stream, const QString& password) override
    {
        fDocument.setPassword(password);
        fDocument.load(&stream);
        if (fDocument.status() == QPdfDocument::Status::Ready)
            return Opened;
        switch (fDocument.error()) {
        case QPdfDocument::Error::IncorrectPassword:
            return WrongPassword;
        case QPdfDocument::Error::UnsupportedSecurityScheme:
            return UnknownEncryption;
        default:
            return Damaged;
        }
    }

    int PageCount() const override { return fDocument.pageCount(); }
    QSizeF PageSize(int page) const override { return fDocument.pagePointSize(page); }

    TIEPDFInformation Information() const override
    {
        using enum QPdfDocument::MetaDataField;
        const auto text = [this](auto field) { return fDocument.metaData(field).toString(); };
        return { text(Title), text(Author), text(Subject), text(Keywords), text(Creator), text(Producer),
            fDocument.metaData(CreationDate).toDateTime(), fDocument.metaData(ModificationDate).toDateTime() };
    }

    QImage Render(int page, QSize size) override
    {
        QPdfDocumentRenderOptions options;
        options.setRenderFlags(QPdfDocumentRenderOptions::RenderFlag::Annotations);
        return fDocument.render(page, size, options);
    }

private:
    QPdfDocument fDocument;
};

class TPdf : public TIEPDFModule
{
public:
    std::unique_ptr<TIEPDFDocument> MakeDocument() override { return std::make_unique<TDocument>(); }

private:
    QPdfDocument fKeeper; // with the last document the renderer would shut down, and look for all fonts again later
};

} // namespace

SUITE_MODULE(TIEPDFModule, TPdf)
