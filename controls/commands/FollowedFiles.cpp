#include "controls/commands/FollowedFiles.h"

#include "controls/commands/MovedFiles.h"
#include "controls/commands/Translate.h"
#include "controls/files/disk/FileChanges.h"
#include "imaging/io/metadata/StoredImage.h"
#include "platform/BriefWork.h"
#include "platform/OpenFolder.h"

#include <QFile>
#include <QRegularExpression>
#include <QScopeGuard>
#include <QThread>

#include <fcntl.h>
#include <sys/resource.h>
#include <unistd.h>

namespace {

// Libraries may need the low numbers. -1 where the system allows no more: the file is then only known under its name.
int HoldOpen(const QString& path)
{
    constexpr int FirstNumber = 1024;
    [[maybe_unused]] static const bool allowsMany = [] {
        rlimit handles = {};
        getrlimit(RLIMIT_NOFILE, &handles);
        handles.rlim_cur = handles.rlim_max;
        return setrlimit(RLIMIT_NOFILE, &handles) == 0;
    }();
    const int file = open(QFile::encodeName(path).constData(), O_PATH | O_NOFOLLOW | O_CLOEXEC);
    const int held = file < 0 ? -1 : fcntl(file, F_DUPFD_CLOEXEC, FirstNumber);
    if (file >= 0)
        close(file);
    return held;
}

// Also where an earlier command has saved it anew since.
QString PathOfHeld(int file)
{
    const QString path = file < 0 ? QString() : QFile::symLinkTarget(QFile::decodeName(PathOfHandle(file)));
    constexpr QLatin1String Replaced(" (deleted)"); // as the system tells it
    return path.endsWith(Replaced) && !QFile::exists(path) ? path.chopped(Replaced.size()) : path;
}

bool IsTrash(const QString& path)
{
    static const QRegularExpression trash(QStringLiteral("/(Trash|\\.Trash/\\d+|\\.Trash-\\d+)/files/"));
    return path.contains(trash);
}

} // namespace

struct TFollowedFiles::TState
{
    struct THeld
    {
        TFile File;
        int Handle = -1;
    };

    // What was deleted while it was held goes only now, which may keep the disk busy.
    ~TState()
    {
        const auto end = [files = std::move(Files)] {
            for (const THeld& held : files)
                if (held.Handle >= 0)
                    close(held.Handle);
        };
        TBackgroundWork work;
        work.Patience = 0;
        if (QThread::currentThread() == MovedFiles().thread())
            work.Start([end](TWorker&) { end(); });
        else
            end();
    }

    void Hold()
    {
        const std::lock_guard lock(Lock);
        for (THeld& held : Files) {
            held.Handle = HoldOpen(held.File.Path);
            if (!held.File.Id.Exists())
                held.File.Id = held.Handle < 0 ? IEIdOfFile(held.File.Path) : IEIdOfFile(held.Handle);
        }
        IsHeld = true;
    }

    void LetGo(size_t index)
    {
        const TFile now = Find(index);
        std::unique_lock lock(Lock);
        auto& [file, handle] = Files[index];
        if (!now.Path.isEmpty())
            file = now;
        const int held = std::exchange(handle, -1);
        lock.unlock(); // others look for theirs meanwhile
        if (held >= 0)
            close(held);
    }

    TFile Find(size_t index)
    {
        const std::lock_guard lock(Lock);
        const auto& [given, handle] = Files[index];
        if (IsHeld && !given.Id.Exists()) // nothing had the name: who uses it will find out why, unless it is taken now
            return given.IsThere() ? TFile() : given;
        if (given.IsThere())
            return given;
        TFile now { PathOfHeld(handle), given.Id };
        for (QString before; !now.IsThere() && now.Path != before;) // it may have another name since the system told
            before = std::exchange(now.Path, PathOfHeld(handle));
        if (!now.IsThere()) // it is on another volume, or was saved anew and then renamed
            now = NewFile(given, MovedFiles().Since(MovesBefore));
        const bool isBackup = IsBackupName(now.Path, given.Path) && IEIdOfFile(given.Path).Exists(); // of a new version
        return now.IsThere() && !IsTrash(now.Path) && !isBackup ? now : TFile();
    }

    // Also where another program has saved it anew under its name, with other metadata.
    TFile FindPicture(size_t index)
    {
        const TFile file = Find(index), now = IEFileAt(Given[qsizetype(index)]);
        if (!file.Path.isEmpty() || !now.Id.Exists())
            return file;
        const std::lock_guard lock(Lock);
        QFile before(QFile::decodeName(PathOfHandle(Files[index].Handle))), after(now.Path);
        const QByteArray image = StoredImageOf(before);
        return !image.isEmpty() && StoredImageOf(after) == image ? now : TFile();
    }

    QStringList Given;
    TClock::time_point Chosen;
    const qint64 MovesBefore = MovedFiles().Count();
    std::mutex Lock;
    std::vector<THeld> Files;
    bool IsHeld = false;
};

TFollowedFiles::TFollowedFiles(const QStringList& paths)
    : TFollowedFiles([&] {
        QList<TFile> files;
        for (const QString& path : paths)
            files += { path, {} };
        return files;
    }())
{ }

TFollowedFiles::TFollowedFiles(const QList<TFile>& files, TClock::time_point chosen)
    : fState(std::make_shared<TState>())
{
    fState->Chosen = chosen;
    fState->Given.reserve(files.size());
    fState->Files.reserve(size_t(files.size()));
    for (const TFile& file : files) {
        fState->Given += file.Path;
        fState->Files.push_back({ file });
    }
    const auto hold = [state = fState] { state->Hold(); };
    if (QThread::currentThread() != MovedFiles().thread())
        hold();
    else // the command's own question may take its moment as well
        (void)RunBriefly(
            MovedFiles(), [hold] { return hold(), true; }, [](bool) {}, 50);
}

const QStringList& TFollowedFiles::Given() const
{
    return fState->Given;
}

TFile TFollowedFiles::File(qsizetype index) const
{
    return fState->Find(size_t(index));
}

TFile TFollowedFiles::FileOrNewVersion(qsizetype index) const
{
    const TFile file = File(index);
    if (!file.Path.isEmpty())
        return file;
    const TFile now = IEFileAt(Given()[index]);
    const bool isNewer =
        now.Id.Created == 0 || std::chrono::nanoseconds(now.Id.Created) > fState->Chosen.time_since_epoch();
    return now.Id.Exists() && !now.Id.IsFolder && isNewer ? now : TFile();
}

bool TFollowedFiles::IsInTrash(qsizetype index) const
{
    const std::lock_guard lock(fState->Lock);
    return IsTrash(PathOfHeld(fState->Files[size_t(index)].Handle));
}

QString TFollowedFiles::Work(qsizetype index, const std::function<QString(const TFile& file)>& work) const
{
    const auto end = qScopeGuard([&] { LetGo(index); });
    const TFile file = File(index);
    return file.Path.isEmpty() ? WhyMissing(Given()[index]) : work(file);
}

QString TFollowedFiles::Write(qsizetype index, const std::function<QString(const TFile& file)>& write) const
{
    constexpr int MostTimes = 10; // there may be no end to its changes
    const auto end = qScopeGuard([&] { LetGo(index); });
    TFile file = fState->FindPicture(size_t(index));
    QString reason = file.Path.isEmpty() ? WhyMissing(Given()[index]) : QString();
    for (int times = 0; times < MostTimes && !file.Path.isEmpty(); ++times) {
        const TFileStamp before = IEStampOfFile(file.Path);
        reason = write(file);
        const TFile now = fState->FindPicture(size_t(index));
        if (reason.isEmpty() || (now.Path == file.Path && IEStampOfFile(now.Path) == before))
            break;
        file = now;
    }
    return reason;
}

void TFollowedFiles::LetGo(qsizetype index) const
{
    fState->LetGo(size_t(index));
}

QStringList TFollowedFiles::Paths() const
{
    const auto find = [state = fState] {
        QStringList paths;
        for (size_t i = 0; i < state->Files.size(); ++i)
            if (const QString path = state->Find(i).Path; !path.isEmpty())
                paths += path;
        return paths;
    };
    if (QThread::currentThread() != MovedFiles().thread())
        return find();
    return RunBriefly(MovedFiles(), find, [](const QStringList&) {}).value_or(Given());
}

QString WhyMissing(const QString& given)
{
    return IEIdOfFile(given).Exists()                 ? tr("Another file has its name now.")
        : given.contains(QChar::ReplacementCharacter) ? tr("The name is not valid UTF-8. Rename the file first.")
                                                      : tr("There is no such file.");
}
