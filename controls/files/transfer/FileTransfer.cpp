#include "controls/files/transfer/FileTransfer.h"

#include "controls/commands/MovedFiles.h"
#include "controls/commands/Translate.h"
#include "controls/files/transfer/FileCopy.h"
#include "controls/files/transfer/Trash.h"
#include "imaging/io/registry/FileFormats.h"
#include "platform/Drives.h"
#include "platform/FileAttributes.h"
#include "platform/FileWriters.h"
#include "platform/FreeName.h"
#include "platform/MovingFiles.h"

#include <QDir>
#include <QFile>
#include <QScopeGuard>
#include <QScopedValueRollback>
#include <QSet>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>

#include <fcntl.h>
#include <sys/statvfs.h>
#include <unistd.h>

namespace {

// What lies in a folder among them goes with that folder.
bool GoesWithFolder(const QString& path, const QSet<QString>& all)
{
    for (qsizetype slash = path.lastIndexOf('/'); slash > 0; slash = path.lastIndexOf('/', slash - 1))
        if (all.contains(path.first(slash)))
            return true;
    return false;
}

QString FolderOf(const QString& path)
{
    return path.first(path.lastIndexOf('/') + 1);
}

bool IsSameFolder(const TOpenFolder& a, const TOpenFolder& b)
{
    struct stat first, second;
    return fstat(a.Handle(), &first) == 0 && fstat(b.Handle(), &second) == 0 && NumberOf(first) == NumberOf(second);
}

// Cards and Windows shares take names for the same that differ in case.
QString KeyOfName(const QByteArray& path)
{
    return QFile::decodeName(path).toCaseFolded();
}

bool IsPicture(const QString& name)
{
    return IsKnownImageFormat(name);
}

QString Sentence(const QString& path, int error)
{
    return path + ": "
        + (error == ESTALE             ? WhyMissing(path)
                : error == ETXTBSY     ? QString(StillWritten)
                : error == EINPROGRESS ? tr("It is still being copied or moved, so it stays.")
                : error == ENOTEMPTY   ? tr("Something has come into it meanwhile, and stays there.")
                                       : WhyFailed(path, error));
}

} // namespace

void TFileTransfer::Announce()
{
    if (TakesFiles())
        fToCome.Add(Sources->Chosen(), Kind == Move);
}

void TFileTransfer::NoteSources()
{
    HearMoves();
    for (const TFile& file : Sources->Chosen())
        if (const QString folder = FolderOf(file.Path); !Stopped)
            Note(PlaceOf({ NowOf(folder) + file.Path.sliced(folder.size()), file.Id }), QFile::encodeName(file.Path));
    fParent = {}; // its volume may be taken out until the answer
}

void TFileTransfer::HearMoves()
{
    const qint64 now = MovedFiles().Count();
    fMoves = IsRemoval() ? Sources->Moves() : now;
}

void TFileTransfer::Run()
{
    const auto end = qScopeGuard([this] {
        fToCome.Clear();
        fParent = {}; // the same while it is asked about what was refused
    });
    HearMoves();
    if (!IsRemoval() && !OpenTarget()) {
        for (const TFile& file : Sources->Chosen())
            Failed[file.Path] = file;
        return;
    }
    const std::vector<TSource> sources = FindSources();
    for (const TSource& source : sources)
        Take(source);
    fLeaving.Remove();
    Errors += fLeaving.Errors();
    if (TakesFiles() && Errors.isEmpty())
        TellFilms(sources);
}

TFactsKept TFileTransfer::Kept() const
{
    if (Kind == Move && !fParent.IsReadOnly)
        return AllFacts;
    return fIsOfGroup && DriveOf(fParent.Folder.Handle()).HasOwners ? FactsInGroup : FactsOfCopy;
}

bool TFileTransfer::OpenTarget()
{
    const QString folder = Target->Path(0), given = Target->Given()[0];
    if (folder.isEmpty()) {
        Errors += given + ": " + WhyMissing(given);
        return false;
    }
    const QString target = QFileInfo(folder).canonicalFilePath();
    QByteArray path = QFile::encodeName(target.isEmpty() ? folder : target);
    if (path == "/")
        path.clear();
    fTarget = { path, folder == QLatin1String("/") ? QString() : folder };
    fFolder = TOpenFolder(path + '/');
    struct stat facts;
    if (!fFolder.IsOpen() || fstat(fFolder.Handle(), &facts) != 0) {
        Errors += Sentence(folder, errno);
        return false;
    }
    fVolume = facts.st_dev;
    fIsOfGroup = (facts.st_mode & S_IWGRP) != 0;
    if (Kind != Link)
        TTemporaryFile::RemoveLeftovers(fFolder);
    if (Sources->Given().size() > 1) // else none is replaced that wasn't asked about
        NoteOldNames(fFolder, fTarget.Real, false);
    for (;; path.truncate(path.lastIndexOf('/'))) {
        if (stat((path + '/').constData(), &facts) == 0)
            fHolders.insert(NumberOf(facts));
        if (path.isEmpty())
            return true;
    }
}

std::vector<TFileTransfer::TSource> TFileTransfer::FindSources()
{
    const QStringList& all = Sources->Given();
    const QSet<QString> paths(all.begin(), all.end());
    QSet<QString> met;
    std::vector<TSource> sources, links;
    qint64 total = 0;
    for (qsizetype number = 0; number < all.size(); ++number) {
        const QString& given = all[number];
        if (met.contains(given) || GoesWithFolder(given, paths))
            continue;
        met += given;
        if (IsRemoval()) {
            sources.push_back({ number, FolderOf(given) });
            ++total;
            continue;
        }
        const TFile now = Find(number);
        const TPlace place = PlaceOf(now.Id.Exists() ? now : TFile { given, {} });
        (now.Id.IsLink ? links : sources).push_back({ number, fParent.Names.Known });
        total += TakesFiles() ? Measure(place) : 1;
        if (TakesFiles())
            fToCome.Add({ { QFile::decodeName(place.Path), place.Id } }, Kind == Move); // which has no links
        NoteOurs(place);
        if (now.Id.IsFolder)
            NoteOldNames(TOpenFolder(fFolder, place.Name()), fTarget.Real + '/' + place.Name(), true);
    }
    fTotal = total;
    sources.insert(sources.end(), links.begin(), links.end()); // when it is known where their files are
    return sources;
}

TFile TFileTransfer::Find(qsizetype number)
{
    TFile file = Kind == Copy ? Sources->FileOrNewVersion(number) : Sources->File(number);
    if (file.Id.IsFolder && !file.Id.NumberLasts) { // another one may have got its name
        file = Sources->LastKnown(number);
        if (!file.IsThere())
            file = {};
    }
    if (!file.Id.Exists())
        file.Id = IEIdOfFile(file.Path);
    if (file.Id.Exists() || !TakesFiles())
        return file;
    const TFile missing = Sources->LastKnown(number);
    return IsInTrash(missing) ? missing : file;
}

TPlace TFileTransfer::PlaceOf(const TFile& source)
{
    const qsizetype name = source.Path.lastIndexOf('/') + 1;
    if (const QString folder = source.Path.first(name); folder != fParent.Names.Known || !fParent.Folder.IsOpen()) {
        fLeaving.Remove(); // from the old one
        const QString real = QFileInfo(folder).canonicalFilePath();
        const QByteArray path = QFile::encodeName(real.isEmpty() || real.endsWith('/') ? folder : real + '/');
        fParent = { { path, folder }, TakesFiles() ? fToCome.Open(path.chopped(1)) : TOpenFolder(path) };
        struct statvfs volume;
        fParent.IsReadOnly = fstatvfs(fParent.Folder.Handle(), &volume) == 0 && (volume.f_flag & ST_RDONLY) != 0;
    }
    return { fParent.Folder, fParent.Names.Real + QFile::encodeName(source.Path.sliced(name)), source.Id };
}

void TFileTransfer::Take(const TSource& source)
{
    const QString& given = Sources->Given()[source.Number];
    if (Stopped) {
        Left += given;
        return;
    }
    fMovesBeforeList = MovedFiles().CountTold(); // to hear of all takes as long as to move a file
    TFile now = Find(source.Number);
    if (HasLeft(source, now)) { // or its folder gets another name in this moment
        std::ignore = MovedFiles().Count(); // to hear of that
        now = Find(source.Number);
    }
    if (!now.Id.Exists())
        return TellMissing(source.Number);
    const TPlace from = PlaceOf(now);
    fNames = { from.Path, now.Path };
    const QByteArray noted = QFile::encodeName(source.Folder) + from.Name();
    if (HasLeft(source, now)) {
        Errors += tr("%1: It has been moved here meanwhile, so it stays.").arg(now.Path);
        fToCome.NoteTaken(from);
    } else if (Kind == Trash && fToCome.OthersNeed(from, TFilesToCome::ToTrash)) {
        Fail(from.Path, EINPROGRESS);
    } else if (!Handle(from, noted)) {
        if (Kind == Trash)
            Note(from, noted);
        if (Stopped)
            Left += given;
        else
            Failed[given] = now;
    }
}

QString TFileTransfer::NowOf(const QString& folder) const
{
    return NewPath(folder, MovedFiles().HeardSince(fMoves));
}

bool TFileTransfer::HasLeft(const TSource& source, const TFile& now) const
{
    const QString folder = FolderOf(now.Path);
    if (Kind == Copy || Kind == Link || (Kind == Move && folder == source.Folder)) // which has done many moves itself
        return false;
    const TFileId& chosen = Sources->Chosen()[source.Number].Id;
    return folder != NowOf(source.Folder) || (IsRemoval() && chosen.Exists() && chosen.Volume != now.Id.Volume);
}

// Since this began: alone, or with its folder or one above.
bool TFileTransfer::IsInTrash(const TFile& missing)
{
    if (!missing.Id.Exists())
        return false;
    const TPlace place = PlaceOf(missing);
    return !fToCome.FindInTrash(place).isEmpty() || (!IEIdOfFile(missing.Path).Exists() && place.IsMeant());
}

// Unless somebody has thrown it out, or it was to go anyway.
void TFileTransfer::TellMissing(qsizetype number)
{
    const QString& given = Sources->Given()[number];
    const auto errorOf = [](const QString& path) {
        struct stat facts;
        return lstat(QFile::encodeName(path).constData(), &facts) == 0 ? 0 : errno;
    };
    int error = errorOf(given);
    if (error == 0 || errorOf(FolderOf(given)) != 0) // then nobody knows whether it went
        error = ESTALE;
    if (given.contains(QChar::ReplacementCharacter))
        Errors += given + ": " + WhyMissing(given);
    else if (!(IsRemoval() && error == ENOENT) && !IsThrownOut(Sources->Chosen()[number].Id))
        Errors += Sentence(given, error);
}

// Lists show pictures only at first, and who has copied all that a card shows may empty it.
void TFileTransfer::TellFilms(const std::vector<TSource>& sources)
{
    constexpr qsizetype MostNamed = 3;
    QMap<QString, QSet<QString>> taken; // names, by folder
    for (const TSource& source : sources)
        taken[source.Folder] += Sources->Given()[source.Number].section('/', -1);
    for (const auto& [folder, names] : taken.asKeyValueRange()) {
        if (std::ranges::count_if(names, IsPicture) < 2) // one is taken for its own sake
            continue;
        Advance(QFile::encodeName(folder), 0); // it may have been stopped
        const QStringList films = Stopped ? QStringList() : FilmsLeft(folder, names);
        const QString named = films.first(std::min(films.size(), MostNamed)).join(", ");
        const QString card = folder.section('/', -2, -2);
        if (films.size() > MostNamed)
            Films += tr("%1 and %2 more in \"%3\"").arg(named, QString::number(films.size() - MostNamed), card);
        else if (!films.isEmpty())
            Films += tr("%1 in \"%2\"").arg(named, card);
    }
}

// None where a picture stays too, and none that the target has already.
QStringList TFileTransfer::FilmsLeft(const QString& folder, const QSet<QString>& taken) const
{
    const QByteArray path = QFile::encodeName(folder);
    const TOpenFolder source(path);
    std::vector<TOpenFolder::TItem> items;
    if (!source.IsOpen() || IsSameFolder(source, fFolder) || !source.Read(items))
        return {};
    QStringList films;
    for (const TOpenFolder::TItem& item : items) {
        const QString name = QFile::decodeName(item.Name);
        if (item.IsFolder || name.startsWith('.') || taken.contains(name))
            continue;
        if (IsPicture(name))
            return {};
        if (!IEIsFilm(name))
            continue;
        const TPlace from { source, path + item.Name }, to { fFolder, fTarget.Real + '/' + item.Name };
        struct stat film, copy;
        const bool isThere =
            fOldNames.contains(KeyOfName(to.Path)) && from.Read(film) && to.Read(copy) && HasSameContent(film, copy);
        if (!isThere)
            films += name;
    }
    films.sort();
    return films;
}

bool TFileTransfer::Handle(const TPlace& from, const QByteArray& noted)
{
    if (*from.Name() == '\0') // "/" holds everything, also the target
        return Fail("/", EBUSY);
    return IsRemoval() ? Discard(from, noted) : Transfer(from, { fFolder, fTarget.Real + '/' + from.Name() });
}

bool TFileTransfer::Fail(const QByteArray& path, int error)
{
    Errors += Sentence(QFile::decodeName(path), error);
    return false;
}

bool TFileTransfer::FailToMake(const TPlace& to, int error)
{
    const QString path = QFile::decodeName(to.Path);
    Errors += path + ": " + WhyNotNamed(path, error);
    return false;
}

// ---- Trash and deletion

bool TFileTransfer::Discard(const TPlace& place, const QByteArray& noted)
{
    Advance(place.Path, 1);
    if (Kind == Delete)
        return Remove(place, noted);
    const QString path = QFile::decodeName(place.Path);
    const int error = MoveToTrash(place.Folder, path, place.Id, fToCome);
    if (error != NoTrashHere)
        return error == 0 || Fail(QFile::encodeName(fNames.Known), error);
    Errors += tr("%1: There is no trash on its volume.").arg(fNames.Known);
    return false;
}

// A link that somebody puts in the place of a folder is removed, not followed.
bool TFileTransfer::Remove(const TPlace& place, const QByteArray& noted)
{
    constexpr std::chrono::milliseconds Moment(20); // to tell of each takes longer than to delete it
    if (fPause.hasExpired()) {
        Advance(place.Path, 0);
        fPause.setRemainingTime(Moment);
    }
    if (Stopped)
        return false;
    const auto before = Noted.constFind(noted);
    if (before == Noted.cend()) {
        if (place.IsGone())
            return true;
        Errors += tr("%1: It has got this name meanwhile, so it stays.").arg(QFile::decodeName(place.Path));
        return false;
    }
    const int error = !place.IsMeant()                     ? ESTALE
        : S_ISDIR(before->st_mode)                         ? EISDIR
        : fToCome.OthersNeed(place, TFilesToCome::ForGood) ? EINPROGRESS
                                                           : place.RemoveFile(&*before);
    if (error == 0 && OnDeleted)
        OnDeleted(KnownPath(place));
    if (error != EISDIR) {
        const bool wasDeleted = !place.Id.Exists() && place.IsGone(); // by somebody else
        return error == 0 || wasDeleted || Fail(place.Path, error);
    }
    Advance(place.Path, 0);
    const TOpenFolder folder(place.Folder, place.Name());
    std::vector<TOpenFolder::TItem> items;
    if (!folder.IsOpen() || !folder.Read(items))
        return Fail(place.Path, errno);
    if (!place.IsMeant(folder.Handle()))
        return Fail(place.Path, ESTALE);
    bool all = true;
    const bool isRemembered = DriveOf(folder.Handle()).Truth == TDrive::Read;
    for (const TOpenFolder::TItem& item : items) {
        if (isRemembered) // unless it is asked anew
            std::ignore = IEIdOfFile(folder.Handle(), item.Name);
        all = Remove({ folder, place.Path + '/' + item.Name }, noted + '/' + item.Name) && all;
    }
    return all && (unlinkat(place.Folder.Handle(), place.Name(), AT_REMOVEDIR) == 0 || Fail(place.Path, errno));
}

void TFileTransfer::Note(const TPlace& place, const QByteArray& path)
{
    struct stat now;
    if (Stopped || !place.Read(now))
        return;
    constexpr time_t Moment = 10; // after which network drives tell no other time of a new file
    const TDrive& drive = DriveOf(place.Folder.Handle());
    const bool isNew = time(nullptr) - now.st_mtim.tv_sec < Moment;
    if (!drive.WritesAtOnce || (isNew && drive.IsNetwork)) // clouds tell any time until they have the file
        now.st_mtim = {};
    Noted[path] = now;
    if (!S_ISDIR(now.st_mode))
        return;
    Advance(place.Path, 0);
    const TOpenFolder folder(place.Folder, place.Name());
    std::vector<TOpenFolder::TItem> items;
    std::ignore = folder.Read(items);
    for (const TOpenFolder::TItem& item : items)
        Note({ folder, place.Path + '/' + item.Name }, path + '/' + item.Name);
}

// ---- Copying and moving

bool TFileTransfer::Transfer(const TPlace& from, TPlace to)
{
    const auto end = qScopeGuard([&] {
        if (!fLeaving.IsLast(from)) // else it is still there, and needed until its copy is safe
            fToCome.NoteTaken(from);
    });
    struct stat source, existing;
    const auto find = [&] { return !from.Read(source) ? errno : !from.IsMeant() ? ESTALE : 0; };
    int error = find();
    if (error != 0 && fToCome.AwaitTrash()) // shares lose sight of a folder that is on its way there
        error = find();
    if (error != 0)
        return TakeFromElsewhere(from, error, [&](const TPlace& there) { return Transfer(there, to); });
    const bool isFolder = S_ISDIR(source.st_mode);
    if (isFolder && Kind != Link && fHolders.contains(NumberOf(source))) {
        Errors += tr("\"%1\" can't be put into itself.").arg(QFile::decodeName(from.Path));
        return false;
    }
    const struct stat* replaced = nullptr;
    const auto make = [&](const TPlace& place) {
        const bool isMade = Make(place, to, source, replaced);
        if (isMade) {
            NoteOurs(to);
            fToCome.NoteTaken(to); // cards can't tell it from its original
        }
        return isMade;
    };
    if (to.Read(existing)) {
        const bool isSame = NumberOf(source) == NumberOf(existing);
        if (isSame && (isFolder || (IsSameFolder(from.Folder, to.Folder) && strcmp(from.Name(), to.Name()) == 0))) {
            if (Kind == Move)
                return true;
            to.TakeFreeName();
        } else if (isFolder && S_ISDIR(existing.st_mode) && Kind != Link) {
            return TransferChildren(from, to, nullptr);
        } else {
            fLeaving.Remove(); // the answer may take long
            to.Id = IEIdOfFile(to.Folder.Handle(), to.Name());
            TPlace asked = from;
            asked.Id = IEIdOfFile(from.Folder.Handle(), from.Name());
            const QByteArray now = PathOf(from.Folder.Handle()) + '/' + from.Name(); // it may be in the trash
            const TAnswer answer =
                OnConflict ? OnConflict(QFile::decodeName(now), QFile::decodeName(to.Path)) : KeepBoth;
            if (answer == Stop)
                Stopped = true;
            fHasSkipped |= answer == Skip;
            if (answer == Stop || answer == Skip)
                return answer == Skip;
            // A folder is never thrown away for a file, nor a file for itself, nor one of the chosen files, or
            // what was made of it, for a namesake from another folder.
            // Whoever pastes twice has agreed to replace what the first time brings.
            const bool isOld = fOldNames.contains(KeyOfName(to.Path)) || HasSameContent(existing, source);
            const bool mayReplace = answer == Replace || (answer == ReplaceOld && isOld);
            if (mayReplace && !isFolder && !S_ISDIR(existing.st_mode) && !isSame && !fOurs.contains(NumberOf(existing)))
                replaced = &existing;
            // The question may have stood for long, and the photo been rated meanwhile.
            if (!asked.IsMeant() || !from.Read(source))
                return TakeFromElsewhere(asked, ESTALE, make);
        }
    }
    return make(from);
}

// A copy is made all the same of what was thrown out, renamed or moved away since it began, under its own name.
bool TFileTransfer::TakeFromElsewhere(
    const TPlace& from, int error, const std::function<bool(const TPlace& from)>& take)
{
    QByteArray path = Kind == Copy ? fToCome.FindInTrash(from) : QByteArray();
    if (Kind == Copy && path.isEmpty() && from.NameElsewhere.isEmpty()) {
        const QString known = KnownPath(from);
        const QString now = NewPath(known, MovedFiles().Since(fMovesBeforeList));
        path = now == known ? QByteArray() : QFile::encodeName(now);
    }
    const qsizetype name = path.lastIndexOf('/') + 1;
    const TOpenFolder folder(path.first(name));
    if (path.isEmpty() || !folder.IsOpen())
        return Fail(from.Path, error);
    return take({ folder, from.Path, from.Id, path.sliced(name) });
}

bool TFileTransfer::Make(const TPlace& from, TPlace& to, const struct stat& source, const struct stat* replaced)
{
    const bool isLink = S_ISLNK(source.st_mode);
    const QByteArray text = Kind == Link ? from.Path : isLink ? TextOfLink(from) : QByteArray();
    const bool isSame = !isLink || text == ReadLink(from.Folder.Handle(), from.Name());
    int error = Kind == Move && isSame ? Rename(from, to, source, replaced) : EXDEV;
    if (error != EXDEV) // another volume: copied, then removed
        return error == 0 || (error == ESTALE || from.IsGone() ? Fail(from.Path, error) : FailToMake(to, error));
    if (Kind == Link || isLink) {
        error = to.Fill(replaced, [&](bool replace) { return to.MakeLink(text, replace); });
        if (error == 0 && Kind == Move)
            fLeaving.Add({ from, to, source, NoteMove(from, to, IEIdOfFile(from.Folder.Handle(), from.Name())) });
        return error == 0 || FailToMake(to, error);
    }
    if (S_ISREG(source.st_mode))
        return CopyFile(from, to, source, replaced);
    if (!S_ISDIR(source.st_mode))
        return Fail(from.Path, EOPNOTSUPP);
    const mode_t mode = ModeOfNew(from.Folder.Handle(), source, Kept());
    error = to.Fill(nullptr, [&](bool) { return mkdirat(to.Folder.Handle(), to.Name(), mode) == 0 ? 0 : errno; });
    if (error != 0)
        return FailToMake(to, error);
    return TransferChildren(from, to, &source);
}

int TFileTransfer::Rename(const TPlace& from, TPlace& to, const struct stat& source, const struct stat* replaced)
{
    const int folder = from.Folder.Handle(), newFolder = to.Folder.Handle();
    const int error = to.Fill(replaced, [&](bool replace) {
        if (!replace)
            return MoveWithoutReplacing(folder, from.Name(), newFolder, to.Name(), from.Id);
        if (!from.IsMeant())
            return ESTALE;
        return MoveReplacing(folder, from.Name(), newFolder, to.Name(), to.ByAnyName());
    });
    if (error != 0)
        return error;
    Advance(from.Path, source.st_size);
    TLeavingFiles::TellMove({ from, to, source, NoteMove(from, to) });
    return 0;
}

// A chosen link leads to the same file as before, wherever that has gone.
QByteArray TFileTransfer::TextOfLink(const TPlace& link)
{
    const QByteArray text = ReadLink(link.Folder.Handle(), link.Name());
    if (!link.Id.Exists() || text.isEmpty() || text.startsWith('/'))
        return text;
    fLeaving.Remove();
    const auto seenFrom = [&text](const QString& folder) {
        return QDir::cleanPath(folder + '/' + QFile::decodeName(text));
    };
    const QString file = NewPath(seenFrom(fParent.Names.Known), MovedFiles().Since(fMoves));
    return seenFrom(fTarget.Known) == file ? text : QFile::encodeName(file);
}

bool TFileTransfer::TransferChildren(const TPlace& from, const TPlace& to, const struct stat* newFolder)
{
    const TOpenFolder source(from.Folder, from.Name()), target(to.Folder, to.Name());
    const QScopedValueRollback<qint64> moves(fMovesBeforeList, MovedFiles().Count());
    std::vector<TOpenFolder::TItem> items;
    const int error = !source.IsOpen() || !source.Read(items) ? errno : from.IsMeant(source.Handle()) ? 0 : ESTALE;
    if (error != 0) {
        if (newFolder)
            unlinkat(to.Folder.Handle(), to.Name(), AT_REMOVEDIR);
        return Fail(from.Path, error);
    }
    fToCome.AddThrownOut(source, items);
    const int filled = target.OpenToRead();
    if (filled < 0 || (newFolder && Kind == Move && !to.Folder.Sync()))
        return FailToMake(to, errno);
    const auto end = qScopeGuard([filled] { close(filled); });
    if (newFolder && Kept() == FactsInGroup)
        IEShareWithGroup(*newFolder, to.Folder.Handle(), filled);
    bool all = true;
    for (const TOpenFolder::TItem& item : items)
        all =
            !Stopped && Transfer({ source, from.Path + '/' + item.Name }, { target, to.Path + '/' + item.Name }) && all;
    if (newFolder)
        CopyFacts(source.Handle(), *newFolder, filled, Kept());
    if (Kind != Move)
        return all;
    fLeaving.Remove();
    if (unlinkat(from.Folder.Handle(), from.Name(), AT_REMOVEDIR) != 0) {
        const bool isKnown = !all || fHasSkipped || !fLeaving.Errors().isEmpty();
        if (errno == ENOTEMPTY && !isKnown)
            Fail(from.Path, ENOTEMPTY);
        return all;
    }
    if (newFolder) {
        const QByteArray now = PathOf(target.Handle()); // it may have been named while it was filled
        const TPlace named = { to.Folder, to.Path, {}, now.mid(now.lastIndexOf('/') + 1) };
        TLeavingFiles::TellMove({ from, named, *newFolder, NoteMove(from, named, IEIdOfFile(source.Handle())) });
    }
    return all;
}

bool TFileTransfer::CopyFile(const TPlace& from, TPlace& to, const struct stat& known, const struct stat* replaced)
{
    const bool isWhole = (Kind != Move && !IEMayBeIncomplete(known)) || IEAwaitWriters(from.Folder, from.Name());
    Advance(from.Path, 0); // it may have been stopped
    if (!isWhole)
        return !Stopped && Fail(from.Path, ETXTBSY);
    constexpr int Flags = O_RDONLY | O_NOFOLLOW | O_CLOEXEC;
    int input = openat(from.Folder.Handle(), from.Name(), Flags | O_NONBLOCK); // by now it may be a pipe
    if (input < 0 && errno == EWOULDBLOCK) // a file server gives it back first
        input = openat(from.Folder.Handle(), from.Name(), Flags);
    if (input < 0 && errno == ENOENT && fToCome.AwaitTrash()) // it, or its folder, goes there in this very moment
        input = openat(from.Folder.Handle(), from.Name(), Flags | O_NONBLOCK);
    if (input < 0)
        return TakeFromElsewhere(
            from, errno, [&](const TPlace& there) { return CopyFile(there, to, known, replaced); });
    const auto end = qScopeGuard([input] { close(input); });
    struct stat source, now;
    if (fstat(input, &source) != 0 || !S_ISREG(source.st_mode))
        return Fail(from.Path, EOPNOTSUPP);
    if (!from.IsMeant(input))
        return Fail(from.Path, ESTALE);
    if (source.st_mtim.tv_sec == 0) { // some network drives tell no time while a file is open
        source.st_atim = known.st_atim;
        source.st_mtim = known.st_mtim;
    }
    TFileCopy copy(source, Kept());
    int error = copy.TakeContent(input, to.Folder, [this](qint64 bytes) {
        Advance({}, bytes);
        fLeaving.RemoveDue(); // this one may be a film
        return !Stopped;
    });
    if (error == 0 && Kind == Move && !(from.Read(now) && IsUnchanged(source, now))) {
        Errors += tr("%1: It was changed or renamed while it was copied, so it stays here.")
                      .arg(QFile::decodeName(from.Path));
        return false;
    }
    if (error == 0)
        error = copy.Appear(input, to, replaced);
    if (error == ESTALE || copy.IsUnread()
        || (error == EIO && !DriveOf(input).WritesAtOnce)) // a cloud may tell of more than can be read
        return Fail(from.Path, error);
    if (error != 0)
        return error != ECANCELED && FailToMake(to, error);
    if (Kind == Move)
        fLeaving.Add({ from, to, source, NoteMove(from, to, IEIdOfFile(input)) });
    return true;
}

// ---- What is known of them

void TFileTransfer::NoteOldNames(const TOpenFolder& folder, const QByteArray& path, bool withFolders)
{
    std::vector<TOpenFolder::TItem> items;
    if (!folder.IsOpen() || Stopped)
        return;
    std::ignore = folder.Read(items);
    for (const TOpenFolder::TItem& item : items) {
        const QByteArray old = path + '/' + item.Name;
        fOldNames += KeyOfName(old);
        if (withFolders && item.IsFolder)
            NoteOldNames(TOpenFolder(folder, item.Name), old, true);
    }
}

void TFileTransfer::NoteOurs(const TPlace& place)
{
    if (struct stat facts; place.Read(facts))
        fOurs.insert(NumberOf(facts));
}

// The windows know names that may lead through links.
QString TFileTransfer::KnownPath(const TPlace& from) const
{
    return fNames.Known + QFile::decodeName(from.Path.mid(fNames.Real.size()));
}

TFileMove TFileTransfer::NoteMove(const TPlace& from, const TPlace& to, const TFileId& copied)
{
    return { KnownPath(from), fTarget.Known + QFile::decodeName(to.Path.mid(fTarget.Real.size())), false, copied,
        copied.Exists() ? IEIdOfFile(to.Folder.Handle(), to.Name()) : TFileId() };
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
