#include "search/results/ResultList.h"

#include "search/options/Options.h"
#include "search/results/ResultModel.h"
#include "suite/launch/Launchers.h"

#include <QFocusEvent>
#include <QHeaderView>

TResultList::TResultList()
    : fResults(new TResultModel(this))
{
    setObjectName("SearchResult");
    SetFiles(fResults);
    SetHotTrack(true);
    Header()->moveSection(rcPath, 1);
    Options().Font.Watch(this, [this] { setFont(Options().Font.Font()); });
    Options().NodeHeight.Watch(this, [this] { SetDefaultNodeHeight(Options().NodeHeight); });
    for (const auto opened : { &TFileList::ItemDblClick, &TFileList::ItemEnter })
        connect(this, opened, this, [this](const QString& path) { OpenDocument(*this, path); });
}

void TResultList::SelectFirst()
{
    SelectRow(0);
    fFirst = SelectedPath();
}

// What comes first now is looked for, not what was first before.
void TResultList::ShowNewOrder()
{
    if (SelectedPath() == fFirst)
        scrollToTop();
    else
        TDetailsList::ShowNewOrder();
}

void TResultList::SelectAllImages()
{
    QItemSelection images;
    for (int row = 0; row < Count(); ++row) {
        const int first = row;
        while (row < Count() && fResults->IsImage(row))
            ++row;
        if (row > first)
            images.append(QItemSelectionRange(fResults->index(first, rcName), fResults->index(row - 1, rcName)));
    }
    DeselectAll();
    selectionModel()->select(images, QItemSelectionModel::Select);
}

void TResultList::Step(int direction)
{
    SelectRow(SelectedRow() < 0 ? 0 : SelectedRow() + direction);
    setFocus();
}

void TResultList::focusInEvent(QFocusEvent* event)
{
    TDetailsList::focusInEvent(event);
    if (event->reason() == Qt::TabFocusReason || event->reason() == Qt::BacktabFocusReason)
        EnsureResultSelection();
}

void TResultList::EnsureResultSelection()
{
    if (SelectedCount() == 0)
        SelectRow(std::max(0, currentIndex().row()));
}
