// The cycle of a show: a tick gives the prepared slide to the player and has the next one prepared beside the window;
// the pause counts from the end of the transition. A tick that finds no slide ready waits for it.
#pragma once

#include "carrowby/list/PictureList.h"
#include "carrowby/show/PauseTimer.h"
#include "carrowby/show/Slide.h"
#include "controls/commands/KeptNames.h"
#include "controls/commands/MovedFiles.h"
#include "controls/commands/SelectedFiles.h"
#include "controls/files/disk/FolderWatch.h"
#include "platform/BackgroundWork.h"

#include <QHash>

class TTransitionPlayer;

enum TShowSource : uint8_t { ssFolders, ssCustomShow };

// Its selected file is the one that a person sees: while the next comes up by itself, still the one before.
class TShow : public QObject, public TSelectedFiles
{
    Q_OBJECT
public:
    TShow(TCarrowbyOptions& options, TTransitionPlayer& player);

    // Stops the show, turns it forward and prepares the entry that follows `after`, or the first. Without entries the
    // screen is empty.
    void SetPictures(const QStringList& entries, TShowSource source, const TListPlace& after = {});
    void GoOnWith(const QStringList& entries); // of the same source: what is seen stays its time, and the next follows
    const TPictureList& List() const { return fList; }
    TShowSource Source() const { return fSource; }

    void Start(); // or goes on to the next picture at once
    void Stop(); // a transition halts where it is
    void ShowNextImage(); // at once; a stopped show stays so
    bool Running() const { return fRunning; }
    bool Forward() const { return fForward; }

    void ChangeNextImage(int skip = 0);
    void ChangePreviousImage(int skip = 0);
    void BackToStart(); // what is on the screen stays there until the next step
    void JumpTo(int index);

    TTurn UsualTurn() const; // of each picture, by the options
    void Turn(const TTurn& turn); // the shown picture, from how its file has it
    void Rotate(int quarters); // further, counter-clockwise

    const TSlide& Shown() const { return fShown; }
    QString ShownImage() const { return fShown.Wish.Path; }
    int ShownIndex() const { return fList.IndexOf(fShownOriginal); } // -1: none of this list was shown
    TListPlace Place() const; // of the last picture, for a later show
    QString LoadedImage() const; // the next one
    bool Preparing() const { return fPreparation.Running(); } // that one
    TShowSettings Settings() const; // that hold for the picture on the screen: its own or the general ones
    bool HasImage() const { return fStartedOnList && !ShownImage().isEmpty(); } // for commands to act on
    QStringList SelectedPaths() const override; // none when the file holds another picture now
    QString SelectedPath() const override;
    int SelectedCount() const override { return HasImage(); }

    void SelectShown() { fLeaving = {}; } // from now on, for a menu that names it

    std::function<TTargetSizes()> ComputePlayerTargetSize; // absent: the player's size

Q_SIGNALS:
    void Changed(); // anything that can be asked above
    void Started(); // also when it was running
    void Stopped(); // also when it wasn't
    void ListReplaced(); // places in it are void
    void SlideComesUp(const TSlide& slide); // before its transition

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void FollowOrder();
    void FollowFiles(const TFileMoves& moves);
    void ClearScreen();
    void Step(bool forward, int skip = 0);
    TTargetSizes TargetSizes() const;
    TSlideWish WishFor(int index) const;
    void LoadNextImage(int skip = 0);
    void PrepareFrom(int index);
    void Prepare();
    void Refresh();
    void Reload(const TTurn& turn, const std::function<void(const TSlide&)>& done);

    static bool IsAsking();
    bool SeesLeaving() const;
    void PauseEnds();
    void Tick();
    bool HasOwnSettings() const;
    void ChooseStyle();
    void ApplySettings();
    void Present(const TSlide& slide, bool animated);
    bool TransitionRuns() const;
    void TransitionPlayerStop();
    void UpdateShowTimer();
    bool PassDeleted();
    void ReportFailureAhead();
    void ReportPreparedFailure();
    void Warn(const TSlide& failed, const QStringList& paths); // all that failed likewise

    TCarrowbyOptions& fOptions;
    TTransitionPlayer& fPlayer;
    TPictureList fList;
    TKeptNames fNames; // of the list
    TShowOrder fOrder = soTurn;
    TShowSource fSource = ssFolders;
    bool fRunning = false, fForward = true, fStartedOnList = false;
    bool fLastImage = false; // the prepared slide begins another pass, at which the show stops
    bool fTickWaits = false;
    int fAhead = 0; // steps from the picture that is awaited, backward below 0

    TSlide fShown;
    std::optional<TShowSettings> fOwnSettings; // of the picture on the screen; they hold while "Custom" is chosen
    TTurn fTurn; // of the picture on the screen, or as it is about to stand there
    TPictureFile fLeaving; // the one before, unless the user has asked for another
    QDeadlineTimer fReaction; // a key that was on its way at the change means that one too
    int fShownOriginal = -1; // its place in the list as it was given
    int fBroken = 0; // entries that couldn't be shown since the one to go on from
    QStringList fToldGone; // pictures of the list that weren't there
    QHash<QString, QStringList> fTold; // failures that may still be in sight, and of what
    QDeadlineTimer fReading; // of the last one
    int fPreparedIndex = -1; // -1: nothing is prepared or being so
    TSlideWish fPreparedWish;
    std::optional<TSlide> fPrepared;

    TPauseTimer fTimer { [this] { PauseEnds(); } };
    QTimer fRefresh;
    TFolderWatch fWatch; // of the shown picture
    QString fWatched;
    TBackgroundWork fPreparation, fReload;
};
