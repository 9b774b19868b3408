#include "platform/SettingsFolders.h"

#include "platform/IniStore.h"

#include <QCoreApplication>
#include <QDir>
#include <QStandardPaths>

namespace {

const QLatin1String SuiteFolder("/Torvane Viewer");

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
    return GetAppDataFolder() + SuiteFolder;
}

QString LocalFolder()
{
    return GetLocalAppDataFolder() + SuiteFolder;
}

QString ExecutableFolder()
{
    return QCoreApplication::applicationDirPath();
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
