#include "viewer/commands/FileListing.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/files/list/FileList.h"
#include "controls/files/thumbnails/ThumbnailSource.h"
#include "controls/widgets/ProgressWindow.h"
#include "platform/SafeFile.h"
#include "platform/TextFile.h"
#include "platform/Volumes.h"

#include <QFileDialog>
#include <QHeaderView>
#include <QLocale>

namespace {

using TTable = QList<QStringList>; // the first line holds the titles

const QString LineEnd = "\r\n";

TTable TableOf(const TFileList& list)
{
    TTable table(list.Count() + 1);
    const QHeaderView& header = *list.Header();
    for (int position = 0; position < header.count(); ++position) {
        const int column = header.logicalIndex(position);
        if (header.isSectionHidden(column))
            continue;
        table[0] += TFileListModel::ColumnTitle(column);
        for (int row = 0; row < list.Count(); ++row) {
            const QString indent(column == fcName ? 2 * list.Files()->Entry(row).Depth() : 0, ' ');
            table[row + 1] += indent + OneLine(list.Files()->Text(row, column));
        }
    }
    return table;
}

QString Text(const TTable& table)
{
    QString text;
    for (const QStringList& cells : table)
        text += cells.join('\t') + LineEnd;
    return text;
}

// RFC 4180, with a semicolon where the comma belongs to numbers.
QString Csv(const TTable& table)
{
    const QChar separator = QLocale().decimalPoint() == "," ? ';' : ',';
    QString text;
    for (QStringList cells : table) {
        for (QString& cell : cells)
            if (cell.contains(separator) || cell.contains('"'))
                cell = '"' + cell.replace('"', "\"\"") + '"';
        text += cells.join(separator) + LineEnd;
    }
    return text;
}

QString Html(const TTable& table)
{
    QString text =
        "<!DOCTYPE HTML>\r\n<html lang=\"en\"><html>\r\n  <head>\r\n    <meta charset=\"utf-8\">\r\n"
        "    <title>Viewer - file list export</title>\r\n"
        "    <meta name=\"viewport\" content=\"width=device-width, initial-scale=1\">\r\n  </head>\r\n<body>\r\n"
        "<table cellpadding=\"3\" style=\"font-family: sans-serif; text-align: left; white-space: pre\">\r\n";
    for (const QStringList& cells : table) {
        const QString tag = &cells == &table.first() ? "th" : "td";
        text += "<tr>";
        for (const QString& cell : cells)
            text += '<' + tag + '>' + cell.toHtmlEscaped() + "</" + tag + '>';
        text += "</tr>" + LineEnd;
    }
    return text + "</table>\r\n</body></html>";
}

QString RtfEscaped(const QString& text)
{
    QString escaped;
    for (const QChar c : text) {
        if (c.unicode() > 126)
            escaped += QStringLiteral("\\u%1?").arg(qint16(c.unicode()));
        else
            escaped += c == '\\' || c == '{' || c == '}' ? QString('\\') + c : QString(c);
    }
    return escaped;
}

QString Rtf(const TTable& table)
{
    constexpr int TwipsOfLine = 9600;
    QString borders;
    const qsizetype columns = table.first().size();
    for (qsizetype column = 0; column < columns; ++column) // the first is twice as wide
        borders += QStringLiteral("\\cellx%1").arg(TwipsOfLine * (column + 2) / (columns + 1));
    QString text = "{\\rtf1\\ansi\\uc1\\deff0{\\fonttbl{\\f0\\fswiss Arial;}}\\fs18" + LineEnd;
    for (const QStringList& cells : table) {
        text += "\\trowd\\trgaph70" + borders + (&cells == &table.first() ? "\\b" : "\\b0");
        for (const QString& cell : cells)
            text += "\\pard\\intbl " + RtfEscaped(cell) + "\\cell";
        text += "\\row" + LineEnd;
    }
    return text + "\\pard\\par}";
}

const struct
{
    const char* Filter;
    const char* Patterns;
    const char* Extension;
    QString (*Render)(const TTable&);
    TIETextEncoding Encoding;
} Forms[] = {
    { "HTML file in UTF-8 (*.htm; *.html)", "*.htm *.html", ".html", Html, teUTF8 },
    { "Unicode UTF-16 text file (*.uni)", "*.uni", ".uni", Text, teUTF16LE },
    { "Rich text UTF-16 file (*.rtf)", "*.rtf", ".rtf", Rtf, te8Bit },
    { "Comma separated values ANSI text file (*.csv)", "*.csv", ".csv", Csv, teUTF8 },
    { "Plain ANSI text file (*.txt)", "*.txt", ".txt", Text, te8Bit },
};

} // namespace

QString ListingFileName(const QString& chosen, TListingForm form)
{
    const qsizetype dot = chosen.lastIndexOf('.');
    const bool hasExtension = dot > chosen.lastIndexOf('/');
    if (form == lfHtml && hasExtension)
        return chosen;
    return (hasExtension ? chosen.first(dot) : chosen) + Forms[form].Extension;
}

// A list reads the pictures' own facts only for the rows that come into sight.
bool CompleteListing(TFileList& list, const QString& title)
{
    if (!list.ReadRest())
        return false;
    TFileListModel& files = *list.Files();
    std::vector<TFileEntry> unread;
    for (int row = 0; row < list.Count(); ++row)
        if (const TFileEntry& entry = files.Entry(row); !entry.IsFolder && entry.LacksFacts())
            unread.push_back(entry);
    if (!list.ShowsFacts() || unread.empty())
        return true;
    const auto read = [&unread](TWorker& worker) {
        for (size_t i = 0; i < unread.size() && !worker.Stopped(); ++i) {
            worker.Report(int(i * 100 / unread.size()), unread[i].Path());
            unread[i].Facts =
                std::make_shared<TPictureFacts>(ReadThumbnail({ unread[i].Path(), {} }, worker.StopFlag()).Facts);
        }
    };
    if (!WaitWithProgress(&list, title, read))
        return false;
    for (const TFileEntry& entry : unread)
        files.SetFacts(entry.Path(), entry.Modified, entry.Facts);
    return true;
}

QByteArray ListingContent(const TFileList& list, TListingForm form)
{
    return IEEncodeText(Forms[form].Render(TableOf(list)), Forms[form].Encoding);
}

void SaveContent(TFileList& list)
{
    const QString title = QObject::tr("Generate File Listing");
    QStringList filters;
    for (const auto& form : Forms)
        filters += QStringLiteral("%1 (%2)").arg(QObject::tr(form.Filter), form.Patterns);
    QString filter;
    const QString chosen = WaitForAnswer([&] {
        return QFileDialog::getSaveFileName(&list, title, FolderToBegin(list.Files()->Folder()), filters.join(";;"),
            &filter, QFileDialog::DontConfirmOverwrite | QFileDialog::HideNameFilterDetails);
    });
    if (chosen.isEmpty())
        return;
    const auto found =
        std::find_if(filters.begin(), filters.end(), [&](const QString& one) { return one.startsWith(filter); });
    const auto form = found == filters.end() ? lfHtml : TListingForm(found - filters.begin());
    const QString path = ListingFileName(chosen, form);
    if (!MayReplaceFiles(&list, title, { path }))
        return;
    TSafeFile file(path, TSafeFile::NoPicture); // what takes the name while the pictures are read isn't replaced
    const bool isOpen = file.Open();
    if (isOpen && !CompleteListing(list, title))
        return;
    if (isOpen)
        file.Device().write(ListingContent(list, form));
    if (file.Commit())
        ShowNote(*list.window(), QObject::tr("Written: %1").arg(path));
    else
        ShowWarning(&list, title, QObject::tr("The listing could not be written."), file.Error());
}
