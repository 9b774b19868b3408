#include "viewer/batch/NameBuilder.h"

#include "controls/commands/MovedFiles.h"
#include "platform/FreeName.h"
#include "suite/metadata/Tags.h"

#include <QFile>
#include <QRegularExpression>

namespace {

QString FolderOf(const QString& path)
{
    return path.left(path.lastIndexOf('/') + 1);
}

} // namespace

QString BuildNewFileName(const QString& path, qsizetype row, const TNameMask& mask)
{
    QString name = QString(mask.Mask).replace('\\', '/');
    if (mask.StartNumber)
        name.replace('#', QString::number(*mask.StartNumber + row).rightJustified(mask.Digits, '0'));
    return FolderOf(path) + ExpandTags(name, RenameTags(), { path }) + FileExtension(path);
}

QString RenameFile(const QString& path, const QString& newPath)
{
    if (newPath == path)
        return {};
    const QString name = newPath.mid(FolderOf(path).size());
    static const QRegularExpression tag("<[^<>]+>");
    if (const auto left = tag.match(QString(name).remove(FileNameWithoutExt(path))); left.hasMatch())
        return QObject::tr("\"%1\": there is no tag %2.").arg(name, left.captured());
    if (name.split('/').contains("..")) // which may come from the file's own metadata
        return QObject::tr("\"%1\" leads out of the folder.").arg(name);
    if (name.section('/', -1).startsWith('.') && !path.section('/', -1).startsWith('.')) // as when a tag has no value
        return QObject::tr("\"%1\" would be a hidden file.").arg(name);
    const int error = MoveWithoutReplacing(QFile::encodeName(path), QFile::encodeName(newPath));
    if (error == EEXIST)
        return QObject::tr("\"%1\" exists already.").arg(name);
    if (error == EINVAL)
        return QObject::tr("\"%1\" holds a character that names on this disk can't have.").arg(name);
    if (error != 0)
        return QString("\"%1\": %2").arg(name, qt_error_string(error));
    MovedFiles().Tell({ { path, newPath } });
    return {};
}
