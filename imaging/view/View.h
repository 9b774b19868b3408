// An image with everything that belongs to it, without a window: pixels, I/O hub with its record, processing engine
// and selection. The window's image view derives from it.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Mask.h"
#include "imaging/bitmap/Task.h"
#include "imaging/io/hub/IOView.h"
#include "imaging/layers/Layer.h"
#include "imaging/processing/engine/ProcView.h"

#include <QPoint>

#include <functional>
#include <map>
#include <memory>
#include <vector>

class TZidarUdIO;
class TZidarUdProc;

enum TIEUpdateReason : uint8_t { ieurUnknown, ieurImageEdited, ieurImageLoaded };

enum TIESelectionRestore : uint8_t {
    iersExact, // where it was
    iersMoveToAdapt // moved into an image of another size
};

class TIEView : public TIEIOView, public TIEProcView
{
public:
    TIEView();
    ~TIEView() override;
    TIEView(const TIEView&) = delete;
    TIEView& operator=(const TIEView&) = delete;

    // ---- The current layer's image. Hub and engine are made on first use.
    TIEBitmap& IEBitmap() { return *fBitmap; }
    const TIEBitmap& IEBitmap() const { return *fBitmap; }
    TZidarUdIO& IO();
    TZidarUdProc& Proc();

    TColor Background() const override { return fBackground; }
    void SetBackground(TColor color) override;

    // ---- Layers. Layer 0 is the image that the others lie on, and always there.
    int LayersCount() const { return int(fLayers.size()); }
    int LayersCurrent() const override { return fCurrentLayer; }
    void SetLayersCurrent(int index); // layer 0 in place of one without a bitmap
    TIELayer& Layer(int index) { return *fLayers[size_t(index)]; }
    const TIELayerList& Layers() const { return fLayers; }
    uint64_t LayerId(int index) const override;
    TIEBitmap* LayerBitmap(uint64_t id) override;
    void LayersClear(bool clearLayer0); // removes all but layer 0
    // Puts the layers of a file on top or, with `replace`, in place of all. Where the lowest one isn't the whole
    // picture of this size, a white background comes below it.
    void PlaceLayers(TIELayerList layers, bool replace, int width, int height);

    // ---- Selection (corners are inclusive). An empty mask in a view that has a selection means everything.
    bool Selected() const override { return fSelected; }
    int SelX1() const { return fSelection.X1(); }
    int SelY1() const { return fSelection.Y1(); }
    int SelX2() const { return fSelection.X2(); }
    int SelY2() const { return fSelection.Y2(); }
    const std::vector<QPoint>& PolySel() const override { return fPolySel; } // outline of the last shape
    const TIEMask& SelectionMask() const override { return fSelection; }
    void Select(int x1, int y1, int x2, int y2);
    void SelectEllipse(int x1, int y1, int x2, int y2);
    void SelectPolygon(const std::vector<QPoint>& points);
    void SetSelectionMask(TIEMask mask);
    void Deselect() override;
    void SaveSelectionToStream(QIODevice& stream) const;
    bool LoadSelectionFromStream(QIODevice& stream, TIESelectionRestore option);

    // ---- Notices
    int RegisterBitmapChangeEvent(TIEChangeEvent event) override;
    void RemoveBitmapChangeEvent(int handle) override;
    void ImageChange(int reason = 1) override;
    virtual void Update() { } // draws anew, unless updates are locked
    void LockUpdate() { ++fUpdateLock; }
    void UnlockUpdate();
    bool UpdateLocked() const { return fUpdateLock > 0; }

    TIETask ProgressTask = ietUnknown;
    TIEUpdateReason UpdateReason = ieurUnknown;
    TIEProgressEvent OnProgress; // given to hub and engine when they are made
    std::function<void()> OnFinishWork;
    std::function<void()> OnBeforeLoadImage;
    std::function<void()> OnImageLoaded;
    std::function<void(TIEIOWorkType)> OnIONotify; // at the start and the end of all work of a hub

    // ---- What the I/O hub asks of a view
    TIEBitmap* IOBitmap() override { return fBitmap; }
    const TIELayerList* IOLayers() const override { return &fLayers; }
    void IOClearLayers() override { LayersClear(true); }
    void IOPlaceLayers(TIELayerList layers, bool replace, int width, int height) override
    {
        PlaceLayers(std::move(layers), replace, width, height);
    }
    void IOMoveCurrentLayer(int x, int y) override;
    void IOBitmapChanged() override;
    void IONotify(TIEIOWorkType work) override;
    void SetIOTask(TIETask task) override { ProgressTask = task; }
    void IOResetModified(bool allLayers) override;
    TColor IOBackground() const override { return fBackground; }
    void SetIOBackground(TColor color) override { SetBackground(color); }

    // ---- What the engine asks of a view
    TIEBitmap& ProcBitmap() override { return *fBitmap; }
    QSize ProcResolution() override;
    bool ProcSaveState(TIEUndoSource source, QIODevice& stream) override;
    void ProcRestoreState(TIEUndoSource source, QIODevice& stream) override;
    void ProcImageEdited() override;
    void SetProcTask(TIETask task) override { ProgressTask = task; }

protected:
    virtual void SelectionChanged() { }

private:
    TIELayerList fLayers;
    int fCurrentLayer = 0;
    TIEBitmap* fBitmap; // of the current layer
    std::unique_ptr<TZidarUdIO> fIO;
    std::unique_ptr<TZidarUdProc> fProc;
    TIEMask fSelection;
    std::vector<QPoint> fPolySel;
    bool fSelected = false;
    TColor fBackground = clBlack;
    int fUpdateLock = 0;
    int fNextHandle = 1;
    std::map<int, TIEChangeEvent> fChangeEvents;
};
