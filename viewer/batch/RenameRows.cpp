#include "viewer/batch/RenameRows.h"

#include "controls/commands/Messages.h"

#include <QElapsedTimer>

void TRenameRows::SetPaths(const QStringList& paths)
{
    fBuilding.Abandon();
    beginResetModel();
    fPaths = paths;
    fNewNames.clear();
    endResetModel();
}

void TRenameRows::SetMask(const TNameMask& mask)
{
    constexpr int Pause = 30; // milliseconds between two deliveries
    fBuilding.Start([this, paths = fPaths, mask](TWorker& worker) {
        QElapsedTimer clock;
        for (int row = 0; row < paths.size() && !worker.Stopped();) {
            const int first = row;
            QStringList names;
            for (clock.start(); row < paths.size() && (names.isEmpty() || !clock.hasExpired(Pause)); row++)
                names += BuildNewFileName(paths[row], row, mask);
            worker.Post([this, first, names] { TakeNames(first, names); });
        }
    });
}

bool TRenameRows::HasSameNames() const
{
    QStringList names = fNewNames;
    names.removeAll({}); // these keep their own
    return names.removeDuplicates() > 0;
}

// The names of the mask before stay until the first new ones come, so that typing doesn't flicker.
void TRenameRows::TakeNames(int first, const QStringList& names)
{
    fNewNames.resize(first);
    fNewNames += names;
    Q_EMIT dataChanged(index(first, 1), index(int(fPaths.size()) - 1, 1));
}

QVariant TRenameRows::data(const QModelIndex& index, int role) const
{
    if (role != Qt::DisplayRole && role != Qt::ToolTipRole)
        return {};
    QString text = index.column() == 0 ? fPaths[index.row()] : fNewNames.value(index.row(), "…");
    if (text.isEmpty())
        text = tr("Keeps its name, since its tags are empty");
    return role == Qt::DisplayRole ? OneLine(text) : PlainToolTip(text);
}

QVariant TRenameRows::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (role != Qt::DisplayRole || orientation != Qt::Horizontal)
        return {};
    return section == 0 ? tr("Current File Name") : tr("New File Name");
}
