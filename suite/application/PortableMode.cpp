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
    if (asked || starter == folder + PortableSwitch || (starter != folder && fMarker.exists())) {
        do { // the last program may be taking it away
            fMarker.close();
            if (!fMarker.open(QIODevice::ReadWrite))
                return Confirm(nullptr, QObject::tr("Portable Mode"),
                    QObject::tr("Settings can't be kept beside the programs. Use those of this computer?"),
                    fMarker.fileName() + ": " + fMarker.errorString(), QObject::tr("&Use Them"));
            flock(fMarker.handle(), LOCK_SH);
        } while (!fMarker.exists());
        if (fMarker.size() == 0)
            fMarker.write("Started as portable\r\n");
        fMarker.flush();
        UsePortableFolders();
    }
    qputenv(Starter, QFile::encodeName(fMarker.isOpen() ? folder + PortableSwitch : folder));
    return true;
}

TPortableMode::~TPortableMode()
{
    if (!fMarker.isOpen() || flock(fMarker.handle(), LOCK_EX | LOCK_NB) != 0)
        return;
    DeleteFolderSilently(ThumbnailsFolder());
    QDir().rmdir(LocalFolder()); // only without a wallpaper
    QFile::remove(fMarker.fileName()); // before the lock goes
}
