// The program's printer. The library behind it is loaded when it is first asked for.
#pragma once

#include <QPageSize>
#include <QPagedPaintDevice>

class QWidget;

class TIEPrinter
{
public:
    static constexpr const char* ModuleName = "printer";
    static constexpr const char* ModulePurpose = "Printing";
    virtual ~TIEPrinter() = default;

    virtual QPagedPaintDevice& Device() = 0; // its size is that of the printable area
    virtual QString Name() const = 0; // empty while it prints into a file
    virtual QList<QPageSize> PaperSizes() const = 0;
    virtual QString Title() const = 0;
    virtual void SetTitle(const QString& title) = 0;
    virtual QString OutputFile() const = 0; // a PDF file; empty: none
    virtual void SetOutputFile(const QString& path) = 0;

    virtual void Reselect() = 0; // the default printer takes the place of one that has gone; the settings stay
    virtual void Cancel() = 0; // the running job, where the system can
    virtual bool HasFailed() const = 0;

    // Those of a document with `count` pages that were asked for in the dialog, from 0, in their order. A page is there
    // once for each copy, unless the system makes the copies.
    virtual std::vector<int> PagesToPrint(int count) const = 0;

    // The system's dialogs. False: cancelled.
    virtual bool ExecuteSetupDialog(QWidget* parent) = 0;
    virtual bool ExecutePrintDialog(QWidget* parent) = 0;
};

TIEPrinter& IEPrinter(); // raises EIEException where there is none
