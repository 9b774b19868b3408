#include "platform/RenameByGnome.h"

#include "platform/OpenFolder.h"

#include <QFile>
#include <QProcess>

#include <algorithm>
#include <cerrno>

#include <fcntl.h>
#include <sys/stat.h>

int RenameByGnome(int folder, const char* name, int newFolder, const char* newName)
{
    const auto pathOf = [](int handle) { return QFile::symLinkTarget(QFile::decodeName(PathOfHandle(handle))); };
    const QString path = pathOf(folder);
    if (path != pathOf(newFolder))
        return EXDEV;
    QProcess gio;
    gio.setStandardInputFile(QProcess::nullDevice());
    gio.setStandardOutputFile(QProcess::nullDevice());
    gio.setStandardErrorFile(QProcess::nullDevice());
    gio.start("gio", { "rename", path + '/' + QFile::decodeName(name), QFile::decodeName(newName) });
    if (!gio.waitForStarted())
        return ENOPKG;
    gio.waitForFinished(-1);
    if (gio.exitStatus() == QProcess::NormalExit && gio.exitCode() == 0) {
        // The system remembers for a second what had the name before, and how large that was.
        struct statx facts;
        statx(newFolder, newName, AT_SYMLINK_NOFOLLOW | AT_STATX_FORCE_SYNC, STATX_BASIC_STATS, &facts);
        return 0;
    }
    // What a program has open seems to be there, so only the list of names tells.
    std::vector<TOpenFolder::TItem> items;
    if (!TOpenFolder(QFile::encodeName(path)).Read(items))
        return errno;
    const auto lists = [&items](const QByteArray& one) {
        return std::ranges::find(items, one, &TOpenFolder::TItem::Name) != items.end();
    };
    if (lists(name))
        return lists(newName) ? EEXIST : EACCES;
    return lists(newName) ? 0 : ENOENT; // 0: only the answer was lost
}
