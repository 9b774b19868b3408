#include "associate/DefaultApplications.h"

#include "associate/DesktopEntry.h"
#include "associate/DesktopFiles.h"
#include "platform/SettingsFolders.h"

#include <QDir>

namespace {

const QByteArray Heading = "[Default Applications]";
const QString CommonList = QStringLiteral("mimeapps.list");

// Lines that aren't about Viewer stay byte for byte.
class TDefaults
{
public:
    explicit TDefaults(const QByteArray& content)
        : fLines(content.split('\n'))
    { }
    QByteArray Content() const { return fLines.join('\n'); }

    void Take(const QByteArray& type, bool mayAdd)
    {
        if (const qsizetype line = LineOf(type); line >= 0)
            fLines[line] = type + '=' + ViewerEntry + ';' + OtherPrograms(line);
        else if (mayAdd)
            fLines.insert(AddHeading() + 1, type + '=' + ViewerEntry + ';');
    }
    void GiveBack(const QByteArray& type)
    {
        const qsizetype line = LineOf(type);
        if (line < 0 || !Programs(line).contains(ViewerEntry))
            return;
        if (const QByteArray others = OtherPrograms(line); others.isEmpty())
            fLines.remove(line);
        else
            fLines[line] = type + '=' + others;
    }

private:
    qsizetype HeadingLine() const
    {
        const auto found = std::ranges::find(fLines, Heading, [](const QByteArray& line) { return line.trimmed(); });
        return found - fLines.begin();
    }
    qsizetype AddHeading()
    {
        if (HeadingLine() == fLines.size())
            fLines.insert(fLines.size() - fLines.last().isEmpty(), Heading);
        return HeadingLine();
    }
    qsizetype LineOf(const QByteArray& type) const
    {
        for (qsizetype i = HeadingLine() + 1; i < fLines.size() && !fLines[i].startsWith('['); ++i)
            if (fLines[i].contains('=') && fLines[i].split('=')[0].trimmed() == type)
                return i;
        return -1;
    }
    QByteArrayList Programs(qsizetype line) const
    {
        return fLines[line].mid(fLines[line].indexOf('=') + 1).trimmed().split(';');
    }
    QByteArray OtherPrograms(qsizetype line) const
    {
        QByteArrayList programs = Programs(line);
        programs.removeAll(ViewerEntry);
        return programs.join(';');
    }

    QByteArrayList fLines;
};

// A desktop may have a list of its own, which comes before the common one.
void ChangeLists(const QStringList& mimeTypes, bool take)
{
    const QDir folder(GetAppDataFolder());
    for (const QString& name : folder.entryList({ "*-" + CommonList }, QDir::Files) + QStringList(CommonList)) {
        TDefaults defaults(ReadDesktopFile(folder.filePath(name)));
        for (const QString& type : mimeTypes)
            take ? defaults.Take(type.toUtf8(), name == CommonList) : defaults.GiveBack(type.toUtf8());
        WriteDesktopFile(folder.filePath(name), defaults.Content());
    }
}

} // namespace

void TakeDefaults(const QStringList& mimeTypes)
{
    ChangeLists(mimeTypes, true);
}

void GiveBackDefaults(const QStringList& mimeTypes)
{
    ChangeLists(mimeTypes, false);
}
