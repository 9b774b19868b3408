#include "platform/SafeFile.h"

#include <QFile>
#include <QFileInfo>
#include <QRandomGenerator>

#include <cerrno>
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

// Where a write to the path ends up, also when the last link leads to a file that doesn't exist yet.
QString FollowLinks(const QString& path)
{
    constexpr int maximumLinks = 40;
    QFileInfo file(path);
    for (int links = 0; file.isSymLink() && links < maximumLinks; ++links)
        file = QFileInfo(file.symLinkTarget());
    return file.absoluteFilePath();
}

// Access lists and the tags that desktops keep with a file. Not every file system has them all.
void CopyAttributes(const QByteArray& from, int to)
{
    QByteArray names(listxattr(from.constData(), nullptr, 0) + 1, 0);
    const ssize_t length = listxattr(from.constData(), names.data(), names.size());
    if (length <= 0)
        return;
    names.truncate(length);
    for (const QByteArray& name : names.split('\0')) {
        if (name.isEmpty())
            continue;
        const ssize_t size = getxattr(from.constData(), name.constData(), nullptr, 0);
        if (size < 0)
            continue;
        QByteArray value(size, 0);
        if (getxattr(from.constData(), name.constData(), value.data(), size) == size)
            (void)fsetxattr(to, name.constData(), value.constData(), size, 0);
    }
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
        fName = QFile::encodeName(FollowLinks(path));
        struct stat old;
        const bool exists = stat(fName.constData(), &old) == 0;
        if (exists && !S_ISREG(old.st_mode))
            return S_ISDIR(old.st_mode) ? EISDIR : EINVAL;
        if (exists && access(fName.constData(), W_OK) != 0)
            return errno;

        const int handle = Create(exists ? old.st_mode & 07777 : 0666);
        if (handle < 0)
            return errno;
        if (exists) {
            CopyAttributes(fName, handle);
            if (fchown(handle, old.st_uid, old.st_gid) != 0)
                (void)!fchown(handle, uid_t(-1), old.st_gid);
            fchmod(handle, old.st_mode & 07777);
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

bool TSafeFile::Fail(int systemError)
{
    fTarget.reset();
    fError = QStringLiteral("Can't write %1: %2")
                 .arg(fPath, QString::fromStdString(std::generic_category().message(systemError)));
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
