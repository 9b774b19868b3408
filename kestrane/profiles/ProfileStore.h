// The profiles of one program: a folder each, with copies of its settings files. Names ignore case. A failure throws
// std::runtime_error, and leaves profiles and settings as they were.
#pragma once

#include "kestrane/profiles/ProfiledProgram.h"
#include "suite/settings/SettingsSwap.h"

bool IsProfileName(const QString& name); // it can only name a folder among the profiles

class TProfileStore
{
public:
    explicit TProfileStore(const TProfiledProgram& program); // clears away what a killed Save left

    QString Save(const QString& name) const; // answers the name as the folder spells it
    void Load(const QString& name) const;
    void Delete(const QString& name) const; // one that is gone is no failure
    void ResetSettings() const;
    bool HasSettings() const;

private:
    QString Folder() const;
    QString FolderOf(const QString& name) const;
    void Replace(const TSettingsFiles& files) const;

    const TProfiledProgram& fProgram;
};
