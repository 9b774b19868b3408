#include "platform/TemporaryFile.h"

#include <QRandomGenerator>

#include <cerrno>
#include <cstring>
#include <ctime>

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr char Prefix[] = ".new-";
constexpr int NumberBase = 36, NumberLength = 13; // digits of 64 bits

} // namespace

TTemporaryFile::~TTemporaryFile()
{
    if (!fName.isEmpty())
        unlink(fName.constData());
}

QByteArray TTemporaryFile::NewName() const
{
    const quint64 number = QRandomGenerator::global()->generate64();
    return fFolder + Prefix + QByteArray::number(number, NumberBase).rightJustified(NumberLength, '0');
}

int TTemporaryFile::Create(const QByteArray& folder, mode_t mode)
{
    fFolder = folder;
    const int unnamed = open(fFolder.constData(), O_TMPFILE | O_RDWR | O_CLOEXEC, mode);
    if (unnamed >= 0 || (errno != EOPNOTSUPP && errno != EISDIR && errno != EINVAL && errno != ENOENT))
        return unnamed;
    for (;;) {
        const QByteArray name = NewName();
        const int named = open(name.constData(), O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, mode);
        if (named >= 0)
            fName = name;
        if (named >= 0 || errno != EEXIST)
            return named;
    }
}

bool TTemporaryFile::GiveName(int handle)
{
    const QByteArray path = "/proc/self/fd/" + QByteArray::number(handle);
    while (fName.isEmpty()) {
        const QByteArray name = NewName();
        if (linkat(AT_FDCWD, path.constData(), AT_FDCWD, name.constData(), AT_SYMLINK_FOLLOW) == 0)
            fName = name;
        else if (errno != EEXIST)
            return false;
    }
    return true;
}

void TTemporaryFile::RemoveLeftovers(const QByteArray& folder)
{
    constexpr time_t LongestPause = 600; // seconds; what was written to since may belong to a running program
    DIR* const stream = opendir(folder.constData());
    if (!stream)
        return;
    while (const dirent* entry = readdir(stream)) {
        struct stat facts;
        if (strncmp(entry->d_name, Prefix, strlen(Prefix)) == 0
            && strlen(entry->d_name) == strlen(Prefix) + NumberLength
            && fstatat(dirfd(stream), entry->d_name, &facts, AT_SYMLINK_NOFOLLOW) == 0 && S_ISREG(facts.st_mode)
            && facts.st_uid == getuid() && facts.st_mtim.tv_sec < time(nullptr) - LongestPause)
            unlinkat(dirfd(stream), entry->d_name, 0);
    }
    closedir(stream);
}
