#include "viewer/batch/NameBuilder.h"

#include "suite/metadata/Tags.h"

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
