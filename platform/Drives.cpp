#include "platform/Drives.h"

#include "platform/OpenFolder.h"

#include <QByteArray>
#include <QFile>

#include <algorithm>
#include <iterator>

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/vfs.h>

namespace {

struct TRow
{
    const char* Type; // "fuse" and "fuse." stand for all programs that serve files and have no row of their own
    TDrive Drive;
};

constexpr TRow Rows[] = {
    // clang-format off
    //                      network
    //                      |  of the desktop
    //                      |  |  numbers last
    //                      |  |  |  keeps names
    //                      |  |  |  |  writes at once
    //                      |  |  |  |  |  replaces open files
    //                      |  |  |  |  |  |  tells of open files
    //                      |  |  |  |  |  |  |  locks folders
    //                      |  |  |  |  |  |  |  |  lets the system rename
    //                      |  |  |  |  |  |  |  |  |  asks the server
    { "",                 { 0, 0, 1, 1, 1, 1, 1, 1, 1, 1 } }, // disks
    { "vfat",             { 0, 0, 0, 1, 1, 1, 1, 1, 1, 1 } }, // cards and sticks
    { "exfat",            { 0, 0, 0, 1, 1, 1, 1, 1, 1, 1 } },
    { "fuseblk",          { 0, 0, 0, 1, 1, 1, 1, 1, 1, 1 } },
    { "cifs",             { 1, 0, 1, 0, 1, 0, 0, 1, 1, 1 } }, // Windows shares
    { "smb3",             { 1, 0, 1, 0, 1, 0, 0, 1, 1, 1 } },
    { "nfs",              { 1, 0, 1, 1, 1, 1, 1, 0, 1, 1 } },
    { "nfs4",             { 1, 0, 1, 1, 1, 1, 1, 0, 1, 1 } },
    { "9p",               { 1, 0, 1, 1, 1, 1, 1, 1, 1, 1 } },
    { "ceph",             { 1, 0, 1, 1, 1, 1, 1, 1, 1, 1 } },
    { "virtiofs",         { 1, 0, 0, 1, 1, 1, 1, 1, 1, 1 } },
    { "fuse.gvfsd-fuse",  { 1, 1, 0, 0, 1, 0, 1, 1, 1, 1 } }, // GNOME's file manager
    { "gvfs dav",         { 1, 1, 0, 1, 1, 1, 1, 1, 0, 1 } }, // its WebDAV places, as of Nextcloud
    { "fuse.kio-fuse",    { 1, 1, 0, 0, 1, 0, 1, 1, 1, 0 } }, // KDE's
    { "fuse.sshfs",       { 1, 0, 0, 1, 1, 1, 1, 1, 1, 1 } },
    { "davfs",            { 1, 0, 0, 1, 0, 1, 1, 1, 1, 1 } },
    { "fuse",             { 1, 0, 0, 1, 0, 1, 1, 1, 1, 1 } }, // clouds and other programs, which may write late
    // clang-format on
};

// GNOME has all its places in one folder: "gvfs/dav:host=cloud,ssl=true".
bool IsWebDav(int descriptor)
{
    return QFile::symLinkTarget(QFile::decodeName(PathOfHandle(descriptor))).contains("/gvfs/dav:");
}

// Where the kind of the file system doesn't tell it: which program serves the files.
QByteArray TypeOfMount(int descriptor)
{
    struct statx facts = {};
    statx(descriptor, "", AT_EMPTY_PATH, STATX_MNT_ID, &facts);
    const QByteArray id = QByteArray::number(quint64(facts.stx_mnt_id)) + ' ';
    QFile mounts(QStringLiteral("/proc/self/mountinfo"));
    if (!mounts.open(QIODevice::ReadOnly))
        return "fuse";
    for (const QByteArray& line : mounts.readAll().split('\n'))
        if (line.startsWith(id)) {
            const QByteArray type = line.mid(line.indexOf(" - ") + 3).split(' ').first();
            return type == "fuse.gvfsd-fuse" && IsWebDav(descriptor) ? "gvfs dav" : type;
        }
    return "fuse";
}

QByteArray TypeOf(int descriptor)
{
    struct statfs volume = {};
    fstatfs(descriptor, &volume);
    switch (quint32(volume.f_type)) {
    case MSDOS_SUPER_MAGIC:
        return "vfat";
    case EXFAT_SUPER_MAGIC:
        return "exfat";
    case CIFS_SUPER_MAGIC:
    case SMB2_SUPER_MAGIC:
        return "cifs";
    case NFS_SUPER_MAGIC:
        return "nfs";
    case V9FS_MAGIC:
        return "9p";
    case CEPH_SUPER_MAGIC:
        return "ceph";
    case FUSE_SUPER_MAGIC:
        return TypeOfMount(descriptor);
    default:
        return {};
    }
}

} // namespace

const TDrive& DriveOfType(const QByteArray& type)
{
    const auto find = [](const QByteArray& name) {
        return std::ranges::find_if(Rows, [&name](const TRow& row) { return name == row.Type; });
    };
    const auto* row = find(type);
    if (row == std::end(Rows))
        row = find(type.startsWith("fuse.") ? "fuse" : "");
    return row->Drive;
}

const TDrive& DriveOf(int descriptor)
{
    return DriveOfType(TypeOf(descriptor));
}
