#include "carrowby/show/Show.h"

#include "carrowby/player/TransitionPlayer.h"
#include "carrowby/show/Overlay.h"
#include "carrowby/show/PlayerOptions.h"
#include "controls/commands/Messages.h"
#include "imaging/processing/transitions/TransitionEffects.h"
#include "platform/BriefWork.h"
#include "platform/Volumes.h"
#include "suite/launch/CustomShows.h"
#include "suite/launch/ListFiles.h"
#include "suite/picture/FileLook.h"

#include <QApplication>
#include <QEvent>
#include <QFileInfo>
#include <QRandomGenerator>

static bool IsGone(const QString& path)
{
    return !path.isEmpty() && VolumeAnswers(path) && !QFileInfo::exists(path);
}

TShow::TShow(TCarrowbyOptions& options, TTransitionPlayer& player)
    : fOptions(options)
    , fPlayer(player)
{
    player.SetCenter(true);
    player.SetProportional(true);
    BindBackground(player, options);
    player.installEventFilter(this);
    connect(&player, &TTransitionPlayer::OnStart, this, [this](QImage& picture) {
        const QRect whole(QPoint(), picture.deviceIndependentSize().toSize());
        const QRect seen = whole & fPlayer.rect().translated(-fPlayer.DisplayRect().topLeft());
        DrawImageInfo(picture, fPlayer.Proportional() ? whole : seen, fShown.Info, fOptions, fPlayer.Color());
    });
    connect(&player, &TTransitionPlayer::OnStop, this, &TShow::TransitionPlayerStop);
    connect(&MovedFiles(), &TMovedFiles::Moved, this, &TShow::FollowFiles);

    fRefresh.setSingleShot(true);
    fRefresh.setInterval(200);
    fRefresh.callOnTimeout(this, &TShow::Refresh);
    connect(&fWatch, &TFolderWatch::Changed, &fRefresh, qOverload<>(&QTimer::start));
    connect(&fWatch, &TFolderWatch::Gone, this, [this] { fWatched.clear(); });
    options.Watch(this, [this] {
        ApplySettings();
        FollowOrder();
        fRefresh.start();
    });
    const auto restartTimer = [this] {
        fTimer.Stop();
        UpdateShowTimer();
    };
    options.Auto.Watch(this, restartTimer);
    options.ShowPause.Watch(this, restartTimer);
    options.TimeButton.Watch(this, restartTimer);
    options.CustomStyle.Watch(this, restartTimer);
    OnChangeOf(options.SetTransitionMode, this, [this] { // at the start the stored way of choosing holds
        if (fOptions.SetTransitionMode)
            return;
        (fSource == ssCustomShow ? fOptions.CustomStyle : fOptions.ManualStyle) = true;
        fOptions.Style = 0;
    });
}

// ---- The list

void TShow::SetPictures(const QStringList& entries, TShowSource source, const TListPlace& after)
{
    Stop();
    fList.SetEntries(entries);
    fNames.Set(ListEntryPaths(entries));
    fSource = source;
    fForward = true;
    fStartedOnList = false;
    fShownOriginal = -1;
    if (entries.isEmpty())
        ClearScreen();
    PrepareFrom(fList.Find(after));
    Q_EMIT ListReplaced();
}

void TShow::GoOnWith(const QStringList& entries)
{
    const TListPlace shown = Place();
    fList.Index = shown.Index;
    fList.Update(entries);
    fNames.Set(ListEntryPaths(entries));
    fShownOriginal = int(entries.indexOf(shown.Path));
    fBroken = 0;
    LoadNextImage();
    Q_EMIT ListReplaced();
}

void TShow::ClearScreen()
{
    fReload.Abandon();
    fPlayer.Stop();
    fPlayer.Clear();
    fShown = {};
    fLeaving = {};
    fOwnSettings.reset();
    ApplySettings();
}

void TShow::FollowOrder()
{
    const TShowOrder order = fOptions.RandomChangeSet ? soRandom
        : fOptions.ShuffleChangeSet                   ? soShuffle
        : fOptions.ReverseChangeSet                   ? soReverse
                                                      : soTurn;
    if (std::exchange(fOrder, order) == order)
        return;
    fList.SetOrder(order);
    fBroken = 0;
    if (fPreparedIndex >= 0)
        LoadNextImage();
}

// A file that is gone is none to act on, whatever has its name now.
void TShow::FollowFiles(const TFileMoves& moves)
{
    const QStringList entries = (fSource == ssCustomShow ? FollowedShow : FollowedEntries)(fList.Entries(), moves);
    const QString shown = NewPaths({ ShownImage() }, moves).constFirst();
    fLeaving.Follow(moves);
    if (fShown.File.Follow(moves) || (shown.isEmpty() && !fShown.File.IsUntouched()))
        fShown.Wish.Path = shown;
    if (entries != fList.Entries()) {
        const std::vector<int> places = fList.Rewrite(entries);
        fNames.Set(ListEntryPaths(fList.Entries()));
        if (fShownOriginal >= 0)
            fShownOriginal = places[size_t(fShownOriginal)];
        if (fPreparedIndex >= 0)
            LoadNextImage();
        if (fList.Count() < entries.size())
            Q_EMIT ListReplaced();
    }
    Q_EMIT Changed();
}

QStringList TShow::SelectedPaths() const
{
    if (!HasImage())
        return {};
    TPictureFile file = SeesLeaving() ? fLeaving : fShown.File;
    const bool isAnother = VolumeAnswers(file.Path()) && !file.Find() && QFileInfo::exists(file.Path());
    return isAnother ? QStringList() : QStringList(file.Path());
}

QString TShow::SelectedPath() const
{
    return !HasImage() ? QString() : SeesLeaving() ? fLeaving.Path() : ShownImage();
}

bool TShow::SeesLeaving() const
{
    return !fLeaving.Path().isEmpty() && (!fReaction.hasExpired() || fPlayer.ShowsMoreOfOldPicture());
}

TListPlace TShow::Place() const
{
    const int index = ShownIndex() >= 0 ? ShownIndex() : fList.Index;
    return index >= 0 && index < fList.Count() ? TListPlace { index, ListEntryPath(fList.Entry(index)) } : TListPlace();
}

QString TShow::LoadedImage() const
{
    return fPreparedIndex < 0 ? QString() : fPreparedWish.Path;
}

bool TShow::HasOwnSettings() const
{
    return fOptions.CustomStyle && fOwnSettings;
}

TShowSettings TShow::Settings() const
{
    return HasOwnSettings() ? *fOwnSettings : fOptions.ShowSettings();
}

void TShow::ApplySettings()
{
    ApplyPlayerOptions(fPlayer, fOptions, Settings());
}

// ---- Commands

void TShow::Start()
{
    Step(fForward);
}

// A step that is asked for while a picture is awaited follows when that is there.
void TShow::Step(bool forward, int skip)
{
    if (fList.Count() == 0)
        return;
    if (fRunning && fTickWaits) {
        fAhead += forward ? 1 + skip : -1 - skip;
        return;
    }
    fLeaving = {};
    const bool turns = std::exchange(fForward, forward) != forward;
    if (turns)
        fBroken = 0;
    if (turns || skip > 0)
        LoadNextImage(skip);
    if (!fRunning)
        fLastImage = false;
    fRunning = fStartedOnList = true;
    ShowNextImage();
    if (fRunning)
        Q_EMIT Started();
    Q_EMIT Changed();
}

void TShow::Stop()
{
    fRunning = fTickWaits = false;
    fAhead = 0;
    fPlayer.SetManual(true);
    fTimer.Stop();
    Q_EMIT Stopped();
    Q_EMIT Changed();
}

void TShow::ChangeNextImage(int skip)
{
    Step(true, skip);
}

void TShow::ChangePreviousImage(int skip)
{
    if (fOptions.AllowDirectionChange)
        return Step(false, skip);
    const int count = fList.Count(), from = fList.Index >= 0 ? fList.Index : count;
    const int wanted = count == 1 || fOrder == soRandom ? 0 : from - 1 - skip;
    if (wanted < 0 && skip == 0)
        return;
    fForward = true;
    if (wanted >= 0)
        JumpTo(wanted);
    else
        BackToStart();
}

void TShow::BackToStart()
{
    Stop();
    PrepareFrom(fForward ? -1 : fList.Count());
}

void TShow::JumpTo(int index)
{
    PrepareFrom(fForward ? index - 1 : index + 1);
    Start();
}

TTurn TShow::UsualTurn() const
{
    TTurn turn { .Upright = fOptions.SetAutoRotate };
    if (fOptions.SetAutoRotate && fOptions.RotatePortraitLandscape) {
        turn.Portrait = TRotateBy(int(fOptions.RotatePortraitBy));
        turn.Landscape = TRotateBy(int(fOptions.RotateLandscapeBy));
    }
    return turn;
}

void TShow::Rotate(int quarters)
{
    TTurn turn = fTurn;
    turn.Quarters = (turn.Quarters + quarters) % 4;
    Turn(turn);
}

void TShow::Turn(const TTurn& turn)
{
    if (std::exchange(fTurn, turn) == turn)
        return;
    fTimer.Stop();
    fLeaving = {};
    Reload(turn, [this](const TSlide& slide) {
        if (slide.Picture.isNull()) {
            fTurn = fShown.Wish.Turn;
            Stop();
            return Warn(slide, { slide.Wish.Path });
        }
        Present(slide, true);
    });
}

// ---- Preparation

TTargetSizes TShow::TargetSizes() const
{
    return ComputePlayerTargetSize ? ComputePlayerTargetSize() : TTargetSizes { fPlayer.size(), fPlayer.size() };
}

TSlideWish TShow::WishFor(int index) const
{
    TSlideWish wish { ListEntryPath(fList.Entry(index)), TargetSizes() };
    wish.Turn = UsualTurn();
    wish.Small = fOptions.AutoFitSmallImage ? siFit : fOptions.AutoFillSmallImage ? siFill : siKeep;
    wish.Measure = fOptions.UseAverageColor ? mcAverage : fOptions.UseDominantColor ? mcDominant : mcNone;
    if (fOptions.SetImageInfo)
        wish.Mask = fOptions.ImageInfoMask;
    wish.Position = QStringLiteral("%1 / %2").arg(fList.OriginalIndex(index) + 1).arg(fList.Count());
    if (VolumeAnswers(wish.Path))
        wish.File = IEStampOfFile(wish.Path);
    return wish;
}

void TShow::LoadNextImage(int skip)
{
    const TPictureList::TStep next = fList.Next(fForward, fBroken + skip, ShownImage());
    fPreparedIndex = next.Index;
    fLastImage = next.WentRound && !fOptions.NonStop;
    if (fLastImage)
        fPreparedIndex = fForward ? 0 : fList.Count() - 1;
    Prepare();
}

// Where a show begins, it doesn't end.
void TShow::PrepareFrom(int index)
{
    fTickWaits = false;
    fAhead = fBroken = 0;
    fList.Index = index;
    LoadNextImage();
    fLastImage = false;
}

void TShow::Prepare()
{
    fPrepared.reset();
    fPreparation.Abandon();
    if (fPreparedIndex >= 0) {
        fPreparedWish = WishFor(fPreparedIndex);
        fPreparation.Start([wish = fPreparedWish](TWorker& worker) { return PrepareSlide(wish, worker.StopFlag()); },
            [this](TSlide slide) {
                fPrepared = std::move(slide);
                if (fTickWaits)
                    Tick();
                else
                    ReportFailureAhead();
            });
    }
    Q_EMIT Changed();
}

void TShow::Reload(const TTurn& turn, const std::function<void(const TSlide&)>& done)
{
    TSlideWish wish = fShown.Wish;
    wish.Target = TargetSizes();
    wish.Turn = turn;
    fReload.Start(
        [wish, file = fShown.File, before = fShown.Look](TWorker& worker) mutable {
            if (file.Find())
                wish.Path = file.Path();
            const QByteArray look = wish.Turn.Quarters == 0 ? QByteArray() : LookOfFile(wish.Path);
            if (IsOtherLook(before, look))
                wish.Turn.Quarters = 0;
            TSlide slide = PrepareSlide(wish, worker.StopFlag());
            slide.Look = look;
            return slide;
        },
        done);
}

// The window, the options or the files are no longer those that the slides were made for.
void TShow::Refresh()
{
    // Whoever deletes the next picture isn't interrupted: the step to it tells that it is gone.
    if (fPreparedIndex >= 0 && !IsGone(LoadedImage()) && fPreparedWish != WishFor(fPreparedIndex))
        Prepare();
    if (ShownImage().isEmpty() || fPlayer.Busy() || fReload.Running())
        return;
    if (fShown.Wish.Target == TargetSizes() && (!VolumeAnswers(ShownImage()) || fShown.File.IsUntouched()))
        return;
    Reload(fShown.Wish.Turn, [this](const TSlide& slide) {
        if (!slide.Picture.isNull())
            Present(slide, false);
    });
}

bool TShow::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::Resize)
        fRefresh.start();
    return false;
}

// ---- The cycle

// An open menu or question is about the picture on the screen.
bool TShow::IsAsking()
{
    return QApplication::activePopupWidget() || QApplication::activeModalWidget();
}

void TShow::PauseEnds()
{
    constexpr int LookAgain = 50, Reaction = 300; // milliseconds
    if (IsAsking() || fPreparation.Running())
        return fTimer.Start(LookAgain);
    fLeaving = fShown.File;
    fReaction.setRemainingTime(Reaction);
    ShowNextImage();
}

void TShow::ShowNextImage()
{
    if (fList.Count() == 0)
        return;
    if (std::exchange(fLastImage, false) && !fOptions.NonStop) {
        const bool unfinished = TransitionRuns();
        Stop();
        if (unfinished) // the last picture is to stand whole
            fPlayer.SetManual(false);
        return;
    }
    fTimer.Stop();
    fPlayer.SetManual(false);
    if (fPreparedIndex < 0) {
        LoadNextImage();
        fLastImage = false;
    }
    Tick();
}

void TShow::Tick()
{
    if (fPreparedWish != WishFor(fPreparedIndex))
        Prepare();
    fTickWaits = !fPrepared;
    if (fTickWaits)
        return;
    if (fPrepared->Picture.isNull()) {
        if (PassDeleted())
            ShowNextImage();
        else
            ReportPreparedFailure();
        return;
    }

    const TSlide slide = *std::exchange(fPrepared, std::nullopt);
    if (fReading.hasExpired()) // somebody has read it, and went on
        for (const auto& [failure, paths] : std::exchange(fTold, {}).asKeyValueRange())
            TakeBackFailures(tr("Show"), failure, paths);
    fReload.Abandon();
    fPlayer.Stop();
    fList.Index = fPreparedIndex;
    fBroken = 0;
    fShownOriginal = fList.OriginalIndex(fPreparedIndex);
    fOwnSettings = CustomShowSettings(fList.Entry(fPreparedIndex));
    ChooseStyle();
    if (!HasOwnSettings() && !fOptions.UseManualColor)
        fOptions.BackgroundColor = slide.DominantColor;
    ApplySettings();
    Q_EMIT SlideComesUp(slide);
    Present(slide, true);
    LoadNextImage();
    if (const int ahead = std::exchange(fAhead, 0))
        Step(ahead > 0, std::abs(ahead) - 1);
}

void TShow::ChooseStyle()
{
    if (fOptions.RandomStyle)
        fOptions.Style = 1 + QRandomGenerator::global()->bounded(TransitionStyleCount);
    else if (fOptions.TurnStyle)
        fOptions.Style = fOptions.Style % TransitionStyleCount + 1;
}

void TShow::Present(const TSlide& slide, bool animated)
{
    fPlayer.Stop();
    fShown = slide;
    fTurn = slide.Wish.Turn;
    if (const QString folder = QFileInfo(ShownImage()).path(); folder != std::exchange(fWatched, folder))
        fWatch.Watch(folder);
    if (animated)
        fTimer.Stop();
    fPlayer.SetManual(!animated);
    fPlayer.SetPicture(slide.Picture);
    fPlayer.Execute();
    if (!animated) {
        fPlayer.SetProgress(fPlayer.Reverse() ? 0 : 100);
        fPlayer.Stop();
    }
    Q_EMIT Changed();
}

bool TShow::TransitionRuns() const
{
    return fPlayer.Busy() && !fPlayer.Manual();
}

void TShow::TransitionPlayerStop()
{
    UpdateShowTimer();
    fRefresh.start();
    QMetaObject::invokeMethod(this, &TShow::ReportFailureAhead, Qt::QueuedConnection);
}

void TShow::UpdateShowTimer()
{
    if (!fRunning || !fOptions.Auto || fPlayer.Busy() || fTickWaits)
        fTimer.Stop();
    else if (!fTimer.Active())
        fTimer.Start(Settings().PauseInterval());
}

// A show that follows its folder needs nobody to read that a picture has left that: the list is about to follow. Nor
// does anybody need to read twice that one is gone.
bool TShow::PassDeleted()
{
    const bool follows = fSource == ssFolders && fOptions.WatchFolderChanges;
    if (!(follows || fToldGone.contains(fPreparedWish.Path)) || fBroken + 1 >= fList.Count()
        || !IsGone(fPreparedWish.Path))
        return false;
    ++fBroken;
    LoadNextImage();
    return true;
}

// A warning would close the open menu; the next step tells of it.
void TShow::ReportFailureAhead()
{
    if (!IsAsking() && !(fPrepared && fPrepared->Picture.isNull() && PassDeleted()))
        ReportPreparedFailure();
}

// Once the picture before it stands. The next start leaves it out. Many of a kept list may have been renamed since:
// where one is gone, all that are gone are told together.
void TShow::ReportPreparedFailure()
{
    if (!fPrepared || !fPrepared->Picture.isNull() || TransitionRuns())
        return;
    if (fPreparedWish != WishFor(fPreparedIndex)) // it was still being written
        return Prepare();
    const TSlide failed = *std::exchange(fPrepared, std::nullopt);
    fPreparedIndex = -1;
    fLastImage = false;
    ++fBroken;
    const int ahead = fAhead;
    Stop();
    if (!IsGone(failed.Wish.Path)) {
        Warn(failed, { failed.Wish.Path });
        if (ahead != 0) // somebody has gone on while a slow card tried to read it
            Step(ahead > 0, std::abs(ahead) - 1);
        return;
    }
    const auto look = [all = ReachablePaths(ListEntryPaths(fList.Entries()))] {
        QStringList missing = all;
        missing.removeIf([](const QString& path) { return QFileInfo(path).isFile(); });
        return missing;
    };
    RunBrieflyThen(*this, look, [this, failed](const QStringList& missing) {
        fToldGone = missing;
        Warn(failed, missing.isEmpty() ? QStringList(failed.Wish.Path) : missing);
    });
}

void TShow::Warn(const TSlide& failed, const QStringList& paths)
{
    QStringList failures;
    for (const QString& path : paths)
        failures += failed.Reason.contains(OneLine(path)) ? failed.Reason : OneLine(path) + '\n' + failed.Reason;
    if (fOptions.SuppressImageLoadingWarnings)
        return;
    constexpr int Reading = 5000; // milliseconds
    fReading.setRemainingTime(Reading);
    fTold[failed.Failure] += paths;
    ShowFailures(fPlayer.window(), tr("Show"), failed.Failure, failures);
}
