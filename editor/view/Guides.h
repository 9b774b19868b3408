// "HorizontalGuide1" and "VerticalGuide1": a line each across every document's view, at a fixed place of the view.
#pragma once

#include "editor/document/Frame.h"

class QPainter;

class TGuides : public QObject
{
    Q_OBJECT
public:
    explicit TGuides(TEditorFrame& frame); // the frame owns it

    static bool BlocksCapture(const TEditorFrame& frame); // the guide that was switched last is on

Q_SIGNALS:
    void Changed();

private:
    void Toggle(std::optional<int>& guide, const QString& prompt);
    void Paint(QPainter& painter, QSize view) const;

    TEditorFrame& fFrame;
    std::optional<int> guideposH, guideposV; // logical pixels
    bool fBlocksCapture = false;
};
