#include "associate/Associate.h"

#include "associate/Classes.h"
#include "associate/DefaultApplications.h"
#include "associate/DesktopEntry.h"
#include "associate/MimeTypes.h"
#include "imaging/io/registry/Formats.h"
#include "platform/SettingsFolders.h"

#include <QDir>
#include <QScopeGuard>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace {

template <typename Test> QStringList ExtensionsOfGroups(Test isMeant)
{
    QStringList extensions;
    for (int group = 1; group <= IEAssociationGroupCount; ++group)
        if (isMeant(group))
            for (const QString& extension : IEExtensionsOfGroup(group))
                extensions += u'.' + extension.toLower();
    return extensions;
}

QStringList RegisteredExtensions()
{
    QStringList extensions = ExtensionsOfGroups([](int) { return true; });
    extensions.removeIf(std::not_fn(IsRegistered));
    return extensions;
}

// Each press of a button starts a run, and runs that overlap would undo each other's work. The turn lasts until the
// descriptor is closed. A folder that can't be locked is changed all the same.
int WaitForTurn()
{
    QDir().mkpath(GetAppDataFolder());
    const int folder = open(QFile::encodeName(GetAppDataFolder()).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    flock(folder, LOCK_EX);
    return folder;
}

// No default ever names a program entry that isn't there: that is written first, and removed last.
void Register(const QStringList& extensions)
{
    const TMimeTypes types;
    const QStringList all = RegisteredExtensions() + extensions;
    WriteDesktopEntry();
    types.TeachSystem(all);
    TakeDefaults(types.Of(extensions));
    RemoveDesktopEntries(ViewerEntry());
    for (const QString& extension : extensions)
        RegisterExtension(extension, ExecutableFolder() + "/Viewer");
    FlushClasses();
}

void Unregister(const QStringList& extensions)
{
    const TMimeTypes types;
    QStringList staying = RegisteredExtensions();
    staying.removeIf([&](const QString& extension) { return extensions.contains(extension); });
    QStringList leaving = types.Of(extensions);
    leaving.removeIf([kept = types.Of(staying)](const QString& type) { return kept.contains(type); });
    if (!staying.isEmpty())
        WriteDesktopEntry();
    GiveBackDefaults(leaving);
    types.TeachSystem(staying);
    RemoveDesktopEntries(staying.isEmpty() ? QByteArray() : ViewerEntry());
    for (const QString& extension : extensions)
        UnregisterExtension(extension);
    FlushClasses();
}

} // namespace

void Associate(const QStringList& arguments)
{
    const QStringList extensions =
        ExtensionsOfGroups([&](int number) { return arguments.value(number) == "FR" + QString::number(number); });
    if (extensions.isEmpty())
        return;
    const auto turn = qScopeGuard([folder = WaitForTurn()] { close(folder); });
    if (arguments[0] == u"/register")
        Register(extensions);
    else if (arguments[0] == u"/unregister")
        Unregister(extensions);
}
