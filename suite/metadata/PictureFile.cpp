#include "suite/metadata/PictureFile.h"

#include <QCryptographicHash>
#include <QFile>
#include <QtEndian>

#include <dirent.h>
#include <sys/stat.h>

namespace {

constexpr qint64 FirstPart = 64 << 10, FurtherPart = 4 << 10;
constexpr int FurtherParts = 15; // spread evenly over the rest

// In a JPEG file (ITU-T T.81, annex B) the metadata stand in segments before the first scan; elsewhere all counts.
qint64 ImageDataBegin(QFile& file)
{
    constexpr uint8_t StartOfScan = 0xDA;
    uint8_t head[4];
    const auto read = [&](int size) { return file.read(reinterpret_cast<char*>(head), size) == size; };
    if (!read(2) || head[0] != 0xFF || head[1] != 0xD8)
        return 0;
    for (qint64 at = 2; file.seek(at) && read(4) && head[0] == 0xFF;) {
        if (head[1] == StartOfScan)
            return at;
        at += head[1] == 0xFF ? 1 : 2 + qFromBigEndian<quint16>(head + 2); // fill bytes may stand before a marker
    }
    return 0;
}

QByteArray ImageDataOf(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        return {};
    const qint64 begin = ImageDataBegin(file), length = file.size() - begin;
    QCryptographicHash digest(QCryptographicHash::Sha1);
    const auto add = [&](qint64 at, qint64 size) {
        if (file.seek(begin + at))
            digest.addData(file.read(size));
    };
    add(0, FirstPart);
    for (int i = 1; i <= FurtherParts && length > FirstPart; ++i)
        add(std::max(FirstPart, length * i / FurtherParts - FurtherPart), FurtherPart);
    return QByteArray::number(length) + ' ' + digest.result();
}

} // namespace

TPictureFile::TPictureFile(const QString& path)
    : fPath(path)
    , fStamp(StampOf(QFile::encodeName(path)))
    , fImageData(path.isEmpty() ? QByteArray() : ImageDataOf(path))
{ }

TPictureFile::TStamp TPictureFile::StampOf(const QByteArray& path)
{
    struct stat facts;
    if (stat(path.constData(), &facts) != 0)
        return {};
    return { facts.st_dev, facts.st_ino, facts.st_size, facts.st_mtim.tv_sec * 1'000'000'000 + facts.st_mtim.tv_nsec };
}

bool TPictureFile::IsUntouched() const
{
    return !fImageData.isEmpty() && StampOf(QFile::encodeName(fPath)) == fStamp;
}

bool TPictureFile::IsIn(const QString& path) const
{
    return !fImageData.isEmpty() && (StampOf(QFile::encodeName(path)) == fStamp || ImageDataOf(path) == fImageData);
}

// Moves that were done before the picture was read don't concern it.
bool TPictureFile::Follow(const TFileMoves& moves)
{
    const QString moved = NewPath(fPath, moves);
    if (moved == fPath || IsIn(fPath))
        return false;
    fPath = moved;
    return true;
}

bool TPictureFile::Find()
{
    if (IsIn(fPath))
        return true;
    const QByteArray folder = QFile::encodeName(fPath.left(fPath.lastIndexOf('/') + 1));
    DIR* const stream = fImageData.isEmpty() ? nullptr : opendir(folder.constData());
    if (!stream)
        return false;
    const auto close = qScopeGuard([stream] { closedir(stream); });
    while (const dirent* item = readdir(stream))
        if (const QByteArray path = folder + item->d_name; item->d_ino == fStamp.File && StampOf(path) == fStamp) {
            fPath = QFile::decodeName(path);
            return true;
        }
    return false;
}
