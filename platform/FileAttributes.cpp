#include "platform/FileAttributes.h"

#include "platform/OpenFolder.h"

#include <QByteArrayList>
#include <QDataStream>

#include <algorithm>
#include <map>

#include <linux/limits.h>
#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

namespace {

constexpr auto AccessList = "system.posix_acl_access", ListForNewFiles = "system.posix_acl_default";

QByteArray Attribute(const QByteArray& file, const char* name) // null: it has none
{
    QByteArray value(XATTR_SIZE_MAX, Qt::Uninitialized); // a network takes as long to tell the size alone
    const ssize_t size = getxattr(file.constData(), name, value.data(), value.size());
    return size < 0 ? QByteArray() : value.first(size);
}

void CopyAttribute(const QByteArray& from, int to, const char* name)
{
    if (const QByteArray value = Attribute(from, name); !value.isNull())
        fsetxattr(to, name, value.constData(), value.size(), 0);
}

// For a file that has got another owner or group: the old ones are named with what they might do. Nobody else may do
// more than before, whatever groups they are in.
QByteArray ListWithOldOwner(const QByteArray& oldList, const struct stat& old, const struct stat& now)
{
    constexpr auto Unnamed = quint32(ACL_UNDEFINED_ID);
    const quint16 owner = old.st_mode >> 6 & 07, most = old.st_mode >> 3 & 07, others = old.st_mode & 07;
    std::map<std::pair<quint16, quint32>, quint16> list; // by kind and number, in the order that the system wants
    list[{ ACL_GROUP, old.st_gid }] = oldList.isEmpty() ? most : 0;
    quint32 version = 0, number = 0;
    quint16 kind = 0, rights = 0;
    QDataStream in(oldList);
    in.setByteOrder(QDataStream::LittleEndian);
    for (in >> version; !in.atEnd();) {
        in >> kind >> rights >> number;
        if (kind == ACL_USER || kind == ACL_GROUP)
            list[{ kind, number }] |= rights & most;
        else if (kind == ACL_GROUP_OBJ)
            list[{ ACL_GROUP, old.st_gid }] |= rights & most;
    }
    list[{ ACL_USER, old.st_uid }] = owner;
    list.erase({ ACL_USER, now.st_uid });
    quint16 members = others; // of the new group, who may be in any of the others, too
    for (const auto& [who, may] : list)
        if (who.first == ACL_GROUP)
            members &= may;
    if (const auto named = list.extract({ ACL_GROUP, now.st_gid }))
        members = named.mapped();
    quint16 mask = members;
    for (const auto& [who, may] : list)
        mask |= may;
    list[{ ACL_USER_OBJ, Unnamed }] = owner | ((most | others) & (ACL_READ | ACL_WRITE)); // as who saves it had before
    list[{ ACL_GROUP_OBJ, Unnamed }] = members;
    list[{ ACL_MASK, Unnamed }] = mask;
    list[{ ACL_OTHER, Unnamed }] = mask ? others : 0; // without one, Linux takes those who are named for others

    QByteArray result;
    QDataStream out(&result, QIODevice::WriteOnly);
    out.setByteOrder(QDataStream::LittleEndian);
    out << quint32(POSIX_ACL_XATTR_VERSION);
    for (const auto& [who, may] : list)
        out << who.first << may << who.second;
    return result;
}

} // namespace

void IECopyAttributes(int file, int to)
{
    const QByteArray from = PathOfHandle(file);
    QByteArray names(XATTR_LIST_MAX, Qt::Uninitialized);
    names.truncate(std::max<ssize_t>(listxattr(from.constData(), names.data(), names.size()), 0));
    for (const QByteArray& name : names.split('\0'))
        if (!name.isEmpty() && name != AccessList && name != ListForNewFiles)
            CopyAttribute(from, to, name.constData());
}

// What can't be kept is narrowed: nobody may do more with the new file than with the old one. What is so already isn't
// asked for: a network takes long to refuse it.
void IECopyAccess(int file, const struct stat& old, int to)
{
    const QByteArray from = PathOfHandle(file);
    struct stat now;
    if (fstat(to, &now) != 0)
        return;
    if (now.st_uid != old.st_uid || now.st_gid != old.st_gid) {
        if (fchown(to, old.st_uid, old.st_gid) != 0)
            (void)!fchown(to, uid_t(-1), old.st_gid);
        fstat(to, &now);
    }
    const bool keepsOwner = now.st_uid == old.st_uid, keepsGroup = now.st_gid == old.st_gid;
    const QByteArray oldList = Attribute(from, AccessList);
    const bool hadOther = fremovexattr(to, AccessList) == 0; // the one that the folder gives to new files
    mode_t mode = old.st_mode & (keepsGroup && (keepsOwner || S_ISDIR(old.st_mode)) ? 07777 : 0777);
    if (!oldList.isEmpty() || fgetxattr(to, AccessList, nullptr, 0) > 0) {
        mode &= ~077;
    } else if (!keepsGroup) { // the members of either group become others, and others members
        const mode_t both = mode >> 3 & mode & 07;
        mode = (mode & ~077) | both << 3 | both;
    }
    if (hadOther || (now.st_mode & 07777) != mode)
        fchmod(to, mode);
    // Not every drive has lists.
    const QByteArray list = keepsOwner && keepsGroup ? oldList : ListWithOldOwner(oldList, old, now);
    if (!list.isEmpty())
        fsetxattr(to, AccessList, list.constData(), list.size(), 0);
    if (S_ISDIR(old.st_mode))
        CopyAttribute(from, to, ListForNewFiles);
}

void IEShareWithGroup(const struct stat& original, int folder, int to)
{
    struct stat now, around;
    if (fstat(to, &now) != 0 || (original.st_mode & ~now.st_mode & 070) == 0)
        return;
    const bool isOfGroup = fstat(folder, &around) == 0 && around.st_gid == now.st_gid;
    // Else the folder's list has told what it may.
    if (isOfGroup && getxattr(PathOfHandle(folder).constData(), ListForNewFiles, nullptr, 0) <= 0)
        fchmod(to, (now.st_mode & 07777) | (original.st_mode & 070));
}
