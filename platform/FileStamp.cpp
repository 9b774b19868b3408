#include "platform/FileStamp.h"

#include <QFile>

#include <sys/stat.h>

TFileStamp IEStampOfFile(const QString& path)
{
    return IEStampOfFile(QFile::encodeName(path));
}

TFileStamp IEStampOfFile(const QByteArray& path)
{
    struct stat facts;
    if (stat(path.constData(), &facts) != 0)
        return {};
    return { facts.st_dev, facts.st_ino, facts.st_size, facts.st_mtim.tv_sec * 1'000'000'000 + facts.st_mtim.tv_nsec };
}
