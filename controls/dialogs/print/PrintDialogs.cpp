#include "controls/dialogs/print/PrintDialogs.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/dialogs/print/PrintForm.h"
#include "controls/dialogs/print/StillFrames.h"
#include "controls/widgets/DialogButtons.h"
#include "controls/widgets/ProgressWindow.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/multiframe/MultiFrameIO.h"
#include "imaging/io/printing/PrintJob.h"

#include <QBoxLayout>
#include <QMessageBox>

#include <future>

namespace {

// Compressing photos takes seconds, in which nothing is heard of it, so another thread looks at Stop. With a hub that
// knows no view.
template <class THub> bool PrintBeside(QWidget* window, THub& hub, const std::function<void()>& print)
{
    constexpr std::chrono::milliseconds LookAgain(30);
    std::atomic<int> reached = 0;
    hub.OnProgress = [&](int percent) { reached = std::min(percent, 99); }; // the last page takes its time
    std::atomic<bool> isStopped = false;
    bool isPrinted = false;
    const auto printAll = [&] {
        TIEPrintJob job;
        print();
        isPrinted = !hub.Aborting() && job.Finish([&] { return isStopped.load(); });
    };
    const bool hasEnded = WaitWithProgress(window, QMessageBox::tr("Printing..."), [&](TWorker& worker) {
        std::future<void> printing = std::async(printAll);
        while (printing.wait_for(LookAgain) == std::future_status::timeout) {
            if (reached > 0)
                worker.Report(reached);
            isStopped = worker.Stopped();
            if (isStopped)
                hub.Abort();
        }
        printing.get();
    });
    if (!isPrinted && (isStopped || hasEnded))
        ShowInformation(window, QMessageBox::tr("Print"),
            IEPrinter().Queue.isEmpty() ? QMessageBox::tr("Printing was stopped, and the file was not written.")
                                        : QMessageBox::tr("Printing was stopped, and the printer prints nothing."));
    return isPrinted;
}

class TOneImage : public TPrintSubject
{
public:
    explicit TOneImage(TZidarUdIO& io)
        : fIO(io)
    { }

    QImage Preview(const TPrintChoice& choice, int, QSize largest) override
    {
        return IEPreviewPage(IEPrinter().Layout, largest, choice.Page.Margins,
            [&](const TIEPrintCanvas& canvas) { fIO.PrintImage(&canvas, choice.Page, choice.Image); });
    }
    bool Print(QWidget* window, const TPrintChoice& choice) override
    {
        TIEImagePage image = choice.Image;
        TIEBitmap merged;
        TZidarUdIO own;
        const TIEBitmap& picture = fIO.BitmapToPrint(
            merged, std::exchange(image.PrintLayers, false), std::exchange(image.PrintAnnotations, false));
        own.IEBitmap()->AssignEx(picture);
        own.IEBitmap()->TakeMeaningOf(picture);
        own.Params().DpiX = fIO.Params().DpiX;
        own.Params().DpiY = fIO.Params().DpiY;
        static_cast<TIEPrintingOptions&>(own) = fIO;
        return PrintBeside(window, own, [&] { own.PrintImage(nullptr, choice.Page, image); });
    }

private:
    TZidarUdIO& fIO;
};

class TFrames : public TPrintSubject
{
public:
    explicit TFrames(TZidarUdMIO& io)
        : fIO(io)
    {
        HasFrames = true;
        HasSelection = io.AttachedMView() && !io.AttachedMView()->IOSelectedImages().empty();
    }

    int PageCount(const TPrintChoice& choice) const override
    {
        return choice.AsSheets ? fIO.SheetCount(choice.Sheet) : int(fIO.FramesToPrint(IndexOf(choice)).size());
    }

    QImage Preview(const TPrintChoice& choice, int pageNo, QSize largest) override
    {
        if (choice.AsSheets)
            return fIO.PreviewPrintImages(largest, nullptr, choice.Page, choice.Sheet, pageNo);
        const int frame = fIO.FramesToPrint(IndexOf(choice)).at(size_t(pageNo));
        return IEPreviewPage(IEPrinter().Layout, largest, choice.Page.Margins,
            [&](const TIEPrintCanvas& canvas) { fIO.PrintImage(frame, &canvas, choice.Page, choice.Image, pageNo); });
    }

    bool Print(QWidget* window, const TPrintChoice& choice) override
    {
        TStillFrames frames(fIO, choice.AsSheets);
        TZidarUdMIO own(static_cast<TIEIOMView&>(frames));
        static_cast<TIEPrintingOptions&>(own) = fIO;
        const auto print = [&] {
            if (choice.AsSheets)
                own.PrintImages(nullptr, choice.Page, choice.Sheet);
            else
                own.PrintImage(IndexOf(choice), nullptr, choice.Page, choice.Image);
        };
        return PrintBeside(window, own, print);
    }

private:
    static int IndexOf(const TPrintChoice& choice)
    {
        return choice.Sheet.PrintSelected ? TZidarUdMIO::SelectedFrames : TZidarUdMIO::AllFrames;
    }

    TZidarUdMIO& fIO;
};

// What was set goes back when the user cancels.
bool Ask(QDialog& dialog, const TIEPrinter before) // a copy, since the dialog sets the printer itself
{
    const bool isAccepted = WaitForAnswer(dialog) == QDialog::Accepted;
    if (!isAccepted)
        IEPrinter() = before;
    return isAccepted;
}

bool Execute(QWidget* window, TPrintSubject&& subject, TIEPrintingOptions& hub, const TIEPrintDialogOptions& options)
{
    const auto printers = FindPrinters(window, hub.ResetPrinter);
    if (!printers)
        return false;
    const TIEPrinter before = IEPrinter();
    IEPrinter().Title = options.TaskName;
    TPrintChoice choice = { hub.PrintPreviewParams, subject.HasFrames && options.ThumbnailPrinting };
    choice.Image.PrintAnnotations = options.PrintAnnotations;
    choice.Image.PrintLayers = options.PrintLayers;
    choice.Sheet.PrintSelected = false;
    TPrintForm form(window, *printers, subject, choice);
    if (!options.Caption.isEmpty())
        form.setWindowTitle(options.Caption);
    if (options.PreviewFont)
        form.setFont(*options.PreviewFont);
    if (!Ask(form, before))
        return false;
    hub.PrintPreviewParams = choice;
    return true;
}

} // namespace

TIEDialogsMeasureUnit& IEDialogsMeasureUnit()
{
    static TIEDialogsMeasureUnit unit = ieduSelectableDefCm;
    return unit;
}

bool DoPrintPreviewDialog(QWidget* window, TZidarUdIO& io, const TIEPrintDialogOptions& options)
{
    return Execute(window, TOneImage(io), io, options);
}

bool DoPrintPreviewDialog(QWidget* window, TZidarUdMIO& io, const TIEPrintDialogOptions& options)
{
    return Execute(window, TFrames(io), io, options);
}

bool DoPrinterSetupDialog(QWidget* window)
{
    const auto printers = FindPrinters(window);
    if (!printers)
        return false;
    QDialog dialog(window);
    dialog.setWindowTitle(QMessageBox::tr("Printer Setup"));
    auto* layout = new QVBoxLayout(&dialog);
    layout->addWidget(new TPrinterGroup(*printers, [] {}));
    layout->addWidget(MakeDialogButtons(dialog));
    return Ask(dialog, IEPrinter());
}
