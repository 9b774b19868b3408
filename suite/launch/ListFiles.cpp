#include "suite/launch/ListFiles.h"

#include "platform/Failure.h"
#include "platform/TextFile.h"
#include "suite/launch/PathList.h"

#include <QCollator>
#include <QFileDialog>
#include <QFileInfo>

namespace {

// Qt's own dialog matches either case, and asks before it replaces the file of the final name.
QString ChooseListFile(QWidget& window, const QString& title, const QString& filter, QFileDialog::AcceptMode mode)
{
    QFileDialog dialog(&window, title, {}, filter);
    dialog.setOption(QFileDialog::DontUseNativeDialog);
    dialog.setAcceptMode(mode);
    dialog.setFileMode(mode == QFileDialog::AcceptOpen ? QFileDialog::ExistingFile : QFileDialog::AnyFile);
    dialog.setDefaultSuffix("VFL");
    return dialog.exec() ? dialog.selectedFiles().value(0) : QString();
}

} // namespace

QString ListEntryPath(const QString& entry)
{
    return entry.left(entry.indexOf(u'|'));
}

QStringList FollowedEntries(const QStringList& entries, const TFileMoves& moves)
{
    QStringList paths = entries;
    std::ranges::transform(paths, paths.begin(), ListEntryPath);
    QStringList followed = NewPaths(paths, moves);
    for (qsizetype i = 0; i < entries.size(); ++i)
        if (!followed[i].isEmpty())
            followed[i] += QStringView(entries[i]).sliced(paths[i].size());
    return followed;
}

QStringList SortedWithoutDuplicates(QStringList entries)
{
    const auto fileOf = [](const QString& entry) { return QFileInfo(ListEntryPath(entry)); };
    entries.removeDuplicates();
    const QCollator collator;
    std::ranges::stable_sort(entries, collator, [](const QString& entry) { return entry.toCaseFolded(); });
    QStringList kept;
    for (const QString& entry : std::as_const(entries)) {
        if (kept.isEmpty() || kept.last().compare(entry, Qt::CaseInsensitive) != 0)
            kept += entry;
        else if (!fileOf(entry).exists())
            continue;
        else if (!fileOf(kept.last()).exists())
            kept.last() = entry;
        else if (fileOf(entry) != fileOf(kept.last()))
            kept += entry;
    }
    return kept;
}

QStringList ReadListFile(const QString& path)
{
    QStringList entries;
    if (!IEReadTextFile(path, entries))
        Fail(QObject::tr("Can't read %1").arg(path));
    entries.removeAll(QString());
    return entries;
}

QStringList LoadListFile(QWidget& window, const QString& title, const QString& filter)
{
    const QString path = ChooseListFile(window, title, filter, QFileDialog::AcceptOpen);
    return path.isEmpty() ? QStringList() : ReadListFile(path);
}

bool SaveListFile(QWidget& window, const QString& title, const QStringList& entries, const QString& filter)
{
    const QString path = ChooseListFile(window, title, filter, QFileDialog::AcceptSave);
    if (!path.isEmpty())
        WriteUnicodePathList(path, entries);
    return !path.isEmpty();
}
