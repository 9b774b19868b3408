#include "suite/application/PortableMode.h"

#include "platform/SafeFile.h"
#include "platform/SettingsFolders.h"
#include "suite/application/RunningPrograms.h"

#include <QCoreApplication>
#include <QDir>
#include <QDirIterator>

namespace {

const char* const SuiteSettingsFiles[] = { "Viewer.ini", "ViewerMRU.cfg", "ViewerToolBarSettings.cfg",
    "ViewerWindowColumnStates.ini", "Carrowby.ini", "CustomShow.txt", "Editor.ini", "Search.ini", "PanoptraViewer.ini",
    "ExternalProgramConfigs.ini", "CarrowbyProgramConfigs.ini", "SearchColumnStates.ini", "Kestrane.ini" };
const QString Profiles = QStringLiteral("Profiles");
const QString Aside = QStringLiteral(" (installed)");

bool CopyFile(const QString& from, const QString& to)
{
    QFile source(from);
    if (!source.open(QIODevice::ReadOnly))
        return false;
    const QByteArray content = source.readAll();
    QDir().mkpath(QFileInfo(to).path());
    if (source.error() != QFile::NoError || !IEReplaceFile(to, content))
        return false;
    QFile copy(to);
    return copy.open(QIODevice::ReadOnly) && copy.readAll() == content;
}

// Every settings file that exists, profiles included. False when one of them could not be copied.
bool CopySettings(const QString& from, const QString& to)
{
    bool done = true;
    for (const char* name : SuiteSettingsFiles)
        if (QFileInfo::exists(from + '/' + name))
            done &= CopyFile(from + '/' + name, to + '/' + name);
    const QString profiles = from + '/' + Profiles;
    for (QDirIterator files(profiles, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories); files.hasNext();) {
        const QString file = files.next();
        done &= CopyFile(file, to + '/' + Profiles + file.mid(profiles.size()));
    }
    return done;
}

} // namespace

TPortableSettings::TPortableSettings()
    : Programs(ExecutableFolder())
    , Settings(SettingsFolder())
    , Local(LocalFolder())
{
    for (const char* program : { "Viewer", "Carrowby", "Editor", "Search", "PanoptraViewer" })
        if (program != QCoreApplication::applicationName())
            OtherPrograms += program;
}

bool TPortableSettings::OtherProgramRuns() const
{
    return std::any_of(OtherPrograms.begin(), OtherPrograms.end(), IsProgramRunning);
}

bool TPortableSettings::IsPortableMode() const
{
    return QFileInfo::exists(Marker());
}

void TPortableSettings::CopyPortableSettingsIn()
{
    if (!IsPortableMode() && !IEReplaceFile(Marker(), "Started as portable\r\n"))
        return; // nothing could be brought back
    if (OtherProgramRuns())
        return;
    for (const QString& folder : { Settings, Local }) {
        QDir().mkpath(folder);
        if (!QFileInfo::exists(folder + Aside)) // else a portable run has crashed
            QDir().rename(folder, folder + Aside);
        QDir().mkpath(folder);
    }
    CopySettings(Programs, Settings);
}

bool TPortableSettings::CopyPortableSettingsOut()
{
    if (!CopySettings(Settings, Programs))
        return false;
    if (OtherProgramRuns())
        return true;
    for (const QString& folder : { Settings, Local }) {
        if (!QFileInfo::exists(folder + Aside))
            continue; // never set aside, since another program ran: these are the installed suite's own
        DeleteFolderSilently(folder);
        QDir().rename(folder + Aside, folder);
        QDir().rmdir(folder); // only when there were no settings before
    }
    QFile::remove(Marker());
    return true;
}
