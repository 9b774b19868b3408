#include "imaging/io/metadata/SeenPictures.h"

#include "imaging/io/metadata/StoredImage.h"
#include "platform/FileToRead.h"
#include "platform/SafeFile.h"
#include "platform/SeekableFile.h"

#include <QHash>

#include <mutex>

#include <fcntl.h>
#include <unistd.h>

namespace {

struct TSeenPictures
{
    std::mutex Lock;
    QHash<size_t, QByteArray> ImageData; // by the hash of the file
};

TSeenPictures& SeenPictures()
{
    static auto* const pictures = new TSeenPictures; // never deleted, since a worker may outlive the program's end
    return *pictures;
}

// And which file it was read from.
QByteArray ImageDataAt(const QString& path, TFileId& id)
{
    TIEFileToRead file(path);
    const QByteArray image = StoredImageOf(file);
    if (!image.isEmpty())
        std::ignore = IEStampOfOpened(file, &id);
    return image;
}

QByteArray SeenOf(const TFile& file)
{
    const std::lock_guard lock(SeenPictures().Lock);
    return SeenPictures().ImageData.value(IEHashOfFile(file.Id));
}

void Note(const TFileId& file, const QByteArray& image)
{
    constexpr qsizetype Many = 100'000;
    const std::lock_guard lock(SeenPictures().Lock);
    if (SeenPictures().ImageData.size() == Many)
        SeenPictures().ImageData.clear();
    SeenPictures().ImageData[IEHashOfFile(file)] = image;
}

// The very file, not one in its place.
bool IsWrittenToSinceShown(const TFile& file)
{
    if (!file.Id.NumberLasts) // then it would have another number
        return false;
    const int opened = open(QFile::encodeName(file.Path).constData(), O_PATH | O_NOFOLLOW | O_CLOEXEC);
    const TFileStamp now = IEStampOfFile(opened);
    close(opened);
    return now.File == file.Id.Number && !IEMayBeSameTime(now.Time / 1'000'000, file.Time);
}

} // namespace

void IENoteSeen(const TFile& file)
{
    const TIEOnlyLooking looking;
    TFileId read;
    const QByteArray image = ImageDataAt(file.Path, read);
    if (IEIsSameFile(read, file.Id)) // else another one has got the name
        Note(file.Id, image);
}

bool IEOpenToChange(TSafeFile& output, const TFile& file, QFile& old)
{
    if (!output.Open() || !output.ReadOld(old))
        return false;
    if (file.Id.Exists() && file.Id.Created <= 0) {
        const QByteArray image = StoredImageOf(old);
        TFileId read;
        std::ignore = IEStampOfOpened(old, &read);
        if (IEIsSameFile(read, file.Id)) // others may have replaced it since it was found
            Note(file.Id, image);
    }
    old.seek(0);
    return true;
}

bool IEIsStillThere(const TFile& file)
{
    if (file.IsThere())
        return true;
    const QByteArray seen = SeenOf(file);
    TFileId now;
    if (seen.isEmpty() || ImageDataAt(file.Path, now) != seen)
        return false;
    IENoteSavedAnew(file.Id, now);
    return true;
}

bool IEHoldsWhatWasSeen(const TFile& file)
{
    const QByteArray seen = SeenOf(file);
    TFileId now;
    return seen.isEmpty() || !IsWrittenToSinceShown(file) || ImageDataAt(file.Path, now) == seen;
}

bool IEIsAnotherPicture(const TFile& file)
{
    const QByteArray seen = SeenOf(file);
    TFileId now;
    const QByteArray image = seen.isEmpty() ? QByteArray() : ImageDataAt(file.Path, now);
    return !image.isEmpty() && image != seen;
}
