#include "controls/files/transfer/Place.h"

#include "platform/FreeName.h"
#include "platform/OpenFolder.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdio>

#include <fcntl.h>
#include <unistd.h>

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
    int error = replaced && Read(now) && IsUnchanged(*replaced, now) ? put(true) : ESTALE;
    if (error == ESTALE) // it isn't there any more, or another one is
        error = put(false);
    for (; error == EEXIST; error = put(false))
        TakeFreeName();
    return error;
}

// Nothing brings it back. So one that is known goes under a name of its own first: another file may get the old name in
// this very moment. With "~", lists take it for a backup, and nobody follows it there.
int TPlace::RemoveFile(const struct stat* copied) const
{
    const int folder = Folder.Handle();
    QByteArray name = Name();
    const bool isKnown = Id.NumberLasts ? Id.Exists() : Id.Created != 0; // on a phone all files look the same
    int error = isKnown ? EEXIST : 0;
    for (int number = 1; error == EEXIST; ++number) {
        name = Name() + ('~' + QByteArray::number(number));
        error = MoveWithoutReplacing(folder, Name(), folder, name.constData(), Id);
    }
    if (error == ESTALE)
        return error;
    if (error != 0) // the name is too long for another one, the disk too full or locked
        name = Name();
    struct stat now;
    const bool isMeant =
        !copied || (fstatat(folder, name.constData(), &now, AT_SYMLINK_NOFOLLOW) == 0 && HasSameContent(*copied, now));
    if (isMeant && unlinkat(folder, name.constData(), 0) == 0)
        return 0;
    error = isMeant ? errno : ESTALE;
    if (name != Name())
        MoveWithoutReplacing(folder, name.constData(), folder, Name());
    return error;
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
    return before.st_size == now.st_size && (!IsTimeSure(now) || IsSameTime(before.st_mtim, now.st_mtim));
}

bool IsUnchanged(const struct stat& before, const struct stat& now)
{
    return HasSameContent(before, now) && (!IsTimeSure(now) || IsSameTime(before.st_ctim, now.st_ctim));
}
