#include "imaging/io/printing/PrintJob.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/io/printing/Printer.h"
#include "platform/Module.h"
#include "platform/SafeFile.h"
#include "platform/Streams.h"

#include <QCoreApplication>
#include <QFileInfo>

#include <numeric>

namespace {

std::atomic<bool> IsBusy = false; // there is one printer
thread_local TIEPrintJob* JobOfThisThread = nullptr; // which other threads don't draw in

} // namespace

TIEPrinter& IEPrinter()
{
    const TModule<TIEPrinter>& module = LoadModule<TIEPrinter>();
    if (!module)
        throw EIEException(module.Problem.toStdString());
    return *module.Instance;
}

TIEPrintJob::TPrinterTurn::TPrinterTurn()
{
    if (IsBusy.exchange(true))
        throw EIEException("The printer is busy.");
}

TIEPrintJob::TPrinterTurn::~TPrinterTurn()
{
    IsBusy = false;
}

TIEPrintJob::TIEPrintJob()
    : fPrinter(IEPrinter())
    , fOutputFile(fPrinter.OutputFile())
{
    if (fOutputFile.isEmpty() && fPrinter.Name().isEmpty())
        throw EIEException("Neither a printer nor a file has been chosen.");
    if (fPrinter.Title().isEmpty())
        fPrinter.SetTitle(QFileInfo(QCoreApplication::applicationFilePath()).completeBaseName());
    if (!fOutputFile.isEmpty()) {
        fSpool = std::make_unique<TIETemporaryFileStream>();
        if (!fSpool->isOpen())
            throw EIEException("A temporary file can't be written: " + fSpool->errorString().toStdString());
        fPrinter.SetOutputFile(fSpool->fileName());
        fPrinter.SetTitle(QFileInfo(fOutputFile).completeBaseName()); // the picture's own name may be somebody's
    }
    if (!fPainter.begin(&fPrinter.Device())) {
        if (fSpool)
            fPrinter.SetOutputFile(fOutputFile);
        throw EIEException("The printer doesn't take the document.");
    }
    JobOfThisThread = this;
}

TIEPrintJob::~TIEPrintJob()
{
    JobOfThisThread = nullptr;
    if (fPainter.isActive()) {
        fPrinter.Cancel();
        fPainter.end();
    }
    if (fSpool)
        fPrinter.SetOutputFile(fOutputFile);
}

void TIEPrintJob::Finish()
{
    if (!fPainter.end() || fPrinter.HasFailed())
        throw EIEException("The printer has reported an error.");
    if (fSpool)
        SaveOutput();
}

void TIEPrintJob::SaveOutput()
{
    const qint64 size = QFileInfo(fSpool->fileName()).size();
    const uchar* const bytes = fSpool->map(0, size);
    const QByteArrayView document(bytes, bytes ? size : 0);
    if (!document.trimmed().endsWith("%%EOF")) { // the printer says nothing of a full disk, but the next write does
        const bool isFull = !fSpool->seek(size) || fSpool->write(QByteArray(1 << 16, ' ')) < 0;
        const std::string reason = isFull ? ": " + fSpool->errorString().toStdString() : ".";
        throw EIEException("The document could not be written completely" + reason);
    }
    if (QString error; !IEReplaceFile(fOutputFile, document, &error))
        throw EIEException(error.toStdString());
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

void IEPrintPages(const TIEPrintCanvas* canvas, int count, const TIEPrintOnePage& print)
{
    std::vector<int> pages(size_t(std::max(count, 0)));
    std::iota(pages.begin(), pages.end(), 0);
    if (!canvas && !JobOfThisThread && count > 0)
        pages = IEPrinter().PagesToPrint(count);
    if (pages.empty() && count > 0)
        throw EIEException("The document has none of the pages that were chosen.");
    std::vector<int> copiesLeft(size_t(std::max(count, 0)));
    for (const int page : pages)
        ++copiesLeft[size_t(page)];
    IEPrintOn(canvas, [&](const TIEPrintCanvas& target) {
        for (size_t i = 0; i < pages.size() && (i == 0 || target.NewPage()); ++i)
            if (!print(target, pages[i], --copiesLeft[size_t(pages[i])] > 0))
                return false;
        return !pages.empty();
    });
}
