// Lists of paths that one program leaves for another: UTF-16 with its mark, one path a line.
#pragma once

#include <QStringList>

class QWidget;

// In the settings folder.
inline const QString EditorFilesList = QStringLiteral("EditorFiles.txt");
inline const QString PanoptraViewerFilesList = QStringLiteral("PanoptraViewerFiles.txt");

// Without the paths that a list would split, of which the user is told.
QStringList ListablePaths(QWidget* window, const QString& title, QStringList paths);

// Those that can name a file: neither empty nor longer than a path with its further fields. No window could show them.
QStringList PathLines(QStringList lines);

// The file appears whole or not at all. Throws std::runtime_error with the reason.
void WriteUnicodePathList(const QString& file, const QStringList& lines);

// All lines; none when there is no list. Throws where it can't be read: it isn't empty then.
QStringList ReadPathList(const QString& file);

// Behind those that the other program hasn't claimed yet.
void QueuePaths(const QString& file, const QStringList& paths);

// The lines of a list, which is gone afterwards. Of several readers only one gets them; none when there is no list.
QStringList ClaimUnicodePathList(const QString& file);
