// The window with all options. What is changed holds at once, and is written when it closes.
#pragma once

#include "suite/options/OptionsWindow.h"

class TViewerOptions : public TOptionsWindow
{
    Q_OBJECT
public:
    explicit TViewerOptions(QWidget* mainWindow);

    // Docking needs a wide main window, and can't be switched while that is expanded or shows a tool window.
    void SetImageInfoandMultipageViewDockable(bool mainWindowAtRest);

Q_SIGNALS:
    void SaveStartFolder(); // the folder shown now

private:
    void MakeGeneralPage();
    void MakeFolderPage();
    void MakeFontPage();
    void MakeThumbviewPage();
    void MakeCachePage();
    void MakeColorPage();
    void MakePicturePages();
    void ClearCacheButtonClick();
    void EnableDockable();

    QPushButton* fClearCache = nullptr;
    QAbstractButton* fDockable = nullptr;
    bool fMayDock = true;
};

bool CheckRoomForDocking(const QWidget& mainWindow); // without, it turns the option off
