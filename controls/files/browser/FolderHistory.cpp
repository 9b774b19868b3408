#include "controls/files/browser/FolderHistory.h"

#include "controls/commands/Messages.h"
#include "platform/SafeFile.h"
#include "platform/Volumes.h"

#include <QMenu>
#include <QUrl>

namespace {

constexpr qsizetype MaxRecent = 50;
constexpr qsizetype MaxItems = 200;
constexpr int MenuEntries = 20;

} // namespace

TFolderHistory::TFolderHistory(QObject* parent)
    : QObject(parent)
{ }

void TFolderHistory::Add(const QString& folder)
{
    fRecent.removeAll(folder);
    fRecent.prepend(folder);
    fRecent = fRecent.mid(0, MaxRecent);
    if (Item(fIndex) == folder)
        return;
    fItems = fItems.mid(0, fIndex + 1);
    fItems.push_back(folder);
    if (fItems.size() > MaxItems)
        fItems.removeFirst();
    fIndex = Count() - 1;
    Q_EMIT Change(fIndex);
}

void TFolderHistory::Follow(const TFileMoves& moves)
{
    for (QStringList* folders : { &fItems, &fRecent })
        for (QString& folder : *folders)
            folder = NewPath(folder, moves);
}

void TFolderHistory::GoTo(int index)
{
    if (index < 0 || index >= Count() || index == fIndex)
        return;
    fIndex = index;
    Q_EMIT Change(fIndex);
    Q_EMIT BrowseRequested(Item(index));
}

void TFolderHistory::Back()
{
    GoTo(fIndex - 1);
}

void TFolderHistory::Forward()
{
    GoTo(fIndex + 1);
}

void TFolderHistory::Clear()
{
    fItems = fItems.mid(fIndex, fIndex < 0 ? 0 : 1);
    fIndex = Count() - 1;
    Q_EMIT Change(fIndex);
}

void TFolderHistory::FillPopupMenu(QMenu& menu, TDirection direction)
{
    int step = direction == Backward ? -1 : 1;
    for (int index = fIndex + step, left = MenuEntries; index >= 0 && index < Count() && left > 0;
         index += step, --left) {
        QString text = MenuText(Item(index));
        QAction* action = menu.addAction(QIcon::fromTheme(QStringLiteral("folder")), text);
        connect(action, &QAction::triggered, this, [this, index] { GoTo(index); });
    }
}

void TFolderHistory::SetRecentFolders(const QStringList& folders)
{
    fRecent = folders.mid(0, MaxRecent);
    fRecent.removeDuplicates();
}

QString TFolderHistory::NewestThatExists() const
{
    for (const QString& folder : fRecent)
        if (IsFolderThere(folder))
            return folder;
    return {};
}

bool TFolderHistory::IsToBeSaved(const QString& folder) const
{
    TVolume volume = VolumeOf(folder);
    if (volume.IsNetwork)
        return volume.IsOfDesktop ? SaveNetworkPaths : SaveMappedDrivePaths;
    return SaveRemovableDrivePaths || !volume.IsRemovable;
}

bool TFolderHistory::SaveToFile(const QString& fileName) const
{
    QStringList folders = fRecent;
    folders.removeIf([this](const QString& folder) { return !IsToBeSaved(folder); });
    return WriteFolderList(fileName, folders);
}

bool TFolderHistory::LoadFromFile(const QString& fileName)
{
    const std::optional<QStringList> folders = ReadFolderList(fileName);
    if (folders)
        SetRecentFolders(*folders);
    return folders.has_value();
}

// One URL a line, so that every name can be kept.
bool WriteFolderList(const QString& fileName, const QStringList& folders)
{
    QByteArray text;
    for (const QString& folder : folders)
        text += QUrl::fromLocalFile(folder).toEncoded() + '\n';
    return IEReplaceFile(fileName, text);
}

std::optional<QStringList> ReadFolderList(const QString& fileName)
{
    QFile file(fileName);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    QStringList folders;
    const QList<QByteArray> lines = file.read(1 << 20).split('\n');
    for (const QByteArray& line : lines) {
        QString folder = QUrl::fromEncoded(line).toLocalFile();
        if (folder.startsWith(QLatin1Char('/')))
            folders.push_back(folder);
    }
    return folders;
}
