// A file's thumbnail as the desktop has it or, where it has none, made here.
#include "imaging/io/hub/IOWork.h"
#include "imaging/io/registry/FileFormats.h"
#include "platform/desktop/DesktopThumbnails.h"

#include <QGuiApplication>
#include <QIcon>
#include <QMimeDatabase>
#include <QThread>

namespace {

constexpr int SmallestSide = 98;
constexpr int NarrowestResult = 11;
constexpr QSize Wide = { 10, 7 };

QImage OwnThumbnail(const QString& fileName, QSize box)
{
    TZidarUdIO io;
    io.Params().OptimizeLoadingParams(box.width(), box.height(), false);
    io.Params().SetEnableAdjustOrientation(true);
    if (!io.LoadFromFile(fileName))
        return {};
    return io.IEBitmap()->ToQImage().copy();
}

// Icon themes belong to the window thread.
QImage IconOf(const QString& fileName, QSize box)
{
    const auto* const application = qobject_cast<QGuiApplication*>(QCoreApplication::instance());
    if (!application || application->thread() != QThread::currentThread() || !QFile::exists(fileName))
        return {};
    const QMimeType type = QMimeDatabase().mimeTypeForFile(fileName);
    return QIcon::fromTheme(type.iconName(), QIcon::fromTheme(type.genericIconName())).pixmap(box, 1.0).toImage();
}

QImage Shaped(QImage image, QSize box, TIEExplorerThumbOptions options)
{
    if (options & (iextCropToSquare | iextWideThumbnails)) {
        const QSize shape = options & iextCropToSquare ? QSize(1, 1) : Wide;
        const QSize kept = shape.scaled(image.size(), Qt::KeepAspectRatio);
        image = image.copy(QRect(QPoint(image.width() - kept.width(), image.height() - kept.height()) / 2, kept));
    }
    const bool fits = image.width() <= box.width() && image.height() <= box.height();
    return fits && !(options & iextWantExactSize) ? image
                                                  : image.scaled(box, Qt::KeepAspectRatio, Qt::SmoothTransformation);
}

QImage ThumbnailOf(const QString& fileName, QSize box, TIEExplorerThumbOptions options)
{
    QImage image = DesktopThumbnail(QFileInfo(fileName).absoluteFilePath(), box);
    if (image.isNull())
        image = OwnThumbnail(fileName, box);
    if (image.isNull() && options & iextAllowIcons)
        image = IconOf(fileName, box);
    return image.isNull() ? image : Shaped(image, box, options);
}

} // namespace

bool TZidarUdIO::LoadThumbnailFromExplorer(
    const QString& fileName, int loadWidth, int loadHeight, TIEExplorerThumbOptions options)
{
    const TIEIOOperation operation(*this);
    if (!IEBitmap())
        return Progress().Abort(QStringLiteral("There is no bitmap to load into."));
    const QSize box = QSize(loadWidth, loadHeight).expandedTo({ SmallestSide, SmallestSide });
    const QImage image = fileName.isEmpty() ? QImage() : ThumbnailOf(fileName, box, options);
    if (image.width() < NarrowestResult) {
        Progress().Abort(QStringLiteral("The file has no thumbnail."));
        DoFinishWork(ieftAfterLoad);
        return false;
    }
    const int fileType = IEFileTypeOrVideo(fileName, IEFileTypeOfFile(fileName, ieftContent));
    return LoadPicture(fileName, fileType, 0, [&](TIEBitmap& bitmap, TProgressRec&) {
        bitmap.FromQImage(image);
        if (options & iextIgnoreAlpha)
            bitmap.RemoveAlphaChannel(true);
    });
}
