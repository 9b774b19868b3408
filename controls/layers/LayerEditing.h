// The work on a view's layers with the mouse: which tool does it, its options, and what it tells the program.
//
//     view.SetMouseInteractGeneral(miScroll);
//     TIELayerEditing::Of(view).SetMouseInteractLayers(mlMoveLayers | mlResizeLayers | mlRotateLayers);
#pragma once

#include "imaging/drawing/Shapes.h"
#include "imaging/layers/Layer.h"

#include <QObject>

class TZidarUdView;

// Values are added up. Lines and angles are made by clicks and drags alike, whichever of their two is given.
enum TIEMouseInteractLayers : uint32_t {
    mlMoveLayers = 1 << 0,
    mlResizeLayers = 1 << 1,
    mlRotateLayers = 1 << 2,
    mlCreateImageLayers = 1 << 3,
    mlCreateShapeLayers = 1 << 4,
    mlCreateLineLayers = 1 << 5,
    mlCreatePolylineLayers = 1 << 6, // in a dragged box; the program gives it its points
    mlCreateAngleLayers = 1 << 7,
    mlCreateTextLayers = 1 << 8,
    mlClickCreateLineLayers = 1 << 9,
    mlClickCreatePolylineLayers = 1 << 10,
    mlDrawCreatePolylineLayers = 1 << 11, // freehand
    mlClickCreateAngleLayers = 1 << 12,
    mlEditLayerPoints = 1 << 13 // of polylines; those of lines and angles always have grips
};

enum TIELayerEvent : uint8_t {
    ielSelected,
    ielDeselected,
    ielMoving,
    ielMoved,
    ielResizing,
    ielResized,
    ielRotating,
    ielRotated,
    ielCreating, // the layer isn't in the view yet: its index is -1
    ielCreated,
    ielEdited,
    ielAction, // a command or undo has changed it
    ielArranged,
    ielRemoved
};

struct TIELayerEditingOptions
{
    bool LayersDrawBox = false; // around those that aren't selected too
    bool LayersFastDrawing = true; // images are drawn roughly while they are resized or turned
    bool LayersDelayedDrawing = false; // and well as soon as the mouse rests
    bool PropsOnDblClick = false;
    bool CornersKeepAspectRatio = false; // Shift does the opposite
    TColor GripBorder = clBlack;
    TColor GripFill = IEMakeColor(0, 255, 0);
    int GripSize = 5; // from the middle
    TIEShape DefaultLayerShape = iesRectangle;
    QString DefaultLayerText = {};
};

class TIELayerEditing : public QObject
{
    Q_OBJECT
public:
    static TIELayerEditing& Of(TZidarUdView& view); // made at first use

    TIELayerEditingOptions Options;
    uint32_t MouseInteractLayers() const; // none once the view has another tool
    void SetMouseInteractLayers(uint32_t interact); // after the view's general interaction

    void EditText(int index); // in place; only of a text layer
    bool IsEditingText() const;
    void EndTextEditing(bool keep = true);

    // ---- For the tools
    int Add(std::unique_ptr<TIELayer> layer); // as one undo entry with all that NewLayer does to it
    void Notify(int index, TIELayerEvent event) { Q_EMIT LayerNotifyEx(index, event); }

Q_SIGNALS:
    void LayerNotifyEx(int layer, TIELayerEvent event);
    void LayerSelectionChange();
    void NewLayer(int index, TIELayerKind kind); // drawn with the mouse
    void Drawing(const QRect& rect); // with ielCreating: where it is now; given up: where the current layer is

private:
    struct TKnown
    {
        uint64_t Id;
        bool Selected;
        bool operator==(const TKnown&) const = default;
    };

    explicit TIELayerEditing(TZidarUdView& view);
    std::vector<TKnown> Present() const;
    void FollowLayers();
    void FollowOrder(const std::vector<TKnown>& before);
    void PaintBoxes(QPainter& painter) const;

    TZidarUdView& fView;
    uint32_t fInteract = 0;
    std::vector<TKnown> fKnown;
    std::unique_ptr<TIELayer> fCurrent; // as last seen, without pixels
};
