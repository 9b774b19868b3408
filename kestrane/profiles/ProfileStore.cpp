#include "kestrane/profiles/ProfileStore.h"

#include "platform/Failure.h"
#include "platform/SafeFile.h"
#include "platform/SettingsFolders.h"
#include "platform/TemporaryFile.h"
#include "suite/launch/CustomShows.h"

#include <QDateTime>
#include <QDir>
#include <QTemporaryDir>

#include <fcntl.h>

namespace {

const QString Unfinished = TTemporaryFile::Prefix;

// What was in the place is left under the other name, or beside it.
bool PutInPlace(const QString& folder, const QString& place)
{
    const QByteArray from = QFile::encodeName(folder), to = QFile::encodeName(place), aside = from + ".old";
    if (renameat2(AT_FDCWD, from, AT_FDCWD, to, RENAME_EXCHANGE) == 0)
        return true;
    const bool wasThere = rename(to, aside) == 0; // not every file system can exchange
    const bool isDone = rename(from, to) == 0;
    if (wasThere)
        rename(aside, isDone ? from : to);
    return isDone;
}

bool AreNone(const TSettingsFiles& files)
{
    return std::ranges::none_of(files, [](const auto& file) { return file.second.has_value(); });
}

} // namespace

bool IsProfileName(const QString& name)
{
    const auto isForbidden = [](QChar c) { return c == u'/' || c == u'\\' || c < u' '; };
    return !name.isEmpty() && name != u"." && name != u".." && !name.startsWith(Unfinished, Qt::CaseInsensitive)
        && std::ranges::none_of(name, isForbidden);
}

TProfileStore::TProfileStore(const TProfiledProgram& program)
    : fProgram(program)
{
    constexpr int LongestWrite = 600; // seconds; what is younger may belong to a running program
    const QDateTime limit = QDateTime::currentDateTimeUtc().addSecs(-LongestWrite);
    const QDir::Filters folders = QDir::Dirs | QDir::Hidden | QDir::NoSymLinks;
    for (const QFileInfo& entry : QDir(Folder()).entryInfoList({ Unfinished + "??????" }, folders))
        if (entry.lastModified() <= limit) // not one that was set aside: it may be the only copy
            DeleteFolderSilently(entry.filePath());
}

QString TProfileStore::Folder() const
{
    return SettingsFile("Profiles/" + fProgram.Name);
}

QString TProfileStore::FolderOf(const QString& name) const
{
    if (!IsProfileName(name))
        Fail(QObject::tr("A profile can't be named \"%1\".").arg(name));
    const QStringList present = QDir(Folder()).entryList(QDir::AllEntries | QDir::Hidden | QDir::System);
    const auto alike = std::ranges::find_if(
        present, [&](const QString& other) { return other.compare(name, Qt::CaseInsensitive) == 0; });
    const QFileInfo profile(Folder() + u'/' + (present.contains(name) || alike == present.end() ? name : *alike));
    if (profile.isSymLink() || profile.isFile())
        Fail(QObject::tr("%1 is not the folder of a profile.").arg(profile.filePath()));
    return profile.filePath();
}

QString TProfileStore::Save(const QString& name) const
{
    const QString place = FolderOf(name);
    const TSettingsFiles files = ReadSettingsFiles(SettingsFolder(), fProgram.Files);
    if (AreNone(files))
        Fail(QObject::tr("%1 has no settings yet that a profile could hold.").arg(fProgram.Caption));
    QDir().mkpath(Folder());
    const QTemporaryDir staged(Folder() + '/' + Unfinished + "XXXXXX");
    if (!staged.isValid())
        Fail(QObject::tr("Can't write into %1: %2").arg(Folder(), staged.errorString()));
    for (const auto& [file, content] : files)
        if (QString error; content && !IEReplaceFile(staged.filePath(file), *content, &error))
            Fail(error);
    if (!PutInPlace(staged.path(), place))
        Fail(QObject::tr("Can't make the folder %1.").arg(place));
    return QFileInfo(place).fileName();
}

void TProfileStore::Load(const QString& name) const
{
    const QString folder = FolderOf(name);
    if (!QDir(folder).isReadable())
        Fail(QObject::tr("The folder of this profile is gone or can't be read: %1").arg(folder));
    const TSettingsFiles files = ReadSettingsFiles(folder, fProgram.Files);
    if (AreNone(files))
        Fail(QObject::tr("This profile holds no settings, so the present ones stay: %1").arg(folder));
    Replace(files);
}

void TProfileStore::Delete(const QString& name) const
{
    if (const QString folder = FolderOf(name); !DeleteFolderSilently(folder))
        Fail(QObject::tr("Can't delete %1.").arg(folder));
}

void TProfileStore::ResetSettings() const
{
    TSettingsFiles none;
    for (const QString& file : fProgram.Files + fProgram.AlsoReset)
        none[file] = std::nullopt;
    Replace(none);
}

// A show that somebody has put together is work, not a setting.
void TProfileStore::Replace(const TSettingsFiles& files) const
{
    if (files.contains(CustomShowList))
        KeepCustomShow();
    ReplaceSettingsFiles(files);
}

bool TProfileStore::HasSettings() const
{
    return QFileInfo::exists(SettingsFile(fProgram.Files[0]));
}
