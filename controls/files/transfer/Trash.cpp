#include "controls/files/transfer/Trash.h"

#include "controls/files/transfer/FilesToCome.h"
#include "platform/FreeName.h"
#include "platform/MovingFiles.h"
#include "platform/OpenFolder.h"

#include <QDateTime>
#include <QDir>
#include <QSet>
#include <QStandardPaths>
#include <QStorageInfo>

#include <cerrno>
#include <mutex>
#include <sys/stat.h>
#include <unistd.h>

namespace {

struct TThrownOut
{
    std::mutex Lock;
    QSet<size_t> Files;
};

TThrownOut& ThrownOut()
{
    static auto* const files = new TThrownOut; // never deleted, since a worker may outlive the program's end
    return *files;
}

struct TTrash
{
    TOpenFolder Info, Files;
};

struct TTrashedFile
{
    const TOpenFolder& Folder;
    const QString Name;
    const TFileId Id; // none: whatever has the name
    QString Origin; // what the record tells of its place
    const TFilesToCome& Command;
};

bool IsMine(const TOpenFolder& folder)
{
    struct stat facts;
    return folder.IsOpen() && fstat(folder.Handle(), &facts) == 0 && facts.st_uid == getuid();
}

bool IsFull(int error)
{
    return error == ENOSPC || error == EDQUOT;
}

// Makes it where it is missing, and tells when there is only no room for it. Not open when somebody else has put a
// folder or a link there, to catch the files.
TOpenFolder OwnFolder(const TOpenFolder& parent, const QByteArray& name, int& why)
{
    if (mkdirat(parent.Handle(), name.constData(), 0700) != 0 && IsFull(errno))
        why = errno;
    TOpenFolder folder(parent, name);
    return IsMine(folder) ? std::move(folder) : TOpenFolder();
}

// "photo.jpg", "photo.2.jpg" ...; short enough to name its record too.
QString NameInTrash(QString name, int number)
{
    constexpr int MostBytes = 220, KeptCharacters = 60;
    if (QFile::encodeName(name).size() > MostBytes)
        name = name.right(KeptCharacters);
    const qsizetype dot = name.lastIndexOf('.');
    return number == 1 ? name : name.insert(dot > 0 ? dot : name.size(), QStringLiteral(".%1").arg(number));
}

bool WriteRecord(int record, const QString& origin)
{
    const QByteArray text = "[Trash Info]\nPath=" + QFile::encodeName(origin).toPercentEncoding("/")
        + "\nDeletionDate=" + QDateTime::currentDateTime().toString(Qt::ISODate).toLatin1() + '\n';
    return write(record, text.constData(), size_t(text.size())) == text.size();
}

// The record comes first: it reserves the name.
int MoveInto(const TOpenFolder& folder, const TTrashedFile& file)
{
    int why = NoTrashHere;
    const TTrash trash = { OwnFolder(folder, "info", why), OwnFolder(folder, "files", why) };
    if (!trash.Info.IsOpen() || !trash.Files.IsOpen())
        return why;
    const int records = trash.Info.Handle(), files = trash.Files.Handle();
    const auto nameOf = [&](int number) { return QFile::encodeName(NameInTrash(file.Name, number)); };
    const auto isTaken = [&](int number) {
        const QByteArray name = nameOf(number);
        struct stat other;
        return fstatat(records, (name + ".trashinfo").constData(), &other, AT_SYMLINK_NOFOLLOW) == 0
            || fstatat(files, name.constData(), &other, AT_SYMLINK_NOFOLLOW) == 0;
    };
    for (;;) {
        const QByteArray name = nameOf(FreeNumber(1, isTaken)), recordName = name + ".trashinfo";
        const int record = openat(records, recordName.constData(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, 0600);
        if (record < 0) {
            if (errno == EEXIST) // somebody else was faster
                continue;
            return IsFull(errno) ? errno : NoTrashHere;
        }
        int error = WriteRecord(record, file.Origin) ? 0 : ENOSPC;
        if (close(record) != 0)
            error = errno;
        const QByteArray source = QFile::encodeName(file.Name);
        const int folder = file.Folder.Handle();
        if (error == 0) {
            const auto going = file.Command.NoteThrownOut(file.Folder, source, PathOf(files) + '/' + name);
            error = MoveWithoutReplacing(folder, source.constData(), files, name.constData(), file.Id);
        }
        if (error != 0)
            unlinkat(records, recordName.constData(), 0);
        if (error != EEXIST)
            return error == EXDEV ? NoTrashHere : error;
    }
}

// One that the administrator has made for all users counts only when none can remove what is another's.
bool IsShared(const TOpenFolder& trash)
{
    struct stat facts;
    return trash.IsOpen() && fstat(trash.Handle(), &facts) == 0 && (facts.st_mode & S_ISVTX);
}

int MoveToTrashOfVolume(TTrashedFile file)
{
    const QStorageInfo volume(QFile::decodeName(PathOf(file.Folder.Handle()))); // it may have been moved or renamed
    if (!volume.isValid())
        return NoTrashHere;
    if (volume.isReadOnly()) // as a card with its lock on
        return EROFS;
    const QDir top(volume.rootPath());
    file.Origin = top.relativeFilePath(file.Origin);
    const TOpenFolder root(QFile::encodeName(top.path())), shared(root, ".Trash");
    const QByteArray user = QByteArray::number(getuid());
    int why = NoTrashHere;
    for (const bool isShared : { true, false }) {
        if (isShared && !IsShared(shared))
            continue;
        const TOpenFolder own = isShared ? OwnFolder(shared, user, why) : OwnFolder(root, ".Trash-" + user, why);
        if (const int error = own.IsOpen() ? MoveInto(own, file) : why; error != NoTrashHere)
            return error;
    }
    return NoTrashHere;
}

} // namespace

int MoveToTrash(const TOpenFolder& folder, const QString& path, const TFileId& id, const TFilesToCome& command)
{
    const QString data = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
    QDir().mkpath(data);
    const QByteArray home = QFile::encodeName(data + "/Trash");
    mkdir(home.constData(), 0700);
    const TOpenFolder trash(home); // the user may have put it elsewhere
    const TTrashedFile file = { folder, QFileInfo(path).fileName(), id, path, command };
    const int atHome = IsMine(trash) ? MoveInto(trash, file) : NoTrashHere;
    int error = atHome == NoTrashHere || IsFull(atHome) ? MoveToTrashOfVolume(file) : atHome;
    if (error == NoTrashHere)
        error = atHome;
    if (error == 0) {
        const std::lock_guard lock(ThrownOut().Lock);
        ThrownOut().Files += IEHashOfFile(id);
    }
    return error;
}

bool IsThrownOut(const TFileId& id)
{
    const std::lock_guard lock(ThrownOut().Lock);
    return ThrownOut().Files.contains(IEHashOfFile(id));
}
