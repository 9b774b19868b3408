#include "controls/files/transfer/FileTransfer.h"

#include "controls/commands/MovedFiles.h"
#include "controls/commands/Translate.h"
#include "controls/files/transfer/FileCopy.h"
#include "controls/files/transfer/Trash.h"
#include "platform/FreeName.h"

#include <QFile>
#include <QScopeGuard>
#include <QSet>
#include <QThread>

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <mutex>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace {

// What lies in a folder among them goes with that folder.
QStringList Outermost(QStringList paths)
{
    const QSet<QString> all(paths.begin(), paths.end());
    paths.removeIf([&all](const QString& path) {
        for (qsizetype slash = path.lastIndexOf('/'); slash > 0; slash = path.lastIndexOf('/', slash - 1))
            if (all.contains(path.first(slash)))
                return true;
        return false;
    });
    return paths;
}

bool IsSameFolder(const TOpenFolder& a, const TOpenFolder& b)
{
    struct stat first, second;
    return fstat(a.Handle(), &first) == 0 && fstat(b.Handle(), &second) == 0 && NumberOf(first) == NumberOf(second);
}

bool IsWithin(const TOpenFolder& parent, const TOpenFolder& folder)
{
    return IsSameFolder(parent, TOpenFolder(folder, ".."));
}

// One that this program is putting files into. Whoever takes it to another volume would leave the rest behind.
class TFilledFolder
{
public:
    explicit TFilledFolder(const TOpenFolder& folder)
    {
        struct stat facts = {};
        fstat(folder.Handle(), &facts);
        const std::lock_guard lock(fLock);
        fPlace = fAll.insert(NumberOf(facts));
    }
    ~TFilledFolder()
    {
        const std::lock_guard lock(fLock);
        fAll.erase(fPlace);
    }
    TFilledFolder(const TFilledFolder&) = delete;
    TFilledFolder& operator=(const TFilledFolder&) = delete;

    static bool Is(const struct stat& folder)
    {
        const std::lock_guard lock(fLock);
        return fAll.contains(NumberOf(folder));
    }

private:
    static inline std::mutex fLock;
    static inline std::multiset<TFileNumber> fAll;
    std::multiset<TFileNumber>::iterator fPlace;
};

QString Sentence(const QString& path, int error)
{
    return path + ": " + (error == ESTALE ? tr("Another file has its name now.") : WhyNotNamed(path, error));
}

} // namespace

void TFileTransfer::Run()
{
    constexpr int MostRounds = 10; // there may be no end to the changes of a source
    constexpr std::chrono::seconds Patience(1);
    if (!Followed) // it may take long until their turn comes
        Followed = std::make_shared<const TFollowedFiles>(Sources);
    Sources = Outermost(Sources);
    if (!IsRemoval() && !OpenTarget())
        return;
    const TFilledFolder filled(fFolder);
    FindSources();
    fLeaving.OnEnd = [this](size_t number, bool isAgain) {
        TSource& source = fSources[number];
        --source.Leaving;
        source.IsAgain |= isAgain;
        EndTurn(source);
    };
    const auto isLeft = [](const TSource& source) { return source.IsAgain; };
    for (fRound = 1; fRound <= MostRounds && !Stopped && std::ranges::any_of(fSources, isLeft); ++fRound) {
        fPatience.setRemainingTime(Patience);
        for (TSource& source : fSources)
            if (source.IsAgain && !Stopped)
                TakeTurn(source);
        fLeaving.Remove();
    }
    TellResults();
}

bool TFileTransfer::OpenTarget()
{
    if (const QString now = Target ? Target->Path(0) : Folder; !now.isEmpty()) {
        Folder = now;
    } else {
        Errors += Folder + ": " + WhyMissing(Folder);
        return false;
    }
    const QString target = QFileInfo(Folder).canonicalFilePath();
    QByteArray path = QFile::encodeName(target.isEmpty() ? Folder : target);
    if (path == "/")
        path.clear();
    fTarget = { path, Folder == QLatin1String("/") ? QString() : Folder };
    fFolder = TOpenFolder(path + '/');
    struct stat facts;
    if (!fFolder.IsOpen() || fstat(fFolder.Handle(), &facts) != 0) {
        Errors += Sentence(Folder, errno);
        return false;
    }
    fVolume = facts.st_dev;
    if (Kind != Link)
        TTemporaryFile::RemoveLeftovers(fFolder);
    for (;; path.truncate(path.lastIndexOf('/'))) {
        if (stat((path + '/').constData(), &facts) == 0)
            fHolders.insert(NumberOf(facts));
        if (path.isEmpty())
            return true;
    }
}

void TFileTransfer::FindSources()
{
    QHash<QString, qsizetype> numbers;
    for (qsizetype i = 0; i < Followed->Given().size(); ++i)
        numbers.insert(Followed->Given()[i], i);
    fSources.reserve(size_t(Sources.size()));
    qint64 total = 0;
    for (const QString& given : std::as_const(Sources)) {
        TSource& source = fSources.emplace_back(TSource { given, numbers[given] });
        source.Now = Followed->File(source.Number);
        const TPlace place = PlaceOf(source.Now.Path.isEmpty() ? TFile { given, {} } : source.Now);
        source.Home = { fParent.Names.Known, fParent.Id };
        total += Kind == Copy || Kind == Move ? Measure(place) : 1;
        if (!IsRemoval())
            NoteOurs(place);
    }
    fTotal = total;
    if (Kind == Move) // links come last, when it is known where their files are
        std::ranges::stable_partition(fSources, [](const TSource& source) { return !source.Now.Id.IsLink; });
}

TPlace TFileTransfer::PlaceOf(const TFile& source)
{
    const qsizetype name = source.Path.lastIndexOf('/') + 1;
    if (const QString folder = source.Path.first(name); folder != fParent.Names.Known || !fParent.Folder.IsOpen()) {
        fLeaving.Remove(); // from the old one
        const QString real = QFileInfo(folder).canonicalFilePath();
        const QByteArray path = QFile::encodeName(real.isEmpty() || real.endsWith('/') ? folder : real + '/');
        fParent = { { path, folder }, TOpenFolder(path), {} };
        fParent.Id = IEIdOfFile(fParent.Folder.Handle());
    }
    return { fParent.Folder, fParent.Names.Real + QFile::encodeName(source.Path.sliced(name)), source.Id };
}

// ---- Whose turn it is

void TFileTransfer::TakeTurn(TSource& source)
{
    fTurn = &source;
    source.Now = Find();
    if (!source.Now.Id.Exists())
        return TellMissing();
    source.Errors.clear();
    source.IsDone = source.IsAgain = false;
    const bool isDone = Handle();
    source.IsDone = isDone;
    if (!isDone && Stopped)
        source.IsAgain = true;
    else if (isDone && source.IsAgain) // unless all has gone
        source.IsAgain = !Followed->Path(source.Number).isEmpty();
    EndTurn(source);
}

// Another transfer, also of another program, may be about to tell where it has put it. So what is missing is looked for
// once more when the others have had their turns.
TFile TFileTransfer::Find() const
{
    for (;;) {
        TFile file = Kind == Copy ? Followed->FileOrNewVersion(fTurn->Number) : Followed->File(fTurn->Number);
        if (!file.Id.Exists())
            file.Id = IEIdOfFile(file.Path);
        const bool isAwaited = fRound > 1 && !Stopped && !fPatience.hasExpired();
        if (file.Id.Exists() || !isAwaited || Followed->IsInTrash(fTurn->Number))
            return file;
        QThread::msleep(5);
    }
}

// Unless somebody has thrown it out, or it was to go anyway.
void TFileTransfer::TellMissing()
{
    const QString& given = fTurn->Given;
    const bool isForeign = given.contains(QChar::ReplacementCharacter);
    if (fRound == 1 && !isForeign)
        return;
    fTurn->IsAgain = false;
    struct stat facts;
    const int error = lstat(QFile::encodeName(given).constData(), &facts) == 0 ? ESTALE : errno;
    fTurn->IsDone = !isForeign && ((IsRemoval() && error == ENOENT) || Followed->IsInTrash(fTurn->Number));
    fTurn->Errors.clear();
    if (isForeign)
        fTurn->Errors += tr("%1: The name is not valid UTF-8. Rename the file first.").arg(given);
    else if (!fTurn->IsDone)
        fTurn->Errors += Sentence(given, error);
    EndTurn(*fTurn);
}

bool TFileTransfer::Handle()
{
    const TPlace from = PlaceOf(fTurn->Now);
    fNames = { from.Path, fTurn->Now.Path };
    fLinks.Source = from.Path;
    if (*from.Name() == '\0') // "/" holds everything, also the target
        return Fail("/", EBUSY);
    if (IsTakenOver())
        return true;
    if (IsRemoval())
        return Discard(from);
    const QByteArray name = fTurn->NewName.isEmpty() ? QByteArray(from.Name()) : fTurn->NewName;
    return WhenFree(from, [&] { return Transfer(from, { fFolder, fTarget.Real + '/' + name }); });
}

// What has left its folder since this was started lies where somebody wants it, unless an earlier command was slow. Of
// a folder that has, whoever throws it out means only what was left.
bool TFileTransfer::IsTakenOver() const
{
    const auto& [path, id] = fTurn->Now;
    const TFile& home = fTurn->Home;
    if (Kind == Copy || Kind == Link || home.Path == fParent.Names.Known || IEIsSameFile(home.Id, fParent.Id))
        return false;
    const TFileMoves moves = MovedFiles().Since(0);
    const auto last =
        std::find_if(moves.rbegin(), moves.rend(), [&path](const TFileMove& move) { return move.To == path; });
    return last == moves.rend() || last->Chosen == 0 || last->Chosen >= fChosen || (IsRemoval() && id.IsFolder);
}

void TFileTransfer::EndTurn(TSource& source)
{
    if (source.IsDone && !source.IsAgain && source.Leaving == 0)
        Followed->LetGo(source.Number);
}

void TFileTransfer::TellResults()
{
    for (TSource& source : fSources) {
        if (source.IsAgain && Stopped)
            Left += source.Given;
        else if ((source.IsAgain || !source.IsDone) && source.Now.Id.Exists())
            Failed += source.Now;
        if (source.IsAgain && !Stopped && source.Errors.isEmpty())
            source.Errors += tr("%1: Another program keeps changing or renaming it.").arg(source.Now.Path);
        Errors += source.Errors;
    }
    Errors += fLeaving.Errors();
}

bool TFileTransfer::WhenFree(const TPlace& folder, const std::function<bool()>& move)
{
    constexpr int Flags = O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC;
    const int handle = Kind == Move ? openat(folder.Folder.Handle(), folder.Name(), Flags) : -1;
    if (handle < 0)
        return move();
    const auto end = qScopeGuard([handle] { close(handle); });
    return WaitForOthers(folder, handle) && move();
}

// Two transfers would make two of it. The later one takes it from where the other has put it.
bool TFileTransfer::WaitForOthers(const TPlace& place, int handle)
{
    const QDeadlineTimer patience(std::chrono::minutes(1));
    const auto isTheirs = [&] {
        struct stat facts;
        return (flock(handle, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK)
            || (fstat(handle, &facts) == 0 && facts.st_dev != fVolume && TFilledFolder::Is(facts));
    };
    while (isTheirs()) {
        fLeaving.Remove(); // the other may wait for one of these
        Advance({}, 0);
        if (Stopped)
            return false;
        if (patience.hasExpired()) {
            fTurn->IsAgain = true;
            fTurn->Errors +=
                tr("%1: It is already being moved elsewhere, or something into it.").arg(QFile::decodeName(place.Path));
            return false;
        }
        QThread::msleep(10);
    }
    return true;
}

bool TFileTransfer::Fail(const QByteArray& path, int error)
{
    fTurn->Errors += Sentence(QFile::decodeName(path), error);
    return false;
}

// A chosen folder may hold it under another name by now. A copy takes only what it has found at first.
bool TFileTransfer::Miss(const TPlace& from, int error)
{
    const bool isSource = from.Id.Exists(), isMissing = error == ESTALE || from.IsGone();
    if (!isMissing || (!isSource && !IsRemoval() && Kind != Move))
        return Fail(from.Path, error);
    fTurn->IsAgain = true;
    return !isSource;
}

// ---- Trash and deletion

bool TFileTransfer::Discard(const TPlace& place)
{
    Advance(place.Path, 1);
    if (Kind == Delete)
        return Remove(place);
    const QString path = QFile::decodeName(place.Path);
    const int error = MoveToTrash(place.Folder, path, place.Id);
    if (error != NoTrashHere)
        return error == 0 || Miss(place, error);
    fTurn->Errors += tr("%1: There is no trash on its volume.").arg(path);
    return false;
}

// A link that somebody puts in the place of a folder is removed, not followed.
bool TFileTransfer::Remove(const TPlace& place)
{
    const int error = !place.IsMeant() ? ESTALE : place.Id.IsFolder ? EISDIR : place.RemoveFile();
    if (error != EISDIR)
        return error == 0 || Miss(place, error);
    Advance(place.Path, 0);
    const TOpenFolder folder(place.Folder, place.Name());
    std::vector<TOpenFolder::TItem> items;
    if (!folder.IsOpen() || !folder.Read(items))
        return Miss(place, errno);
    if (!place.IsMeant(folder.Handle()))
        return Miss(place, ESTALE);
    bool all = true;
    for (const TOpenFolder::TItem& item : items)
        all = !Stopped && Remove({ folder, place.Path + '/' + item.Name }) && all;
    return all && !Stopped && (unlinkat(place.Folder.Handle(), place.Name(), AT_REMOVEDIR) == 0 || Miss(place, errno));
}

// ---- Copying and moving

bool TFileTransfer::Transfer(const TPlace& from, TPlace to)
{
    struct stat source, existing;
    if (!from.Read(source))
        return Miss(from, errno);
    if (!from.IsMeant())
        return Miss(from, ESTALE);
    const bool isFolder = S_ISDIR(source.st_mode);
    if (isFolder && Kind != Link && (fHolders.contains(NumberOf(source)) || fTurn->Made.contains(NumberOf(source)))) {
        fTurn->Errors += tr("\"%1\" can't be put into itself.").arg(QFile::decodeName(from.Path));
        return false;
    }
    const struct stat* replaced = nullptr;
    if (to.Read(existing)) {
        const bool isSame = NumberOf(source) == NumberOf(existing);
        if (isSame && (isFolder || (IsSameFolder(from.Folder, to.Folder) && strcmp(from.Name(), to.Name()) == 0))) {
            if (Kind == Move)
                return true;
            to.TakeFreeName();
        } else if (isFolder && S_ISDIR(existing.st_mode) && Kind != Link) {
            const auto made = fTurn->Made.find(NumberOf(existing));
            return TransferChildren(from, to, made == fTurn->Made.end() ? nullptr : &made->second);
        } else if (fSkipped.contains(NumberOf(source))) {
            return true;
        } else {
            fLeaving.Remove(); // the answer may take long
            const TPlace asked { from.Folder, from.Path, IEIdOfFile(from.Folder.Handle(), from.Name()) };
            const TAnswer answer =
                OnConflict ? OnConflict(QFile::decodeName(from.Path), QFile::decodeName(to.Path)) : KeepBoth;
            if (answer == Stop)
                Stopped = true;
            if (answer == Skip)
                fSkipped.insert(NumberOf(source));
            if (answer == Stop || answer == Skip)
                return answer == Skip;
            // The question may have stood for long, and the photo been rated meanwhile.
            if (!asked.IsMeant() || !from.Read(source))
                return Miss(from, ESTALE);
            // A folder is never thrown away for a file, nor a file for itself, nor one of the chosen files, or
            // what was made of it, for a namesake from another folder.
            if (answer == Replace && !isFolder && !S_ISDIR(existing.st_mode) && !isSame
                && !fOurs.contains(NumberOf(existing)))
                replaced = &existing;
        }
    }
    const bool isMade = Make(from, to, source, replaced);
    if (isMade)
        NoteOurs(to);
    return isMade;
}

bool TFileTransfer::Make(const TPlace& from, TPlace& to, const struct stat& source, const struct stat* replaced)
{
    const bool isLink = S_ISLNK(source.st_mode);
    const QByteArray text = isLink ? ReadLink(from.Folder.Handle(), from.Name()) : QByteArray();
    const QByteArray newText = Kind == Link ? from.Path : isLink ? fLinks.TextOf(from, to.Path) : text;
    int error = Kind == Move && newText == text ? Rename(from, to, source, replaced) : EXDEV;
    if (error == ENOENT && !from.IsGone()) // but the folder that should take it
        return Fail(to.Path, error);
    if (error != EXDEV) // another volume: copied, then removed
        return error == 0 || Miss(from, error);
    if (Kind == Link || isLink) {
        error = to.Fill(replaced, [&](bool replace) { return to.MakeLink(newText, replace); });
        if (error == 0 && Kind == Move)
            Leave(from, to, source);
        return error == 0 || Fail(to.Path, error);
    }
    if (S_ISREG(source.st_mode))
        return CopyFile(from, to, replaced);
    if (!S_ISDIR(source.st_mode))
        return Fail(from.Path, EOPNOTSUPP);
    error = to.Fill(nullptr, [&](bool) { return mkdirat(to.Folder.Handle(), to.Name(), 0700) == 0 ? 0 : errno; });
    if (error != 0)
        return Fail(to.Path, error);
    if (from.Id.Exists())
        fTurn->NewName = to.Name();
    return TransferChildren(from, to, &source);
}

int TFileTransfer::Rename(const TPlace& from, TPlace& to, const struct stat& source, const struct stat* replaced)
{
    const int folder = from.Folder.Handle(), newFolder = to.Folder.Handle();
    TLinkTexts::TChanges links;
    if (S_ISDIR(source.st_mode))
        fLinks.FindChanges(from, to.Path, links);
    const qsizetype planned = to.Path.size();
    const int error = to.Fill(replaced, [&](bool replace) {
        if (!replace)
            return MoveWithoutReplacing(folder, from.Name(), newFolder, to.Name(), from.Id);
        if (!from.IsMeant())
            return ESTALE;
        return renameat(folder, from.Name(), newFolder, to.Name()) == 0 ? 0 : errno;
    });
    if (error != 0)
        return error;
    Advance(from.Path, source.st_size);
    for (const auto& [link, text] : links)
        if (const int failure = ChangeLink(to.Folder, to.Name() + link.sliced(planned), text); failure != 0)
            Fail(link, failure);
    MovedFiles().Tell({ NoteMove(from, to) });
    return 0;
}

bool TFileTransfer::TransferChildren(const TPlace& from, const TPlace& to, const struct stat* newFolder)
{
    const TOpenFolder source(from.Folder, from.Name());
    std::vector<TOpenFolder::TItem> items;
    const int error = !source.IsOpen() || !source.Read(items) ? errno : from.IsMeant(source.Handle()) ? 0 : ESTALE;
    if (error != 0) {
        if (newFolder)
            unlinkat(to.Folder.Handle(), to.Name(), AT_REMOVEDIR);
        return Miss(from, error);
    }
    const TOpenFolder target(to.Folder, to.Name());
    struct stat made;
    if (!target.IsOpen() || fstat(target.Handle(), &made) != 0)
        return Fail(to.Path, errno);
    if (newFolder)
        fTurn->Made.emplace(NumberOf(made), *newFolder);
    const int filled = target.OpenToRead();
    const auto end = qScopeGuard([filled] { close(filled); });
    flock(filled, LOCK_SH | LOCK_NB); // whoever sends it on waits until all is in it
    if (newFolder && Kind == Move && !to.Folder.Sync())
        return Fail(to.Path, errno);
    bool all = true, isThere = true;
    for (const TOpenFolder::TItem& item : items) {
        const TPlace place { source, from.Path + '/' + item.Name };
        const auto transfer = [&] { return Transfer(place, { target, to.Path + '/' + item.Name }); };
        isThere = Kind != Move || IsWithin(from.Folder, source); // somebody may have thrown it out
        if (!isThere)
            break;
        all = !Stopped && (item.IsFolder ? WhenFree(place, transfer) : transfer()) && all;
    }
    if (newFolder)
        CopyFacts(source.Handle(), *newFolder, filled, Kind == Move ? AllFacts : FactsOfCopy);
    if (Kind != Move)
        return all;
    fLeaving.Remove();
    if (!isThere)
        return Miss(from, ESTALE);
    const QByteArray now = ReadLink(AT_FDCWD, PathOfHandle(source.Handle()).constData()); // it may be renamed
    const bool isGone = rmdir(now.constData()) == 0; // else something was skipped
    if (isGone && newFolder)
        MovedFiles().Tell({ NoteMove(from, to, IEIdOfFile(source.Handle())) });
    return all;
}

bool TFileTransfer::CopyFile(const TPlace& from, TPlace& to, const struct stat* replaced)
{
    Advance(from.Path, 0);
    constexpr int Flags = O_RDONLY | O_NOFOLLOW | O_CLOEXEC;
    int input = openat(from.Folder.Handle(), from.Name(), Flags | O_NONBLOCK); // by now it may be a pipe
    if (input < 0 && errno == EWOULDBLOCK) // a file server gives it back first
        input = openat(from.Folder.Handle(), from.Name(), Flags);
    if (input < 0)
        return Miss(from, errno);
    auto closeInput = qScopeGuard([input] { close(input); });
    if (Kind == Move && !WaitForOthers(from, input))
        return false;
    struct stat source, now;
    if (fstat(input, &source) != 0 || !S_ISREG(source.st_mode))
        return Fail(from.Path, EOPNOTSUPP);
    const auto isElsewhere = [&] { return !from.Read(now) || NumberOf(now) != NumberOf(source); };
    if (!from.IsMeant(input) || (Kind == Move && isElsewhere()))
        return Miss(from, ESTALE);
    TFileCopy copy;
    int error = copy.TakeContent(input, to.Folder, [this](qint64 bytes) {
        Advance({}, bytes);
        fLeaving.RemoveDue(); // this one may be a film
        return !Stopped;
    });
    if (error == 0 && Kind == Move && !IsStill(from, source, input)) {
        if (isElsewhere())
            return Miss(from, ESTALE);
        fTurn->Errors += tr("%1: Another program has changed it while it was copied, so it stays here.")
                             .arg(QFile::decodeName(from.Path));
        return false;
    }
    if (error == 0)
        error = copy.Appear(input, source, Kind == Move ? AllFacts : FactsOfCopy, to, replaced);
    if (error != 0)
        return error != ECANCELED && Fail(to.Path, error);
    if (Kind == Move) {
        closeInput.dismiss();
        Leave(from, to, source, input);
    }
    return true;
}

void TFileTransfer::Leave(const TPlace& from, const TPlace& to, const struct stat& copied, int input)
{
    const TFileMove move =
        NoteMove(from, to, input < 0 ? IEIdOfFile(from.Folder.Handle(), from.Name()) : IEIdOfFile(input));
    ++fTurn->Leaving;
    fLeaving.Add({ { from.Folder, from.Path, move.Was }, { to.Folder, to.Path, move.Now }, copied, input, move,
        size_t(fTurn - fSources.data()) });
}

// ---- What is known of them

void TFileTransfer::NoteOurs(const TPlace& place)
{
    if (struct stat facts; place.Read(facts))
        fOurs.insert(NumberOf(facts));
}

// By the names that the windows know, which may lead through links.
TFileMove TFileTransfer::NoteMove(const TPlace& from, const TPlace& to, const TFileId& copied)
{
    fLinks.Moves += { QFile::decodeName(from.Path), QFile::decodeName(to.Path) };
    return { fNames.Known + QFile::decodeName(from.Path.mid(fNames.Real.size())),
        fTarget.Known + QFile::decodeName(to.Path.mid(fTarget.Real.size())), false, copied,
        copied.Exists() ? IEIdOfFile(to.Folder.Handle(), to.Name()) : TFileId(), fChosen };
}

qint64 TFileTransfer::Measure(const TPlace& place)
{
    struct stat facts;
    if (Stopped || !place.Read(facts))
        return 0;
    if (!S_ISDIR(facts.st_mode) || (Kind == Move && facts.st_dev == fVolume)) // there it is only renamed
        return facts.st_size;
    Advance(place.Path, 0);
    qint64 size = 0;
    const TOpenFolder folder(place.Folder, place.Name());
    std::vector<TOpenFolder::TItem> items;
    (void)folder.Read(items);
    for (const TOpenFolder::TItem& item : items)
        size += Measure({ folder, place.Path + '/' + item.Name });
    return size;
}

void TFileTransfer::Advance(const QByteArray& path, qint64 bytes)
{
    fDone += bytes;
    if (OnProgress)
        OnProgress(QFile::decodeName(path), fTotal > 0 ? int(std::min<qint64>(100, fDone * 100 / fTotal)) : 0);
}
