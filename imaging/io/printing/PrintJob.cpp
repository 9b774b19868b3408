#include "imaging/io/printing/PrintJob.h"

#include "imaging/bitmap/Exception.h"
#include "platform/Module.h"
#include "platform/SafeFile.h"

#include <QCoreApplication>
#include <QFileInfo>

#include <future>
#include <thread>

namespace {

std::atomic<bool> IsBusy = false; // there is one printer
thread_local TIEPrintJob* JobOfThisThread = nullptr; // which other threads don't draw in

} // namespace

TIEPrintJob::TPrinterTurn::TPrinterTurn(TIEPrintJob& job)
{
    if (IsBusy.exchange(true))
        throw EIEException("The printer is busy.");
    JobOfThisThread = &job;
}

TIEPrintJob::TPrinterTurn::~TPrinterTurn()
{
    JobOfThisThread = nullptr;
    IsBusy = false;
}

TIEPrintJob::TIEPrintJob()
    : fTurn(*this)
    , fPrinter(IEPrinter())
{
    if (fPrinter.OutputFile.isEmpty() && fPrinter.Queue.isEmpty())
        throw EIEException("Neither a printer nor a file has been chosen.");
    if (fPrinter.Title.isEmpty())
        fPrinter.Title = QFileInfo(QCoreApplication::applicationFilePath()).completeBaseName();
    if (!fSpool->isOpen())
        throw EIEException("A temporary file can't be written: " + fSpool->errorString().toStdString());
    fPages.setResolution(PrinterResolution);
    fPages.setPageLayout(fPrinter.Layout);
    if (fPrinter.Queue.isEmpty()) // the picture's own name may be somebody's
        fPages.setTitle(QFileInfo(fPrinter.OutputFile).completeBaseName());
    if (!fPainter.begin(&fPages))
        throw EIEException("The document can't be begun.");
}

bool TIEPrintJob::Finish(const std::function<bool()>& isStopped)
{
    if (!fPainter.end() || !fSpool->Flush())
        throw EIEException("The document could not be written completely: " + fSpool->errorString().toStdString());
    if (fPrinter.Queue.isEmpty()) {
        SaveOutput();
        return true;
    }
    return Send(isStopped);
}

// The queue may be on a computer that is off. Whoever stops isn't kept waiting for it, and it gets no document later.
bool TIEPrintJob::Send(const std::function<bool()>& isStopped)
{
    struct TSending
    {
        const TIEPrinter Printer;
        const std::shared_ptr<TIETemporaryFileStream> Document;
        QString Problem = {};
        std::atomic<bool> IsStopped = false;
    };
    constexpr std::chrono::milliseconds LookAgain(30), Moment(1000);
    const std::shared_ptr<TSending> sending(new TSending { fPrinter, fSpool });
    std::packaged_task<bool()> send([sending] {
        const TModule<TIEPrintQueues>& queues = LoadModule<TIEPrintQueues>();
        sending->Problem = queues.Problem;
        const auto hasStopped = [&] { return sending->IsStopped.load(); };
        // fileName() would give it a name, which stays when the program ends before the queue answers.
        const QString document = QStringLiteral("/proc/self/fd/%1").arg(sending->Document->handle());
        return queues && queues->Print(sending->Printer, document, hasStopped, sending->Problem);
    });
    std::future<bool> isPrinted = send.get_future();
    std::thread(std::move(send)).detach();
    while (isPrinted.wait_for(LookAgain) == std::future_status::timeout) {
        sending->IsStopped = isStopped();
        if (sending->IsStopped && isPrinted.wait_for(Moment) == std::future_status::timeout)
            return false;
    }
    if (!sending->Problem.isEmpty())
        throw EIEException(sending->Problem.toStdString());
    return isPrinted.get();
}

void TIEPrintJob::SaveOutput()
{
    const qint64 size = fSpool->size();
    const uchar* const bytes = fSpool->map(0, size);
    if (QString error; !bytes || !IEReplaceFile(fPrinter.OutputFile, { bytes, size }, &error))
        throw EIEException((bytes ? error : fSpool->errorString()).toStdString());
}

void IEPrintOn(const TIEPrintCanvas* canvas, const std::function<bool(const TIEPrintCanvas&)>& print)
{
    if (canvas || JobOfThisThread) {
        print(canvas ? *canvas : JobOfThisThread->Canvas());
        return;
    }
    TIEPrintJob job;
    if (print(job.Canvas()))
        job.Finish();
}

void IEPrintPages(
    const TIEPrintCanvas* canvas, int count, const std::function<bool(const TIEPrintCanvas&, int page)>& print)
{
    const std::vector<int> pages = canvas ? IEPagesOf({}, count) : IEPagesOf(IEPrinter().Pages, count);
    if (pages.empty() && count > 0)
        throw EIEException("The document has none of the pages that were chosen.");
    IEPrintOn(canvas, [&](const TIEPrintCanvas& target) {
        for (size_t i = 0; i < pages.size() && (i == 0 || target.NewPage()); ++i)
            if (!print(target, pages[i]))
                return false;
        return !pages.empty();
    });
}
