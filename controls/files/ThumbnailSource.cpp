#include "controls/files/ThumbnailSource.h"

#include <QImageReader>

namespace {

bool IsPictureName(const QString& path)
{
    static const QList<QByteArray> formats = QImageReader::supportedImageFormats();
    return formats.contains(QFileInfo(path).suffix().toLower().toLatin1());
}

QSize Upright(QSize size, QImageIOHandler::Transformations turn)
{
    return turn & QImageIOHandler::TransformationRotate90 ? size.transposed() : size;
}

} // namespace

TThumbnail ReadThumbnail(const TThumbnailRequest& request, TProgressRec& progress)
{
    TThumbnail result;
    if (!IsPictureName(request.Path) || progress.Aborted())
        return result;
    QImageReader reader(request.Path);
    reader.setDecideFormatFromContent(true);
    reader.setAutoTransform(request.UseExifOrientation);
    QImageIOHandler::Transformations turn =
        request.UseExifOrientation ? reader.transformation() : QImageIOHandler::TransformationNone;
    QSize stored = reader.size();
    result.Facts.Size = Upright(stored, turn);
    if (!reader.canRead()) {
        result.Error = reader.errorString();
        return result;
    }
    if (request.Size.isEmpty())
        return result;
    QSize fitted = result.Facts.Size.scaled(request.Size, Qt::KeepAspectRatio).expandedTo({ 1, 1 });
    if (fitted.width() < result.Facts.Size.width() || fitted.height() < result.Facts.Size.height())
        reader.setScaledSize(Upright(fitted, turn));
    result.Image = reader.read();
    if (result.Image.isNull())
        result.Error = reader.errorString();
    return result;
}
