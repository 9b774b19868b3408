// What the lists and the tree do with files on disk. Nothing is ever overwritten without having been asked for.
#pragma once

#include "platform/FileId.h"

#include <QStringList>

#include <functional>
#include <optional>

class QDrag;
class QDropEvent;
class QMimeData;
class QWidget;

// Also where only the case changes. Answers 0 or the system's error, EEXIST for a taken name, and tells all windows.
int GiveName(const QByteArray& from, const QByteArray& to, const TFileId& id = {});

// These answer an empty text, or a sentence that says what went wrong. They wait for the volume, so windows call them
// through RunBriefly.
QString RenameFile(const TFile& file, const QString& newName, const QByteArray& foreignName = {}); // see TFileEntry
QString MakeNewFolder(const QString& parent, QString& made); // "New Folder", "New Folder 2" ...

// F2: as RunBriefly, once earlier commands are done with the file, and says so where that takes longer. A folder
// doesn't wait for what they write in it, but where that would fail (TTicket::Moves).
using TRename = std::function<QString(const TFile& file)>; // which may have got another name by an earlier F2
std::optional<QString> RenameInTurn(
    QObject& asker, const TFile& file, const TRename& rename, const std::function<void(const QString& problem)>& late);

// To the trash, or for good. Asks first for the latter, and for folders; false when the answer is no. Errors are shown
// over `window`, after `done`.
bool DeleteFiles(QWidget* window, const QList<TFile>& files, bool permanently, std::function<void()> done = {});

// Both stand for the files themselves, whatever they are called when they are dropped or pasted.
QMimeData* MakeDragData(const QList<TFile>& files);
void PutFilesOnClipboard(const QList<TFile>& files, bool cut);
bool IsCut(const TFileId& file); // and waits on the clipboard to be moved
void PasteFiles(QWidget* window, const QString& folder);

// Answers what has become of them, also where AcceptFiles has asked.
Qt::DropAction DragFiles(QDrag& drag, Qt::DropActions actions);
// Copies, moves or links what was dropped on the widget into a folder; without Shift or Ctrl it asks which, once the
// drag is over. The work goes on in the background with a progress window.
void AcceptFiles(QWidget* window, QDropEvent& event, const QString& folder);
