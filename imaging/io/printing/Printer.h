// What documents are printed on: the program's printer with what is set there, and the system's queues behind it.
#pragma once

#include <QMap>
#include <QPageLayout>
#include <QPageRanges>
#include <QStringList>

#include <functional>

struct TIEPaper
{
    QString Name;
    QPageLayout Layout; // upright; what it paints is what the printer can reach
    QString Media = {}; // as the queue knows it
};
std::vector<TIEPaper> IEPapersOfFiles(); // the usual one first

struct TIEPrinter
{
    QString Queue = {}; // empty: a PDF file; null: not chosen yet
    QString OutputFile = {};
    QString Title = {}; // of the document; none: the program's name
    TIEPaper Paper = IEPapersOfFiles().front();
    QPageLayout Layout = Paper.Layout; // turned as it was chosen
    QMap<QString, QString> Settings = {}; // those of the queue that were chosen
    int Copies = 1; // on paper
    QPageRanges Pages = {}; // none: all

    void SetPaper(const TIEPaper& paper, QPageLayout::Orientation orientation);
};

std::vector<int> IEPagesOf(const QPageRanges& ranges, int count); // from 0

TIEPrinter& IEPrinter(); // nobody changes it while a job runs

// A setting that a printer has beside its paper, as its tray.
struct TIEPrinterSetting
{
    QString Name, Text;
    QStringList Values, Texts = {};
    QString Default = {}; // may be none of them
};

struct TIEPrinterAbilities
{
    std::vector<TIEPaper> Papers; // the usual one first
    std::vector<TIEPrinterSetting> Settings = {};
};

// They may be on another computer, so each of these can take its time, and may run on any thread.
class TIEPrintQueues
{
public:
    static constexpr const char* ModuleName = "printer";
    static constexpr const char* ModulePurpose = "Printing";
    virtual ~TIEPrintQueues() = default;

    virtual QStringList Names() = 0; // the usual one first
    virtual TIEPrinterAbilities AbilitiesOf(const QString& queue) = 0;
    // Hands a PDF document over. False: stopped, unless there is a problem.
    virtual bool Print(
        const TIEPrinter& printer, const QString& path, const std::function<bool()>& isStopped, QString& problem) = 0;
};
