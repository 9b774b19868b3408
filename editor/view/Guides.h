// "HorizontalGuide1" and "VerticalGuide1": a line each across every document's view, at a fixed place of the view.
#pragma once

#include "editor/workspace/Workspace.h"

class QPainter;

class TGuides : public QObject
{
    Q_OBJECT
public:
    explicit TGuides(TWorkspace& workspace);

    bool BlocksCapture() const { return fBlocksCapture; } // the guide that was switched last is on

Q_SIGNALS:
    void Changed();

private:
    void Toggle(std::optional<int>& guide, const QString& prompt);
    void Paint(QPainter& painter, QSize view) const;

    TWorkspace& fWorkspace;
    std::optional<int> guideposH, guideposV; // logical pixels
    bool fBlocksCapture = false;
};
