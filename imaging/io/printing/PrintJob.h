// One document on the program's printer. Failures raise EIEException.
#pragma once

#include "imaging/io/printing/PrintCanvas.h"
#include "imaging/io/printing/Printer.h"
#include "platform/Streams.h"

#include <QPainter>
#include <QPdfWriter>

class TIEPrintJob
{
public:
    TIEPrintJob();

    TIEPrintCanvas Canvas() { return TIEPrintCanvas::Of(fPainter); }
    // Until then nothing is printed. False: stopped.
    bool Finish(const std::function<bool()>& isStopped = [] { return false; });

private:
    struct TPrinterTurn // at the printer; refused while another job runs
    {
        explicit TPrinterTurn(TIEPrintJob& job);
        ~TPrinterTurn();
    };

    void SaveOutput();
    bool Send(const std::function<bool()>& isStopped);

    const TPrinterTurn fTurn;
    TIEPrinter fPrinter; // as it was set at the start
    const std::shared_ptr<TIETemporaryFileStream> fSpool = std::make_shared<TIETemporaryFileStream>();
    QPdfWriter fPages { fSpool.get() };
    QPainter fPainter;
};

// Prints on the canvas; without one in the job that this thread has begun, or else in a job of its own, which is
// dropped when `print` answers false.
void IEPrintOn(const TIEPrintCanvas* canvas, const std::function<bool(const TIEPrintCanvas&)>& print);

// The same for a document of `count` pages, from 0. Without a canvas, those are printed that the user chose.
void IEPrintPages(
    const TIEPrintCanvas* canvas, int count, const std::function<bool(const TIEPrintCanvas&, int page)>& print);
