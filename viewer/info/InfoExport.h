// Information about images in text files.
#pragma once

#include <QStringList>

class QWidget;
class TWorker;

inline constexpr char CommaSeparatedFilter[] = "Comma separated values (*.txt)";

// A name that ends in ".txt", or with `anyExtension` in whatever was typed. Asks before that file is replaced; empty
// when the user cancels.
QString AskForTextFile(
    QWidget& window, const QString& title, const QString& filter, const QString& folder, bool anyExtension);
void WriteTextLines(const QString& path, const QStringList& lines); // as UTF-16; a failure raises

// A header and a line of 135 fields for each file, with tabs between them. Stopped, it writes nothing.
void WriteImageInfoCsv(const QStringList& paths, const QString& outputPath, TWorker& worker);
void ExportImageInfo(QWidget& window, const QStringList& paths); // asks for the file
