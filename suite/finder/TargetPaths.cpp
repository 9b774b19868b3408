#include "suite/finder/TargetPaths.h"

#include "platform/TrimmedBlanks.h"
#include "suite/finder/Masks.h"

#include <QDir>

namespace {

void ReadLevel(QStringView text, quint16& level)
{
    bool isNumber = false;
    int number = text.toInt(&isNumber);
    if (isNumber)
        level = quint16(number);
}

void ReadLevels(QStringView spec, TTargetPath& target)
{
    if (spec.isEmpty())
        return;
    qsizetype dash = spec.indexOf(u'-');
    if (dash >= 0)
        ReadLevel(spec.left(dash), target.MinLevel);
    else
        target.MinLevel = 0;
    ReadLevel(spec.mid(dash + 1), target.MaxLevel);
}

QString FolderOfText(QStringView text)
{
    QString folder = text.toString();
    if (text.size() >= 2 && text.startsWith(u'"') && text.endsWith(u'"'))
        folder = folder.mid(1, folder.size() - 2).replace("\"\"", "\"");
    else if (text == u"~" || text.startsWith(u"~/"))
        folder.replace(0, 1, QDir::homePath());
    folder = QDir::cleanPath(QDir::current().absoluteFilePath(folder));
    return folder.endsWith(u'/') ? folder : folder + u'/';
}

// A ">" or "<" inside the path is a part of its name.
void ParseFolderInfo(QStringView info, TTargetPath& target)
{
    QStringView head = info;
    for (char16_t pathStart : { u'/', u'"' })
        if (qsizetype at = head.indexOf(pathStart); at >= 0)
            head.truncate(at);
    qsizetype mark = head.indexOf(u'>');
    if (mark >= 0) {
        target.Recursive = true;
        ReadLevels(TrimmedBlanks(head.left(mark)), target);
    } else if (mark = head.indexOf(u'<'); mark >= 0) {
        target.Recursive = false;
    }
    target.Folder = FolderOfText(TrimmedBlanks(info.mid(mark + 1)));
}

} // namespace

TTargetPath& TTargetPaths::AddFolderAndMasks(
    QStringView folderInfo, const QStringList& fileMasks, bool recursive, quint16 minLevel, quint16 maxLevel)
{
    TTargetPath parsed { {}, {}, recursive, minLevel, maxLevel };
    ParseFolderInfo(folderInfo, parsed);
    TTargetPath* target = Find(parsed.Folder);
    if (!target)
        target = &Items.emplace_back();
    parsed.FileMasks = target->FileMasks;
    for (const QString& mask : fileMasks.isEmpty() ? QStringList { "*.*" } : fileMasks)
        if (!parsed.FileMasks.contains(mask, Qt::CaseInsensitive))
            parsed.FileMasks.append(mask);
    return *target = parsed;
}

TTargetPath& TTargetPaths::AddPath(QStringView pathInfo, bool recursive, quint16 minLevel, quint16 maxLevel)
{
    qsizetype nameStart = pathInfo.lastIndexOf(u'/') + 1;
    QStringList masks;
    if (nameStart < pathInfo.size())
        masks.append(pathInfo.mid(nameStart).toString());
    return AddFolderAndMasks(pathInfo.left(nameStart), masks, recursive, minLevel, maxLevel);
}

TTargetPath* TTargetPaths::Find(const QString& folder)
{
    auto found = std::find_if(Items.begin(), Items.end(), [&](const TTargetPath& t) { return t.Folder == folder; });
    return found == Items.end() ? nullptr : &*found;
}

QString LocationOfFolder(const QString& folder)
{
    bool plain = !folder.contains(u';') && !folder.contains(u'"') && TrimmedBlanks(folder).size() == folder.size()
        && (folder.isEmpty() || folder.startsWith(u'/'));
    return plain ? folder : u'"' + QString(folder).replace("\"", "\"\"") + u'"';
}
