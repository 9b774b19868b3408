// The place that is being browsed. The folder tree, the lists and the address box attached to one browser move
// together.
#pragma once

#include "controls/commands/KeptNames.h"
#include "controls/commands/MovedFiles.h"
#include "controls/files/browser/FileListModel.h"
#include "controls/files/browser/FolderHistory.h"

enum TRootFolder : uint8_t { rfDesktop, rfDrives };

class TFolderBrowser : public QObject
{
    Q_OBJECT
public:
    explicit TFolderBrowser(QObject* parent = nullptr);

    TFileListModel& Files() { return fFiles; }
    TFolderHistory& History() { return fHistory; }
    QString Folder() const { return fFiles.Folder(); }

    // Shows a folder, or a file selected in its folder: the file is listed and selected when the call returns.
    // False, and BrowseFailed, when there is no such thing; nothing changes then.
    bool BrowseTo(const QString& path);

    // The root ends the way up: the desktop folder, or the volume when only drives are shown.
    TRootFolder RootFolder() const { return fRootFolder; }
    void SetRootFolder(TRootFolder root);
    bool CanGoUp() const;
    bool GoUp(); // the folder we came from is selected

    // Asks for the sum of the files that lie directly in a folder; FolderSizeKnown answers.
    void AskFolderSize(const QString& folder);

    static QString DesktopFolder(); // the home folder where there is no desktop folder

Q_SIGNALS:
    void RootChanging(const QString& folder);
    void RootChanged(const QString& folder);
    void RootFolderChanged();
    void FileChosen(const QString& path); // the lists select it and scroll to it
    void FolderSizeKnown(const QString& folder, qint64 bytes);
    void BrowseFailed(const QString& path, const QString& message);

private:
    bool Answers(const QString& path);
    bool Show(const QString& folder, const QString& file);
    void TellFolder(const QString& folder);

    TFileListModel fFiles;
    TFolderHistory fHistory;
    TKeptNames fName; // of the folder
    TFolderReader fSizeReader;
    TRootFolder fRootFolder = rfDesktop;
};
