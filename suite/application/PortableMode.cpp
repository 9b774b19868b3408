#include "suite/application/PortableMode.h"

#include "controls/commands/Messages.h"
#include "platform/SettingsFolders.h"

#include <QDir>

#include <sys/file.h>

bool TPortableMode::Start(bool asked)
{
    // A program has the mode of the one beside it that has started it, which may have ended since.
    constexpr char Starter[] = "TORVANE_STARTER";
    const QString folder = ExecutableFolder(), starter = qEnvironmentVariable(Starter);
    fMarker.setFileName(PortableMarker());
    const bool isWanted = asked || starter == folder + PortableSwitch || (starter != folder && fMarker.exists());
    if (isWanted && HoldMarker())
        UsePortableFolders();
    else if (isWanted
        && !Confirm(nullptr, QObject::tr("Portable Mode"),
            QObject::tr("Settings can't be kept beside the programs. Use those of this computer?"),
            fMarker.fileName() + ": " + fMarker.errorString(), QObject::tr("&Use Them")))
        return false;
    qputenv(Starter, QFile::encodeName(IsPortable() ? folder + PortableSwitch : folder));
    return true;
}

bool TPortableMode::HoldMarker()
{
    do { // the last program may be taking it away
        fMarker.close();
        if (!fMarker.open(QIODevice::ReadWrite))
            return false;
        flock(fMarker.handle(), LOCK_SH);
    } while (!fMarker.exists());
    if (fMarker.size() == 0)
        fMarker.write("Started as portable\r\n");
    fMarker.flush();
    return true;
}

TPortableMode::~TPortableMode()
{
    if (!IsPortable())
        return;
    fMarker.close(); // other programs may hold a newer one, since the stick was pulled and put back
    // On an NFS drive, only what is open to write can be locked so.
    if (fMarker.open(QIODevice::ReadWrite | QIODevice::ExistingOnly) && flock(fMarker.handle(), LOCK_EX | LOCK_NB) != 0)
        return;
    DeleteFolderSilently(ThumbnailsFolder());
    QDir().rmdir(LocalFolder()); // only without a wallpaper
    QFile::remove(fMarker.fileName()); // before the lock goes
}
