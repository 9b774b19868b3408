// For a list of which one entry stays chosen, since a button, a page or fields go by it.
#pragma once

#include <QAbstractItemView>

// A click beside the entries, or one with Ctrl, would take the mark from the entry that still counts.
inline void KeepChosen(const QAbstractItemView& list)
{
    QItemSelectionModel* const chosen = list.selectionModel();
    QObject::connect(chosen, &QItemSelectionModel::selectionChanged, &list, [chosen] {
        if (!chosen->hasSelection())
            chosen->select(chosen->currentIndex(), QItemSelectionModel::Select | QItemSelectionModel::Rows);
    });
}
