// Where the suite keeps what it remembers.
#pragma once

#include <QString>

class TIniStore;

QString GetAppDataFolder(); // of all programs' settings; empty when there is none
QString GetLocalAppDataFolder();

QString SettingsFolder(); // the suite's own, with settings, hand-over lists and profiles
QString LocalFolder(); // with the thumbnail cache and the wallpaper
QString ThumbnailsFolder();
QString ExecutableFolder(); // of the suite's programs

// From now on the settings are those beside the executables, and no folder is shared with an installed suite.
void UsePortableFolders();
bool IsPortable();
QString PortableMarker(); // a file that portable programs hold open

inline QString SettingsFile(const QString& name)
{
    return SettingsFolder() + QLatin1Char('/') + name;
}

TIniStore& Registry(); // a section for each key, named by its whole path

void CreateSettingsFolders();
bool DeleteFolderSilently(const QString& path); // with everything in it, for good
