// The zoom of a picture as the user commands it: presets and "Custom:" in a menu, a slider, steps, the wheel, the keys
// "+" and "-", and the quick zoom while the mouse button is held. Keeps all of them saying the same.
#pragma once

#include "suite/picture/PictureOptions.h"

#include <QActionGroup>

class QKeyEvent;
class QMenu;
class QMouseEvent;
class QSlider;

class TZoomCommands : public QObject
{
    Q_OBJECT
public:
    static constexpr int LowestZoom = 5, HighestZoom = 1600; // of the slider and the steps; a fit may go beyond

    // Serves as long as the view. The options are read when they are needed.
    TZoomCommands(TZidarUdView& view, const TPictureOptions& options);

    void AddTo(QMenu& menu); // the presets and "Custom:"; exactly one is ticked
    QSlider* MakeSlider();

    void SetPresetZoom(int percent); // one of the presets
    void BackTo100Size() { SetPresetZoom(100); }
    void SetCustomZoom(int percent);
    void StepZoomIn(); // to the next preset, or to fit where that comes first; by one percent where the user has set
                       // another zoom
    void StepZoomOut();
    // Larger pictures are shrunk to fit, smaller ones enlarged where the option says so; both follow the view's size.
    // Such an enlarged picture counts as 100 % where `fittedIs100`.
    void FitZoom(bool fittedIs100 = false);

    int ShownZoom() const; // in whole percent
    void FollowView(); // the view has another image and zoom

Q_SIGNALS:
    void ZoomChanged(int percent); // whoever changed it
    void PreviousImage(); // the wheel, where it is set to this
    void NextImage();

private:
    void ShowZoom(QAction* checked);
    void ShowFit();
    QAction* PresetOf(int percent) const;
    void Step(int direction);
    void StepToPreset(int direction, QPointF at);
    void Wheel(int direction, QPointF at);
    void PictureMouseDown(const QMouseEvent& event);
    void PictureMouseUp(const QMouseEvent& event);
    void PictureKeyPress(QKeyEvent* event);

    TZidarUdView& fView;
    const TPictureOptions& fOptions;
    QActionGroup fItems; // the presets from the largest down, then CustomZoom
    QAction* fCustomZoom;
    bool fFittedIs100 = false;
};
