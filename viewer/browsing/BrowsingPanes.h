// Folder tree and details list on the left; on the right the tabs with the preview and the thumbnail list. "The
// selected files" are those of the details list on the Preview tab, and of the thumbnail list on the other; folders
// among them are skipped.
#pragma once

#include "controls/commands/SelectedFiles.h"
#include "controls/files/list/FileList.h"

#include <QSplitter>

#include <functional>

class QTabWidget;
class QToolBar;
class TAddressBox;
class TFolderTree;

class TBrowsingPanes : public QSplitter, public TSelectedFiles
{
    Q_OBJECT
public:
    TBrowsingPanes();
    ~TBrowsingPanes() override;

    TFolderBrowser& Browser() { return fBrowser; }
    TFolderTree& Tree() const { return *fTree; }
    TFileList& Details() const { return *fDetails; }
    TFileList& Thumbnails() const { return *fThumbnails; }
    TFileList& ActiveList() const { return OnThumbview() ? *fThumbnails : *fDetails; }
    TAddressBox& Address() const { return *fAddress; } // the form places it
    QToolBar& TreeBar() const { return *fTreeBar; } // above the tree
    QToolBar& ThumbnailBar() const { return *fThumbnailBar; } // above the thumbnails
    QToolBar& DetailsBar() const { return *fDetailsBar; } // below the details
    void SetPreview(QWidget& page); // once; it takes the keys in the expanded view

    QStringList SelectedPaths() const override { return ActiveList().SelectedFilePaths(); }
    QList<TFile> SelectedFiles() const override;
    int SelectedCount() const override { return ActiveList().SelectedFileCount(); }
    QString SelectedPath() const override { return ActiveList().SelectedPath(); }
    qint64 SelectionSize() const override { return ActiveList().SelectionSize(); }
    QString ShownFolder() const override { return fBrowser.Folder(); }
    void FilesChanged(const QStringList&) override { ActiveList().RereadAndRefresh(); }

    void GoTo(const QString& path); // selects it, where needed in another folder

    bool OnThumbview() const;
    void SetThumbview(bool thumbview);
    bool IsExpanded() const { return fExpanded; }
    void SetExpanded(bool expanded); // the right side fills the window
    int TabWidth() const { return fTabWidth; } // of the right side, as it was chosen; 0: half
    void SetTabWidth(int width);

    // Where the user works; a menu doesn't count.
    bool TreeHasFocus() const;
    bool ListHasFocus() const;
    // Commands for files take what is chosen in the active list: also from its titles, and from the preview beside it.
    bool ListIsMeant() const;
    std::function<bool()> PreviewIsOfFile; // and not of one of its pages
    void FocusFiles(); // the active list, or the preview where that hides it

    void Step(int direction); // to the next or previous item of the details list

Q_SIGNALS:
    void SelectionChanged(); // also with the tab, the folder, and what is known of the selected files
    void Opened(); // double click or Enter on a file

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void MakeLayout();
    void Follow(TFileList& list);
    void TabChange();
    void ApplyTabWidth();

    void WatchOptions();
    void ApplyFolderOptions();
    void ApplyThumbnailOptions();
    void ApplyFont();
    void ApplyColors();
    void AutoFitFileListColumns();

    TFolderBrowser fBrowser;
    TFolderTree* fTree;
    TFileList* fDetails;
    TFileList* fThumbnails;
    TAddressBox* fAddress;
    QToolBar *fTreeBar, *fThumbnailBar, *fDetailsBar;
    QTabWidget* fTabs;
    QWidget* fLeft = nullptr;
    QPointer<QWidget> fFocused;
    int fTabWidth = 0;
    bool fExpanded = false;
};
