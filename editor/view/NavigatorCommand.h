// "Navigator1": a small window over the frame that shows which part of the active document is in view.
#pragma once

#include "editor/tools/ToolSwitch.h"

#include <QDialog>

class TIENavigator;

class Tfnav : public QDialog
{
    Q_OBJECT
public:
    explicit Tfnav(QWidget& frame);

    TIENavigator& Navigator;
};

class TNavigatorCommand : public QObject
{
    Q_OBJECT
public:
    explicit TNavigatorCommand(TEditorFrame& frame); // the frame owns it

private:
    bool IsShown() const { return fWindow && fWindow->isVisible(); }
    void Navigator1Click();
    void AttachNavigator();

    TEditorFrame& fFrame;
    Tfnav* fWindow = nullptr;
};
