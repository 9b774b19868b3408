#include "controls/dialogs/print/PrintDialogs.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/dialogs/print/PrintForm.h"
#include "controls/dialogs/print/StillFrames.h"
#include "controls/widgets/ProgressWindow.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/multiframe/MultiFrameIO.h"
#include "imaging/io/printing/PrintCanvas.h"
#include "imaging/io/printing/Printer.h"
#include "platform/Module.h"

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
    bool isStopped = false;
    const bool isPrinted = WaitWithProgress(window, QMessageBox::tr("Printing..."), [&](TWorker& worker) {
        std::future<void> printing = std::async(print);
        while (printing.wait_for(LookAgain) == std::future_status::timeout) {
            if (reached > 0)
                worker.Report(reached);
            if (worker.Stopped())
                hub.Abort();
        }
        printing.get();
        isStopped = hub.Aborting();
    });
    if (isStopped)
        ShowInformation(window, QMessageBox::tr("Print"),
            IEPrinter().OutputFile().isEmpty()
                ? QMessageBox::tr("Printing was stopped. What the printer has received by now may still come out.")
                : QMessageBox::tr("Printing was stopped, and the file was not written."));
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
        return IEPreviewPage(IEPrinter().Device(), largest, choice.Page.Margins,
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
        return IEPreviewPage(IEPrinter().Device(), largest, choice.Page.Margins,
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

// The system that knows the printers may run on a computer that is off. False: the user waits no longer.
bool WaitForPrinters(QWidget* window)
{
    constexpr std::chrono::milliseconds Moment(300), LookAgain(50);
    static const auto& loading = // never taken down, which would wait for it
        *new std::shared_future<void>(std::async([] { LoadModule<TIEPrinter>(); }));
    const auto wait = [&](TWorker& worker) {
        while (!worker.Stopped() && loading.wait_for(LookAgain) == std::future_status::timeout) { }
    };
    return loading.wait_for(Moment) != std::future_status::timeout
        || WaitWithProgress(window, QMessageBox::tr("Looking for printers"), wait);
}

// A PDF file counts as a printer, so there is none only where the system can't print at all.
bool CheckPrinter(QWidget* window)
{
    if (!WaitForPrinters(window))
        return false;
    const TModule<TIEPrinter>& printer = LoadModule<TIEPrinter>();
    if (printer)
        return true;
    QMessageBox box(QMessageBox::Critical, QMessageBox::tr("Print"), {}, QMessageBox::Ok, window);
    SetMessageTexts(box,
        QMessageBox::tr(
            "The Print Preview could not be displayed because a printer has not been configured on this computer."),
        { printer.Problem });
    WaitForAnswer(box);
    return false;
}

bool Execute(QWidget* window, TPrintSubject&& subject, TIEPrintingOptions& hub, const TIEPrintDialogOptions& options)
{
    if (!CheckPrinter(window))
        return false;
    if (hub.ResetPrinter)
        IEPrinter().Reselect();
    IEPrinter().SetTitle(options.TaskName);
    TPrintChoice choice = { hub.PrintPreviewParams, subject.HasFrames && options.ThumbnailPrinting };
    choice.Image.PrintAnnotations = options.PrintAnnotations;
    choice.Image.PrintLayers = options.PrintLayers;
    choice.Sheet.PrintSelected = false;
    TPrintForm form(window, subject, choice);
    if (!options.Caption.isEmpty())
        form.setWindowTitle(options.Caption);
    if (options.PreviewFont)
        form.setFont(*options.PreviewFont);
    if (WaitForAnswer(form) != QDialog::Accepted)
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
    return CheckPrinter(window) && WaitForAnswer([=] { return IEPrinter().ExecuteSetupDialog(window); });
}
