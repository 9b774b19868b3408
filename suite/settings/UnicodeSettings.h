#pragma once

#include "platform/IniStore.h"
#include "platform/SettingsFolders.h"

// The file `name` of the settings folder, written as UTF-16 whatever it was before.
inline TIniStore& UnicodeSettings(const QString& name)
{
    TIniStore& store = TIniStore::ForFile(SettingsFile(name));
    store.SetEncoding(teUTF16LE);
    return store;
}
