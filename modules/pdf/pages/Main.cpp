// The process that reads PDF files for the module "pdf", through Qt PDF: one after the other, since starting the
// library takes longer than a page.
#include "imaging/io/sources/PdfModule.h"
#include "modules/pdf/Messages.h"
#include "modules/process/Server.h"

#include <QImage>
#include <QPdfDocument>

#include <algorithm>
#include <memory>

namespace {

constexpr uint64_t MostMemory = uint64_t(1) << 30; // beside the picture

// The program has it, and sends the parts that are read.
class TDistantFile : public QIODevice
{
public:
    explicit TDistantFile(qint64 size)
        : fSize(size)
    {
        open(ReadOnly | Unbuffered);
    }
    qint64 size() const override { return fSize; }

protected:
    qint64 readData(char* data, qint64 size) override
    {
        qint64 done = 0;
        for (qint64 from = pos(); done < size && from < fSize; from = pos() + done) {
            if (from < fBlockStart || from >= fBlockStart + fBlock.size())
                if (!Fetch(from / BlockSize * BlockSize))
                    return -1;
            const qint64 count = std::min(size - done, fBlockStart + fBlock.size() - from);
            std::copy_n(fBlock.constData() + (from - fBlockStart), count, data + done);
            done += count;
        }
        return done;
    }
    qint64 writeData(const char*, qint64) override { return -1; }

private:
    static constexpr qint64 BlockSize = 65536;

    bool Fetch(qint64 start)
    {
        const qint64 size = std::min(BlockSize, fSize - start);
        const auto bytes = SendMessage(ProgramSocket, MessageOf(WantBytes, start, size)) ? ReceiveMessage(ProgramSocket)
                                                                                         : std::nullopt;
        fBlockStart = start;
        fBlock = bytes.value_or(QByteArray());
        return fBlock.size() == size;
    }

    const qint64 fSize;
    qint64 fBlockStart = 0;
    QByteArray fBlock;
};

class TServer
{
public:
    void Run()
    {
        while (const std::optional<QByteArray> message = ReceiveMessage(ProgramSocket)) {
            QDataStream request(*message);
            TPdfRequest kind = {};
            int seconds = 0;
            request >> kind >> seconds;
            LimitTime(seconds);
            if (kind == CloseDocument)
                fDocument.reset();
            else if (!(kind == OpenDocument ? Open(request) : kind == SizePage ? Size(request) : Draw(request)))
                return;
        }
    }

private:
    bool Open(QDataStream& request)
    {
        QString password;
        qint64 size = 0;
        request >> password >> size;
        fDocument = std::make_unique<QPdfDocument>();
        fFile = std::make_unique<TDistantFile>(size);
        fDocument->setPassword(password);
        fDocument->load(fFile.get());
        using enum QPdfDocument::MetaDataField;
        const auto text = [this](auto field) { return fDocument->metaData(field).toString(); };
        const auto date = [this](auto field) { return fDocument->metaData(field).toDateTime(); };
        return SendMessage(ProgramSocket,
            MessageOf(Answer, Opened(), fDocument->pageCount(), text(Title), text(Author), text(Subject),
                text(Keywords), text(Creator), text(Producer), date(CreationDate), date(ModificationDate)));
    }

    TIEPDFDocument::TOpened Opened() const
    {
        if (fDocument->status() == QPdfDocument::Status::Ready)
            return TIEPDFDocument::Opened;
        switch (fDocument->error()) {
        case QPdfDocument::Error::IncorrectPassword:
            return TIEPDFDocument::WrongPassword;
        case QPdfDocument::Error::UnsupportedSecurityScheme:
            return TIEPDFDocument::UnknownEncryption;
        default:
            return TIEPDFDocument::Damaged;
        }
    }

    bool Size(QDataStream& request) const
    {
        int page = 0;
        request >> page;
        return SendMessage(ProgramSocket, MessageOf(Answer, fDocument->pagePointSize(page)));
    }

    bool Draw(QDataStream& request) const
    {
        int page = 0;
        QSize size;
        request >> page >> size;
        QPdfDocumentRenderOptions options;
        options.setRenderFlags(QPdfDocumentRenderOptions::RenderFlag::Annotations);
        LimitMemory(MostMemory + uint64_t(size.width()) * uint64_t(size.height()) * sizeof(QRgb));
        const QImage picture = fDocument->render(page, size, options);
        return SendMessage(ProgramSocket, MessageOf(Answer, picture.size()))
            && SendAll(ProgramSocket, picture.constBits(), size_t(picture.sizeInBytes()));
    }

    const QPdfDocument fKeeper; // with the last document the renderer would shut down, and look for all fonts again
    std::unique_ptr<TDistantFile> fFile;
    std::unique_ptr<QPdfDocument> fDocument;
};

} // namespace

int main()
{
    BeginService();
    LimitMemory(MostMemory);
    TServer().Run();
    return 0;
}
