#include "platform/FileToRead.h"

#include "platform/Drives.h"
#include "platform/OpenFolder.h"

#include <cerrno>

QString TIEFileToRead::WhyUnread() const
{
    return fError ? WhyFailed(QFile::decodeName(PathOf(handle())), fError) : QString();
}

qint64 TIEFileToRead::readData(char* data, qint64 size)
{
    if (!fError) {
        errno = 0; // Qt tells of no error where a part could be read
        const qint64 read = QFile::readData(data, size);
        if (read < size)
            fError = errno;
        if (read > 0 || !fError)
            return read;
    }
    setErrorString(qt_error_string(fError));
    return -1;
}
