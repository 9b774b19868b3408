#include "platform/FileAttributes.h"

#include "platform/OpenFolder.h"

#include <QByteArrayList>

#include <algorithm>

#include <linux/limits.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

namespace {

constexpr auto AccessList = "system.posix_acl_access";

bool CopyAttribute(const QByteArray& from, int to, const char* name)
{
    QByteArray value(XATTR_SIZE_MAX, Qt::Uninitialized); // a network takes as long to tell the size alone
    const ssize_t size = getxattr(from.constData(), name, value.data(), value.size());
    return size >= 0 && fsetxattr(to, name, value.constData(), size, 0) == 0;
}

} // namespace

void IECopyAttributes(int file, int to)
{
    const QByteArray from = PathOfHandle(file);
    QByteArray names(XATTR_LIST_MAX, Qt::Uninitialized);
    names.truncate(std::max<ssize_t>(listxattr(from.constData(), names.data(), names.size()), 0));
    for (const QByteArray& name : names.split('\0'))
        if (!name.isEmpty() && name != AccessList)
            CopyAttribute(from, to, name.constData());
}

// What can't be kept is narrowed: nobody may do more with the new file than with the old one. What is so already isn't
// asked for: a network takes long to refuse it.
void IECopyAccess(int file, const struct stat& old, int to)
{
    const QByteArray from = PathOfHandle(file);
    struct stat now;
    bool isKnown = fstat(to, &now) == 0;
    if (!isKnown || now.st_uid != old.st_uid || now.st_gid != old.st_gid) {
        if (fchown(to, old.st_uid, old.st_gid) != 0)
            (void)!fchown(to, uid_t(-1), old.st_gid);
        isKnown = fstat(to, &now) == 0;
    }
    const bool keepsGroup = isKnown && now.st_gid == old.st_gid;
    mode_t mode = old.st_mode & 07777;
    if (!keepsGroup || now.st_uid != old.st_uid)
        mode &= 0777;
    if (!keepsGroup) { // the members of either group become others, and others members
        const mode_t both = mode >> 3 & mode & 07;
        mode = (mode & 0700) | both << 3 | both;
    }
    const bool hasOther = fremovexattr(to, AccessList) == 0; // the one that the folder gives to new files
    const bool hadList = getxattr(from.constData(), AccessList, nullptr, 0) > 0;
    const bool keepsList =
        hadList ? keepsGroup && CopyAttribute(from, to, AccessList) : fgetxattr(to, AccessList, nullptr, 0) <= 0;
    mode = keepsList ? mode : mode & 0700;
    if (!isKnown || hasOther || hadList || (now.st_mode & 07777) != mode)
        fchmod(to, mode);
}
