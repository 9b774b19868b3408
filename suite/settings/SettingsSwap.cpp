#include "suite/settings/SettingsSwap.h"

#include "platform/Failure.h"
#include "platform/OpenFolder.h"
#include "platform/SafeFile.h"
#include "platform/SettingsFolders.h"
#include "platform/TemporaryFile.h"

#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>

#include <fcntl.h>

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

// Goes on after a failure. Answers those that could not be written, and the first reason.
TSettingsFiles Write(const TSettingsFiles& files, QString& failure)
{
    TSettingsFiles left;
    for (const auto& [name, content] : files) {
        QFile file(SettingsFile(name));
        QString error;
        if (!content && file.exists() && !file.remove())
            error = QObject::tr("Can't delete %1: %2").arg(file.fileName(), file.errorString());
        else if (content)
            std::ignore = IEReplaceFile(file.fileName(), *content, &error);
        if (!error.isEmpty())
            left[name] = content;
        if (failure.isEmpty())
            failure = error;
    }
    return left;
}

// What the journal holds. It stays for what is left.
void Complete(const TSettingsFiles& files)
{
    QString failure;
    if (const TSettingsFiles left = Write(files, failure); left.empty())
        QFile::remove(Journal());
    else
        std::ignore = IEReplaceFile(Journal(), JournalOf(left));
}

// On the disk, for writing these files and their journal.
class TReservedRoom
{
public:
    explicit TReservedRoom(const TSettingsFiles& files)
    {
        constexpr qint64 Block = 4096;
        qint64 size = JournalOf(files).size() + Block;
        for (const auto& file : files)
            size += file.second.value_or(QByteArray()).size() + 2 * Block;
        const int file = fName.Create(fFolder, 0600);
        const bool isOpen = file >= 0 && fFile.open(file, QIODevice::WriteOnly, QFileDevice::AutoCloseHandle);
        if (const int error = isOpen ? posix_fallocate(file, 0, size) : EACCES)
            Fail(QObject::tr("Can't write into %1: %2").arg(SettingsFolder(), qt_error_string(error)));
    }

private:
    const TOpenFolder fFolder { QFile::encodeName(SettingsFolder()) };
    TTemporaryFile fName;
    QFile fFile;
};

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
    std::optional<TReservedRoom> wayBack(before);
    QString failure;
    if (!IEReplaceFile(Journal(), JournalOf(files), &failure))
        Fail(failure);
    if (Write(files, failure).empty()) {
        QFile::remove(Journal());
        return;
    }
    wayBack.reset();
    std::ignore = IEReplaceFile(Journal(), JournalOf(before));
    Complete(before);
    Fail(failure);
}

void CompleteSettingsSwap()
{
    if (QFile journal(Journal()); journal.open(QIODevice::ReadOnly))
        Complete(FilesOf(journal.readAll()));
}
