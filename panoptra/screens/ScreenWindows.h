// The five image windows together: what they show, and the commands that zoom, turn and place those that are showing.
#pragma once

#include "panoptra/screens/ScreenForm.h"

#include <deque>

class QComboBox;

class TScreenWindows : public QObject
{
    Q_OBJECT
public:
    static constexpr int Count = 5;

    // Adds "RotateCW1", "RotateCCW1", "ZoomComboBox", "ZoomIn1", "ZoomOut1" and the menu "GoTo1".
    explicit TScreenWindows(TCommands& commands);

    TScreenForm& Window(int number) { return *fNumbered[size_t(number - 1)]; }
    void ShowOnScreenWindows(const QString& path);
    void EnableCommands(); // if a window is showing
    void ImageWindowsWriteToAppStorage();
    void Hide();

Q_SIGNALS:
    void Step(int direction); // Up or Down in one of them

private:
    void AddCommands();
    TCommand FullScreenCommand();
    TCommand LeaveFullScreenCommand();
    std::vector<TScreenForm*> Showing();
    static int Taken();
    void LoseMonitor(const QScreen* gone);
    void ForViews(const std::function<void(TPictureView&)>& work);
    void ToggleScreenWindowsFullScreen();
    void SpreadOverMonitors();
    void RestoreSavedPositions();
    void RestoreDefaultPositions();

    TCommands& fCommands;
    std::deque<TScreenForm> fWindows;
    std::vector<TScreenForm*> fNumbered; // the same in the order in which they are taken
    bool fFullScreen = false;
    bool fEnabled = false;
};
