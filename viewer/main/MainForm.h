// The main window: folders and files on the left, the selected picture or all thumbnails on the right.
#pragma once

#include "viewer/main/FullViewLists.h"

#include <QMainWindow>

class QActionGroup;
class QLabel;
class QLineEdit;
class QSplitter;
class QTabWidget;
class QToolBar;
class QToolButton;
class TAddressBox;
class TBigPicture;
class TFolderTree;
class TImageInfoForm;
class TListPresentation;
class TPreview;
class TViewerOptions;

class TMainForm1 : public QMainWindow
{
    Q_OBJECT
public:
    TMainForm1();
    ~TMainForm1() override;

    // Shows the window, or only the picture named, as the options say. Another start of the program ends up here, too.
    void Start(const QStringList& arguments);
    void OpenAgain(const QStringList& arguments);

    TFolderBrowser& Browser() { return fBrowser; }
    TFileList& ActiveList() const;
    bool OnThumbview() const;

    void ApplyOptions(); // to everything they concern

    // Commands
    void OpenInFullView(); // the selected picture
    void DisplayNextImage() { Step(1); }
    void DisplayPreviousImage() { Step(-1); }
    void SetExpandedView(bool expanded);
    void ModeSwitch1Execute(); // between the two tabs
    void ModeSwitch2Execute(); // between folder tree and list
    void SetFilter(int entry);
    void Options1Click();
    void ImageInfo1Click(); // shows or hides the window

protected:
    void closeEvent(QCloseEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    bool event(QEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    // Layout
    void MakePanels();
    void MakeCommands();
    void MakeMenus();
    void MakeToolBars();
    void MakeFilterMenu();
    void MakeThumbviewBar();
    void MakeStatusBar();
    QAction* AddCommand(const char* name, const QString& text, const char* icon, const QList<QKeySequence>& keys,
        const std::function<void()>& run);
    template <typename TAct> void OnFocusedView(TAct act);
    QAction* Command(const char* name) const;
    void SetTabWidth(int width);
    int StartTabWidth() const;

    // Browsing
    void BrowseToStartFolder();
    void ApplyFilter();
    void EditFilterEntered();
    void TabControl1Change();
    void SelectionChanged(TFileList& list);
    void GoOnAfter(const std::vector<bool>& leaving);
    void FolderChanged();
    void ShowObjects();
    void AskFolderSize();
    void AutoFitFileListColumns();
    void SetThumbSize(int width, int height);
    void Refresh();

    // Preview
    void LoadPreview();
    void LoadPreviewSoon();
    void DecodeNeighbours();
    void ShowPreviewStatus();
    void LoadandShowImageInfo();
    void Step(int direction);
    bool PreviewKeyDown(int key);

    void UpdateCommands();
    void SaveSettings();
    void ApplyColorsAndFont();
    TBigPicture& FullView(); // made when first needed

    TFolderBrowser fBrowser;
    TFolderTree* fTree;
    TFileList* fDetails;
    TFileList* fThumbnails;
    TAddressBox* fAddress;
    TPreview* fPreview;
    QTabWidget* fTabControl1;
    QSplitter* fMiddleSplitter; // between the left side and the tabs
    QWidget* fLeft;
    QSplitter* fLeftMiddleSplitter;
    QToolBar *fToolBar1, *fToolBar2;
    QToolBar* fAddressBar;
    QWidget* fGroupBoxFilter;
    QLineEdit* fEditFilter;
    QActionGroup* fFilterItems;
    QMenu* fFilterMenu;
    QMenu* fPopupMenuNew;
    QMenu* fPopupMenu1;
    QMenu* fZoomMenu;
    TListPresentation* fPresentation;
    QToolButton* fThumbSizeButton;
    QLabel* fPanels[4];

    QHash<QByteArray, QAction*> fCommands;
    TFileListForFullView fDetailsForFullView, fThumbnailsForFullView;
    QString fSizedFolder; // whose size the status bar shows
    QString fDirectorySize;
    QTimer fLoadSoon;
    int fFilter = 1;
    int fTabWidth = 0; // before the expanded view
    bool fExpanded = false;
    bool fPainted = false; // the window has its size
    bool fKeyRepeats = false; // the user is running through the list
    TImageInfoForm* fImageInfo = nullptr;
    TViewerOptions* fOptions = nullptr;
    TBigPicture* fFullView = nullptr;
    bool fFullViewOpen = false;
    bool fEndWithFullView = false; // the program was started for one picture only
};
