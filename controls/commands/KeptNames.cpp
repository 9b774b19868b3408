#include "controls/commands/KeptNames.h"

namespace {

QStringView FolderAround(QStringView path)
{
    return path.left(std::max<qsizetype>(path.lastIndexOf(u'/'), 1));
}

QSet<QString> FoldersOf(const QStringList& paths)
{
    constexpr qsizetype ManyFolders = 1000; // the system has only so many watches for all programs
    QSet<QString> folders;
    QStringView last;
    for (const QString& path : paths)
        if (const QStringView folder = FolderAround(path); folder != last && folders.size() < ManyFolders) {
            last = folder;
            folders += folder.toString();
        }
    return folders;
}

std::shared_ptr<TWatchedFolders> Watch(const QSet<QString>& folders)
{
    auto watches = std::make_shared<TWatchedFolders>(true);
    for (const QString& folder : folders) {
        watches->Add(folder);
        watches->Add(FolderAround(folder).toString()); // which tells the folder's own new name
    }
    return watches;
}

} // namespace

std::shared_ptr<TWatchedFolders> WatchNames(const QStringList& paths)
{
    return Watch(FoldersOf(paths));
}

void TKeptNames::Set(const QStringList& paths)
{
    fWork.Patience = 0; // a volume may not answer
    const QSet<QString> folders = FoldersOf(paths);
    if (std::exchange(fFolders, folders) != folders)
        fWork.Start([folders](TWorker&) { return Watch(folders); },
            [this](std::shared_ptr<TWatchedFolders> watches) { fWatches = std::move(watches); });
}
