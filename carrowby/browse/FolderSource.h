// The folders as the source of a show: the page "Browse", its commands, and the watch on the folder and on the
// setting in which other programs name it.
#pragma once

#include "carrowby/show/Show.h"
#include "controls/commands/Commands.h"
#include "controls/files/disk/FolderWatch.h"

class QComboBox;
struct TFolderListing;

class TFolderSource : public QObject
{
    Q_OBJECT
public:
    // Adds "SelectFolder", "ReloadFolders", "SubFolders" and "AppendToCurrentFolders".
    TFolderSource(TCommands& commands, TCarrowbyOptions& options, TShow& show);

    QWidget* MakePage(); // once, before anything else is asked
    QString Folders() const { return fFolders; } // separated by ";"
    QStringList FolderPaths() const; // each with a slash at its end
    bool Busy() const { return fListing.Running(); }

    // Listings run beside the window, each in place of the one before; the show has no pictures meanwhile.
    void List(const TListPlace& after = {}); // as TShow::SetPictures has it
    void ReloadFolders(); // and gives the custom show up
    void SetFolders(const QString& folders); // and reloads
    void StartWhenListed();
    void Leave(); // for a custom show: no listing goes on, nothing is watched
    void PollFolderKey();
    void KeepApart() { fIsApart = true; } // from other instances: they neither hear of its folders nor change them
    void ReportNoImages();

Q_SIGNALS:
    void HandedOver(); // another program has named other folders

private:
    void AddCommands();
    void AddFilterMenu(TListOnlyOptions& filter);
    void ClearListOnlyFilters();
    void SelectFolderClick();
    void ChangeHistory(bool add);
    std::function<TFolderListing(TWorker&)> Listing() const;
    void Listed(const TFolderListing& listing, const TListPlace& after);
    void KeepWatching(const QStringList& folders);
    void TakeFolders(const QString& folders);
    void StoreFolders() const;
    void FollowFolders(const TFileMoves& moves);
    void WatchedFolderChanged();
    void WatchFolderChangesClick();

    TCommands& fCommands;
    TCarrowbyOptions& fOptions;
    TShow& fShow;
    QComboBox* fCurrentFolders = nullptr;
    QString fFolders;
    TKeptNames fNames; // of these
    QStringList fListedFolders, fUnlistable;
    bool fStartWhenListed = false, fIsApart = false;
    TFolderWatch fWatch, fSettingsWatch;
    QTimer fPoll;
    TBackgroundWork fListing, fComparing;
};
