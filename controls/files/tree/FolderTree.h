// The folders as a tree: desktop, home and volumes, or the volumes alone.
#pragma once

#include "controls/files/browser/FileViewLook.h"
#include "controls/files/browser/FolderBrowser.h"

#include <QPointer>
#include <QTreeView>

#include <optional>

class TFolderTreeModel;

enum TTreeLineMode : uint8_t { lmNormal, lmBands };

class TFolderTree : public QTreeView
{
    Q_OBJECT
public:
    explicit TFolderTree(QWidget* parent = nullptr);
    ~TFolderTree() override;

    void SetBrowser(TFolderBrowser* browser);

    QString SelectedPath() const; // empty when there is none
    QStringList SelectedPaths() const { return Selected().isValid() ? QStringList(SelectedPath()) : QStringList(); }
    QList<TFile> SelectedFiles() const;
    bool IsOnMovable() const; // a root stays where it is
    bool BrowseTo(const QString& path); // shows and selects a folder
    void ScrollToSelected(); // centred
    void Refresh(); // reads the open folders again

    bool EditSelected(); // rename in place
    bool IsEditing() const { return state() == EditingState; }

    void SetDefaultNodeHeight(int pixels); // 0: by the font
    void SetColors(const TFileViewColors& colors);
    void SetHotTrack(bool on);
    void SetLineMode(TTreeLineMode mode);
    void SetExpanding(TFolderExpanding expanding);
    void SetCenterScrollIntoView(bool center) { fCenter = center; } // a folder that is out of sight

Q_SIGNALS:
    void FolderChange(const QString& folder); // another folder was selected
    void Editing();
    void Edited();
    void EditCancelled();

protected:
    void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;
    void rowsAboutToBeRemoved(const QModelIndex& parent, int start, int end) override;
    bool edit(const QModelIndex& index, EditTrigger trigger, QEvent* event) override;
    void closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint hint) override;
    void drawRow(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    void resizeEvent(QResizeEvent* event) override;
    void startDrag(Qt::DropActions actions) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dragLeaveEvent(QDragLeaveEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    class TDelegate;

    QModelIndex Selected() const;
    void MakeDelegate();
    void PaintBranches(QPainter& painter, const QRect& item, const QModelIndex& index) const;
    void BringIntoSight();
    void ScrollToChildren(const QModelIndex& folder);
    void ExpandOnFocus(const QModelIndex& current, const QModelIndex& previous);
    void SetDropTarget(const QModelIndex& folder);
    void Show(const QString& folder);
    void SeeSubfolders(const QModelIndex& parent, int first, int last); // that the lists have met

    TFolderTreeModel* fModel;
    QPointer<TFolderBrowser> fBrowser;
    bool fFollowing = false; // another control is moving the selection
    bool fFollowed = false; // and the user hasn't looked elsewhere since
    QTimer fKeepInSight;
    QPersistentModelIndex fDropTarget;
    QTimer fOpenDropTarget;
    std::optional<QPoint> fDropPlace; // where the mouse chose it, in content coordinates
    TFileViewColors fColors;
    TFolderExpanding fExpanding;
    TTreeLineMode fLineMode = lmBands;
    int fNodeHeight = 0;
    bool fHotTrack = false;
    bool fCenter = false;
};

// As for the lists, in ListCommands.h.
void CopySelected(const TFolderTree& tree);
void CutSelected(const TFolderTree& tree);
void PasteInto(TFolderTree& tree); // into the selected folder
void DeleteSelected(TFolderTree& tree, bool permanently = false);
