#include "associate/DesktopFiles.h"

#include "platform/Failure.h"
#include "platform/SafeFile.h"

#include <QDir>

QByteArray ReadDesktopFile(const QString& path)
{
    QFile file(path);
    const QByteArray content = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    if (file.exists() && file.error() != QFile::NoError)
        Fail(QStringLiteral("Can't read %1: %2").arg(path, file.errorString()));
    return content;
}

bool WriteDesktopFile(const QString& path, const QByteArray& content)
{
    if (ReadDesktopFile(path) == content)
        return false;
    QString error = "Can't remove " + path;
    QDir().mkpath(QFileInfo(path).path());
    if (content.isEmpty() ? !QFile::remove(path) : !IEReplaceFile(path, content, &error))
        Fail(error);
    return true;
}
