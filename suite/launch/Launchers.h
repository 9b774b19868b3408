// How the programs of the suite start each other. A launcher whose program is missing does nothing at all; one that
// fails throws std::runtime_error with the reason.
#pragma once

#include <QStringList>

class QWidget;

QString& ProgramsFolder(); // at first that of the running program
QString ProgramPath(const QString& name); // of "Editor"
bool IsProgramInstalled(const QString& name);
void StartProgram(const QString& name, const QStringList& arguments = {}); // and doesn't wait for it

void StartEditor(QWidget* window, const QStringList& paths); // asks before it opens many
void StartPanoptraViewer(QWidget* window, const QStringList& paths);
void StartCarrowby(QWidget* window, const QString& folder); // in place of its folders or after them, as it is set
void StartCarrowbyWithFiles(QWidget* window, QStringList paths); // the pictures among them, as its custom show
void ShowInFileExplorer(QWidget& window, const QString& folder); // tells the user when the desktop has none
void StartSearch(const QString& folder);
void StartKestrane(QWidget& window); // asks first, and closes the window

void StartDetached(const QString& path, const QStringList& arguments, const QByteArray& leave = {}); // any program
void OpenDocument(QWidget& window, const QString& pathOrAddress); // tells the user when the desktop can't
