#include "controls/commands/SelectedFiles.h"

#include "imaging/io/registry/FileFormats.h"

#include <QFileInfo>

QList<TFile> TSelectedFiles::SelectedFiles() const
{
    QList<TFile> files;
    for (const QString& path : SelectedPaths())
        files += { path, {} };
    return files;
}

qint64 TSelectedFiles::SelectionSize() const
{
    qint64 size = 0;
    for (const QString& path : SelectedPaths())
        size += QFileInfo(path).size();
    return size;
}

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
    return IEIsFilm(SelectedPath());
}
