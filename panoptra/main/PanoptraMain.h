// The main window: the list of pictures, from which the image windows show one.
#pragma once

#include "controls/files/disk/FolderWatch.h"
#include "panoptra/screens/ScreenWindows.h"
#include "suite/program/Program.h"

class TImageList;
class TThumbnailPane;

class TPanoptraMain : public TProgramForm
{
    Q_OBJECT
public:
    TPanoptraMain();

    void Start(const QStringList& arguments) override;
    void OpenAgain(const QStringList& arguments) override;
    void SaveSettings() override;

    TCommands& Commands() { return fCommands; }
    TScreenWindows& Screens() { return fScreens; }

protected:
    void changeEvent(QEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    void MakeCommands();
    void MakeMenus();
    void AddToolBar(const char* name, const QString& title, Qt::ToolBarArea area, const TCommandNames& names,
        const TCommandNames& captioned);
    void PickUpHandOverFiles();
    void ShowChosen();
    void ShowListPosition();

    TCommands fCommands { *this };
    TScreenWindows fScreens { fCommands };
    TImageList* fList;
    TThumbnailPane* fPane;
    TFolderWatch fSettingsWatch;
};
