#include "controls/files/transfer/Place.h"

#include "platform/FreeName.h"
#include "platform/OpenFolder.h"

#include <QFile>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdio>

#include <fcntl.h>
#include <unistd.h>

QString TPlace::NameNow(const QString& known) const
{
    const QByteArray folder = PathOf(Folder.Handle()), now = folder + '/' + Name();
    const bool isElsewhere = now != Path && access(folder.constData(), F_OK) == 0; // some drives lose sight of it
    return isElsewhere ? QFile::decodeName(now) : known;
}

bool TPlace::Read(struct stat& facts) const
{
    return fstatat(Folder.Handle(), Name(), &facts, AT_SYMLINK_NOFOLLOW) == 0;
}

bool TPlace::IsGone() const
{
    struct stat facts;
    return !Read(facts) && errno == ENOENT;
}

bool TPlace::IsMeant(int handle) const
{
    return handle < 0 ? ByAnyName()(Name()) : !Id.Exists() || IEIsSameFile(IEIdOfFile(handle), Id);
}

TIsMeant TPlace::ByAnyName() const
{
    return [this](const char* name) { return !Id.Exists() || IEIsSameFile(IEIdOfFile(Folder.Handle(), name), Id); };
}

void TPlace::TakeFreeName()
{
    Path = Path.first(Path.lastIndexOf('/') + 1) + FreeName(Name(), Folder.Handle());
}

int TPlace::Fill(const struct stat* replaced, const std::function<int(bool replace)>& put)
{
    struct stat now;
    const bool isMeant = replaced && IsMeant() && Read(now); // in this order: the first asks a network drive anew
    int error = isMeant && IsUnchanged(*replaced, now) ? put(true) : ESTALE;
    if (error == ESTALE) // it isn't there any more, or another one is
        error = put(false);
    for (; error == EEXIST; error = put(false))
        TakeFreeName();
    return error;
}

int TPlace::RemoveFile(const struct stat* copied) const
{
    const int folder = Folder.Handle();
    const auto isMeant = [&](const char* name) {
        struct stat now;
        return ByAnyName()(name)
            && (!copied || (fstatat(folder, name, &now, AT_SYMLINK_NOFOLLOW) == 0 && HasSameContent(*copied, now)));
    };
    return RemoveMeant(folder, Name(), Id, isMeant);
}

int TPlace::MakeLink(const QByteArray& text, bool replace) const
{
    const int folder = Folder.Handle();
    const QByteArray made = replace ? FreeName(Name(), folder) : QByteArray(Name());
    if (symlinkat(text.constData(), folder, made.constData()) != 0)
        return errno;
    const int error = replace ? MoveReplacing(folder, made.constData(), folder, Name(), ByAnyName()) : 0;
    if (error != 0)
        unlinkat(folder, made.constData(), 0);
    return error;
}

QByteArray ReadLink(int folder, const char* name)
{
    QByteArray text(PATH_MAX, '\0');
    text.truncate(std::max<ssize_t>(0, readlinkat(folder, name, text.data(), size_t(text.size()))));
    return text;
}

TFileNumber NumberOf(const struct stat& file)
{
    return { file.st_dev, file.st_ino };
}

static bool IsSameTime(const timespec& a, const timespec& b)
{
    return a.tv_sec == b.tv_sec ? a.tv_nsec == b.tv_nsec : IEMayBeSameTime(a.tv_sec, b.tv_sec);
}

static bool IsTimeSure(const struct stat& file)
{
    return IEStampFrom(file).Time != 0;
}

bool HasSameContent(const struct stat& before, const struct stat& now)
{
    constexpr time_t Moment = 10; // by which what is on its way to a cloud may seem to be newer
    const bool isSure = IsTimeSure(now) || now.st_mtim.tv_sec - before.st_mtim.tv_sec > Moment;
    return before.st_size == now.st_size && (!isSure || IsSameTime(before.st_mtim, now.st_mtim));
}

bool IsUnchanged(const struct stat& before, const struct stat& now)
{
    return HasSameContent(before, now) && (!IsTimeSure(now) || IsSameTime(before.st_ctim, now.st_ctim));
}
