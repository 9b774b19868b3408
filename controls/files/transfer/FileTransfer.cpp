#include "controls/files/transfer/FileTransfer.h"

#include "controls/commands/FollowedFiles.h"
#include "controls/commands/MovedFiles.h"
#include "controls/commands/Translate.h"
#include "controls/files/transfer/Trash.h"
#include "platform/FileAttributes.h"
#include "platform/FreeName.h"
#include "platform/TemporaryFile.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QScopeGuard>
#include <QSet>
#include <QThread>

#include <cerrno>
#include <climits>
#include <cstdio>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr size_t ChunkSize = size_t(4) << 20;
constexpr int MostTimes = 10; // that a source is looked for again: there may be no end to its changes

// Without links on the way, so that a folder is recognised behind them. The last name stays as it is.
QString WithoutLinks(const QString& path)
{
    const QFileInfo file(path);
    const QString folder = QFileInfo(file.path()).canonicalFilePath();
    return folder.isEmpty() || path == QLatin1String("/") ? path : QDir(folder).filePath(file.fileName());
}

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

std::pair<quint64, quint64> NumberOf(const struct stat& file)
{
    return { file.st_dev, file.st_ino };
}

bool IsUnchanged(const struct stat& before, const struct stat& now)
{
    const auto same = [](timespec a, timespec b) { return a.tv_sec == b.tv_sec && a.tv_nsec == b.tv_nsec; };
    return NumberOf(before) == NumberOf(now) && before.st_size == now.st_size && same(before.st_mtim, now.st_mtim)
        && same(before.st_ctim, now.st_ctim);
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

QByteArray ReadLink(const TOpenFolder& folder, const char* name)
{
    QByteArray target(PATH_MAX, '\0');
    target.truncate(std::max<ssize_t>(0, readlinkat(folder.Handle(), name, target.data(), size_t(target.size()))));
    return target;
}

// 0 or the system's error. What is replaced stays until the link is made.
int MakeLink(const TOpenFolder& folder, const char* name, const QByteArray& target, bool replace)
{
    const int handle = folder.Handle();
    const QByteArray made = replace ? FreeName(name, handle) : QByteArray(name);
    const bool isDone = symlinkat(target.constData(), handle, made.constData()) == 0
        && (!replace || renameat(handle, made.constData(), handle, name) == 0);
    return isDone ? 0 : errno;
}

// `path` lies in the folder, and is never followed through a link.
int ChangeLink(const TOpenFolder& folder, const QByteArray& path, const QByteArray& target)
{
    const qsizetype slash = path.indexOf('/');
    if (slash < 0)
        return MakeLink(folder, path.constData(), target, true);
    const TOpenFolder inner(folder, path.first(slash));
    return inner.IsOpen() ? ChangeLink(inner, path.sliced(slash + 1), target) : errno;
}

} // namespace

bool TFileTransfer::TPlace::Read(struct stat& facts) const
{
    return fstatat(Folder.Handle(), Name(), &facts, AT_SYMLINK_NOFOLLOW) == 0;
}

void TFileTransfer::TPlace::TakeFreeName()
{
    Path = Path.first(Path.lastIndexOf('/') + 1) + FreeName(Name(), Folder.Handle());
}

int TFileTransfer::TPlace::Fill(const struct stat* replaced, const std::function<int(bool replace)>& put)
{
    struct stat now;
    int error = put(replaced && Read(now) && IsUnchanged(*replaced, now));
    for (; error == EEXIST; error = put(false))
        TakeFreeName();
    return error;
}

// Stays until its copy is safe.
struct TFileTransfer::TCopied
{
    TPlace From, To;
    struct stat Facts; // when it was copied
    int Input; // open, or -1
    TFileMove Move; // as the windows know it
    struct stat Made;
    qsizetype Turn; // of the source that it is, or lies in
    bool IsSource;

    ~TCopied()
    {
        if (Input >= 0)
            close(Input);
    }
};

void TFileTransfer::Run()
{
    if (!Followed) // it may take long until their turn comes
        Followed = std::make_shared<const TFollowedFiles>(Sources);
    QHash<QString, qsizetype> places;
    for (qsizetype i = 0; i < Followed->Given().size(); ++i)
        places.insert(Followed->Given()[i], i);
    Sources = Outermost(Sources);
    if (Kind == Move) // links come last, when it is known where their files are
        std::ranges::stable_partition(Sources, [](const QString& path) { return !QFileInfo(path).isSymLink(); });
    if (!IsRemoval() && !OpenTarget())
        return;
    qint64 total = 0;
    fHomes.resize(size_t(Followed->Given().size()));
    for (const QString& source : Sources) {
        struct stat facts;
        const QString now = PlaceOf(source).Read(facts) ? source : Followed->Path(places[source]);
        const TPlace place = PlaceOf(now.isEmpty() ? source : now);
        total += Kind == Copy || Kind == Move ? Measure(place) : 1;
        if (!IsRemoval())
            NoteOurs(place);
        fHomes[size_t(places[source])] = { fParent.Names.Known, fParent.Id };
    }
    fTotal = total;
    for (QStringList sources = Sources; !sources.isEmpty(); sources = std::exchange(fAgain, {})) {
        ++fRound;
        for (const QString& source : sources) {
            fTurn = places[source];
            TFile now;
            const bool isDone = !Stopped && TakeTurn(source, now);
            const bool isStaying = !fCopied.empty() && fCopied.back()->Turn == fTurn;
            if (isDone && !isStaying)
                Followed->LetGo(fTurn);
            else if (!isDone && Stopped)
                Left.push_back(source);
            else if (!isDone && now.Id.Exists())
                Failed.push_back(now);
        }
        RemoveCopied();
    }
    TellStaying();
}

TFile TFileTransfer::Find() const
{
    return Kind == Copy ? Followed->FileOrNewVersion(fTurn) : Followed->File(fTurn);
}

// Another transfer, also of another program, may be about to tell where it has put it.
TFile TFileTransfer::FindAgain()
{
    TFile file = Find();
    for (const QDeadlineTimer patience(std::chrono::seconds(1)); !file.Id.Exists() && fHears; file = Find()) {
        if (Stopped || Followed->IsInTrash(fTurn))
            break;
        fHears = !patience.hasExpired();
        QThread::msleep(5);
    }
    return file;
}

// Again where somebody has renamed it in this very moment, before anything was done.
bool TFileTransfer::TakeTurn(const QString& source, TFile& now)
{
    now = Find();
    const qsizetype errors = Errors.size();
    for (int times = 1;; ++times) {
        fIsMissed = false;
        const bool isDone = now.Path.isEmpty() ? Miss(source) : Handle(now);
        if (!fIsMissed || Stopped)
            return isDone;
        const TFile later = FindAgain();
        if (!later.Id.Exists())
            return isDone;
        if (times == MostTimes)
            return isDone && Fail(QFile::encodeName(later.Path), ESTALE);
        Errors.resize(errors);
        now = later;
    }
}

// All of a locked card in one sentence.
void TFileTransfer::TellStaying()
{
    for (const auto& [error, paths] : fStaying) {
        const QString reason = error == ESTALE ? tr("changed or renamed by another program") : qt_error_string(error);
        const QString first = QFile::decodeName(paths.first());
        Errors.push_back(paths.size() == 1
                ? tr("%1: It was copied, but can't be removed here: %2.").arg(first, reason)
                : tr("%1 files were copied, but can't be removed from where they were: %2. The first is %3")
                      .arg(QString::number(paths.size()), reason, first));
    }
}

bool TFileTransfer::Miss(const QString& source)
{
    fIsMissed = true;
    if (source.contains(QChar::ReplacementCharacter)) {
        Errors.push_back(tr("%1: The name is not valid UTF-8. Rename the file first.").arg(source));
        return false;
    }
    if (Followed->IsInTrash(fTurn))
        return true;
    return Fail(QFile::encodeName(source), IEIdOfFile(source).Exists() ? ESTALE : ENOENT);
}

bool TFileTransfer::OpenTarget()
{
    const QString target = QFileInfo(Folder).canonicalFilePath();
    QByteArray path = QFile::encodeName(target.isEmpty() ? Folder : target);
    if (path == "/")
        path.clear();
    fTarget = { path, Folder == QLatin1String("/") ? QString() : Folder };
    fFolder = TOpenFolder(path + '/');
    struct stat facts;
    if (!fFolder.IsOpen() || fstat(fFolder.Handle(), &facts) != 0)
        return Fail(path, errno);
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

TFileTransfer::TPlace TFileTransfer::PlaceOf(const QString& source)
{
    const qsizetype name = source.lastIndexOf('/') + 1;
    if (const QString folder = source.first(name); folder != fParent.Names.Known || !fParent.Folder.IsOpen()) {
        RemoveCopied(); // from the old one
        const QString real = QFileInfo(folder).canonicalFilePath();
        const QByteArray path = QFile::encodeName(real.isEmpty() || real.endsWith('/') ? folder : real + '/');
        fParent = { { path, folder }, TOpenFolder(path), {} };
        fParent.Id = IEIdOfFile(fParent.Folder.Handle());
    }
    return { fParent.Folder, fParent.Names.Real + QFile::encodeName(source.sliced(name)) };
}

bool TFileTransfer::Handle(const TFile& source)
{
    const TPlace from = PlaceOf(source.Path);
    if (*from.Name() == '\0') // "/" holds everything, also the target
        return Fail("/", EBUSY);
    if (IsTakenOver(source))
        return true;
    fSource = { from.Path, source.Path };
    fId = source.Id;
    fMade = {};
    if (!IsMeant(from))
        return Miss(source.Path);
    if (IsRemoval())
        return Discard(from);
    return WhenFree(from, [&] { return Transfer(from, { fFolder, fTarget.Real + '/' + from.Name() }); });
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
    while (flock(handle, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) {
        RemoveCopied(); // the other may wait for one of these
        Advance({}, 0);
        if (Stopped)
            return false;
        if (patience.hasExpired()) {
            Errors.push_back(tr("%1: It is already being moved elsewhere.").arg(QFile::decodeName(place.Path)));
            return false;
        }
        QThread::msleep(10);
    }
    return true;
}

// What has left its folder since this was started lies where somebody wants it, unless an earlier command was slow. Of
// a folder that has, whoever throws it out means only what was left.
bool TFileTransfer::IsTakenOver(const TFile& source) const
{
    const TFile& home = fHomes[size_t(fTurn)];
    if (Kind == Copy || Kind == Link || home.Path == fParent.Names.Known || IEIsSameFile(home.Id, fParent.Id))
        return false;
    const TFileMoves moves = MovedFiles().Since(0);
    const auto last =
        std::find_if(moves.rbegin(), moves.rend(), [&source](const TFileMove& move) { return move.To == source.Path; });
    return last == moves.rend() || last->Chosen == 0 || last->Chosen > fChosen || (IsRemoval() && source.Id.IsFolder);
}

bool TFileTransfer::IsMeant(const TPlace& from, int handle) const
{
    const TFileId id = Chosen(from);
    return !id.Exists()
        || IEIsSameFile(handle < 0 ? IEIdOfFile(from.Folder.Handle(), from.Name()) : IEIdOfFile(handle), id);
}

TFileId TFileTransfer::Chosen(const TPlace& place) const
{
    return place.Path == fSource.Real ? fId : TFileId();
}

bool TFileTransfer::Fail(const QByteArray& path, int error)
{
    fIsMissed |= path == fSource.Real && (error == ENOENT || error == ESTALE);
    const bool isLeaving = IsRemoval() || (Kind == Move && path.startsWith(fSource.Real + '/'));
    if (error == ENOENT && isLeaving)
        return true;
    const QString reason = error == ESTALE ? tr("Another file has its name now.") : qt_error_string(error);
    Errors.push_back(QStringLiteral("%1: %2").arg(QFile::decodeName(path), reason));
    return false;
}

void TFileTransfer::Advance(const QByteArray& path, qint64 bytes)
{
    fDone += bytes;
    if (OnProgress)
        OnProgress(QFile::decodeName(path), fTotal > 0 ? int(std::min<qint64>(100, fDone * 100 / fTotal)) : 0);
}

void TFileTransfer::NoteOurs(const TPlace& place)
{
    if (struct stat facts; place.Read(facts))
        fOurs.insert(NumberOf(facts));
}

// By the names that the windows know, which may lead through links.
TFileMove TFileTransfer::NoteMove(const TPlace& from, const TPlace& to, const TFileId& copied)
{
    fMoves += { QFile::decodeName(from.Path), QFile::decodeName(to.Path) };
    return { fSource.Known + QFile::decodeName(from.Path.mid(fSource.Real.size())),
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

// ---- Trash and deletion

bool TFileTransfer::Discard(const TPlace& place)
{
    const QString path = QFile::decodeName(place.Path);
    Advance(place.Path, 1);
    struct stat facts;
    if (!place.Read(facts))
        return errno == ENOENT ? Miss(path) : Fail(place.Path, errno);
    if (Kind == Delete)
        return Remove(place);
    const int error = MoveToTrash(place.Folder, path, fId);
    if (error != NoTrashHere)
        return error == 0 || Fail(place.Path, error);
    Errors.push_back(tr("%1: There is no trash on its volume.").arg(path));
    return false;
}

// Nothing brings it back. So one that is known goes under a name of its own first: another file may get the old name in
// this very moment.
int TFileTransfer::RemoveFile(const TPlace& place, const TFileId& id)
{
    const int folder = place.Folder.Handle();
    QByteArray name = place.Name();
    const bool isKnown = id.NumberLasts ? id.Exists() : id.Created != 0; // on a phone all files look the same
    int error = isKnown ? EEXIST : 0;
    for (int number = 1; error == EEXIST; ++number) {
        name = place.Name() + ('~' + QByteArray::number(number));
        error = MoveWithoutReplacing(folder, place.Name(), folder, name.constData(), id);
    }
    if (error == ESTALE)
        return error;
    if (error != 0) // the name is too long for another one, the disk too full or locked
        name = place.Name();
    if (unlinkat(folder, name.constData(), 0) == 0)
        return 0;
    error = errno;
    if (name != place.Name())
        MoveWithoutReplacing(folder, name.constData(), folder, place.Name());
    return error;
}

// A link that somebody puts in the place of a folder is removed, not followed.
bool TFileTransfer::Remove(const TPlace& place)
{
    const int parent = place.Folder.Handle();
    const TFileId id = Chosen(place);
    const int error = !IsMeant(place) ? ESTALE : id.IsFolder ? EISDIR : RemoveFile(place, id);
    if (error != EISDIR)
        return error == 0 || Fail(place.Path, error);
    Advance(place.Path, 0);
    const TOpenFolder folder(place.Folder, place.Name());
    std::vector<TOpenFolder::TItem> items;
    if (!folder.IsOpen() || !folder.Read(items))
        return Fail(place.Path, errno);
    if (!IsMeant(place, folder.Handle()))
        return Fail(place.Path, ESTALE);
    bool all = true;
    for (const TOpenFolder::TItem& item : items)
        all = !Stopped && Remove({ folder, place.Path + '/' + item.Name }) && all;
    return all && !Stopped && (unlinkat(parent, place.Name(), AT_REMOVEDIR) == 0 || Fail(place.Path, errno));
}

// ---- Copying and moving

bool TFileTransfer::Transfer(const TPlace& from, TPlace to)
{
    struct stat source, existing;
    if (!from.Read(source))
        return Fail(from.Path, errno);
    const bool isFolder = S_ISDIR(source.st_mode);
    if (isFolder && Kind != Link && (fHolders.contains(NumberOf(source)) || fMade == NumberOf(source))) {
        Errors.push_back(tr("\"%1\" can't be put into itself.").arg(QFile::decodeName(from.Path)));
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
            return TransferChildren(from, to, nullptr);
        } else {
            RemoveCopied(); // the answer may take long
            const TFileId asked = IEIdOfFile(from.Folder.Handle(), from.Name());
            TAnswer answer =
                OnConflict ? OnConflict(QFile::decodeName(from.Path), QFile::decodeName(to.Path)) : KeepBoth;
            if (answer == Stop)
                Stopped = true;
            if (answer == Stop || answer == Skip)
                return answer == Skip;
            // The question may have stood for long, and the photo been rated meanwhile.
            if (!IEIsSameFile(IEIdOfFile(from.Folder.Handle(), from.Name()), asked) || !from.Read(source))
                return Miss(QFile::decodeName(from.Path));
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
    const QByteArray text = isLink ? ReadLink(from.Folder, from.Name()) : QByteArray();
    const QByteArray target = Kind == Link ? from.Path : isLink ? LinkTarget(from, to.Path) : text;
    if (Kind == Move && target == text)
        if (const int error = Rename(from, to, source, replaced);
            error != EXDEV) // another volume: copied, then removed
            return error == 0 || Fail(from.Path, error);
    if (Kind == Link || isLink) {
        const int error =
            to.Fill(replaced, [&](bool replace) { return MakeLink(to.Folder, to.Name(), target, replace); });
        if (error == 0 && Kind == Move)
            RemoveSoon(from, to, source);
        return error == 0 || Fail(to.Path, error);
    }
    if (S_ISREG(source.st_mode))
        return CopyFile(from, to, replaced);
    if (!S_ISDIR(source.st_mode))
        return Fail(from.Path, EOPNOTSUPP);
    int error = to.Fill(nullptr, [&](bool) { return mkdirat(to.Folder.Handle(), to.Name(), 0700) == 0 ? 0 : errno; });
    if (error == 0 && Kind == Move && !to.Folder.Sync())
        error = errno;
    return error == 0 ? TransferChildren(from, to, &source) : Fail(to.Path, error);
}

int TFileTransfer::Rename(const TPlace& from, TPlace& to, const struct stat& source, const struct stat* replaced)
{
    const int folder = from.Folder.Handle(), newFolder = to.Folder.Handle();
    TLinks links;
    if (S_ISDIR(source.st_mode))
        FindLinksToChange(from, to.Path, links);
    const qsizetype planned = to.Path.size();
    const int error = to.Fill(replaced, [&](bool replace) {
        if (!replace)
            return MoveWithoutReplacing(folder, from.Name(), newFolder, to.Name(), Chosen(from));
        if (!IsMeant(from))
            return ESTALE;
        return renameat(folder, from.Name(), newFolder, to.Name()) == 0 ? 0 : errno;
    });
    if (error != 0)
        return error;
    Advance(from.Path, source.st_size);
    for (const auto& [link, target] : links)
        if (const int failure = ChangeLink(to.Folder, to.Name() + link.sliced(planned), target); failure != 0)
            Fail(link, failure);
    MovedFiles().Tell({ NoteMove(from, to) });
    return 0;
}

bool TFileTransfer::TransferChildren(const TPlace& from, const TPlace& to, const struct stat* newFolder)
{
    const TOpenFolder source(from.Folder, from.Name()), target(to.Folder, to.Name());
    std::vector<TOpenFolder::TItem> items;
    const int error = !source.IsOpen() || !source.Read(items) ? errno : IsMeant(from, source.Handle()) ? 0 : ESTALE;
    if (error != 0) {
        if (newFolder)
            unlinkat(to.Folder.Handle(), to.Name(), AT_REMOVEDIR);
        return Fail(from.Path, error);
    }
    struct stat made;
    if (!target.IsOpen() || fstat(target.Handle(), &made) != 0)
        return Fail(to.Path, errno);
    if (from.Path == fSource.Real)
        fMade = NumberOf(made);
    bool all = true, isThere = true;
    for (const TOpenFolder::TItem& item : items) {
        const TPlace place { source, from.Path + '/' + item.Name };
        const auto transfer = [&] { return Transfer(place, { target, to.Path + '/' + item.Name }); };
        isThere = Kind != Move || IsWithin(from.Folder, source); // somebody may have thrown it out
        if (!isThere)
            break;
        all = !Stopped && (item.IsFolder ? WhenFree(place, transfer) : transfer()) && all;
    }
    if (const int handle = newFolder ? target.OpenToRead() : -1; handle >= 0) {
        CopyFacts(source.Handle(), *newFolder, handle);
        close(handle);
    }
    if (Kind != Move)
        return all;
    RemoveCopied();
    if (!isThere)
        return Miss(QFile::decodeName(from.Path));
    const QByteArray now = ReadLink(source, PathOfHandle(source.Handle()).constData()); // it may be renamed
    const bool isGone = rmdir(now.constData()) == 0; // else something was skipped
    if (isGone && newFolder)
        MovedFiles().Tell({ NoteMove(from, to, IEIdOfFile(source.Handle())) });
    return all;
}

// What a link says in its new place, so that it leads to the same file as before. One that leads to another part of the
// same folder leads to that of the new folder.
QByteArray TFileTransfer::LinkTarget(const TPlace& from, const QByteArray& to) const
{
    const QByteArray text = ReadLink(from.Folder, from.Name());
    const auto seenFrom = [&text](const QByteArray& link) {
        return WithoutLinks(QFile::decodeName(link.left(link.lastIndexOf('/') + 1) + text));
    };
    if (text.isEmpty() || text.startsWith('/'))
        return text;
    const QString file = seenFrom(from.Path), now = NewPath(file, fMoves);
    const bool isWithin = file.startsWith(QFile::decodeName(fSource.Real) + '/');
    return isWithin || seenFrom(to) == now ? text : QFile::encodeName(now);
}

// Those in a folder that is going to be called `to`, by their new paths, with what they have to say then.
void TFileTransfer::FindLinksToChange(const TPlace& from, const QByteArray& to, TLinks& links) const
{
    const TOpenFolder folder(from.Folder, from.Name());
    std::vector<TOpenFolder::TItem> items;
    (void)folder.Read(items);
    for (const auto& [name, isFolder, isLink] : items) {
        if (!isFolder && !isLink)
            continue;
        const TPlace place { folder, from.Path + '/' + name };
        const QByteArray newPath = to + '/' + name;
        if (isFolder)
            FindLinksToChange(place, newPath, links);
        else if (const QByteArray target = LinkTarget(place, newPath); target != ReadLink(folder, place.Name()))
            links.emplace_back(newPath, target);
    }
}

// A copy belongs to who makes it; what is moved stays as it was.
void TFileTransfer::CopyFacts(int from, const struct stat& source, int to) const
{
    IECopyAttributes(from, to);
    if (Kind == Move)
        IECopyAccess(from, source, to);
    else
        fchmod(to, source.st_mode & 0777);
    const timespec times[] = { source.st_atim, source.st_mtim };
    futimens(to, times);
}

bool TFileTransfer::CopyContent(int from, int to)
{
    std::vector<char> buffer;
    bool bySystem = true;
    while (!Stopped) {
        ssize_t size = bySystem ? copy_file_range(from, nullptr, to, nullptr, ChunkSize, 0) : -1;
        if (bySystem && size < 0 && errno != ENOSPC && errno != EIO) {
            bySystem = false; // between some file systems it can't
            buffer.resize(ChunkSize);
            continue;
        }
        if (!bySystem) {
            size = read(from, buffer.data(), buffer.size());
            for (ssize_t written = 0; written < size;) {
                ssize_t part = write(to, buffer.data() + written, size_t(size - written));
                if (part < 0)
                    return false;
                written += part;
            }
        }
        if (size <= 0)
            return size == 0;
        Advance({}, size);
        if (fRemoval.hasExpired()) // what follows may be a film
            RemoveCopied();
    }
    errno = ECANCELED;
    return false;
}

bool TFileTransfer::CopyFile(const TPlace& from, TPlace& to, const struct stat* replaced)
{
    Advance(from.Path, 0);
    constexpr int Flags = O_RDONLY | O_NOFOLLOW | O_CLOEXEC;
    int input = openat(from.Folder.Handle(), from.Name(), Flags | O_NONBLOCK); // by now it may be a pipe
    if (input < 0 && errno == EWOULDBLOCK) // a file server gives it back first
        input = openat(from.Folder.Handle(), from.Name(), Flags);
    if (input < 0)
        return Fail(from.Path, errno);
    auto closeInput = qScopeGuard([input] { close(input); });
    if (Kind == Move && !WaitForOthers(from, input))
        return false;
    struct stat source;
    if (fstat(input, &source) != 0 || !S_ISREG(source.st_mode))
        return Fail(from.Path, EOPNOTSUPP);
    if (source.st_nlink == 0)
        return Fail(from.Path, ENOENT);
    if (!IsMeant(from, input))
        return Fail(from.Path, ESTALE);
    TTemporaryFile part;
    const int output = part.Create(to.Folder, 0600);
    if (output < 0)
        return Fail(to.Path, errno);
    const auto closeOutput = qScopeGuard([output] { close(output); });
    bool isCopied = CopyContent(input, output);
    if (isCopied && Kind == Move && !IsStill(from, source, input)) {
        struct stat now;
        fIsMissed = !from.Read(now) || NumberOf(now) != NumberOf(source);
        Errors.push_back(tr("%1: Another program has changed or renamed it while it was copied, so it stays here.")
                             .arg(QFile::decodeName(from.Path)));
        return false;
    }
    if (isCopied)
        CopyFacts(input, source, output);
    // Network volumes tell only at the closing of a handle whether they have taken everything.
    isCopied = isCopied && (Kind != Move || fsync(output) == 0) && close(dup(output)) == 0;
    int error = !isCopied ? errno : replaced ? part.PrepareToReplace(output) : 0;
    if (error == 0)
        error = to.Fill(replaced,
            [&](bool replace) { return replace ? part.Replace(to.Name()) : part.TakeName(output, to.Name()); });
    if (error != 0)
        return Stopped ? false : Fail(to.Path, error);
    if (Kind == Move) {
        closeInput.dismiss();
        RemoveSoon(from, to, source, input);
    }
    return true;
}

// Another program may have saved a new version under the name or into the file, or renamed that.
bool TFileTransfer::IsStill(const TPlace& from, const struct stat& copied, int input)
{
    struct stat now;
    return from.Read(now) ? IsUnchanged(copied, now) : fstat(input, &now) != 0 || now.st_nlink < copied.st_nlink;
}

// Each writing out of the target folder serves all that were copied within a second.
void TFileTransfer::RemoveSoon(const TPlace& from, const TPlace& to, const struct stat& copied, int input)
{
    constexpr std::chrono::seconds Soon(1);
    constexpr size_t Many = 100; // that are held open
    if (fCopied.empty())
        fRemoval.setRemainingTime(Soon);
    const TFileId id = input < 0 ? IEIdOfFile(from.Folder.Handle(), from.Name()) : IEIdOfFile(input);
    struct stat made = {};
    to.Read(made);
    fCopied.emplace_back(
        new TCopied { from, to, copied, input, NoteMove(from, to, id), made, fTurn, from.Path == fSource.Real });
    const bool hasOtherNames = copied.st_nlink > 1; // under which it would seem to be changed once this one goes
    if (hasOtherNames || fCopied.size() == Many || fRemoval.hasExpired())
        RemoveCopied();
}

// The copies have to outlast a stick that is pulled out now.
void TFileTransfer::RemoveCopied()
{
    std::map<const TOpenFolder*, int> written; // 0 or the system's error
    for (const auto& copied : std::exchange(fCopied, {})) {
        const auto& [from, to, facts, input, move, made, turn, isSource] = *copied;
        const auto [folder, isNew] = written.try_emplace(&to.Folder, 0);
        if (isNew && !to.Folder.Sync())
            folder->second = errno;
        if (folder->second != 0) {
            Fail(to.Path, folder->second);
            continue;
        }
        const TFileId id = IEIdOfFile(from.Folder.Handle(), from.Name()); // none: somebody has thrown it out
        const int error = !IsStill(from, facts, input) ? ESTALE : id.Exists() ? RemoveFile(from, id) : ENOENT;
        if (error == ESTALE && TakeBack(*copied)) {
            if (const QString& source = Followed->Given()[turn]; !fAgain.endsWith(source))
                fAgain += source;
            continue;
        }
        if (error == 0 || error == ENOENT)
            MovedFiles().Tell({ move });
        else
            fStaying[error] += from.Path;
        if (isSource)
            Followed->LetGo(turn);
    }
}

// The source counts where it has changed, or is elsewhere.
bool TFileTransfer::TakeBack(const TCopied& copied)
{
    const auto& [from, to, facts, input, move, made, turn, isSource] = copied;
    struct stat now;
    const bool answers = from.Read(now) || errno == ENOENT; // its disk may have been pulled out
    const bool isThere = answers && fstat(input, &now) == 0
        && (now.st_nlink > 0 || IEIsSameFile(IEIdOfFile(from.Folder.Handle(), from.Name()), IEIdOfFile(input)));
    return fRound < MostTimes && isThere && to.Read(now) && IsUnchanged(made, now)
        && RemoveFile(to, IEIdOfFile(to.Folder.Handle(), to.Name())) == 0;
}
