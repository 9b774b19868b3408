#include "platform/SafeFile.h"

#include "platform/FileAttributes.h"
#include "platform/TemporaryFile.h"

#include <QFile>

#include <cerrno>
#include <climits>
#include <fcntl.h>
#include <sys/stat.h>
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

    ~TTarget() { File.close(); }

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

        if (const int known = exists ? open(fName.constData(), O_PATH | O_CLOEXEC) : -1; known >= 0) {
            fOld.open(known, QIODevice::ReadOnly, QFileDevice::AutoCloseHandle);
            fLinks = old.st_nlink;
        }
        const int handle = fTemporary.Create(Folder(), exists ? 0600 : 0666);
        if (handle < 0)
            return errno;
        if (exists) {
            IECopyAttributes(fName, handle);
            IECopyAccess(fName, old, handle);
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
        if (!fTemporary.GiveName(File.handle()))
            return errno;
        if (WasRenamed())
            return ESTALE;
        if (rename(fTemporary.Name().constData(), fName.constData()) != 0)
            return errno;
        fTemporary.Release();
        SyncFolder(Folder());
        return 0;
    }

private:
    QByteArray Folder() const { return fName.left(fName.lastIndexOf('/') + 1); }

    // Another program has renamed the file since, and perhaps given its name to another one. One that it has replaced
    // or deleted has lost a name.
    bool WasRenamed() const
    {
        struct stat old, now;
        return fOld.handle() >= 0 && fstat(fOld.handle(), &old) == 0 && old.st_nlink >= fLinks
            && (stat(fName.constData(), &now) != 0 || now.st_ino != old.st_ino || now.st_dev != old.st_dev);
    }

    QByteArray fName;
    QFile fOld; // the one to be replaced
    nlink_t fLinks = 0; // its names
    TTemporaryFile fTemporary;
};

TSafeFile::TSafeFile(const QString& path)
    : fPath(path)
{ }

TSafeFile::~TSafeFile() = default;

QString TSafeFile::Sentence(int systemError) const
{
    const QString reason = systemError == EILSEQ ? QStringLiteral("Its name is not valid UTF-8. Rename the file first.")
        : systemError == ESTALE                  ? QStringLiteral("Another program has renamed it in the meantime.")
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
