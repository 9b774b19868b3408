#include "controls/files/FileOperations.h"

#include <QApplication>
#include <QClipboard>
#include <QCoreApplication>
#include <QCursor>
#include <QMenu>
#include <QMessageBox>
#include <QMimeData>
#include <QUrl>

#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <sys/stat.h>

namespace {

QString Tr(const char* text)
{
    return QCoreApplication::translate("FileOperations", text);
}

bool SameFile(const QByteArray& a, const QByteArray& b)
{
    struct stat x;
    struct stat y;
    return lstat(a.constData(), &x) == 0 && lstat(b.constData(), &y) == 0 && x.st_dev == y.st_dev
        && x.st_ino == y.st_ino;
}

// Never replaces another file.
int MoveWithinVolume(const QByteArray& from, const QByteArray& to)
{
    if (renameat2(AT_FDCWD, from.constData(), AT_FDCWD, to.constData(), RENAME_NOREPLACE) == 0)
        return 0;
    int error = errno;
    struct stat existing;
    bool free = lstat(to.constData(), &existing) != 0;
    // Some file systems don't know the flag; on those that ignore case a new spelling finds the file itself.
    bool retry = (error == EINVAL && free) || (!free && SameFile(from, to));
    if (retry && rename(from.constData(), to.constData()) == 0)
        return 0;
    return free ? error : EEXIST;
}

} // namespace

QString RenameFile(const QString& path, const QString& newName)
{
    if (newName.trimmed().isEmpty() || newName == QLatin1String(".") || newName == QLatin1String(".."))
        return Tr("Please type a name.");
    if (newName.contains(QLatin1Char('/')) || newName.contains(QChar::Null))
        return Tr("A name can't contain \"/\".");
    QString target = path.left(path.lastIndexOf(QLatin1Char('/')) + 1) + newName;
    int error = MoveWithinVolume(QFile::encodeName(path), QFile::encodeName(target));
    if (error == 0)
        return {};
    if (error == EEXIST)
        return Tr("There is already a file or folder named \"%1\".").arg(newName);
    return Tr("\"%1\" could not be renamed: %2.").arg(path, qt_error_string(error));
}

QString MakeNewFolder(const QString& parent, QString& made)
{
    for (int number = 1;; ++number) {
        QString name = number == 1 ? Tr("New Folder") : Tr("New Folder %1").arg(number);
        made = parent + (parent.endsWith(QLatin1Char('/')) ? QString() : QStringLiteral("/")) + name;
        if (mkdir(QFile::encodeName(made).constData(), 0777) == 0)
            return {};
        if (errno != EEXIST)
            return Tr("No folder could be made in \"%1\": %2.").arg(parent, qt_error_string(errno));
    }
}

void DeleteFiles(QWidget*, const QStringList&, bool) { }
void PutFilesOnClipboard(const QStringList&, bool) { }
bool ClipboardHasFiles()
{
    return false;
}
void PasteFiles(QWidget*, const QString&) { }
void DropFiles(QWidget*, const QMimeData&, const QString&, Qt::DropAction) { }
