#include "imaging/io/printing/Printer.h"

#include <QLocale>

#include <algorithm>

TIEPrinter& IEPrinter()
{
    static TIEPrinter printer;
    return printer;
}

// A printer may turn the page either way, so two edges that face each other share the wider margin.
void TIEPrinter::SetPaper(const TIEPaper& paper, QPageLayout::Orientation orientation)
{
    Paper = paper;
    Layout = paper.Layout;
    if (orientation == QPageLayout::Portrait)
        return;
    const QMarginsF least = Layout.minimumMargins();
    const double sides = std::max(least.top(), least.bottom()), ends = std::max(least.left(), least.right());
    const QMarginsF turned(sides, ends, sides, ends);
    Layout = { Layout.pageSize(), orientation, turned, Layout.units(), turned };
}

std::vector<TIEPaper> IEPapersOfFiles()
{
    const bool isAmerican = QLocale().measurementSystem() == QLocale::ImperialUSSystem;
    std::vector<TIEPaper> papers;
    for (const auto id : { isAmerican ? QPageSize::Letter : QPageSize::A4, QPageSize::A2, QPageSize::A3, QPageSize::A4,
             QPageSize::A5, QPageSize::A6, QPageSize::B5, QPageSize::Letter, QPageSize::Legal, QPageSize::Tabloid })
        if (papers.empty() || QPageSize(id).name() != papers.front().Name)
            papers.push_back({ QPageSize::name(id), { QPageSize(id), QPageLayout::Portrait, {} } });
    return papers;
}

std::vector<int> IEPagesOf(const QPageRanges& ranges, int count)
{
    std::vector<int> pages;
    for (int page = 0; page < count; ++page)
        if (ranges.isEmpty() || ranges.contains(page + 1))
            pages.push_back(page);
    return pages;
}
