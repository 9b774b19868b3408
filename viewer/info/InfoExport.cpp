#include "viewer/info/InfoExport.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/dialogs/files/ChosenName.h"
#include "controls/widgets/ProgressWindow.h"
#include "platform/Failure.h"
#include "platform/SafeFile.h"
#include "platform/SideBySide.h"
#include "platform/TextFile.h"
#include "platform/Volumes.h"
#include "suite/metadata/Fields.h"
#include "suite/metadata/ImageRecord.h"
#include "suite/settings/SizeTexts.h"

#include <QFileDialog>

namespace {

TFields ExportedFields()
{
    TFields fields;
    for (const auto group : { ImageFields(), ExifFields(), IptcFields() })
        for (const TField& field : group)
            if (field.Label != "DPI")
                fields.push_back(&field);
    return fields;
}

QString LineOf(const QString& path, const TFields& fields)
{
    const QFileInfo file(path);
    QStringList cells = { file.fileName(), path.left(path.lastIndexOf('/') + 1),
        file.exists() ? FormatFileSize(sfAuto, 2, file.size(), LocaleOfLists) : QString() };
    const TImageRecord record(path);
    for (const TField* field : fields)
        cells += record.IsRead() ? field->Cell(record.Params()) : QString();
    for (QString& cell : cells) {
        cell.replace("\r\n", " ").replace('\t', ' ').replace('\r', ' ').replace('\n', ' ');
        if (cell.startsWith('"')) // else it would open a text of many cells and rows
            cell = '"' + cell.replace("\"", "\"\"") + '"';
    }
    return cells.join('\t');
}

} // namespace

QString AskForTextFile(
    QWidget& window, const QString& title, const QString& filter, const QString& folder, bool anyExtension)
{
    QString path = WithoutSpacesAtEnd(WaitForAnswer([&] {
        return QFileDialog::getSaveFileName(
            &window, title, FolderToBegin(folder), filter, nullptr, QFileDialog::DontConfirmOverwrite);
    }));
    if (path.isEmpty())
        return {};
    if (anyExtension ? QFileInfo(path).suffix().isEmpty() : !path.endsWith(".txt"))
        path += ".txt";
    return MayReplaceFiles(&window, title, { path }) ? path : QString();
}

void WriteTextLines(const QString& path, const QStringList& lines)
{
    if (QString error; !IEWriteTextFile(path, lines, teUTF16LE, &error))
        Fail(error);
}

void WriteImageInfoCsv(const QStringList& paths, const QString& outputPath, TWorker& worker)
{
    TSafeFile file(outputPath, TSafeFile::NoPicture); // what takes the name while the pictures are read isn't replaced
    if (!file.Open())
        Fail(file.Error());
    const TFields fields = ExportedFields();
    QStringList header = { "File Name", "Path", "Size" };
    for (const TField* field : fields)
        header += field->Label;
    QStringList lines(paths.size() + 1);
    QString* const line = lines.data();
    line[0] = header.join('\t');
    RunSideBySide(worker, paths.size(), [&](qsizetype i) { line[i + 1] = LineOf(paths[i], fields); });
    if (worker.Stopped())
        return;
    file.Device().write(IEEncodeText(lines.join("\r\n") + "\r\n", teUTF16LE));
    if (!file.Commit())
        Fail(file.Error());
}

void ExportImageInfo(QWidget& window, const QStringList& paths)
{
    if (paths.isEmpty())
        return;
    const QString title = QObject::tr("Generate Image Info to CSV");
    const QString output = AskForTextFile(window, title, CommaSeparatedFilter, QFileInfo(paths.first()).path(), true);
    if (!output.isEmpty())
        RunWithProgress(&window, title, [=, &window](TWorker& worker) {
            WriteImageInfoCsv(paths, output, worker);
            if (!worker.Stopped())
                worker.Post([=, &window] { ShowNote(window, QObject::tr("Written: %1").arg(output)); });
        });
}
