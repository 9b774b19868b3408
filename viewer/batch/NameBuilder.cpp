#include "viewer/batch/NameBuilder.h"

#include "suite/metadata/Tags.h"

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
    const bool isNumbered = mask.StartNumber && name.contains('#');
    if (isNumbered)
        name.replace('#', QString::number(*mask.StartNumber + row).rightJustified(mask.Digits, '0'));
    const QString expanded = ExpandTags(name, RenameTags(), { path });
    static const QRegularExpression tag("<[^<>]+>");
    if (!isNumbered && name.contains(tag) && expanded == QString(name).remove(tag))
        return {};
    return FolderOf(path) + expanded + FileExtension(path);
}
