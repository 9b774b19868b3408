#include "platform/FreeName.h"

#include "platform/Drives.h"

#include <QDir>
#include <QFileInfo>
#include <QObject>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <numeric>

#include <sys/stat.h>

int FreeNumber(int first, const std::function<bool(int number)>& isTaken)
{
    int taken = first - 1, free = first;
    for (int step = 1; isTaken(free); step *= 2) {
        taken = free;
        free += step;
    }
    while (free - taken > 1) {
        const int middle = std::midpoint(taken, free);
        (isTaken(middle) ? taken : free) = middle;
    }
    return free;
}

QByteArray FreeName(const QByteArray& name, int folder)
{
    const qsizetype slash = name.lastIndexOf('/');
    qsizetype dot = name.lastIndexOf('.');
    if (dot <= slash + 1)
        dot = name.size();
    const auto numbered = [&](int number) {
        const QByteArray end = " (" + QByteArray::number(number) + ')' + name.mid(dot);
        qsizetype kept = std::clamp(slash + 1 + NAME_MAX - end.size(), slash + 1, dot);
        while (kept > 0 && (name.constData()[kept] & 0xC0) == 0x80) // within a character
            --kept;
        return name.first(kept) + end;
    };
    struct stat existing;
    return numbered(FreeNumber(2, [&](int number) {
        return fstatat(folder, numbered(number).constData(), &existing, AT_SYMLINK_NOFOLLOW) == 0;
    }));
}

QString WhyNotNamed(const QString& path, int error)
{
    constexpr QStringView Refused = u"\\:*?\"<>|";
    if (error == EREMOTEIO)
        return QObject::tr("The server has not taken the whole file. It may be full or read-only.");
    if (error == ENOPKG)
        return QObject::tr(
            "On this server, files can only be changed with the program \"gio\", which isn't installed.");
    if (error == ENOTNAM)
        return QObject::tr("On this server, a name can't begin with \"-\", and has to be valid UTF-8.");
    const QFileInfo file(path);
    const QString name = file.fileName();
    const auto refused = std::ranges::find_if(name, [&](QChar c) { return Refused.contains(c); });
    if ((error != EINVAL && error != ENOENT) || refused == name.end() || !file.dir().exists())
        return WhyFailed(path, error);
    return QObject::tr("Names on this disk can't have the character \"%1\"").arg(*refused);
}
