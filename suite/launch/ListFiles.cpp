#include "suite/launch/ListFiles.h"

#include "controls/commands/Messages.h"
#include "controls/dialogs/files/ChosenName.h"
#include "imaging/io/sources/Download.h"
#include "platform/Failure.h"
#include "platform/TextFile.h"
#include "platform/Volumes.h"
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
    return WaitForFiles(dialog).value(0);
}

bool ReadEntries(QFile& file, QStringList& entries)
{
    const QString text = IEDecodeText(file.readAll());
    entries = PathLines(IESplitLines(text));
    const auto namesFile = [](const QString& entry) { return entry.contains(u'/') || entry.contains(u'\\'); };
    return !text.contains(QChar::Null) && (entries.isEmpty() || std::ranges::any_of(entries, namesFile));
}

bool IsTaken(const QString& path, const TFileMoves& moves)
{
    return std::ranges::any_of(moves, [&](const TFileMove& move) { return move.To == path; });
}

} // namespace

QString ListEntryPath(const QString& entry)
{
    return entry.left(entry.indexOf(u'|'));
}

QStringList ListEntryPaths(QStringList entries)
{
    std::ranges::transform(entries, entries.begin(), ListEntryPath);
    return entries;
}

QStringList FollowedEntries(const QStringList& entries, const TFileMoves& moves)
{
    const QStringList paths = ListEntryPaths(entries);
    QStringList followed = NewPaths(paths, moves);
    for (qsizetype i = 0; i < entries.size(); ++i) {
        if (QStringList now(followed[i]); !IETakeUnlistablePaths(now, u"|").isEmpty()) // it may come back to its name
            followed[i] = IsTaken(paths[i], moves) ? QString() : paths[i];
        if (!followed[i].isEmpty())
            followed[i] += QStringView(entries[i]).sliced(paths[i].size());
    }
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

QStringList ReadListFile(const QString& path, QWidget* window)
{
    constexpr qint64 Beginning = 4096; // tells enough of a large file that isn't one
    RequireVolume(path);
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        Fail(QObject::tr("Can't read %1").arg(path));
    QStringList entries;
    const bool isList = !IEDecodeText(file.peek(Beginning)).contains(QChar::Null) && ReadEntries(file, entries);
    if (file.error() != QFileDevice::NoError)
        Fail(QObject::tr("Can't read %1").arg(path));
    if (!isList)
        Fail(QObject::tr("%1 is no list of pictures.").arg(path));
    QStringList addresses;
    entries.removeIf([&](const QString& entry) {
        const bool isAddress = IEIsURL(ListEntryPath(entry));
        if (isAddress)
            addresses += ListEntryPath(entry);
        return isAddress;
    });
    if (window)
        ShowFailures(window, QFileInfo(path).fileName(),
            QObject::tr("A list names files. These web addresses are left out."), addresses);
    return entries;
}

QStringList LoadListFile(QWidget& window, const QString& title, const QString& filter)
{
    const QString path = ChooseListFile(window, title, filter, QFileDialog::AcceptOpen);
    return path.isEmpty() ? QStringList() : ReadListFile(path, &window);
}

bool SaveListFile(QWidget& window, const QString& title, const QStringList& entries, const QString& filter)
{
    const QString path = ChooseListFile(window, title, filter, QFileDialog::AcceptSave);
    if (!path.isEmpty())
        WriteUnicodePathList(path, entries);
    return !path.isEmpty();
}
