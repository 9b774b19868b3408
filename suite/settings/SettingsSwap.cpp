#include "suite/settings/SettingsSwap.h"

#include "platform/Failure.h"
#include "platform/SafeFile.h"
#include "platform/SettingsFolders.h"

#include <QDateTime>
#include <QDir>
#include <QJsonDocument>
#include <QJsonObject>

namespace {

QString Journal()
{
    return SettingsFile("SettingsSwap.json");
}

QByteArray JournalOf(const TSettingsFiles& files)
{
    QJsonObject entries;
    for (const auto& [name, content] : files)
        entries[name] = content ? QJsonValue(QString::fromLatin1(content->toBase64())) : QJsonValue();
    return QJsonDocument(entries).toJson();
}

TSettingsFiles FilesOf(const QByteArray& journal)
{
    TSettingsFiles files;
    const QJsonObject entries = QJsonDocument::fromJson(journal).object();
    for (const QString& name : entries.keys())
        if (const QJsonValue content = entries[name]; !name.contains(u'/'))
            files[name] = content.isString() ? std::optional(QByteArray::fromBase64(content.toString().toLatin1()))
                                             : std::nullopt;
    return files;
}

// Goes on after a failure, and answers the first.
QString Write(const TSettingsFiles& files)
{
    QStringList failures;
    for (const auto& [name, content] : files) {
        QFile file(SettingsFile(name));
        if (QString error; content && !IEReplaceFile(file.fileName(), *content, &error))
            failures += error;
        else if (!content && file.exists() && !file.remove())
            failures += QObject::tr("Can't delete %1: %2").arg(file.fileName(), file.errorString());
    }
    return failures.value(0);
}

} // namespace

TSettingsFiles ReadSettingsFiles(const QString& folder, const QStringList& names)
{
    TSettingsFiles files;
    for (const QString& name : names) {
        QFile file(folder + u'/' + name);
        files[name] = file.open(QIODevice::ReadOnly) ? std::optional(file.readAll()) : std::nullopt;
        if (file.exists() && file.error() != QFile::NoError)
            Fail(QObject::tr("Can't read %1: %2").arg(file.fileName(), file.errorString()));
    }
    return files;
}

void ReplaceSettingsFiles(const TSettingsFiles& files)
{
    QStringList names;
    for (const auto& file : files)
        names += file.first;
    const TSettingsFiles before = ReadSettingsFiles(SettingsFolder(), names);
    QString failure;
    if (IEReplaceFile(Journal(), JournalOf(files), &failure) && !(failure = Write(files)).isEmpty()) {
        std::ignore = IEReplaceFile(Journal(), JournalOf(before));
        Write(before);
    }
    QFile::remove(Journal());
    if (!failure.isEmpty())
        Fail(failure);
}

void CompleteSettingsSwap()
{
    QFile journal(Journal());
    if (!journal.open(QIODevice::ReadOnly))
        return;
    Write(FilesOf(journal.readAll()));
    journal.remove();
}

void RemoveLeftovers(const QString& folder)
{
    constexpr int LongestWrite = 600; // seconds; what is younger may belong to a running program
    const QDateTime limit = QDateTime::currentDateTimeUtc().addSecs(-LongestWrite);
    const QDir::Filters kinds = QDir::Files | QDir::Dirs | QDir::Hidden | QDir::NoSymLinks;
    for (const QFileInfo& entry : QDir(folder).entryInfoList({ ".new-*" }, kinds)) {
        if (entry.lastModified() > limit || entry.suffix() == u"old") // set aside, it may be the only copy
            continue;
        if (entry.isDir())
            DeleteFolderSilently(entry.filePath());
        else
            QFile::remove(entry.filePath());
    }
}
