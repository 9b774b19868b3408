// The main window: its layout and menus, its start and its close, and the way into the full view.
#pragma once

#include "controls/commands/Commands.h"
#include "suite/program/Program.h"
#include "viewer/frames/MultipageCommand.h"
#include "viewer/info/ImageInfoCommand.h"
#include "viewer/main/FullViewLists.h"

class TBigPicture;
class TBrowsingPanes;
class TBrowsingStatus;
class TFavoritesForm1;
class TFilterBar;
class TPreview;
class TShellToolbar;
class TViewerOptions;

class TMainForm1 : public TProgramForm
{
    Q_OBJECT
public:
    TMainForm1();
    ~TMainForm1() override;

    // Shows the window, or only the picture named, as the options say.
    void Start(const QStringList& arguments) override;
    void OpenAgain(const QStringList& arguments) override;
    void SaveSettings() override;
    bool HasUnsavedWork() const override;

    TCommands& Commands() { return fCommands; }
    TBrowsingPanes& Panes() const { return *fPanes; } // "the selected files"
    TPreview& Preview() const { return *fPreview; }

    bool IsImageShown() const; // in the preview, or as the selected thumbnail
    void OpenInFullView(); // the selected picture
    TFavoritesForm1& Favorites(); // made when first needed

protected:
    bool FormCloseQuery() override;
    void showEvent(QShowEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void MakeCommands();
    void MakeToolCommands();
    void MakeMenus();
    void MakePopupMenus();
    void MakeToolBars();
    void MakeLayout(QToolBar& addressBar);

    void LoadSettings();
    int StartTabWidth() const;
    bool BrowseToArgument(const QStringList& arguments);
    void BrowseToStartFolder();
    bool OpenInFullViewOnly();
    TBigPicture& FullView(); // made when first needed
    bool IsFullViewOpen() const;
    void Options1Click();
    void CheckDockable();
    bool OffersToolWindows() const;
    [[nodiscard]] bool CloseToolWindows(); // false: the user goes on editing in one
    void FavoritesButton1Click();
    bool AddToFavorites(QWidget& from, const QStringList& paths);
    int UnsavedFavorites() const;
    bool MayForgetFavorites();

    TCommands fCommands;
    TBrowsingPanes* fPanes;
    TPreview* fPreview;
    TBrowsingStatus* fStatus;
    TFilterBar* fFilter;
    TShellToolbar* fShellToolbar;
    TImageInfoCommand fImageInfo;
    TMultipageCommand fMultipage;

    TFileListForFullView fDetailsForFullView, fThumbnailsForFullView;
    TViewerOptions* fOptions = nullptr;
    TFavoritesForm1* fFavorites = nullptr;
    QPointer<TBigPicture> fFullView;
    bool fEndWithFullView = false; // the program was started for one picture only
};
