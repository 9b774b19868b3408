#include "associate/Classes.h"

#include "platform/Failure.h"
#include "platform/IniStore.h"
#include "platform/SettingsFolders.h"

#include <QDir>

namespace {

constexpr char16_t Default[] = u"(default)", Backup[] = u"Torvane.bak";

QString KeyOf(const QString& name)
{
    return "HKEY_CLASSES_ROOT\\" + name;
}

// The keys of a program identifier, with their default values.
std::array<std::pair<QString, QString>, 4> ProgramEntry(const QString& extension, const QString& executable)
{
    const QString key = KeyOf(ProgramIdentifier(extension));
    return { { { key, DescriptionOf(extension) }, { key + "\\DefaultIcon", executable + ",0" },
        { key + "\\Shell\\Open", "&Open" }, { key + "\\Shell\\Open\\Command", '"' + executable + "\" \"%1\"" } } };
}

} // namespace

QString ProgramIdentifier(const QString& extension)
{
    static const QHash<QString, QString> Shared = { { ".jpg", ".jpeg" }, { ".jpe", ".jpeg" }, { ".tiff", ".tif" } };
    return "Torvane" + Shared.value(extension, extension) + "file";
}

QString DescriptionOf(const QString& extension)
{
    static const QHash<QString, QString> Names = { { ".jpg", "JPEG" }, { ".jpe", "JPEG" }, { ".tif", "TIFF" },
        { ".ico", "ico" }, { ".j2c", "JPC" } };
    return Names.value(extension, extension.mid(1).toUpper()) + " file";
}

bool IsRegistered(const QString& extension)
{
    return Registry().ReadString(KeyOf(extension), Default) == ProgramIdentifier(extension);
}

void RegisterExtension(const QString& extension, const QString& executable)
{
    for (const auto& [key, value] : ProgramEntry(extension, executable))
        Registry().WriteString(key, Default, value);
    const QString key = KeyOf(extension);
    if (!IsRegistered(extension))
        Registry().WriteString(key, Backup, Registry().ReadString(key, Default));
    Registry().WriteString(key, Default, ProgramIdentifier(extension));
}

void UnregisterExtension(const QString& extension)
{
    const QString key = KeyOf(extension);
    if (IsRegistered(extension))
        Registry().WriteString(key, Default, Registry().ReadString(key, Backup));
    Registry().DeleteKey(key, Backup);
    for (const auto& entry : ProgramEntry(extension, {}))
        Registry().EraseSection(entry.first);
}

void FlushClasses()
{
    QDir().mkpath(SettingsFolder());
    if (!Registry().Flush())
        Fail(Registry().Error());
}
