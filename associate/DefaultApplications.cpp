#include "associate/DefaultApplications.h"

#include "associate/DesktopEntry.h"
#include "associate/DesktopFiles.h"
#include "platform/SettingsFolders.h"

#include <QDir>

namespace {

const QByteArray Headings[] = { "[Added Associations]", "[Default Applications]" };
const QByteArray Removed = "[Removed Associations]"; // some desktops let it count for more than the others
const QString CommonList = QStringLiteral("mimeapps.list");

// Lines that aren't about Viewer stay byte for byte.
class TProgramsOfTypes
{
public:
    explicit TProgramsOfTypes(const QByteArray& content)
        : fLines(content.split('\n'))
    {
        for (const QByteArray& former : FormerEntries())
            for (QByteArray& line : fLines)
                for (const char* before : { "=", ";" })
                    line.replace(before + former, before + ViewerEntry());
    }
    QByteArray Content() const { return fLines.join('\n'); }

    void Take(const QByteArray& heading, const QByteArray& type, bool mayAdd)
    {
        if (const qsizetype line = LineOf(heading, type); line >= 0)
            fLines[line] = type + '=' + ViewerEntry() + ';' + OtherPrograms(line);
        else if (mayAdd)
            fLines.insert(AddHeading(heading) + 1, type + '=' + ViewerEntry() + ';');
    }
    void GiveBack(const QByteArray& heading, const QByteArray& type)
    {
        const qsizetype line = LineOf(heading, type);
        if (line < 0 || !Programs(line).contains(ViewerEntry()))
            return;
        if (const QByteArray others = OtherPrograms(line); !others.isEmpty()) {
            fLines[line] = type + '=' + others;
            return;
        }
        fLines.remove(line);
        const auto next = std::find_if(fLines.begin() + line, fLines.end(), std::not_fn(&QByteArray::isEmpty));
        if (fLines[line - 1] == heading && (next == fLines.end() || next->startsWith('[')))
            fLines.remove(line - 1);
    }

private:
    qsizetype HeadingLine(const QByteArray& heading) const
    {
        const auto found = std::ranges::find(fLines, heading, [](const QByteArray& line) { return line.trimmed(); });
        return found - fLines.begin();
    }
    qsizetype AddHeading(const QByteArray& heading)
    {
        if (HeadingLine(heading) == fLines.size())
            fLines.insert(fLines.size() - fLines.last().isEmpty(), heading);
        return HeadingLine(heading);
    }
    qsizetype LineOf(const QByteArray& heading, const QByteArray& type) const
    {
        for (qsizetype i = HeadingLine(heading) + 1; i < fLines.size() && !fLines[i].startsWith('['); ++i)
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
        programs.removeAll(ViewerEntry());
        return programs.join(';');
    }

    QByteArrayList fLines;
};

// A desktop may have a list of its own, which comes before the common one.
void ChangeLists(const QStringList& mimeTypes, bool take)
{
    const QDir folder(GetAppDataFolder());
    for (const QString& name : folder.entryList({ "*-" + CommonList }, QDir::Files) + QStringList(CommonList)) {
        TProgramsOfTypes programs(ReadDesktopFile(folder.filePath(name)));
        for (const QString& type : mimeTypes) {
            for (const QByteArray& heading : Headings)
                take ? programs.Take(heading, type.toUtf8(), name == CommonList)
                     : programs.GiveBack(heading, type.toUtf8());
            if (take)
                programs.GiveBack(Removed, type.toUtf8());
        }
        WriteDesktopFile(folder.filePath(name), programs.Content());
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
