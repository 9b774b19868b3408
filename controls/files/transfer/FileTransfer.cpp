#include "controls/files/transfer/FileTransfer.h"

#include "controls/commands/FollowedFiles.h"
#include "controls/commands/MovedFiles.h"
#include "controls/commands/Translate.h"
#include "controls/files/transfer/Trash.h"
#include "platform/FileAttributes.h"
#include "platform/TemporaryFile.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QSet>

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <dirent.h>
#include <fcntl.h>
#include <numeric>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr size_t ChunkSize = size_t(4) << 20;

bool SameFile(const struct stat& a, const struct stat& b)
{
    return a.st_dev == b.st_dev && a.st_ino == b.st_ino;
}

// False, with errno, when the folder can't be read to its end.
bool ReadNames(const QByteArray& folder, std::vector<QByteArray>& names)
{
    DIR* stream = opendir(folder.constData());
    if (!stream)
        return false;
    errno = 0;
    while (const dirent* item = readdir(stream))
        if (strcmp(item->d_name, ".") != 0 && strcmp(item->d_name, "..") != 0)
            names.emplace_back(item->d_name);
    const int error = errno;
    closedir(stream);
    errno = error;
    return error == 0;
}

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

QByteArray ReadLink(const QByteArray& link)
{
    QByteArray target(PATH_MAX, '\0');
    target.truncate(std::max<ssize_t>(0, readlink(link.constData(), target.data(), size_t(target.size()))));
    return target;
}

} // namespace

int FreeNumber(int first, const std::function<bool(int number)>& isTaken)
{
    int taken = first - 1, free = first;
    for (int step = 1; isTaken(free); step *= 2) {
        taken = free;
        free += step;
    }
    while (free - taken > 1) {
        const int middle = std::midpoint(taken, free);
        (isTaken(middle) ? taken : free) = middle;
    }
    return free;
}

QByteArray FreeName(const QByteArray& path)
{
    qsizetype slash = path.lastIndexOf('/');
    qsizetype dot = path.lastIndexOf('.');
    if (dot <= slash + 1)
        dot = path.size();
    const auto numbered = [&](int number) {
        return path.left(dot) + " (" + QByteArray::number(number) + ')' + path.mid(dot);
    };
    struct stat existing;
    return numbered(FreeNumber(2, [&](int number) { return lstat(numbered(number).constData(), &existing) == 0; }));
}

int MoveWithoutReplacing(const QByteArray& from, const QByteArray& to)
{
    if (renameat2(AT_FDCWD, from.constData(), AT_FDCWD, to.constData(), RENAME_NOREPLACE) == 0)
        return 0;
    int error = errno;
    struct stat source;
    struct stat existing;
    bool free = lstat(to.constData(), &existing) != 0;
    // Some file systems don't know the flag; on those that ignore case a new spelling finds the file itself.
    bool itself = !free && lstat(from.constData(), &source) == 0 && SameFile(source, existing) && source.st_nlink == 1;
    if (((error == EINVAL && free) || itself) && rename(from.constData(), to.constData()) == 0)
        return 0;
    return free ? error : EEXIST;
}

void TFileTransfer::Run()
{
    if (!Followed) // it may take long until their turn comes
        Followed = std::make_shared<const TFollowedFiles>(Sources);
    QHash<QString, qsizetype> places;
    for (qsizetype i = 0; i < Sources.size(); ++i)
        places.insert(Sources[i], i);
    Sources = Outermost(Sources);
    if (Kind == Move) // links come last, when it is known where their files are
        std::ranges::stable_partition(Sources, [](const QString& path) { return !QFileInfo(path).isSymLink(); });
    qint64 total = 0;
    for (const QString& source : Sources) {
        total += Kind == Copy || Kind == Move ? Measure(QFile::encodeName(source)) : 1;
        NoteMoved(QFile::encodeName(source));
    }
    fTotal = total;
    const QString target = QFileInfo(Folder).canonicalFilePath();
    QByteArray folder = QFile::encodeName(target.isEmpty() ? Folder : target);
    if (folder == "/")
        folder.clear();
    fTarget = { folder, Folder == QLatin1String("/") ? QString() : Folder };
    if (Kind == Copy || Kind == Move)
        TTemporaryFile::RemoveLeftovers(folder + '/');
    for (qsizetype i = 0; i < Sources.size() && !Stopped; ++i) {
        const QString now = Followed->Path(places[Sources[i]]), source = now.isEmpty() ? Sources[i] : now;
        if (now.isEmpty()) {
            if (Kind != Trash && Kind != Delete) // there nothing is left to do
                Fail(QFile::encodeName(source), ENOENT);
            continue;
        }
        QByteArray from = QFile::encodeName(WithoutLinks(source));
        fSource = { from, source };
        bool done =
            Kind == Trash || Kind == Delete ? Remove(source) : Transfer(from, folder + from.mid(from.lastIndexOf('/')));
        if (!done && !Stopped)
            Failed.push_back(source);
    }
}

bool TFileTransfer::Fail(const QByteArray& path, int error)
{
    Errors.push_back(QStringLiteral("%1: %2").arg(QFile::decodeName(path), qt_error_string(error)));
    return false;
}

void TFileTransfer::Advance(const QByteArray& path, qint64 bytes)
{
    fDone += bytes;
    if (OnProgress)
        OnProgress(QFile::decodeName(path), fTotal > 0 ? int(std::min<qint64>(100, fDone * 100 / fTotal)) : 0);
}

void TFileTransfer::NoteMoved(const QByteArray& path)
{
    if (struct stat facts; Kind == Move && lstat(path.constData(), &facts) == 0)
        fMoved.emplace(facts.st_dev, facts.st_ino);
}

// By the names that the windows know, which may lead through links.
void TFileTransfer::TellMoved(const QByteArray& from, const QByteArray& to)
{
    fMoves += { QFile::decodeName(from), QFile::decodeName(to) };
    MovedFiles().Tell({ { fSource.second + QFile::decodeName(from.mid(fSource.first.size())),
        fTarget.second + QFile::decodeName(to.mid(fTarget.first.size())) } });
}

qint64 TFileTransfer::Measure(const QByteArray& path)
{
    struct stat facts;
    if (Stopped || lstat(path.constData(), &facts) != 0)
        return 0;
    if (!S_ISDIR(facts.st_mode))
        return facts.st_size;
    Advance(path, 0);
    qint64 size = 0;
    std::vector<QByteArray> names;
    ReadNames(path, names);
    for (const QByteArray& name : names)
        size += Measure(path + '/' + name);
    return size;
}

bool TFileTransfer::Remove(const QString& path)
{
    QByteArray encoded = QFile::encodeName(path);
    Advance(encoded, 1);
    if (path.contains(QChar::ReplacementCharacter) && !QFileInfo::exists(path)) {
        Errors.push_back(tr("%1: The name is not valid UTF-8. Rename the file first.").arg(path));
        return false;
    }
    errno = 0;
    if (Kind == Trash) {
        const int error = MoveToTrash(path);
        if (error == NoTrashHere)
            Errors.push_back(tr("%1: There is no trash on its volume.").arg(path));
        // One that has gone already, as after a second press of the key, needs no more.
        return error == 0 || error == ENOENT || (error != NoTrashHere && Fail(encoded, error));
    }
    struct stat facts;
    if (lstat(encoded.constData(), &facts) != 0)
        return errno == ENOENT || Fail(encoded, errno);
    bool removed = S_ISDIR(facts.st_mode) ? QDir(path).removeRecursively() : unlink(encoded.constData()) == 0;
    return removed || Fail(encoded, errno ? errno : EACCES);
}

bool TFileTransfer::Transfer(const QByteArray& from, QByteArray to)
{
    struct stat source;
    if (lstat(from.constData(), &source) != 0)
        return Fail(from, errno);
    if (S_ISDIR(source.st_mode) && Kind != Link && (to + '/').startsWith(from + '/') && to != from) {
        Errors.push_back(tr("\"%1\" can't be put into itself.").arg(QFile::decodeName(from)));
        return false;
    }
    struct stat existing;
    bool replace = false;
    if (lstat(to.constData(), &existing) == 0) {
        bool bothFolders = S_ISDIR(source.st_mode) && S_ISDIR(existing.st_mode);
        if (SameFile(source, existing) && to == from) {
            if (Kind == Move)
                return true;
            to = FreeName(to);
        } else if (bothFolders && Kind != Link) {
            const bool all = TransferChildren(from, to);
            RemoveEmptied(from);
            return all;
        } else {
            TAnswer answer = OnConflict ? OnConflict(QFile::decodeName(to)) : KeepBoth;
            if (answer == Stop)
                Stopped = true;
            if (answer == Stop || answer == Skip)
                return answer == Skip;
            // A folder is never thrown away for a file, nor a file for itself, nor one of the moved files for a
            // namesake from another folder.
            replace = answer == Replace && !S_ISDIR(source.st_mode) && !S_ISDIR(existing.st_mode)
                && !SameFile(source, existing) && !fMoved.contains({ existing.st_dev, existing.st_ino });
            if (!replace)
                to = FreeName(to);
        }
    }
    const bool made = Make(from, to, source, replace);
    if (made) {
        fMoved.erase({ source.st_dev, source.st_ino }); // on another volume it has a new one
        NoteMoved(to);
    }
    if (made && Kind == Move)
        TellMoved(from, to);
    return made;
}

bool TFileTransfer::TransferChildren(const QByteArray& from, const QByteArray& to)
{
    std::vector<QByteArray> names;
    if (!ReadNames(from, names))
        return Fail(from, errno);
    bool all = true;
    for (const QByteArray& name : names) {
        if (Stopped)
            return false;
        all &= Transfer(from + '/' + name, to + '/' + name);
    }
    return all;
}

// What a link says in its new place, so that it leads to the same file as before. One that leads to another part of the
// same folder leads to that of the new folder.
QByteArray TFileTransfer::LinkTarget(const QByteArray& from, const QByteArray& to) const
{
    const QByteArray text = ReadLink(from);
    const auto seenFrom = [&text](const QByteArray& link) {
        return WithoutLinks(QFile::decodeName(link.left(link.lastIndexOf('/') + 1) + text));
    };
    if (text.isEmpty() || text.startsWith('/'))
        return text;
    const QString file = seenFrom(from), now = NewPath(file, fMoves);
    const bool isWithin = file.startsWith(QFile::decodeName(fSource.first) + '/');
    return isWithin || seenFrom(to) == now ? text : QFile::encodeName(now);
}

// What the links in a folder have to say once that is called `to`, by their places in it.
TFileTransfer::TLinks TFileTransfer::LinksToChange(const QByteArray& from, const QByteArray& to) const
{
    TLinks links;
    std::vector<QByteArray> folders = { {} };
    while (!folders.empty()) {
        const QByteArray folder = std::exchange(folders.back(), {});
        folders.pop_back();
        const std::unique_ptr<DIR, int (*)(DIR*)> stream(opendir((from + folder).constData()), closedir);
        while (const dirent* item = stream ? readdir(stream.get()) : nullptr) {
            const QByteArray place = folder + '/' + item->d_name;
            if (item->d_type == DT_DIR && strcmp(item->d_name, ".") != 0 && strcmp(item->d_name, "..") != 0)
                folders.push_back(place);
            else if (item->d_type == DT_LNK)
                if (const QByteArray target = LinkTarget(from + place, to + place); target != ReadLink(from + place))
                    links.emplace_back(place, target);
        }
    }
    return links;
}

// The file that is replaced stays until the link is made.
bool TFileTransfer::MakeLink(const QByteArray& from, const QByteArray& to, const QByteArray& target, bool replace)
{
    const QByteArray link = replace ? FreeName(to) : to;
    return (!target.isEmpty() && symlink(target.constData(), link.constData()) == 0
               && (!replace || rename(link.constData(), to.constData()) == 0))
        || Fail(from, errno);
}

void TFileTransfer::RemoveEmptied(const QByteArray& folder) const
{
    if (Kind == Move)
        rmdir(folder.constData()); // stays when something in it was skipped
}

bool TFileTransfer::Make(const QByteArray& from, const QByteArray& to, const struct stat& source, bool replace)
{
    if (Kind == Link)
        return symlink(from.constData(), to.constData()) == 0 || Fail(to, errno);
    const QByteArray target = S_ISLNK(source.st_mode) ? LinkTarget(from, to) : QByteArray();
    if (Kind == Move && (!S_ISLNK(source.st_mode) || target == ReadLink(from))) {
        const TLinks links = S_ISDIR(source.st_mode) ? LinksToChange(from, to) : TLinks();
        int error =
            replace ? (rename(from.constData(), to.constData()) == 0 ? 0 : errno) : MoveWithoutReplacing(from, to);
        if (error == 0)
            Advance(from, source.st_size);
        for (const auto& [place, target] : links)
            if (error == 0)
                MakeLink(to + place, to + place, target, true);
        if (error != EXDEV) // another volume: copied, then removed
            return error == 0 || Fail(from, error);
    }
    if (S_ISDIR(source.st_mode)) {
        if (mkdir(to.constData(), 0700) != 0)
            return Fail(to, errno);
        bool all = TransferChildren(from, to);
        if (const int made = open(to.constData(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC); made >= 0) {
            CopyFacts(from, source, made);
            close(made);
        }
        RemoveEmptied(from);
        return all;
    }
    bool made = false;
    if (S_ISLNK(source.st_mode)) {
        made = MakeLink(from, to, target, replace);
    } else if (S_ISREG(source.st_mode)) {
        made = CopyFile(from, to, source, replace);
    } else {
        return Fail(from, EOPNOTSUPP);
    }
    if (made && Kind == Move)
        return unlink(from.constData()) == 0 || Fail(from, errno);
    return made;
}

// A copy belongs to who makes it; what is moved stays as it was.
void TFileTransfer::CopyFacts(const QByteArray& from, const struct stat& source, int to) const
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
    }
    errno = ECANCELED;
    return false;
}

bool TFileTransfer::CopyFile(const QByteArray& from, const QByteArray& to, const struct stat& source, bool replace)
{
    Advance(from, 0);
    int input = open(from.constData(), O_RDONLY | O_CLOEXEC);
    if (input < 0)
        return Fail(from, errno);
    TTemporaryFile part;
    const int output = part.Create(to.left(to.lastIndexOf('/') + 1), 0600);
    if (output < 0) {
        int error = errno;
        close(input);
        return Fail(to, error);
    }
    bool copied = CopyContent(input, output);
    if (copied)
        CopyFacts(from, source, output);
    copied = copied && (Kind != Move || fsync(output) == 0) && part.GiveName(output);
    int error = errno;
    if (close(output) != 0 && copied) {
        copied = false;
        error = errno;
    }
    close(input);
    if (copied) {
        error = replace ? (rename(part.Name().constData(), to.constData()) == 0 ? 0 : errno)
                        : MoveWithoutReplacing(part.Name(), to);
        copied = error == 0;
    }
    if (!copied)
        return Stopped ? false : Fail(to, error);
    part.Release();
    return true;
}
