// "Multipage View" of a window: shows or hides the frame strip, which follows the selected file and puts the frame that
// is chosen into the window's picture.
#pragma once

#include "controls/commands/Commands.h"
#include "platform/BackgroundWork.h"

#include <QTimer>

class TMultipageviewForm1;
class TPictureView;
class TSelectedFiles;

class TMultipageCommand
{
public:
    TMultipageCommand(TCommands& commands, const TSelectedFiles& files, TPictureView& view, Qt::DockWidgetArea side,
        TCondition visible = Always);

    bool IsShown() const;
    void CloseMultipageView();
    void CheckMultiplePages(); // the selection has changed
    bool Step(int direction); // to another frame; false while there is no strip
    void ShowFrameIn(TPictureView& view) const; // the selected one, if that view shows the strip's file

    TCondition Allowed = [] { return true; };
    std::function<void()> OnOpening = [] {};
    std::function<void(bool shown)> OnShown = [](bool) {};

private:
    void CountFrames(); // beside the window: some files take their time
    void TakeCount(const QString& path, int count);
    void MultipageView1Click();

    TCommands& fCommands;
    const TSelectedFiles& fFiles;
    TPictureView& fView;
    Qt::DockWidgetArea fSide;
    TMultipageviewForm1* fForm = nullptr;
    QTimer fCountSoon;
    bool fHasFrames = false;
    bool fShowsWhenCounted = false;
    TBackgroundWork fCounting;
};
