// Folders that open within a file list.
#include "controls/files/list/FileList.h"

#include "controls/files/list/FileListAccess.h"

#include <QHeaderView>
#include <QScrollBar>

namespace {

constexpr int Indent = 16; // for each level, and for the mark

} // namespace

void TFileList::SetFoldersExpandable(bool expandable)
{
    fFoldersExpandable = expandable;
    if (!expandable && fFiles)
        fFiles->CollapseAll();
    viewport()->update();
}

int TFileList::IndentOf(int row) const
{
    return Expands() ? (fFiles->Entry(row).Depth() + 1) * Indent : 0;
}

QRect TFileList::ExpandMarkRect(int row) const
{
    if (row < 0 || !Expands() || !fFiles->Entry(row).IsFolder)
        return {};
    const QRect cell = visualRect(IndexOf(row));
    return { fHeader->sectionViewportPosition(fcName) + IndentOf(row) - Indent, cell.top(), Indent + 2, cell.height() };
}

void TFileList::SetExpanded(int row, bool expanded)
{
    if (row < 0 || !Expands() || !fFiles->Entry(row).IsFolder || fFiles->IsExpanded(row) == expanded)
        return;
    fOpening = expanded ? PathAt(row) : QString();
    fFiles->SetExpanded(row, expanded);
    viewport()->update();
    if (!expanded)
        Q_EMIT Collapsed();
}

// The folder that the user opened has been read.
void TFileList::ShowOpened()
{
    const int row = fOpening.isEmpty() ? -1 : fFiles->RowOf(std::exchange(fOpening, {}));
    if (row < 0)
        return;
    int last = row;
    while (last + 1 < Count() && fFiles->Entry(last + 1).Depth() > fFiles->Entry(row).Depth())
        ++last;
    if (fExpanding.ScrollsToChildren) {
        scrollTo(IndexOf(last));
        scrollTo(IndexOf(row));
    }
    if (fExpanding.Animated) {
        fAppearing = { row + 1, last };
        fAppearance.start();
    }
    Q_EMIT Expanded(fFiles->ChildCount(PathAt(row)));
}

qreal TFileList::AppearanceOf(int row) const
{
    const bool appearing =
        fAppearance.state() == QAbstractAnimation::Running && row >= fAppearing.first && row <= fAppearing.second;
    return appearing ? fAppearance.currentValue().toReal() : 1;
}

// Later, since rows move when a folder opens or closes.
void TFileList::currentChanged(const QModelIndex& current, const QModelIndex& previous)
{
    QAbstractItemView::currentChanged(current, previous);
    TellFocusedFile(*this);
    if (!fExpanding.OnFocus || !Expands())
        return;
    QTimer::singleShot(0, this, [this] {
        const QString path = PathAt(currentIndex().row());
        for (const QString& open : fFiles->ExpandedFolders())
            if (!(path + '/').startsWith(open + '/'))
                SetExpanded(fFiles->RowOf(open), false);
        SetExpanded(fFiles->RowOf(path), true);
    });
}

// Right opens a folder; left closes it, or goes to the folder that the item lies in.
bool TFileList::ExpandByKey(bool right)
{
    const int row = currentIndex().row();
    if (row < 0 || !Expands())
        return false;
    const TFileEntry& entry = fFiles->Entry(row);
    if (entry.IsFolder && fFiles->IsExpanded(row) != right)
        SetExpanded(row, right);
    else if (!right && entry.Parent)
        SelectPath(entry.Folder, false);
    else
        return false;
    return true;
}
