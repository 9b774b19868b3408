#include "platform/desktop/DesktopThumbnails.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QFileInfo>
#include <QStandardPaths>
#include <QUrl>

// PNG files named after the file's URL, with its time inside.
QImage DesktopThumbnail(const QString& path, QSize box)
{
    QByteArray url = QUrl::fromLocalFile(path).toEncoded();
    QString name = QString::fromLatin1(QCryptographicHash::hash(url, QCryptographicHash::Md5).toHex()) + ".png";
    QString folder = QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) + "/thumbnails/";
    for (auto [edge, kind] :
        { std::pair(128, "normal/"), { 256, "large/" }, { 512, "x-large/" }, { 1024, "xx-large/" } }) {
        QImage image;
        bool fits = edge * 10 >= std::max(box.width(), box.height()) * 8;
        if (fits && image.load(folder + kind + name)
            && image.text("Thumb::MTime").toLongLong() == QFileInfo(path).lastModified().toSecsSinceEpoch())
            return image;
    }
    return {};
}
