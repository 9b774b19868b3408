#include "platform/MovingByGnome.h"

#include "platform/FreeName.h"
#include "platform/OpenFolder.h"

#include <QFile>
#include <QProcess>

#include <algorithm>
#include <cerrno>
#include <climits>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

QString PathForGio(int folder, const char* name = "")
{
    return QFile::decodeName(PathOf(folder)) + '/' + QFile::decodeName(name);
}

// It would take such a new name for an option, and reads other bytes as another name.
bool CanTellGio(const QByteArray& name, const QByteArray& newName)
{
    const auto isText = [](const QByteArray& bytes) { return QFile::encodeName(QFile::decodeName(bytes)) == bytes; };
    return isText(name) && isText(newName) && !newName.startsWith('-');
}

int RunGio(const QStringList& arguments)
{
    QProcess gio;
    gio.setStandardInputFile(QProcess::nullDevice());
    gio.setStandardOutputFile(QProcess::nullDevice());
    gio.setStandardErrorFile(QProcess::nullDevice());
    gio.start("gio", arguments);
    if (!gio.waitForStarted())
        return ENOPKG;
    gio.waitForFinished(-1);
    return gio.exitStatus() == QProcess::NormalExit && gio.exitCode() == 0 ? 0 : EIO;
}

// Otherwise the system remembers for a second what had the name before, and how large that was. -1: nothing has it
qint64 SizeNow(int folder, const char* name)
{
    struct statx facts;
    const int flags = AT_SYMLINK_NOFOLLOW | AT_STATX_FORCE_SYNC;
    return statx(folder, name, flags, STATX_BASIC_STATS, &facts) == 0 ? qint64(facts.stx_size) : -1;
}

} // namespace

int RenameByGnome(int folder, const char* name, int newFolder, const char* newName)
{
    if (PathForGio(folder) != PathForGio(newFolder))
        return EXDEV;
    if (!CanTellGio(name, newName))
        return ENOTNAM;
    const int error = RunGio({ "rename", PathForGio(folder, name), QFile::decodeName(newName) });
    if (error == 0)
        std::ignore = SizeNow(newFolder, newName);
    if (error != EIO)
        return error;
    // What a program has open seems to be there, so only the list of names tells.
    std::vector<TOpenFolder::TItem> items;
    if (!TOpenFolder(QFile::encodeName(PathForGio(folder))).Read(items))
        return errno;
    const auto lists = [&items](const QByteArray& one) {
        return std::ranges::find(items, one, &TOpenFolder::TItem::Name) != items.end();
    };
    if (lists(name))
        return lists(newName) ? EEXIST : EACCES;
    return lists(newName) ? 0 : ENOENT; // 0: only the answer was lost
}

int ReplaceByGnome(int folder, const char* name, int newFolder, const char* newName, const TIsMeant& isMeant)
{
    QByteArray spare = newName;
    int error = EEXIST;
    while (error == EEXIST) {
        spare = spare.size() < NAME_MAX ? spare + '~' : FreeName(newName, newFolder);
        error = RenameByGnome(folder, name, newFolder, spare.constData());
    }
    if (error != 0)
        return error;
    error = isMeant(newName)
        ? RunGio({ "copy", "-T", PathForGio(newFolder, spare.constData()), PathForGio(newFolder, newName) })
        : ESTALE;
    const qint64 size = SizeNow(newFolder, newName);
    if (error == 0) {
        unlinkat(newFolder, spare.constData(), 0);
        return 0;
    }
    if (error != EIO || isMeant(newName)) {
        RenameByGnome(newFolder, spare.constData(), folder, name);
        return error == EIO ? EREMOTEIO : error;
    }
    if (size >= 0 && size == SizeNow(newFolder, spare.constData())) { // only the answer was lost
        unlinkat(newFolder, spare.constData(), 0);
        return 0;
    }
    // A full server may delete the old one first, or cut it off.
    RenameByGnome(newFolder, newName, newFolder, FreeName(newName, newFolder).constData());
    return RenameByGnome(newFolder, spare.constData(), newFolder, newName) == 0 ? 0 : EREMOTEIO;
}
