#include "platform/desktop/DesktopThumbnails.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QFileInfo>
#include <QStandardPaths>
#include <QUrl>

// PNG files named after the file's URL, with its time inside. That time may have been kept when the file was written
// anew, but then the thumbnail is older than the file.
QImage DesktopThumbnail(const QString& path, QSize box)
{
    const QFileInfo file(path);
    const auto isOlder = [&](const QString& thumbnail) {
        return file.birthTime().isValid() && QFileInfo(thumbnail).lastModified() < file.birthTime();
    };
    QByteArray url = QUrl::fromLocalFile(path).toEncoded();
    QString name = QString::fromLatin1(QCryptographicHash::hash(url, QCryptographicHash::Md5).toHex()) + ".png";
    QString folder = QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) + "/thumbnails/";
    for (auto [edge, kind] :
        { std::pair(128, "normal/"), { 256, "large/" }, { 512, "x-large/" }, { 1024, "xx-large/" } }) {
        QImage image;
        bool fits = edge * 10 >= std::max(box.width(), box.height()) * 8;
        if (fits && image.load(folder + kind + name)
            && image.text("Thumb::MTime").toLongLong() == file.lastModified().toSecsSinceEpoch()
            && !isOlder(folder + kind + name))
            return image;
    }
    return {};
}
