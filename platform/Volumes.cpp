#include "platform/Volumes.h"

#include "platform/BackgroundWork.h"
#include "platform/Drives.h"
#include "platform/Failure.h"
#include "platform/OpenFolder.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QDir>
#include <QFileInfo>
#include <QSocketNotifier>
#include <QStandardPaths>
#include <QThread>
#include <QUrl>

#include <climits>
#include <dirent.h>
#include <fcntl.h>
#include <sys/statvfs.h>
#include <unistd.h>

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

bool HoldsFilesOfUsers(const QString& path, const QByteArray& type, const QByteArray& device)
{
    for (const char* system : { "/boot", "/snap/", "/var/", "/usr/", "/etc/", "/proc/", "/sys/", "/dev/", "/run/" })
        if (path.startsWith(QLatin1String(system)) && !path.startsWith(QLatin1String("/run/media/")))
            return false;
    if (path.contains(QLatin1String("/."))) // programs keep parts of themselves there
        return false;
    return DriveOfType(type).IsNetwork || (device.startsWith("/dev/") && type != "squashfs");
}

// GNOME names a place "smb-share:server=nas,share=photos", KDE "smb/nas/photos", or "sftp/nas" where there are no
// shares.
bool IsOfGnome(const QString& place)
{
    return place.section('/', 0, 0).contains(':');
}

QString PlaceOf(const QString& pathInMount)
{
    return pathInMount.section('/', 0, IsOfGnome(pathInMount) ? 0 : pathInMount.startsWith("smb/") ? 2 : 1);
}

TVolume PlaceOfDesktop(const QString& mount, const QString& place)
{
    QStringList values = IsOfGnome(place) ? QStringList() : place.split('/').mid(place.contains('/'));
    for (const QString& field : IsOfGnome(place) ? place.section(':', 1).split(',') : QStringList())
        if (!field.startsWith("ssl=")) // true or false
            values += QUrl::fromPercentEncoding(field.section('=', 1).toUtf8());
    return { mount + '/' + place, values.join(" - "), "folder-remote", false, true, true };
}

QStringList ReadNames(const QString& path)
{
    QStringList names;
    const std::unique_ptr<DIR, int (*)(DIR*)> folder(opendir(QFile::encodeName(path).constData()), closedir);
    while (const dirent* item = folder ? readdir(folder.get()) : nullptr)
        if (item->d_name[0] != '.')
            names += QFile::decodeName(item->d_name);
    names.sort();
    return names;
}

// Of KDE's only the servers: which shares they have, they would have to be asked.
QStringList ReadPlaces(const QString& mount)
{
    QStringList places;
    for (const QString& name : ReadNames(mount))
        if (IsOfGnome(name))
            places += name;
        else
            for (const QString& server : ReadNames(mount + '/' + name))
                places += name + '/' + server;
    return places;
}

constexpr int Patience = 2000, AnswerCounts = 200; // milliseconds

// As they were when they could be read last: while somebody waits for one place, the system lets nobody read the list.
const QStringList& PlacesOfDesktop(const QString& mount)
{
    struct TPlaces
    {
        QStringList Names;
        TBackgroundWork Reading;
    };
    static auto* const known = new std::map<QString, TPlaces>; // one may be read until the program ends
    TPlaces& places = (*known)[mount];
    if (places.Reading.Finish(0)) {
        places.Reading.Start([mount](TWorker&) { return ReadPlaces(mount); },
            [&places](QStringList&& names) { places.Names = std::move(names); });
        places.Reading.Finish(Patience);
    }
    return places.Names;
}

} // namespace

// A line: id, parent, device number, root, place, options, optional fields, "-", type, device, options.
std::vector<TVolume> ParseMounts(const QByteArray& mountinfo, bool alsoOfSystem)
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
        const TDrive& drive = DriveOfType(fields[dash + 1]);
        if (!alsoOfSystem && !drive.IsOfDesktop && !HoldsFilesOfUsers(path, fields[dash + 1], fields[dash + 2]))
            continue;
        bool removable = path.startsWith(QLatin1String("/media/")) || path.startsWith(QLatin1String("/run/media/"));
        TVolume volume { path, path.mid(path.lastIndexOf(QLatin1Char('/')) + 1),
            removable ? QStringLiteral("drive-removable-media") : hardDisk, removable, drive.IsNetwork,
            drive.IsOfDesktop };
        auto same = [&](const TVolume& one) { return one.Path == path; };
        if (std::none_of(volumes.begin(), volumes.end(), same)) // one may be mounted over another
            volumes.push_back(volume);
    }
    std::sort(volumes.begin(), volumes.end(), [](const TVolume& a, const TVolume& b) { return a.Path < b.Path; });
    return volumes;
}

static QByteArray ReadMounts()
{
    QFile mounts(MountsFile);
    return mounts.open(QIODevice::ReadOnly) ? mounts.readAll() : QByteArray();
}

std::vector<TVolume> ListedVolumes()
{
    return ParseMounts(ReadMounts());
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

QString FollowLinks(const std::vector<TVolume>& volumes, QString path)
{
    constexpr int Most = 40; // as the system allows
    int links = 0;
    for (qsizetype end = 0; end >= 0 && links < Most;) {
        end = path.indexOf('/', end + 1);
        const QString part = path.left(end);
        if (VolumeOf(volumes, part).IsNetwork)
            break;
        char target[PATH_MAX];
        const ssize_t length = readlink(QFile::encodeName(part).constData(), target, sizeof target);
        if (length <= 0)
            continue;
        const QString to = QFile::decodeName(QByteArray(target, length)), rest = end < 0 ? QString() : path.mid(end);
        path = QDir::cleanPath((to.startsWith('/') ? to : part.section('/', 0, -2) + '/' + to) + rest);
        end = 0;
        ++links;
    }
    return path;
}

static TVolume VolumeBehind(const std::vector<TVolume>& volumes, const QString& writtenPath)
{
    const QString path = FollowLinks(volumes, writtenPath);
    const TVolume volume = VolumeOf(volumes, path);
    const QString place = volume.IsOfDesktop ? PlaceOf(path.mid(volume.Path.size() + 1)) : QString();
    return place.isEmpty() ? volume : PlaceOfDesktop(volume.Path, place);
}

TVolume VolumeOf(const QString& path)
{
    return VolumeBehind(ListedVolumes(), path);
}

QString MountPointOf(const QString& path)
{
    const std::vector<TVolume> mounts = ParseMounts(ReadMounts(), true);
    return VolumeOf(mounts, FollowLinks(mounts, path)).Path;
}

std::vector<TVolume> MountedVolumes()
{
    std::vector<TVolume> volumes;
    for (const TVolume& volume : ListedVolumes()) {
        if (!volume.IsOfDesktop)
            volumes.push_back(volume);
        else
            for (const QString& place : PlacesOfDesktop(volume.Path))
                volumes.push_back(PlaceOfDesktop(volume.Path, place));
    }
    return volumes;
}

static bool Answers(const TVolume& volume)
{
    if (!volume.IsNetwork)
        return true;
    struct TQuestion
    {
        TBackgroundWork Work;
        QDeadlineTimer Counts; // so long its answer does, also for many files
    };
    static auto* const questions = new std::map<QString, TQuestion>; // one may be open until the program ends
    TQuestion& question = (*questions)[volume.Path];
    if (!question.Counts.hasExpired())
        return true;
    if (!question.Work.Finish(0))
        return false;
    question.Work.Start([place = QFile::encodeName(volume.Path)](TWorker&) {
        struct statvfs facts;
        statvfs(place.constData(), &facts); // which hardly any cache answers; a refusal is an answer too
        if (const TOpenFolder folder(place); folder.IsOpen())
            std::ignore = ServerAnswers(folder.Handle());
    });
    const bool answers = question.Work.Finish(Patience);
    question.Counts.setRemainingTime(answers ? AnswerCounts : 0);
    return answers;
}

bool VolumeAnswers(const QString& path)
{
    const QCoreApplication* const program = QCoreApplication::instance();
    return !program || program->thread() != QThread::currentThread() || Answers(VolumeOf(path));
}

QStringList ReachablePaths(QStringList paths)
{
    const std::vector<TVolume> volumes = ListedVolumes();
    paths.removeIf([&](const QString& path) { return !Answers(VolumeBehind(volumes, path)); });
    return paths;
}

QString NoAnswerText(const QString& path)
{
    return QObject::tr("The network volume \"%1\" doesn't answer.").arg(VolumeOf(path).Name);
}

void RequireVolume(const QString& path)
{
    if (!VolumeAnswers(path))
        Fail(NoAnswerText(path));
}

bool IsFolderThere(const QString& path)
{
    return VolumeAnswers(path) && QFileInfo(path).isDir();
}

QString FolderToBegin(const QString& wanted)
{
    const QString pictures = QStandardPaths::writableLocation(QStandardPaths::PicturesLocation);
    return wanted.isEmpty() || IsFolderThere(wanted) ? wanted : IsFolderThere(pictures) ? pictures : QDir::homePath();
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
