// One document on the program's printer. Failures raise EIEException.
#pragma once

#include "imaging/io/printing/PrintCanvas.h"

#include <QPainter>

class QTemporaryFile;
class TIEPrinter;

class TIEPrintJob
{
public:
    TIEPrintJob(); // titled with the program's name, unless the printer has a title
    ~TIEPrintJob(); // without Finish a file stays as it was; a print queue may still get the pages so far

    TIEPrintCanvas Canvas() { return TIEPrintCanvas::Of(fPainter); }
    void Finish();

private:
    struct TPrinterTurn // at the printer; refused while another job runs
    {
        TPrinterTurn();
        ~TPrinterTurn();
    };

    void SaveOutput();

    const TPrinterTurn fTurn; // before all else, which belongs to the other job until then
    TIEPrinter& fPrinter;
    const QString fOutputFile;
    std::unique_ptr<QTemporaryFile> fSpool; // takes the place of the file until all is there
    QPainter fPainter;
};

// Prints on the canvas; without one in the job that this thread has begun, or else in a job of its own, which is
// dropped when `print` answers false.
void IEPrintOn(const TIEPrintCanvas* canvas, const std::function<bool(const TIEPrintCanvas&)>& print);

// The same for a document of `count` pages, from 0. A job of its own prints what the user chose: a range, or some pages
// more than once.
using TIEPrintOnePage = std::function<bool(const TIEPrintCanvas&, int page, bool comesAgain)>;
void IEPrintPages(const TIEPrintCanvas* canvas, int count, const TIEPrintOnePage& print);
