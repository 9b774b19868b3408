// Pages of PDF files. Some take hours to draw, and the library can't be stopped: it works in a process of its own.
#include "imaging/io/sources/PdfModule.h"
#include "modules/pdf/Messages.h"
#include "modules/process/ServingProcess.h"
#include "platform/Module.h"

#include <mutex>
#include <vector>

namespace {

constexpr int SecondsToOpen = 30;
const TServingProgram PdfPages("pdf-pages");

// Those that have read a document wait for the next one.
class TProcesses
{
public:
    std::unique_ptr<TServingProcess> Take()
    {
        const std::lock_guard lock(fMutex);
        while (!fIdle.empty()) {
            std::unique_ptr<TServingProcess> process = std::move(fIdle.back());
            fIdle.pop_back();
            if (process->IsQuiet())
                return process;
        }
        return std::make_unique<TServingProcess>(PdfPages);
    }
    void Return(std::unique_ptr<TServingProcess> process)
    {
        constexpr size_t MostIdle = 2;
        const std::lock_guard lock(fMutex);
        if (fIdle.size() < MostIdle)
            fIdle.push_back(std::move(process));
    }

private:
    std::mutex fMutex;
    std::vector<std::unique_ptr<TServingProcess>> fIdle;
};

TProcesses& Processes()
{
    static TProcesses& processes = *new TProcesses; // threads may still use it while the program ends
    return processes;
}

class TDocument : public TIEPDFDocument
{
public:
    ~TDocument() override
    {
        if (fProcess && SendMessage(fProcess->Socket(), MessageOf(CloseDocument, SecondsToOpen)))
            Processes().Return(std::move(fProcess));
    }

    TOpened Open(QIODevice& stream, const QString& password, const TGoOn& goOn) override
    {
        fStream = &stream;
        fPassword = password;
        return OpenInProcess(goOn);
    }

    int PageCount() const override { return fPageCount; }
    TIEPDFInformation Information() const override { return fInformation; }
    TExcess Excess() const override { return fExcess; }

    QSizeF PageSize(int page) override
    {
        QSizeF size;
        if (const auto answer = Ask([] { return true; }, SizePage, SecondsToOpen, page))
            ReadMessage(*answer, size);
        return size;
    }

    QImage Render(int page, QSize size, int mostSeconds, const TGoOn& goOn) override
    {
        const auto answer = Ask(goOn, DrawPage, mostSeconds, page, size);
        QSize drawn;
        if (answer)
            ReadMessage(*answer, drawn);
        if (drawn != size)
            return {};
        QImage picture(size, QImage::Format_ARGB32);
        if (picture.isNull() || !ReceiveAll(fProcess->Socket(), picture.bits(), size_t(picture.sizeInBytes()))) {
            fProcess.reset();
            return {};
        }
        return picture;
    }

private:
    TOpened OpenInProcess(const TGoOn& goOn)
    {
        fProcess = Processes().Take();
        const auto answer = AskProcess(goOn, MessageOf(OpenDocument, SecondsToOpen, fPassword, fStream->size()));
        if (!answer)
            return Damaged;
        TOpened opened = Damaged;
        TIEPDFInformation& facts = fInformation;
        ReadMessage(*answer, opened, fPageCount, facts.Title, facts.Author, facts.Subject, facts.Keywords,
            facts.Creator, facts.Producer, facts.Created, facts.Modified);
        return opened;
    }

    // What was stopped, or has failed in its process, leaves the other pages to a new one.
    template <typename... TValues> std::optional<QByteArray> Ask(const TGoOn& goOn, const TValues&... values)
    {
        if (!fProcess && OpenInProcess(goOn) != Opened)
            return {};
        return AskProcess(goOn, MessageOf(values...));
    }

    std::optional<QByteArray> AskProcess(const TGoOn& goOn, const QByteArray& request)
    {
        fExcess = NoExcess;
        std::optional<QByteArray> message;
        if (SendMessage(fProcess->Socket(), request))
            while (fProcess->Wait(goOn) && (message = ReceiveMessage(fProcess->Socket()))) {
                if (message->front() == Answer)
                    return message->sliced(1);
                qint64 start = 0, size = 0;
                ReadMessage(message->sliced(1), start, size);
                if (!fStream->seek(start) || !SendMessage(fProcess->Socket(), fStream->read(size)))
                    break;
            }
        const TServiceEnd end = fProcess->End();
        fExcess = end == TookTooLong ? OfTime : end == TookTooMuchMemory ? OfMemory : NoExcess;
        fProcess.reset();
        return {};
    }

    std::unique_ptr<TServingProcess> fProcess;
    QIODevice* fStream = nullptr;
    QString fPassword;
    int fPageCount = 0;
    TIEPDFInformation fInformation;
    TExcess fExcess = NoExcess;
};

class TPdf : public TIEPDFModule
{
public:
    std::unique_ptr<TIEPDFDocument> MakeDocument() override { return std::make_unique<TDocument>(); }
};

} // namespace

SUITE_MODULE(TIEPDFModule, TPdf)
