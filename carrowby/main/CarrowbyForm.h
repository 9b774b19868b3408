// The main window: the player, and below it the tool bar and the pages of settings.
#pragma once

#include "carrowby/browse/FolderSource.h"
#include "carrowby/desktop/DesktopMode.h"
#include "carrowby/player/TransitionPlayer.h"
#include "carrowby/window/WindowModes.h"
#include "platform/desktop/ScreenSaver.h"
#include "suite/program/Program.h"

class QLabel;
class QSystemTrayIcon;
class QTabWidget;
class TControlBoxForm;
class TCustomShowPage;
class TMultimediaPage;
class TStatusPanel;

class TCarrowbyForm : public TProgramForm
{
    Q_OBJECT
public:
    static inline const QString MultiSwitch = QStringLiteral("/multi");

    TCarrowbyForm();
    ~TCarrowbyForm() override;

    void Start(const QStringList& arguments) override;
    void OpenAgain(const QStringList& arguments) override;
    void SaveSettings() override;
    bool HasUnsavedWork() const override;

    TCommands& Commands() { return fCommands; }
    TCarrowbyOptions& Options() { return fOptions; }
    TShow& Show() { return fShow; }
    TFolderSource& Folders() { return fFolders; }
    TTransitionPlayer& Player() { return fPlayer; }

protected:
    bool FormCloseQuery() override;
    bool event(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void MakeCommands();
    void MakePopupMenu();
    void AddReopeningItem(const QByteArray& name, const QString& text, const QByteArray& command);
    void MakeLayout();
    QWidget* MakeStatusBar();
    QTabWidget* MakePages();
    void FollowOptions();
    void ShowTrayIconClick();
    bool OpenCustomShow(const QStringList& arguments);
    void ShowBrowsePage(); // in place of the custom show's
    void PopUp(QPoint point);
    void ShowStatus();
    void JumpToSpecificImage1Click();
    void ZoomView1Click();

    TCarrowbyOptions fOptions;
    TCommands fCommands { *this };
    TTransitionPlayer fPlayer { this };
    TShow fShow { fOptions, fPlayer };
    TFolderSource fFolders { fCommands, fOptions, fShow };
    TWindowModes fModes { fCommands, fOptions, fShow, fPlayer };
    TDesktopMode fDesktopMode { fCommands, fOptions, fShow };
    TScreenSaverHold fScreenSaver;

    TControlBoxForm* fControlBox;
    QTabWidget* fPages;
    TCustomShowPage* fCustomShow;
    TMultimediaPage* fMultimedia;
    QWidget *fBrowseTab, *fCustomShowTab;
    TStatusPanel *fCurrentImagePanel, *fNextImagePanel;
    QLabel* fNotice; // until the first picture
    QSystemTrayIcon* fTrayIcon = nullptr;
    QPoint fPopupPoint;
    bool fPoppedUp = false; // the menu was last opened there, and not by the desktop's tray
};
