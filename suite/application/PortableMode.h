// Settings that travel with the programs. Between runs they lie beside the executables; while a program runs they are
// in the settings folder, and what an installed suite had there is set aside.
#pragma once

#include <QString>
#include <QStringList>

inline const QString PortableSwitch = QStringLiteral("/portable");

class TPortableSettings
{
public:
    TPortableSettings(); // of the running program

    // Before anything reads settings.
    void CopyPortableSettingsIn();
    bool IsPortableMode() const; // there is something to bring back
    // After everything was written. False, and everything stays where it is, when a file could not be copied.
    bool CopyPortableSettingsOut();

    QString Programs, Settings, Local; // folders
    QStringList OtherPrograms; // as long as one of them runs, the settings stay

private:
    QString Marker() const { return Programs + "/Portable.txt"; }
    bool OtherProgramRuns() const;
};
