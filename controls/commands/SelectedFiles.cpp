#include "controls/commands/SelectedFiles.h"

#include "imaging/io/registry/FileFormats.h"

#include <QFileInfo>

QString TSelectedFiles::ShownFolder() const
{
    const QString path = SelectedPath();
    return path.isEmpty() ? path : QFileInfo(path).path();
}

bool TSelectedFiles::IsImageSelected() const
{
    return IsKnownImageFormat(SelectedPath());
}

bool TSelectedFiles::IsVideoSelected() const
{
    return !IsImageSelected() && IsKnownImageFormat(SelectedPath(), true);
}
