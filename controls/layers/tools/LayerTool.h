// Selects layers, and moves, resizes and turns the selected ones. Shift or Ctrl adds a layer to the selection, or all
// within a dragged frame. During a drag Shift keeps to an axis, to steps of the angle, or inverts the rule for the
// aspect ratio; Ctrl resizes about the middle. The arrow keys move by one pixel, with Shift by ten.
#pragma once

#include "controls/imageview/tools/MouseTool.h"
#include "controls/layers/LayerChange.h"
#include "controls/layers/LayerEditing.h"
#include "controls/layers/LayerGrips.h"

#include <QDeadlineTimer>
#include <QTimer>

class TIELayerTool : public TIEMouseTool
{
public:
    explicit TIELayerTool(TZidarUdView& view);

    bool IsChanging() const { return fChange.has_value(); }

    bool Press(const TIEPointer& at) override;
    void Drag(const TIEPointer& at) override;
    void Release(const TIEPointer& at) override;
    void Cancel() override;
    bool DoubleClick(const TIEPointer& at) override;
    bool WantsKey(const QKeyEvent& event) const override;
    void Key(const QKeyEvent& event) override;
    std::optional<QCursor> Cursor(const TIEPointer& at) const override;
    void Paint(QPainter& painter) const override;

protected:
    struct THold
    {
        int Layer;
        TIELayerGrip Grip;
    };

    TIELayerEditing& Editing() const { return TIELayerEditing::Of(fView); }
    virtual uint32_t Allowed() const { return Editing().MouseInteractLayers(); }
    double OnPage(double inView) const;
    bool IsFar(QPointF first, QPointF second) const; // enough for a drag; both on the page
    int LayerAt(QPointF point) const; // -1: only the background
    std::optional<THold> GripAt(const TIEPointer& at) const;
    void Hold(const THold& hold, const TIEPointer& at);
    void SelectOnly(int index); // -1: none, and the background is the current one

private:
    bool IsMovable(int index) const;
    void ChangeSelected(const std::function<void(TIELayer&)>& change);
    void Follow(const TIEPointer& at, bool roughly);
    void Move(const TIEPointer& at);
    void Resize(const TIEPointer& at);
    void Turn(const TIEPointer& at);
    void Commit(const QString& caption, TIELayerEvent event);
    void SelectFramed();
    QString Reading() const;
    void PaintGrips(QPainter& painter, const TIELayer& layer) const;

    std::optional<TIELayerChange> fChange;
    THold fHeld = {};
    TIEPointer fStart, fNow;
    bool fHasMoved = false;
    bool fIsFraming = false;
    int fClicked = -1; // one of several selected layers
    QTimer fRest; // of the mouse, with a layer that is drawn roughly
    std::vector<uint64_t> fMovedByKey; // since the mouse was used
    QDeadlineTimer fKeyPause; // until the next key begins a new step
};
