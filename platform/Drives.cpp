#include "platform/Drives.h"

#include "platform/BackgroundWork.h"
#include "platform/OpenFolder.h"

#include <QByteArray>
#include <QDeadlineTimer>
#include <QFile>
#include <QFileInfo>
#include <QObject>

#include <algorithm>
#include <cerrno>
#include <iterator>
#include <map>
#include <mutex>
#include <thread>

#include <fcntl.h>
#include <linux/magic.h>
#include <poll.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <unistd.h>

namespace {

struct TRow
{
    const char* Types; // "fuse" stands for all programs that serve files and have no row of their own
    TDrive Drive;
};

constexpr TRow Rows[] = {
    { "", {} }, // disks
    // Cards and sticks
    { "vfat exfat fuseblk", { .HasOwners = false, .NumbersLast = false } },
    // Discs and Windows partitions
    { "iso9660 udf ntfs ntfs3", { .HasOwners = false } },
    // Windows shares
    { "cifs smb3",
        { .IsNetwork = true,
            .HasOwners = false,
            .KeepsNames = false,
            .ReplacesOpenFiles = false,
            .TellsOfOpenFiles = false,
            .TakesAnyPart = true } },
    { "nfs nfs4", { .IsNetwork = true, .LooksUpNames = false, .LocksFolders = false, .TakesAnyPart = true } },
    { "9p ceph", { .IsNetwork = true, .LooksUpNames = false } },
    // And encrypted or joined folders
    { "virtiofs fuse.sshfs fuse.gocryptfs fuse.cryfs fuse.encfs fuse.mergerfs fuse.bindfs",
        { .IsNetwork = true, .NumbersLast = false } },
    // GNOME's file manager, and its WebDAV places, as of Nextcloud
    { "fuse.gvfsd-fuse",
        { .IsNetwork = true,
            .IsOfDesktop = true,
            .HasOwners = false,
            .NumbersLast = false,
            .KeepsNames = false,
            .ReplacesOpenFiles = false,
            .Truth = TDrive::Forced } },
    { "gvfsd-dav",
        { .IsNetwork = true,
            .IsOfDesktop = true,
            .HasOwners = false,
            .NumbersLast = false,
            .LetsSystemRename = false,
            .Truth = TDrive::Forced } },
    // KDE's file manager
    { "fuse.kio-fuse",
        { .IsNetwork = true,
            .IsOfDesktop = true,
            .HasOwners = false,
            .NumbersLast = false,
            .KeepsNames = false,
            .ReplacesOpenFiles = false,
            .TakesAnyPart = true,
            .Truth = TDrive::Read } },
    // Clouds and other programs, which may write late
    { "fuse davfs", { .IsNetwork = true, .HasOwners = false, .NumbersLast = false, .WritesAtOnce = false } },
};

// GNOME has all its places in one folder: "gvfs/dav:host=cloud,ssl=true".
bool IsWebDav(int descriptor)
{
    return PathOf(descriptor).contains("/gvfs/dav:");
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
        if (line.startsWith(id))
            return line.mid(line.indexOf(" - ") + 3).split(' ').first();
    return "fuse";
}

QByteArray TypeOf(int descriptor)
{
    constexpr quint32 NtfsMagic = 0x5346544e, Ntfs3Magic = 0x7366746e; // which the system's headers don't name
    struct statfs volume = {};
    fstatfs(descriptor, &volume);
    switch (quint32(volume.f_type)) {
    case MSDOS_SUPER_MAGIC:
        return "vfat";
    case EXFAT_SUPER_MAGIC:
        return "exfat";
    case ISOFS_SUPER_MAGIC:
        return "iso9660";
    case UDF_SUPER_MAGIC:
        return "udf";
    case NtfsMagic:
        return "ntfs";
    case Ntfs3Magic:
        return "ntfs3";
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

// A network drive takes as long to tell its kind as to tell of a file, and is asked for it several times for each star.
// What it has told counts until anything is mounted or taken away.
class TKnownTypes
{
public:
    QByteArray Of(int descriptor)
    {
        struct statx facts = {};
        statx(descriptor, "", AT_EMPTY_PATH | AT_STATX_DONT_SYNC, STATX_MNT_ID, &facts);
        if (const QByteArray type = Find(facts.stx_mnt_id); !type.isEmpty())
            return type;
        const QByteArray type = TypeOf(descriptor);
        const std::lock_guard lock(fLock);
        if (!type.isEmpty() && (facts.stx_mask & STATX_MNT_ID)) // else a disk, or a drive that has just gone away
            fTypes[facts.stx_mnt_id] = type;
        return type;
    }

private:
    QByteArray Find(quint64 mount)
    {
        const std::lock_guard lock(fLock);
        const auto found = fTypes.find(mount);
        if (found == fTypes.end()) // as disks
            return {};
        struct pollfd mounts = { fMounts, POLLPRI, 0 };
        if (fMounts >= 0 && poll(&mounts, 1, 0) == 0)
            return found->second;
        fTypes.clear();
        return {};
    }

    std::mutex fLock;
    std::map<quint64, QByteArray> fTypes; // by the number of the mount
    const int fMounts = open("/proc/self/mountinfo", O_RDONLY | O_CLOEXEC);
};

} // namespace

const TDrive& DriveOfType(const QByteArray& type)
{
    const auto find = [](const QByteArray& name) {
        return std::ranges::find_if(
            Rows, [&name](const TRow& row) { return QByteArray(row.Types).split(' ').contains(name); });
    };
    const auto* row = find(type);
    if (row == std::end(Rows))
        row = find(type.startsWith("fuse.") ? "fuse" : "");
    return row->Drive;
}

const TDrive& DriveOf(int descriptor)
{
    static auto* const types = new TKnownTypes; // never deleted, since files may be saved to the very end
    const QByteArray type = types->Of(descriptor);
    return DriveOfType(type == "fuse.gvfsd-fuse" && IsWebDav(descriptor) ? "gvfsd-dav" : type);
}

bool ServerAnswers(int folder)
{
    return DriveOf(folder).Truth != TDrive::Read || faccessat(folder, ".is-anybody-there", F_OK, 0) == 0
        || errno == ENOENT;
}

bool ServerCameBack(int folder)
{
    constexpr std::chrono::seconds Longest(30);
    constexpr std::chrono::milliseconds Pause(200);
    const TWorker* const worker = TWorker::OfThisThread();
    if (!worker || ServerAnswers(folder))
        return false;
    for (const QDeadlineTimer end(Longest); !end.hasExpired() && !worker->Stopped(); std::this_thread::sleep_for(Pause))
        if (ServerAnswers(folder))
            return true;
    return false;
}

QString WhyFailed(const QString& path, int error)
{
    const auto isInCloud = [&path] {
        return !DriveOf(TOpenFolder(QFile::encodeName(QFileInfo(path).path())).Handle()).WritesAtOnce;
    };
    return error == EIO && isInCloud() ? QObject::tr(
               "Its server refuses that or doesn't answer. If others have changed or deleted it, it works again in "
               "some minutes")
                                       : qt_error_string(error);
}
