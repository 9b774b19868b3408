#include "controls/files/transfer/LinkTexts.h"

#include "controls/commands/MovedFiles.h"
#include "platform/OpenFolder.h"

#include <QDir>
#include <QFile>

#include <cerrno>

namespace {

// Without links on the way, so that a folder is recognised behind them. The last name stays as it is.
QString WithoutLinks(const QString& path)
{
    const QFileInfo file(path);
    const QString folder = QFileInfo(file.path()).canonicalFilePath();
    return folder.isEmpty() || path == QLatin1String("/") ? path : QDir(folder).filePath(file.fileName());
}

} // namespace

QByteArray TLinkTexts::TextOf(const TPlace& link, const QByteArray& newPath) const
{
    const QByteArray text = ReadLink(link.Folder.Handle(), link.Name());
    const auto seenFrom = [&text](const QByteArray& path) {
        return WithoutLinks(QFile::decodeName(path.left(path.lastIndexOf('/') + 1) + text));
    };
    if (text.isEmpty() || text.startsWith('/'))
        return text;
    const QString file = seenFrom(link.Path), now = NewPath(file, Moves);
    const bool isWithin = file.startsWith(QFile::decodeName(Source) + '/');
    return isWithin || seenFrom(newPath) == now ? text : QFile::encodeName(now);
}

void TLinkTexts::FindChanges(const TPlace& folder, const QByteArray& newPath, TChanges& changes) const
{
    const TOpenFolder opened(folder.Folder, folder.Name());
    std::vector<TOpenFolder::TItem> items;
    (void)opened.Read(items);
    for (const auto& [name, isFolder, isLink] : items) {
        const TPlace place { opened, folder.Path + '/' + name };
        const QByteArray newItem = newPath + '/' + name;
        if (isFolder)
            FindChanges(place, newItem, changes);
        else if (const QByteArray text = isLink ? TextOf(place, newItem) : QByteArray();
                 isLink && text != ReadLink(opened.Handle(), place.Name()))
            changes.emplace_back(newItem, text);
    }
}

// `path` lies in the folder, and is never followed through a link.
int ChangeLink(const TOpenFolder& folder, const QByteArray& path, const QByteArray& text)
{
    const qsizetype slash = path.indexOf('/');
    if (slash < 0)
        return TPlace { folder, path }.MakeLink(text, true);
    const TOpenFolder inner(folder, path.first(slash));
    return inner.IsOpen() ? ChangeLink(inner, path.sliced(slash + 1), text) : errno;
}
