#include "viewer/batch/OldNames.h"

#include "controls/commands/Messages.h"
#include "controls/files/transfer/FileOperations.h"
#include "controls/widgets/ProgressWindow.h"
#include "platform/FreeName.h"
#include "platform/OpenFolder.h"
#include "platform/TextFile.h"

#include <QFile>
#include <QHash>

namespace {

bool MayBeOld(const QString& name)
{
    return name.contains(QChar::ReplacementCharacter);
}

// By the files' numbers.
QHash<quint64, QByteArray> OldNamesIn(const QString& path)
{
    QHash<quint64, QByteArray> names;
    const TOpenFolder folder(QFile::encodeName(path));
    std::vector<TOpenFolder::TItem> items;
    std::ignore = folder.Read(items); // what isn't found stays as it is
    for (const auto& [name, isFolder, isLink] : items)
        if (const QString shown = QFile::decodeName(name); MayBeOld(shown) && QFile::encodeName(shown) != name)
            names.insert(IEIdOfFile(folder.Handle(), name).Number, name);
    return names;
}

} // namespace

QList<TFile> WithReadableNames(QWidget* window, QList<TFile> files)
{
    const QString title = QObject::tr("Rename Selected");
    QHash<QString, QHash<quint64, QByteArray>> folders;
    for (const TFile& file : files)
        if (MayBeOld(file.Path.section('/', -1)))
            folders.insert(file.Path.section('/', 0, -2) + '/', {});
    if (folders.isEmpty())
        return files;

    const auto look = [&](TWorker&) {
        for (auto folder = folders.begin(); folder != folders.end(); ++folder)
            folder.value() = OldNamesIn(folder.key());
    };
    if (!WaitWithProgress(window, title, look))
        return {};
    QStringList lines;
    std::vector<std::pair<TFile*, QByteArray>> old;
    for (TFile& file : files)
        if (const QByteArray name = folders.value(file.Path.section('/', 0, -2) + '/').value(file.Id.Number);
            !name.isEmpty()) {
            old.emplace_back(&file, name);
            lines += file.Path.section('/', -1) + " \u2192 " + IEDecode8Bit(name);
        }
    if (!old.empty()
        && !Confirm(window, title,
            QObject::tr(
                "%1 file(s) can't be opened, since their names are in an old encoding. Write the names anew first?")
                .arg(old.size()),
            lines.join('\n'), QObject::tr("&Write Anew")))
        return {};

    QStringList failures;
    const auto rename = [&](TWorker& worker) {
        for (const auto& [file, name] : old) {
            if (worker.Stopped())
                return;
            const qsizetype folder = file->Path.lastIndexOf('/') + 1;
            QString path = file->Path.first(folder) + IEDecode8Bit(name);
            if (IEIdOfFile(path).Exists())
                path = QFile::decodeName(FreeName(QFile::encodeName(path)));
            if (const QString problem = RenameFile(*file, path.sliced(folder), name); problem.isEmpty())
                file->Path = path;
            else
                failures += file->Path + ": " + problem;
        }
    };
    if (!WaitWithProgress(window, title, rename))
        return {};
    ShowFailures(window, title, QObject::tr("Some names stay as they are."), failures);
    return files;
}
