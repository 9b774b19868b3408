#include "controls/files/transfer/Trash.h"

#include "controls/files/transfer/FileTransfer.h"

#include <QDateTime>
#include <QDir>
#include <QStandardPaths>
#include <QStorageInfo>

#include <cerrno>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// Makes it where it is missing. On a shared volume, somebody else may have put one there to catch the files.
bool HasOwnFolder(const QString& path, bool mayBeLink)
{
    const QByteArray name = QFile::encodeName(path);
    mkdir(name.constData(), 0700);
    struct stat facts;
    return (mayBeLink ? stat : lstat)(name.constData(), &facts) == 0 && S_ISDIR(facts.st_mode)
        && facts.st_uid == getuid();
}

// "photo.jpg", "photo.2.jpg" ...; short enough to name its record too.
QString NameInTrash(const QFileInfo& file, int number)
{
    constexpr int MostBytes = 220, KeptCharacters = 60;
    QString name = file.fileName();
    if (QFile::encodeName(name).size() > MostBytes)
        name = name.right(KeptCharacters);
    const qsizetype dot = name.lastIndexOf('.');
    return number == 1 ? name : name.insert(dot > 0 ? dot : name.size(), QStringLiteral(".%1").arg(number));
}

// The record comes first: it reserves the name. `origin` is what it tells of the file's place.
int MoveInto(const QString& trash, bool mayBeLink, const QFileInfo& file, const QString& origin)
{
    for (const char* part : { "", "/info", "/files" })
        if (!HasOwnFolder(trash + part, mayBeLink))
            return NoTrashHere;
    const QByteArray text = "[Trash Info]\nPath=" + QFile::encodeName(origin).toPercentEncoding("/")
        + "\nDeletionDate=" + QDateTime::currentDateTime().toString(Qt::ISODate).toLatin1() + '\n';
    const auto isTaken = [&](int number) {
        const QString name = NameInTrash(file, number);
        struct stat other;
        return lstat(QFile::encodeName(trash + "/info/" + name + ".trashinfo").constData(), &other) == 0
            || lstat(QFile::encodeName(trash + "/files/" + name).constData(), &other) == 0;
    };
    for (;;) {
        const QString name = NameInTrash(file, FreeNumber(1, isTaken));
        QFile record(trash + "/info/" + name + ".trashinfo");
        if (!record.open(QIODevice::NewOnly | QIODevice::Unbuffered)) {
            if (record.exists()) // somebody else was faster
                continue;
            return NoTrashHere;
        }
        const int error = record.write(text) == text.size()
            ? MoveWithoutReplacing(QFile::encodeName(file.filePath()), QFile::encodeName(trash + "/files/" + name))
            : ENOSPC;
        if (error != 0)
            record.remove();
        if (error != EEXIST)
            return error == EXDEV ? NoTrashHere : error;
    }
}

// One that the administrator has made for all users counts only when none can remove what is another's.
bool IsSharedTrash(const QString& path)
{
    struct stat facts;
    return lstat(QFile::encodeName(path).constData(), &facts) == 0 && S_ISDIR(facts.st_mode)
        && (facts.st_mode & S_ISVTX);
}

int MoveToTrashOfVolume(const QFileInfo& file)
{
    const QStorageInfo volume(file.path());
    if (!volume.isValid())
        return NoTrashHere;
    const QDir top(volume.rootPath());
    const QString user = QString::number(getuid()), origin = top.relativeFilePath(file.filePath());
    int error = NoTrashHere;
    if (IsSharedTrash(top.filePath(".Trash")))
        error = MoveInto(top.filePath(".Trash/" + user), false, file, origin);
    return error == NoTrashHere ? MoveInto(top.filePath(".Trash-" + user), false, file, origin) : error;
}

} // namespace

int MoveToTrash(const QString& path)
{
    const QString folder = QFileInfo(QFileInfo(path).path()).canonicalFilePath();
    if (folder.isEmpty())
        return ENOENT;
    const QFileInfo file(QDir(folder).filePath(QFileInfo(path).fileName()));
    const QString data = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
    QDir().mkpath(data);
    const int error = MoveInto(data + "/Trash", true, file, file.filePath());
    return error == NoTrashHere ? MoveToTrashOfVolume(file) : error;
}
