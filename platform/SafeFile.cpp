#include "platform/SafeFile.h"

#include "platform/Aside.h"
#include "platform/CopyRange.h"
#include "platform/Drives.h"
#include "platform/FileAttributes.h"
#include "platform/FileWriters.h"
#include "platform/FreeName.h"
#include "platform/OpenFolder.h"
#include "platform/SeekableFile.h"
#include "platform/Streams.h"
#include "platform/TemporaryFile.h"

#include <QPointer>

#include <cerrno>
#include <climits>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

thread_local bool DiskWasFull = false;

// Bytes of a name that aren't UTF-8 all become the same character in a text, which then is the name of another file.
bool StandsForAnotherName(const QString& path)
{
    const QByteArray bytes = QFile::encodeName(path);
    const QStringView name = QStringView(path).sliced(path.lastIndexOf(u'/') + 1);
    struct stat file;
    return !QStringView(path).isValidUtf16() || bytes.contains('\0')
        || (name.contains(QChar::ReplacementCharacter) && lstat(bytes.constData(), &file) != 0);
}

// A network drive isn't asked, and tells only what it has.
qint64 WrittenSize(int file)
{
    struct statx facts;
    return statx(file, "", AT_EMPTY_PATH | AT_STATX_DONT_SYNC, STATX_SIZE, &facts) == 0 ? qint64(facts.stx_size) : -1;
}

// Some network drives take a file only from its start to its end.
bool TakesAnyPart(int emptyFile)
{
    return ftruncate(emptyFile, 1) == 0 && ftruncate(emptyFile, 0) == 0;
}

class THandle
{
public:
    THandle() = default;
    ~THandle() { Take(-1); }
    THandle(const THandle&) = delete;
    THandle& operator=(const THandle&) = delete;

    int Number() const { return fNumber; } // -1: none
    void Take(int number) // instead of the one before, which is closed
    {
        if (fNumber >= 0)
            close(fNumber);
        fNumber = number;
    }

private:
    int fNumber = -1;
};

} // namespace

class TSafeFile::TWork
{
public:
    ~TWork() { fFile.close(); }

    QIODevice& Device() { return fDraft ? static_cast<QIODevice&>(*fDraft) : fFile; }
    int WriteError() const { return fDraft && fDraft->WriteError ? fDraft->WriteError : fFile.WriteError; }

    // 0 or the system's error.
    int Open(const QString& path, const TFileId& id, const std::optional<TFileStamp>& version, TTarget target)
    {
        if (StandsForAnotherName(path))
            return EILSEQ;
        if (const int error = Find(QFile::encodeName(path), id, target == Known))
            return error;
        const int known = fOld.Number();
        if (target == New && (Exists() || fIsLinked))
            return EEXIST;
        if (Exists() && !S_ISREG(fFacts.st_mode))
            return S_ISDIR(fFacts.st_mode) ? EISDIR : EINVAL;
        if (Exists() && access(PathOfHandle(known).constData(), W_OK) != 0)
            return errno;
        if (Exists() && version && IEStampFrom(fFacts) != *version)
            return ESTALE;
        const int handle = fTemporary.Create(fFolder, Exists() ? 0600 : 0666);
        if (handle < 0)
            return errno;
        if (Exists()) {
            IECopyAttributes(known, handle);
            IECopyAccess(known, fFacts, handle);
        }
        if (fTemporary.HasName() && !DriveOf(handle).TakesAnyPart && !TakesAnyPart(handle))
            fDraft = std::make_unique<TIETemporaryFileStream>();
        const bool isOpen = fFile.open(handle, QIODevice::ReadWrite, QFileDevice::AutoCloseHandle);
        return isOpen && Device().isOpen() ? 0 : EIO;
    }

    int ReadOld(QFile& file)
    {
        const int handle = Exists() ? open(PathOfHandle(fOld.Number()).constData(), O_RDONLY | O_CLOEXEC) : -1;
        if (handle < 0)
            return Exists() ? errno : ENOENT;
        fRead = &file;
        const bool isOpen = file.open(handle, QIODevice::ReadOnly, QFileDevice::AutoCloseHandle);
        return isOpen && IEMakeSeekable(file) ? 0 : EIO;
    }

    int Commit(TTarget target, TFileStamp& written)
    {
        if (fDraft && !(fDraft->Flush() && IECopyRange(*fDraft, 0, fFile, fDraft->size())))
            return WriteError() ? WriteError() : EIO;
        fFile.Flush();
        if (!fFile.WriteError && fdatasync(fFile.handle()) != 0)
            fFile.WriteError = errno;
        if (fFile.WriteError)
            return fFile.WriteError;
        const qint64 size = fDraft ? fDraft->size() : WrittenSize(fFile.handle());
        if (const int error = fTemporary.CheckArrived(fFile.handle(), size))
            return error;
        THandle made, turn;
        made.Take(open(PathOfHandle(fFile.handle()).constData(), O_PATH | O_CLOEXEC));
        const bool endsClosed = fTemporary.EndsClosed(fFile.handle());
        if (endsClosed && !Exists())
            fFile.close();
        if (Exists() && !fTemporary.HasName())
            WaitForTurn(turn);
        if (const int error = Exists() ? fTemporary.PrepareToReplace(fFile.handle()) : 0)
            return error;
        // Not earlier: seconds later a cloud has the new one, and would delete the old one before that gets its name.
        const auto isMeant = [&](const char* name) {
            if (endsClosed && name == fName)
                fFile.close();
            return LookLast(target, name);
        };
        const int error = Exists() ? fTemporary.Replace(fName, isMeant) : fTemporary.TakeName(fFile.handle(), fName);
        if (error)
            return error;
        fFile.close(); // some network drives know its time only afterwards
        if (!DriveOf(fFolder.Handle()).LetsSystemRename) // then it has got another number
            made.Take(OpenToAsk(fFolder.Handle(), fName));
        TFileId id;
        written = IEStampOfFile(made.Number(), &id);
        written.Size = size; // network drives may tell of what another computer has put there since
        IENoteWritten(written);
        if (Exists() && id.Exists()) // the drive may have gone away
            IENoteSavedAnew(fOldId, id);
        if (!DriveOf(fFolder.Handle()).IsOfDesktop) // which only lets it wait
            (void)fFolder.Sync();
        return 0;
    }

private:
    bool Exists() const { return fOld.Number() >= 0; }

    // Disks finish what several programs write in the same moment. Who comes second then finds another file. Others may
    // lock the old one for long: they aren't waited for.
    void WaitForTurn(THandle& turn) const
    {
        constexpr int Times = 100, Pause = 2000; // microseconds
        turn.Take(open(PathOfHandle(fOld.Number()).constData(), O_RDONLY | O_CLOEXEC));
        for (int i = 0; i < Times && flock(turn.Number(), LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK; ++i)
            usleep(Pause);
    }

    // Where a write to the path ends up, also when the last link leads to a file that doesn't exist yet.
    int Find(QByteArray path, const TFileId& id, bool awaitsWriters)
    {
        constexpr int MostLinks = 40;
        char target[PATH_MAX];
        for (int links = 0; links <= MostLinks; ++links) {
            const qsizetype name = path.lastIndexOf('/') + 1;
            fFolder = TOpenFolder(name ? path.first(name) : ".");
            fName = path.sliced(name);
            if (!fFolder.IsOpen())
                return errno;
            if (fName.isEmpty())
                return EISDIR;
            TLook look;
            if (awaitsWriters && !IEAwaitWriters(fFolder, fName, &look))
                return ETXTBSY;
            const int known = look.Handle >= 0 ? look.Handle : OpenToAsk(fFolder.Handle(), fName);
            if (known < 0)
                return errno == ENOENT ? 0 : errno;
            fOld.Take(known);
            fOldId = look.Id.Exists() ? look.Id : IEIdOfFile(known);
            if (links == 0 && id.Exists() && !IEIsSameFile(fOldId, id))
                return ESTALE;
            if (fstat(known, &fFacts) != 0) // another program has just replaced it on a network drive
                return errno;
            if (!S_ISLNK(fFacts.st_mode))
                return 0;
            struct stat file; // the system may refuse to follow a link that somebody else has put there
            if (fstatat(fFolder.Handle(), fName.constData(), &file, 0) != 0 && errno != ENOENT)
                return errno;
            const ssize_t length = readlinkat(known, "", target, sizeof target);
            if (length <= 0)
                return errno;
            fOld.Take(-1);
            fIsLinked = true;
            path =
                (target[0] == '/' ? QByteArray() : PathOfHandle(fFolder.Handle()) + '/') + QByteArray(target, length);
        }
        return ELOOP;
    }

    // As long as anybody has a file open, no other computer keeps back what it writes there. But network drives replace
    // an open one in two steps: they rename it, and delete it also if the second one fails.
    bool LookLast(TTarget target, const char* name) const
    {
        if (!fRead && DriveOf(fFolder.Handle()).IsNetwork)
            close(openat(fFolder.Handle(), name, O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC));
        const bool mayReplace = MayReplace(target, name);
        if (fRead)
            fRead->close();
        return mayReplace;
    }

    // Not where another program has written to the old file since, renamed it, or given its name to another one. Where
    // any version may go, so may the one that has replaced it: then it has lost a name.
    bool MayReplace(TTarget target, const char* name) const
    {
        THandle known;
        known.Take(OpenToAsk(fFolder.Handle(), name));
        const bool isKnown = fOldId.NumberLasts || IEIsSameFile(IEIdOfFile(known.Number()), fOldId);
        if (!isKnown && target != AnyVersion)
            return false; // what network drives tell below may be outdated
        struct stat now, old = {}; // asked in this order: who is replaced in between has lost its name
        const bool isFound = fstat(known.Number(), &now) == 0;
        fstat(fOld.Number(), &old); // network drives may know nothing more of one that is gone
        const bool isThere = isFound && now.st_ino == old.st_ino && now.st_dev == old.st_dev;
        if (target == AnyVersion)
            return isThere || old.st_nlink == 0 || old.st_nlink < fFacts.st_nlink;
        TFileStamp before = IEStampFrom(fFacts);
        before.File = old.st_ino; // clouds give it another number with each name
        return isThere && IEStampFrom(old) == before;
    }

    TIERememberingFile<QFile> fFile;
    std::unique_ptr<TIETemporaryFileStream> fDraft; // grows in its place where it can't be written in parts
    TOpenFolder fFolder;
    QByteArray fName;
    THandle fOld; // the one to be replaced
    TFileId fOldId; // when it was opened
    QPointer<QFile> fRead; // by which somebody reads it
    struct stat fFacts = {}; // about it
    bool fIsLinked = false;
    TTemporaryFile fTemporary;
};

TSafeFile::TSafeFile(const QString& path, TTarget target)
    : fPath(path)
    , fTarget(target)
{ }

TSafeFile::TSafeFile(const TFile& file)
    : fPath(file.Path)
    , fId(file.Id)
{ }

TSafeFile::TSafeFile(const QString& path, const std::optional<TFileStamp>& version, TTarget target)
    : fPath(path)
    , fTarget(target)
    , fVersion(version)
{ }

TSafeFile::~TSafeFile() = default;

QString TSafeFile::Sentence(int systemError, bool isName) const
{
    const QString aside = WhyAside(fPath);
    const QString reason = !aside.isEmpty() ? aside
        : systemError == EILSEQ             ? QStringLiteral("Its name is not valid UTF-8. Rename the file first.")
        : systemError == ESTALE             ? QStringLiteral("Another program has changed it in the meantime.")
        : systemError == ETXTBSY            ? QString(StillWritten)
        : isName                            ? WhyNotNamed(fPath, systemError)
                                            : WhyFailed(fPath, systemError);
    return QStringLiteral("Can't write %1: %2").arg(fPath, reason);
}

QString TSafeFile::Error() const
{
    return fWork && fWork->WriteError() ? Sentence(fWork->WriteError()) : fError;
}

bool TSafeFile::Fail(int systemError, bool isName)
{
    IENoteWriteError(systemError);
    fWork.reset();
    fError = Sentence(systemError, isName);
    return false;
}

bool TSafeFile::Open()
{
    fError.clear();
    fWork = std::make_unique<TWork>();
    const int error = fWork->Open(fPath, fId, fVersion, fTarget);
    return error ? Fail(error) : true;
}

QIODevice& TSafeFile::Device()
{
    Q_ASSERT(fWork);
    return fWork->Device();
}

bool TSafeFile::ReadOld(QFile& file)
{
    if (const int error = fWork ? fWork->ReadOld(file) : EBADF)
        return Fail(error);
    return true;
}

bool TSafeFile::Commit()
{
    if (!fWork)
        return false;
    if (const int error = fWork->Commit(fTarget, fWritten))
        return Fail(error, true);
    fWork.reset();
    return true;
}

void IENoteWriteError(int systemError)
{
    DiskWasFull |= systemError == ENOSPC || systemError == EDQUOT;
}

bool IEDiskWasFull()
{
    return std::exchange(DiskWasFull, false);
}

bool IEReplaceFile(const QString& path, QByteArrayView content, QString* error)
{
    TSafeFile file(path, TSafeFile::AnyVersion);
    const auto write = [&] {
        return file.Open() && file.Device().write(content.data(), content.size()) == content.size() && file.Commit();
    };
    const bool isReplaced = write() || write(); // another program may just have made the file
    if (error)
        *error = file.Error();
    return isReplaced;
}
