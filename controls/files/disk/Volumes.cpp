#include "controls/files/disk/Volumes.h"

#include <QFile>
#include <QSocketNotifier>

namespace {

const QString MountsFile = QStringLiteral("/proc/self/mountinfo");

// Blanks and the like are written as \040.
QString Unescape(const QByteArray& text)
{
    QByteArray result;
    for (qsizetype i = 0; i < text.size(); ++i) {
        bool isNumber = false;
        int code = text[i] == '\\' ? text.mid(i + 1, 3).toInt(&isNumber, 8) : 0;
        result += isNumber ? char(code) : text[i];
        i += isNumber ? 3 : 0;
    }
    return QFile::decodeName(result);
}

bool IsNetwork(const QByteArray& type)
{
    static const QByteArrayList types = { "nfs", "nfs4", "cifs", "smb3", "9p", "virtiofs", "fuse.sshfs", "fuse.rclone",
        "davfs", "ceph" };
    return types.contains(type);
}

bool HoldsFilesOfUsers(const QString& path, const QByteArray& type, const QByteArray& device)
{
    for (const char* system : { "/boot", "/snap/", "/var/", "/usr/", "/etc/", "/proc/", "/sys/", "/dev/", "/run/" })
        if (path.startsWith(QLatin1String(system)) && !path.startsWith(QLatin1String("/run/media/")))
            return false;
    return IsNetwork(type) || (device.startsWith("/dev/") && type != "squashfs");
}

} // namespace

// A line: id, parent, device number, root, place, options, optional fields, "-", type, device, options.
std::vector<TVolume> ParseMounts(const QByteArray& mountinfo)
{
    const QString hardDisk = QStringLiteral("drive-harddisk");
    // Always there, though the system doesn't list it inside every container.
    std::vector<TVolume> volumes = { { QStringLiteral("/"), QObject::tr("File System"), hardDisk, false, false } };
    const QByteArrayList lines = mountinfo.split('\n');
    for (const QByteArray& line : lines) {
        QByteArrayList fields = line.split(' ');
        qsizetype dash = fields.indexOf("-");
        if (dash < 6 || fields.size() < dash + 3)
            continue;
        QString path = Unescape(fields[4]);
        if (!HoldsFilesOfUsers(path, fields[dash + 1], fields[dash + 2]))
            continue;
        bool removable = path.startsWith(QLatin1String("/media/")) || path.startsWith(QLatin1String("/run/media/"));
        TVolume volume { path, path.mid(path.lastIndexOf(QLatin1Char('/')) + 1),
            removable ? QStringLiteral("drive-removable-media") : hardDisk, removable, IsNetwork(fields[dash + 1]) };
        auto same = [&](const TVolume& one) { return one.Path == path; };
        if (std::none_of(volumes.begin(), volumes.end(), same)) // one may be mounted over another
            volumes.push_back(volume);
    }
    std::sort(volumes.begin(), volumes.end(), [](const TVolume& a, const TVolume& b) { return a.Path < b.Path; });
    return volumes;
}

TVolume VolumeOf(const std::vector<TVolume>& volumes, const QString& path)
{
    TVolume innermost;
    for (const TVolume& volume : volumes) {
        QString prefix = volume.Path.endsWith(QLatin1Char('/')) ? volume.Path : volume.Path + QLatin1Char('/');
        if ((path + QLatin1Char('/')).startsWith(prefix) && volume.Path.size() > innermost.Path.size())
            innermost = volume;
    }
    return innermost;
}

std::vector<TVolume> MountedVolumes()
{
    QFile mounts(MountsFile);
    return ParseMounts(mounts.open(QIODevice::ReadOnly) ? mounts.readAll() : QByteArray());
}

// The system marks the file as exceptional when something was mounted or taken away.
TVolumeWatch::TVolumeWatch(QObject* parent)
    : QObject(parent)
    , fMounts(MountsFile)
{
    if (!fMounts.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        return;
    auto* notifier = new QSocketNotifier(fMounts.handle(), QSocketNotifier::Exception, this);
    connect(notifier, &QSocketNotifier::activated, this, &TVolumeWatch::Changed);
}
