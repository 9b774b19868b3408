#include "controls/commands/FollowedFiles.h"

#include "controls/commands/MovedFiles.h"
#include "controls/commands/Translate.h"
#include "imaging/io/metadata/SeenPictures.h"
#include "platform/Aside.h"
#include "platform/BriefWork.h"
#include "platform/Drives.h"
#include "platform/MovingFiles.h"
#include "platform/OpenFolder.h"

#include <QFile>
#include <QThread>

#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

QList<TFile> Identified(QList<TFile> files)
{
    const auto identify = [files] {
        QList<TFile> known = files;
        for (TFile& file : known)
            if (!file.Id.Exists())
                file = IEFileAt(file.Path);
        return known;
    };
    if (std::ranges::all_of(files, [](const TFile& file) { return file.Id.Exists(); }))
        return files;
    if (QThread::currentThread() != MovedFiles().thread())
        return identify();
    return RunBriefly(MovedFiles(), identify, [](const QList<TFile>&) {}).value_or(files);
}

QList<TFile> NamesOnly(const QStringList& paths)
{
    QList<TFile> files;
    for (const QString& path : paths)
        files += { path, {} };
    return files;
}

// A cloud remembers for minutes what others have deleted or made smaller there, and Linux what it has read of that.
bool IsOutdatedInCloud(const QString& path)
{
    const int file = open(QFile::encodeName(path).constData(), O_RDONLY | O_NONBLOCK | O_DIRECT | O_CLOEXEC);
    char last;
    struct stat facts;
    const bool isOutdated = fstat(file, &facts) == 0 && !DriveOf(file).WritesAtOnce
        && pread(file, &last, 1, std::max<off_t>(0, facts.st_size - 1)) < 0;
    close(file);
    return isOutdated;
}

} // namespace

TFollowedFiles::TFollowedFiles(const QStringList& paths)
    : TFollowedFiles(NamesOnly(paths))
{ }

TFollowedFiles::TFollowedFiles(const QList<TFile>& files)
    : fFiles(Identified(files))
    , fMoves(MovedFiles().Count())
{
    for (const TFile& file : files)
        fGiven += file.Path;
}

TFollowedFiles TFollowedFiles::Only(const QSet<QString>& given) const
{
    TFollowedFiles some = *this;
    some.fGiven.clear();
    some.fFiles.clear();
    for (qsizetype i = 0; i < fGiven.size(); ++i)
        if (given.contains(fGiven[i])) {
            some.fGiven += fGiven[i];
            some.fFiles += fFiles[i];
        }
    return some;
}

QStringList TFollowedFiles::Names() const
{
    QStringList names = fGiven;
    const QList<TFile> now = NewFiles(fFiles, MovedFiles().Since(fMoves));
    for (qsizetype i = 0; i < names.size(); ++i)
        if (!now[i].Path.isEmpty())
            names[i] = now[i].Path;
    return names;
}

QString TFollowedFiles::Name(qsizetype index) const
{
    const QString now = NewFiles({ fFiles[index] }, MovedFiles().Since(fMoves)).constFirst().Path;
    return now.isEmpty() ? fGiven[index] : now;
}

TFile TFollowedFiles::File(qsizetype index) const
{
    const TFile& file = fFiles[index];
    if (!file.Id.Exists()) // who uses one that never was there finds out why
        return file;
    if (file.IsThere())
        return IEHoldsWhatWasSeen(file) ? file : TFile();
    const TFile now = LastKnown(index);
    return IEIsStillThere(now) ? now : TFile();
}

TFile TFollowedFiles::LastKnown(qsizetype index) const
{
    return NewFile(fFiles[index], MovedFiles().Since(fMoves));
}

TFile TFollowedFiles::FileOrNewVersion(qsizetype index) const
{
    const TFile file = File(index);
    if (!file.Path.isEmpty())
        return file;
    constexpr std::chrono::seconds WhileItIsWritten(2); // it gets the name at its end
    const TFile known = LastKnown(index), now = IEFileAt(known.Path);
    // Where nobody knows when a file was made, as on network drives, this may be any other.
    const bool isNewer = std::chrono::nanoseconds(now.Id.Created) > (fTime - WhileItIsWritten).time_since_epoch();
    return now.Id.Exists() && !now.Id.IsFolder && isNewer && !IEIsAnotherPicture(known) ? now : TFile();
}

QString TFollowedFiles::Write(qsizetype index, const std::function<QString(const TFile& file)>& write) const
{
    constexpr int MostTimes = 10; // there may be no end to its changes
    QString reason;
    for (int times = 0; times < MostTimes; ++times) {
        TFile file = File(index);
        if (file.Path.isEmpty())
            file = FileOrNewVersion(index);
        if (file.Path.isEmpty()) {
            if (reason.isEmpty()) // else its drive may have gone away
                reason = WhyMissing(fGiven[index]);
            if (AwaitReplaced(Name(index)))
                continue;
            break;
        }
        const TFileStamp before = IEStampOfFile(file.Path);
        reason = write(file);
        if (reason.isEmpty())
            break;
        const TOpenFolder folder(QFile::encodeName(file.Path.section(u'/', 0, -2)));
        if (IEDriveCameBack() || (folder.IsOpen() && ServerCameBack(folder.Handle())))
            continue;
        close(OpenToAsk(AT_FDCWD, QFile::encodeName(file.Path))); // else network drives tell what was so before
        if (file.IsThere() && IEStampOfFile(file.Path) == before)
            break;
    }
    if (reason.isEmpty())
        return {};
    const QString path = Name(index);
    return WhyAside(path).isEmpty() && IsOutdatedInCloud(path) ? WhyFailed(path, EIO) : reason;
}

QList<TFile> TFollowedFiles::Files() const
{
    QList<TFile> files = NewFiles(fFiles, MovedFiles().Since(fMoves));
    for (qsizetype i = 0; i < files.size(); ++i)
        if (fFiles[i].IsThere())
            files[i] = fFiles[i];
        else if (!IEIsStillThere(files[i]))
            files[i] = {};
    return files;
}

QStringList TFollowedFiles::Paths() const
{
    const auto find = [files = *this] {
        QStringList paths;
        for (const TFile& file : files.Files())
            if (!file.Path.isEmpty())
                paths += file.Path;
        return paths;
    };
    if (QThread::currentThread() != MovedFiles().thread())
        return find();
    return RunBriefly(MovedFiles(), find, [](const QStringList&) {}).value_or(fGiven);
}

QString WhyMissing(const QString& given)
{
    if (const QString aside = WhyAside(given); !aside.isEmpty())
        return aside;
    const auto isUnreachable = [&given] {
        struct stat facts;
        const QByteArray path = QFile::encodeName(given);
        return (lstat(path.constData(), &facts) != 0 && errno != ENOENT)
            || lstat(path.first(path.lastIndexOf('/') + 1).constData(), &facts) != 0;
    };
    return IEIdOfFile(given).Exists()                 ? tr("It has changed, or another file has its name now.")
        : given.contains(QChar::ReplacementCharacter) ? tr("The name is not valid UTF-8. Rename the file first.")
        : isUnreachable()                             ? tr("Its folder is gone, or can't be read at the moment.")
                                                      : tr("There is no such file.");
}
