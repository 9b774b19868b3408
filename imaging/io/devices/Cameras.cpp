#include "imaging/io/devices/Cameras.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/registry/FileFormats.h"

#include <QDirIterator>
#include <QStandardPaths>

namespace {

QFileInfoList FoldersIn(const QString& folder)
{
    return QDir(folder).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot);
}

QFileInfoList PicturesIn(const QString& folder)
{
    QFileInfoList pictures;
    for (QDirIterator files(folder, QDir::Files, QDirIterator::Subdirectories); files.hasNext();)
        if (IsKnownImageFormat(files.next()))
            pictures += files.fileInfo();
    std::ranges::sort(
        pictures, {}, [](const QFileInfo& file) { return std::pair(file.lastModified(), file.filePath()); });
    return pictures;
}

} // namespace

// Desktops mount cards as /media/USER/CARD, and a phone's storages as gvfs/PHONE/STORAGE.
QList<TIEAcquireSource> IEMountedCameras()
{
    QList<TIEAcquireSource> cameras;
    const QString runtime = QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation);
    for (const QString& root : { QStringLiteral("/media"), QStringLiteral("/run/media"), runtime + "/gvfs" })
        for (const QFileInfo& outer : FoldersIn(root))
            for (const QFileInfo& place : QFileInfoList { outer } + FoldersIn(outer.filePath()))
                if (const QFileInfo pictures(place.filePath() + "/DCIM"); pictures.isDir())
                    cameras += { ieaDCIM, pictures.filePath(), place.fileName().section("host=", -1) };
    return cameras;
}

void IEAcquireFromCamera(
    const TIEAcquireParams& params, bool onePage, TProgressRec& progress, const TIEPageEvent& onPage)
{
    QStringList files = params.CameraFiles;
    if (files.isEmpty())
        for (const QFileInfo& picture : PicturesIn(params.SelectedSource.Location))
            files += picture.filePath();
    if (files.isEmpty())
        progress.Abort(QStringLiteral("The camera holds no pictures."));
    else if (onePage)
        files = { files.last() };
    for (const QString& file : files) {
        TIEBitmap page;
        page.Params = std::make_shared<TIOParams>();
        TZidarUdIO io(page);
        io.OnProgress = [&](int percent) {
            if (!progress.Report(percent))
                io.Abort();
        };
        if (!io.LoadFromFile(file) && !progress.Aborted())
            progress.Abort(QStringLiteral("%1: %2").arg(file, io.Error()), io.Failure().Kind);
        if (progress.Aborted())
            return;
        onPage(std::move(page));
    }
}
