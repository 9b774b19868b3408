#include "platform/SafeFile.h"

#include <QFile>
#include <QRandomGenerator>

#include <cerrno>
#include <climits>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <system_error>
#include <unistd.h>

namespace {

// Remembers a failed write even when later ones succeed.
class TRememberingFile : public QFile
{
public:
    int WriteError = 0;

    bool seek(qint64 position) override { return Check(QFile::seek(position)); }
    bool Flush() { return Check(flush()); }

protected:
    qint64 readData(char* data, qint64 size) override
    {
        Flush();
        return QFile::readData(data, size);
    }
    qint64 writeData(const char* data, qint64 size) override
    {
        const qint64 written = QFile::writeData(data, size);
        Check(written == size);
        return written;
    }

private:
    bool Check(bool succeeded)
    {
        if (!succeeded && !WriteError)
            WriteError = errno ? errno : EIO;
        return succeeded;
    }
};

constexpr auto AccessList = "system.posix_acl_access";

// Where a write to the path ends up, also when the last link leads to a file that doesn't exist yet. Only the system
// knows where ".." leads behind a linked folder, so no path is shortened as a text. 0 or the system's error.
int FollowLinks(QByteArray& path)
{
    constexpr int MostLinks = 40;
    char buffer[PATH_MAX];
    for (int links = 0; links <= MostLinks; ++links) {
        const qsizetype name = path.lastIndexOf('/') + 1;
        if (!realpath(name ? path.first(name).constData() : ".", buffer))
            return errno;
        const QByteArray folder = QByteArray(buffer) + '/';
        path = folder + path.sliced(name);
        const ssize_t length = readlink(path.constData(), buffer, sizeof buffer);
        if (length <= 0)
            return errno == EINVAL || errno == ENOENT ? 0 : errno;
        path = (buffer[0] == '/' ? QByteArray() : folder) + QByteArray(buffer, length);
    }
    return ELOOP;
}

// Bytes of a name that aren't UTF-8 all become the same character in a text, which then is the name of another file.
bool StandsForAnotherName(const QString& path)
{
    const QByteArray bytes = QFile::encodeName(path);
    const QStringView name = QStringView(path).sliced(path.lastIndexOf(u'/') + 1);
    struct stat file;
    return !QStringView(path).isValidUtf16() || bytes.contains('\0')
        || (name.contains(QChar::ReplacementCharacter) && lstat(bytes.constData(), &file) != 0);
}

bool CopyAttribute(const QByteArray& from, int to, const char* name)
{
    const ssize_t size = getxattr(from.constData(), name, nullptr, 0);
    QByteArray value(std::max<ssize_t>(size, 0), 0);
    return size >= 0 && getxattr(from.constData(), name, value.data(), size) == size
        && fsetxattr(to, name, value.constData(), size, 0) == 0;
}

// The tags that desktops keep with a file. Not every file system has them all.
void CopyAttributes(const QByteArray& from, int to)
{
    QByteArray names(listxattr(from.constData(), nullptr, 0) + 1, 0);
    names.truncate(listxattr(from.constData(), names.data(), names.size()));
    for (const QByteArray& name : names.split('\0'))
        if (!name.isEmpty() && name != AccessList)
            CopyAttribute(from, to, name.constData());
}

// What can't be kept is narrowed: nobody may do more with the new file than with the old one.
void CopyAccess(const QByteArray& from, const struct stat& old, int to)
{
    if (fchown(to, old.st_uid, old.st_gid) != 0)
        (void)!fchown(to, uid_t(-1), old.st_gid);
    struct stat now;
    const bool isKnown = fstat(to, &now) == 0;
    const bool keepsGroup = isKnown && now.st_gid == old.st_gid;
    mode_t mode = old.st_mode & 07777;
    if (!keepsGroup || now.st_uid != old.st_uid)
        mode &= 0777;
    if (!keepsGroup) { // the members of either group become others, and others members
        const mode_t both = mode >> 3 & mode & 07;
        mode = (mode & 0700) | both << 3 | both;
    }
    fremovexattr(to, AccessList); // the one that the folder gives to new files
    const bool hadList = getxattr(from.constData(), AccessList, nullptr, 0) > 0;
    const bool keepsList =
        hadList ? keepsGroup && CopyAttribute(from, to, AccessList) : fgetxattr(to, AccessList, nullptr, 0) <= 0;
    fchmod(to, keepsList ? mode : mode & 0700);
}

// So that the new name outlasts a power cut. The file is replaced whether that works or not.
void SyncFolder(const QByteArray& folder)
{
    const int handle = open(folder.constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (handle < 0)
        return;
    fsync(handle);
    close(handle);
}

} // namespace

class TSafeFile::TTarget
{
public:
    TRememberingFile File;

    ~TTarget()
    {
        File.close();
        if (!fTemporaryName.isEmpty())
            unlink(fTemporaryName.constData());
    }

    // 0 or the system's error.
    int Open(const QString& path)
    {
        if (StandsForAnotherName(path))
            return EILSEQ;
        fName = QFile::encodeName(path);
        if (const int error = FollowLinks(fName))
            return error;
        struct stat old;
        const bool exists = stat(fName.constData(), &old) == 0;
        if (exists && !S_ISREG(old.st_mode))
            return S_ISDIR(old.st_mode) ? EISDIR : EINVAL;
        if (exists && access(fName.constData(), W_OK) != 0)
            return errno;

        const int handle = Create(exists ? 0600 : 0666);
        if (handle < 0)
            return errno;
        if (exists) {
            CopyAttributes(fName, handle);
            CopyAccess(fName, old, handle);
        }
        return File.open(handle, QIODevice::ReadWrite, QFileDevice::AutoCloseHandle) ? 0 : EIO;
    }

    int Commit()
    {
        File.Flush();
        if (!File.WriteError && fdatasync(File.handle()) != 0)
            File.WriteError = errno;
        if (File.WriteError)
            return File.WriteError;
        if (fTemporaryName.isEmpty() && !NameUnnamed())
            return errno;
        if (rename(fTemporaryName.constData(), fName.constData()) != 0)
            return errno;
        fTemporaryName.clear();
        SyncFolder(Folder());
        return 0;
    }

private:
    QByteArray Folder() const { return fName.left(fName.lastIndexOf('/') + 1); }
    QByteArray NewTemporaryName() const
    {
        return Folder() + ".new-" + QByteArray::number(QRandomGenerator::global()->generate64(), 36);
    }

    // A file without a name needs no clearing up, whatever happens to the process, and a watched folder sees only the
    // finished file. Some file systems can't do it.
    int Create(mode_t mode)
    {
        const int unnamed = open(Folder().constData(), O_TMPFILE | O_RDWR | O_CLOEXEC, mode);
        if (unnamed >= 0 || (errno != EOPNOTSUPP && errno != EISDIR && errno != EINVAL && errno != ENOENT))
            return unnamed;
        for (;;) {
            const QByteArray name = NewTemporaryName();
            const int named = open(name.constData(), O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, mode);
            if (named >= 0)
                fTemporaryName = name;
            if (named >= 0 || errno != EEXIST)
                return named;
        }
    }

    bool NameUnnamed()
    {
        const QByteArray handle = "/proc/self/fd/" + QByteArray::number(File.handle());
        for (;;) {
            const QByteArray name = NewTemporaryName();
            if (linkat(AT_FDCWD, handle.constData(), AT_FDCWD, name.constData(), AT_SYMLINK_FOLLOW) == 0) {
                fTemporaryName = name;
                return true;
            }
            if (errno != EEXIST)
                return false;
        }
    }

    QByteArray fName;
    QByteArray fTemporaryName;
};

TSafeFile::TSafeFile(const QString& path)
    : fPath(path)
{ }

TSafeFile::~TSafeFile() = default;

QString TSafeFile::Sentence(int systemError) const
{
    const QString reason = systemError == EILSEQ ? QStringLiteral("Its name is not valid UTF-8. Rename the file first.")
                                                 : QString::fromStdString(std::generic_category().message(systemError));
    return QStringLiteral("Can't write %1: %2").arg(fPath, reason);
}

QString TSafeFile::Error() const
{
    return fTarget && fTarget->File.WriteError ? Sentence(fTarget->File.WriteError) : fError;
}

bool TSafeFile::Fail(int systemError)
{
    fTarget.reset();
    fError = Sentence(systemError);
    return false;
}

bool TSafeFile::Open()
{
    fError.clear();
    fTarget = std::make_unique<TTarget>();
    const int error = fTarget->Open(fPath);
    return error ? Fail(error) : true;
}

QIODevice& TSafeFile::Device()
{
    Q_ASSERT(fTarget);
    return fTarget->File;
}

bool TSafeFile::Commit()
{
    if (!fTarget)
        return false;
    if (const int error = fTarget->Commit())
        return Fail(error);
    fTarget.reset();
    return true;
}

bool IEReplaceFile(const QString& path, QByteArrayView content, QString* error)
{
    TSafeFile file(path);
    const bool done = file.Open() && file.Device().write(content.data(), content.size()) == content.size();
    const bool replaced = file.Commit() && done;
    if (error)
        *error = file.Error();
    return replaced;
}
