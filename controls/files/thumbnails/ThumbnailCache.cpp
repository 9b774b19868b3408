#include "controls/files/thumbnails/ThumbnailCache.h"

#include <QBuffer>
#include <QCryptographicHash>
#include <QDataStream>
#include <QDir>
#include <QTemporaryFile>

#include <fcntl.h>
#include <sys/stat.h>

namespace {

constexpr quint32 Magic = 0x54485533; // "THU3"
constexpr qint64 TrimEvery = qint64(16) << 20; // bytes written between two looks at the whole folder
constexpr int JpegQuality = 88;
const QString Suffix = QStringLiteral(".thumbnail");

const QStringList OwnNames = { QLatin1Char('*') + Suffix + QLatin1Char('*') };

// The folders that the cache made. Users may choose a folder with files of their own, which are left alone.
QStringList Shards(const QString& folder)
{
    QStringList paths;
    if (!folder.isEmpty())
        for (const QFileInfo& shard :
            QDir(folder).entryInfoList({ QStringLiteral("[0-9a-f][0-9a-f]") }, QDir::Dirs | QDir::NoSymLinks))
            paths.push_back(shard.filePath());
    return paths;
}

QByteArray Encode(const QImage& image, bool compressed)
{
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    if (compressed && !image.hasAlphaChannel())
        image.save(&buffer, "JPG", JpegQuality);
    else
        image.save(&buffer, "PNG", compressed ? -1 : 100);
    return bytes;
}

QDataStream& operator<<(QDataStream& stream, const TPictureFacts& facts)
{
    return stream << facts.Size << facts.Taken << facts.Camera << qint32(facts.Rating) << facts.Label;
}

QDataStream& operator>>(QDataStream& stream, TPictureFacts& facts)
{
    qint32 rating = -1;
    stream >> facts.Size >> facts.Taken >> facts.Camera >> rating >> facts.Label;
    facts.Rating = rating;
    return stream;
}

// Marks a thumbnail as used, at most once a day.
void Touch(const QFile& file)
{
    constexpr qint64 Day = 24 * 3600;
    if (file.fileTime(QFileDevice::FileModificationTime).secsTo(QDateTime::currentDateTime()) > Day)
        futimens(file.handle(), nullptr);
}

} // namespace

TThumbnailCache::TThumbnailCache(const QString& folder, qint64 maxBytes)
    : fFolder(folder)
    , fMaxBytes(maxBytes)
    , fBytesSinceTrim(TrimEvery) // the first save looks
{ }

QString TThumbnailCache::Folder() const
{
    std::lock_guard guard(fLock);
    return fFolder;
}

void TThumbnailCache::SetFolder(const QString& folder)
{
    std::lock_guard guard(fLock);
    fFolder = folder;
}

// With which the names of a picture's thumbnails begin.
QString TThumbnailCache::NameOf(const QString& path) const
{
    const QString folder = Folder();
    const QString hash = QCryptographicHash::hash(path.toUtf8(), QCryptographicHash::Sha1).toHex();
    return folder.isEmpty() ? QString() : folder + '/' + hash.first(2) + '/' + hash.sliced(2) + '-';
}

// A newer thumbnail takes the place of the old one, which may show what somebody has cut out since.
QString TThumbnailCache::FileName(const TKey& key) const
{
    const QString name = NameOf(key.Path);
    const int kind = int(key.UseExifOrientation) + 2 * int(key.UseExifThumbnail) + 4 * int(key.ManageColors);
    return name.isEmpty() ? name : name + QString::number(key.Edge) + '-' + QString::number(kind) + Suffix;
}

bool TThumbnailCache::Load(const TKey& key, TThumbnail& thumbnail) const
{
    QFile file(FileName(key));
    if (file.fileName().isEmpty() || !file.open(QIODevice::ReadOnly))
        return false;
    QByteArray content = file.readAll();
    QDataStream stream(content);
    quint32 magic = 0;
    quint16 checksum = 0;
    QByteArray body;
    stream >> magic >> checksum >> body;
    if (magic != Magic || stream.status() != QDataStream::Ok || checksum != qChecksum(body))
        return false; // cut off by a crash, or none of ours
    QDataStream bodyStream(body);
    qint64 modified = 0, fileSize = 0, altered = 0;
    QByteArray picture;
    TThumbnail loaded;
    bodyStream >> modified >> fileSize >> altered >> loaded.Facts >> loaded.Error >> picture;
    if (bodyStream.status() != QDataStream::Ok || modified != key.Modified || fileSize != key.FileSize
        || altered != key.Altered)
        return false;
    if (!picture.isEmpty() && !loaded.Image.loadFromData(picture))
        return false;
    thumbnail = std::move(loaded);
    Touch(file);
    return true;
}

void TThumbnailCache::Save(const TKey& key, const TThumbnail& thumbnail)
{
    QString fileName = FileName(key);
    if (fileName.isEmpty())
        return;
    QByteArray body;
    QDataStream bodyStream(&body, QIODevice::WriteOnly);
    bodyStream << key.Modified << key.FileSize << key.Altered << thumbnail.Facts << thumbnail.Error
               << (thumbnail.Image.isNull() ? QByteArray() : Encode(thumbnail.Image, fCompressed));
    QByteArray content;
    QDataStream(&content, QIODevice::WriteOnly) << Magic << qChecksum(body) << body;

    // Written aside and renamed: nobody ever reads half a thumbnail.
    if (!QDir().mkpath(QFileInfo(fileName).path()))
        return;
    QTemporaryFile file(fileName + QLatin1String(".XXXXXX"));
    if (!file.open() || file.write(content) != content.size() || !file.flush())
        return;
    if (::rename(QFile::encodeName(file.fileName()).constData(), QFile::encodeName(fileName).constData()) == 0)
        file.setAutoRemove(false);
    if (fBytesSinceTrim.fetch_add(content.size()) + content.size() >= TrimEvery) {
        fBytesSinceTrim = 0;
        Trim();
    }
}

// Removes what wasn't used for longest, down to four fifths of the limit.
void TThumbnailCache::Trim()
{
    struct TFound
    {
        QDateTime Used;
        qint64 Size;
        QString Path;
    };
    std::vector<TFound> files;
    qint64 total = 0;
    for (const QString& shard : Shards(Folder()))
        for (const QFileInfo& info : QDir(shard).entryInfoList(OwnNames, QDir::Files)) {
            files.push_back({ info.lastModified(), info.size(), info.filePath() });
            total += info.size();
        }
    if (total <= fMaxBytes)
        return;
    std::sort(files.begin(), files.end(), [](const TFound& a, const TFound& b) { return a.Used < b.Used; });
    for (const TFound& file : files) {
        if (total <= fMaxBytes / 5 * 4)
            break;
        if (QFile::remove(file.Path))
            total -= file.Size;
    }
}

void TThumbnailCache::Forget(const QString& path) const
{
    const QString name = NameOf(path);
    if (name.isEmpty())
        return;
    const QDir shard(QFileInfo(name).path());
    for (const QString& thumbnail : shard.entryList({ QFileInfo(name).fileName() + '*' }, QDir::Files))
        QFile::remove(shard.filePath(thumbnail));
}

void TThumbnailCache::Clear()
{
    for (const QString& shard : Shards(Folder())) {
        QDir inner(shard);
        for (const QString& name : inner.entryList(OwnNames, QDir::Files))
            inner.remove(name);
        QDir().rmdir(shard); // only when nothing else lies there
    }
}
