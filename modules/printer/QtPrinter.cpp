#include "imaging/io/printing/Printer.h"
#include "platform/Module.h"

#include <QPageSetupDialog>
#include <QPrintDialog>
#include <QPrinter>
#include <QPrinterInfo>

namespace {

class TQtPrinter : public TIEPrinter
{
public:
    TQtPrinter() { fPrinter.setResolution(Resolution); }

    QPagedPaintDevice& Device() override { return fPrinter; }
    QString Name() const override { return IsOnPaper() ? fPrinter.printerName() : QString(); }
    QString Title() const override { return fPrinter.docName(); }
    void SetTitle(const QString& title) override { fPrinter.setDocName(title); }
    QString OutputFile() const override { return fPrinter.outputFileName(); }
    void Cancel() override { fPrinter.abort(); }
    bool HasFailed() const override { return fPrinter.printerState() == QPrinter::Error; }

    QList<QPageSize> PaperSizes() const override
    {
        QList<QPageSize> sizes = IsOnPaper() ? QPrinterInfo(fPrinter).supportedPageSizes() : QList<QPageSize>();
        if (sizes.isEmpty())
            for (const auto id : { QPageSize::A2, QPageSize::A3, QPageSize::A4, QPageSize::A5, QPageSize::A6,
                     QPageSize::B5, QPageSize::Letter, QPageSize::Legal, QPageSize::Tabloid })
                sizes += QPageSize(id);
        return sizes;
    }

    void SetOutputFile(const QString& path) override
    {
        if (!path.isEmpty())
            fPrinter.setOutputFormat(QPrinter::PdfFormat);
        fPrinter.setOutputFileName(path);
    }

    void Reselect() override
    {
        if (fPrinter.outputFileName().isEmpty() && QPrinterInfo::printerInfo(fPrinter.printerName()).isNull())
            if (const QString name = QPrinterInfo::defaultPrinterName(); !name.isEmpty())
                fPrinter.setPrinterName(name);
    }

    std::vector<int> PagesToPrint(int count) const override
    {
        const bool isByQueue = IsOnPaper() && fPrinter.printRange() != QPrinter::PageRange;
        const QPageRanges ranges = isByQueue ? QPageRanges() : fPrinter.pageRanges();
        std::vector<int> once;
        for (int page = 0; page < count; ++page)
            if (ranges.isEmpty() || ranges.contains(page + 1))
                once.push_back(page);
        if (IsOnPaper()) // its queue sees to the rest
            return once;
        if (fPrinter.pageOrder() == QPrinter::LastPageFirst)
            std::ranges::reverse(once);
        std::vector<int> pages;
        const int copies = std::max(fPrinter.copyCount(), 1);
        for (int copy = 0; copy < copies; ++copy)
            pages.insert(pages.end(), once.begin(), once.end());
        if (!fPrinter.collateCopies()) // all copies of a page together
            for (size_t i = 0; i < pages.size(); ++i)
                pages[i] = once[i / size_t(copies)];
        return pages;
    }

    bool ExecuteSetupDialog(QWidget* parent) override
    {
        return QPageSetupDialog(&fPrinter, parent).exec() == QDialog::Accepted;
    }

    bool ExecutePrintDialog(QWidget* parent) override
    {
        fPrinter.setCopyCount(1); // these were for another document
        fPrinter.setPrintRange(QPrinter::AllPages);
        fPrinter.setPageRanges({});
        QPrintDialog dialog(&fPrinter, parent);
        dialog.setOptions(QPrintDialog::PrintToFile | QPrintDialog::PrintCollateCopies | QPrintDialog::PrintPageRange);
        return dialog.exec() == QDialog::Accepted;
    }

private:
    static constexpr int Resolution = 600;

    bool IsOnPaper() const { return fPrinter.outputFormat() == QPrinter::NativeFormat; }

    QPrinter fPrinter { QPrinter::HighResolution };
};

} // namespace

SUITE_MODULE(TIEPrinter, TQtPrinter)
