// The main window's ways into the favorites, the compare window and the video window.
#include "viewer/main/MainForm.h"

#include "controls/commands/Messages.h"
#include "suite/favorites/ImageList.h"
#include "suite/launch/PathList.h"
#include "suite/picture/PictureView.h"
#include "viewer/browsing/BrowsingPanes.h"
#include "viewer/browsing/BrowsingStatus.h"
#include "viewer/browsing/Preview.h"
#include "viewer/compare/CompareForm.h"
#include "viewer/favorites/FavoritesForm.h"
#include "viewer/fullview/BigPicture.h"
#include "viewer/options/Options.h"
#include "viewer/options/ViewerOptions.h"
#include "viewer/video/VideoForm.h"

void TMainForm1::MakeToolCommands()
{
    fImageInfo.OnOpening = fMultipage.OnOpening = [this] { CheckRoomForDocking(*this); };
    fImageInfo.FloatingSide = [this] { // leaves the list in sight, in which one goes from picture to picture
        return fPanes->OnThumbview() ? Qt::LeftDockWidgetArea : Qt::RightDockWidgetArea;
    };
    fImageInfo.Select = [this](const QString& path) { fPanes->GoTo(path); };
    fPanes->PreviewIsOfFile = [this] { return !fMultipage.IsShown() && fPreview->Picture().Frame() == 0; };
    fMultipage.OnShown = [this](bool shown) { fStatus->SetFramesShown(shown); };
    AddVideoCommands(fCommands, *fPanes);
    fCommands.Add({
        { "AddToFavorites1", tr("Add"), "list-add", { Qt::CTRL | Qt::Key_D },
            [this] {
                if (AddToFavorites(*this, fPanes->SelectedPaths()))
                    fStatus->AppendToFile(" (*)");
            },
            [this] { return fPanes->IsImageSelected(); }, {}, Always, tr("Add To Favorites") },
        { "Favorites1", tr("Favorites"), "favorite", { Qt::CTRL | Qt::SHIFT | Qt::Key_F },
            [this] { FavoritesButton1Click(); } },
        { "CompareImages1", tr("Compare Images"), "vcs-diff", { Qt::CTRL | Qt::SHIFT | Qt::Key_C },
            [this] {
                const QStringList paths = fPanes->SelectedPaths();
                GetCompareForm(*this).Open(paths[0], paths[1]);
            },
            [this] { return fPanes->SelectedCount() == 2; }, {}, {}, tr("Compare two selected images") },
    });
}

// The expanded view leaves no room for docked windows.
bool TMainForm1::OffersToolWindows() const
{
    return !fPanes->IsExpanded() || !Options().General.ImageInfoandMultipageViewDockable;
}

bool TMainForm1::CloseToolWindows()
{
    if (!fImageInfo.Close())
        return false;
    fMultipage.CloseMultipageView();
    return true;
}

TFavoritesForm1& TMainForm1::Favorites()
{
    if (fFavorites)
        return *fFavorites;
    fFavorites = &GetFavoritesForm(*this);
    const auto preview = [this](const std::optional<QString>& path) {
        fPreview->ShowInstead(path);
        fStatus->SetPreviewOfOtherList(path.has_value());
    };
    connect(fFavorites, &TFavoritesForm1::Preview, fPreview, preview);
    connect(fFavorites, &QDialog::finished, fPreview, [preview] { preview({}); });
    connect(fFavorites, &TFavoritesForm1::ModeSwitch, this, [this] { fCommands.Run("ModeSwitch1"); });
    connect(fFavorites, &TFavoritesForm1::GoToFolder, this,
        [this](const QString& folder) { fPanes->Browser().BrowseTo(folder); });
    connect(fFavorites, &TFavoritesForm1::OpenInFullView, this, [this] {
        if (FullView().Open(*fFavorites))
            fPreview->SetCovered(true);
    });
    return *fFavorites;
}

void TMainForm1::FavoritesButton1Click()
{
    if (CloseToolWindows())
        Favorites().Open();
}

bool TMainForm1::AddToFavorites(QWidget& from, const QStringList& paths)
{
    const QStringList listable = ListablePaths(&from, tr("Favorites"), paths);
    const THourglass hourglass;
    Favorites().List().AddEntries(listable);
    if (!listable.isEmpty())
        ShowNote(from,
            tr("Added to the favorites: %1")
                .arg(listable.size() == 1 ? QFileInfo(listable.first()).fileName()
                                          : tr("%1 files").arg(listable.size())));
    return !listable.isEmpty();
}

int TMainForm1::UnsavedFavorites() const
{
    return fFavorites ? fFavorites->List().UnsavedCount() : 0;
}

bool TMainForm1::MayForgetFavorites()
{
    const int unsaved = UnsavedFavorites();
    return unsaved == 0
        || Confirm(this, tr("Favorites"), tr("Close, and forget the favorites that you have collected?"),
            tr("Collected and not saved: %1").arg(unsaved), tr("C&lose"));
}
