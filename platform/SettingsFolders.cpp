#include "platform/SettingsFolders.h"

#include "platform/IniStore.h"

#include <QCoreApplication>
#include <QDir>
#include <QSettings>
#include <QStandardPaths>

namespace {

const QLatin1String SuiteFolder("/Torvane Viewer");
bool Portable = false;

} // namespace

QString GetAppDataFolder()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation);
}

QString GetLocalAppDataFolder()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
}

QString SettingsFolder()
{
    return Portable ? ExecutableFolder() : GetAppDataFolder() + SuiteFolder;
}

QString LocalFolder()
{
    return GetLocalAppDataFolder() + SuiteFolder + (Portable ? " (portable)" : "");
}

QString ThumbnailsFolder()
{
    return LocalFolder() + "/Cache";
}

QString ExecutableFolder()
{
    return QCoreApplication::applicationDirPath();
}

void UsePortableFolders()
{
    Portable = true;
    QSettings::setPath(
        QSettings::NativeFormat, QSettings::UserScope, SettingsFolder()); // where Qt's dialogs keep folders
}

bool IsPortable()
{
    return Portable;
}

QString PortableMarker()
{
    return ExecutableFolder() + "/Portable.txt";
}

TIniStore& Registry()
{
    return TIniStore::ForFile(SettingsFile("Registry.ini"));
}

void CreateSettingsFolders()
{
    for (const QString& folder : { SettingsFolder(), LocalFolder() })
        QDir().mkpath(folder);
}

bool DeleteFolderSilently(const QString& path)
{
    return QDir::isAbsolutePath(path) && !QDir(path).isRoot() && QDir(path).removeRecursively();
}
