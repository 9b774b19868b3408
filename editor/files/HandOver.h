// Files that come from outside: on the command line, dropped on the frame, or in the list that the other programs of
// the suite leave.
#pragma once

#include <QFileSystemWatcher>
#include <QTimer>

class TEditorFrame;

class THandOver : public QObject
{
public:
    explicit THandOver(TEditorFrame& frame);

    // The images in the list and these files, as soon as nothing else is going on, as a dialog or a capture.
    void Open(const QStringList& paths);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void OpenEditorFiles();
    bool ShowOpenOne(const QString& path); // false: there is none

    TEditorFrame& fFrame;
    QStringList fWaiting;
    QFileSystemWatcher fWatcher;
    QTimer fTimer;
};

void DecodeFirstFile(const QStringList& arguments); // beside the making of the window
