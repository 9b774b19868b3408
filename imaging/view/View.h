// An image with everything that belongs to it, without a window: pixels, I/O hub with its record, processing engine
// and selection. The window's image view derives from it.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Mask.h"
#include "imaging/bitmap/Task.h"
#include "imaging/io/hub/IOView.h"
#include "imaging/layers/LayerMerging.h"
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

enum TIESelectionBase : uint8_t { iesbClientArea, iesbBitmap };

enum TIEVisibleChannel : uint8_t { ievcAll, ievcRed, ievcGreen, ievcBlue }; // a single one is shown in gray

enum TIELayerOption : uint8_t {
    loAutoUndoChangesByUser = 1, // the layer commands save an undo entry, where the engine saves any
    loPreventLayerDelete = 2 // cutting only copies
};

enum TIELayerArrangement : int {
    ielaBringToFront = -6,
    ielaBringForward = -7,
    ielaSendBackward = -8,
    ielaSendToBack = -9
};

class TIEView : public TIEIOView, public TIEProcView
{
public:
    TIEView();
    ~TIEView() override;
    TIEView(const TIEView&) = delete;
    TIEView& operator=(const TIEView&) = delete;

    // ---- The current layer's image, or layer 0's where it has none. Hub and engine are made on first use.
    TIEBitmap& CurrentBitmap() { return *fBitmap; }
    const TIEBitmap& CurrentBitmap() const { return *fBitmap; }
    TZidarUdIO& IO();
    TZidarUdProc& Proc();
    void Blank(); // frees that image
    void WaitForImageReady() const; // until a load beside this thread has brought it

    TColor Background() const override { return fBackground; }
    void SetBackground(TColor color) override;
    TIEVisibleChannel VisibleChannel() const { return fVisibleChannel; }
    virtual void SetVisibleChannel(TIEVisibleChannel channel); // the engine then works on that one alone
    bool EnableAlphaChannel = true; // cutting may give the image one
    TIESelectionBase SelectionBase = iesbBitmap; // what the point of a paste is given in
    virtual QPoint ClientToBitmap(QPoint point) const { return point; }

    // ---- Layers. Layer 0 is the image that the others lie on, and always there. After changing a layer's properties
    // call LayersChanged(), after changing its pixels Update().
    static constexpr int SelectedLayers = -2, AllLayers = -3; // in place of an index
    static constexpr int LayerPosCenter = 0x7FFFFFF5; // in place of a position
    uint8_t LayerOptions = loAutoUndoChangesByUser;
    bool LayersFollowPicture = false; // when layer 0 is turned, scaled or cropped, the others keep their places on it
    std::function<void()> OnLayersChange;
    void LayersChanged();

    int LayersCount() const { return int(fLayers.size()); }
    int LayersCurrent() const override { return fCurrentLayer; }
    void SetLayersCurrent(int index);
    TIELayer& Layer(int index) { return *fLayers[size_t(index)]; }
    TIELayer& CurrentLayer() const { return *fLayers[size_t(fCurrentLayer)]; }
    const TIELayerList& Layers() const { return fLayers; }
    uint64_t LayerId(int index) const override;
    int LayerIndexOf(uint64_t id) const; // -1: it is gone
    TIEBitmap* LayerBitmap(uint64_t id) override;
    const TIEBitmap& BackgroundBitmap() const; // of layer 0; empty where that is of another kind
    QRect LayersRect() const { return IELayersRect(fLayers); }
    int MaxLayerWidth() const { return IEMaxLayerSize(fLayers).width(); }
    int MaxLayerHeight() const { return IEMaxLayerSize(fLayers).height(); }

    // On top, as the current layer; they answer its index. Only LayersAddEx can save an undo entry.
    int LayersAdd(TIELayerKind kind = ielkImage) { return LayersAdd(TIELayer::Make(kind)); }
    int LayersAdd(std::unique_ptr<TIELayer> layer, bool select = true);
    int LayersAddEx(TIELayerKind kind, const QRect& rect = {}, const TIEBitmap* source = nullptr, bool select = true,
        bool saveUndo = false); // of an empty rectangle only the corner counts
    // Puts the layers of a file on top or, with `replace`, in place of all. Where the lowest one isn't the whole
    // picture of this size, a white background comes below it.
    void PlaceLayers(TIELayerList layers, bool replace, int width, int height);
    void LayersRemove(int index) { LayersRemoveEx(index, true); } // with its mask; never layer 0
    void LayersRemoveEx(int index, bool saveUndo);
    void LayersClear(bool clearLayer0); // removes all but layer 0
    void ClearAll(); // and its image, and the selection

    void LayersSelect(int index, bool add = false); // with its group; it becomes the current one
    void LayersSelectAll() { LayersSelect(AllLayers); } // but layer 0
    void LayersDeselectAll();
    int LayersSelCount(bool includeBackground = true) const;
    int FirstSelectedLayer() const; // -1: none

    // The list of layers as it is now, for undo. It holds the pixels of the layers `changing` only: name those whose
    // pixels are about to change or to go.
    [[nodiscard]] std::unique_ptr<TIEUndoStep> RememberLayers(const std::vector<int>& changing = {});
    void SaveLayersUndo(const QString& caption, const std::vector<int>& changing = {}, int operation = 0); // if wanted
    std::vector<int> LayersRemovedWith(int index) const; // with their masks

    // ---- Commands on layers, each with its undo entry
    void LayersArrange(int index, TIELayerArrangement where); // always above layer 0
    void LayersMoveTo(int index, double x, double y);
    void LayersCenter(int index) { LayersMoveTo(index, LayerPosCenter, LayerPosCenter); }
    void LayersRestoreAspectRatio(int index);
    void LayersSizeToText(int index);
    int LayersCreateFromSelection(); // a copy of the selected pixels, in their place; -1 without any
    // `quality`: how many pixels it gets for one of the page.
    void LayersConvertToImageLayer(int index, double quality = 1, bool cropAlpha = false);
    void LayersMerge(int first, int second, bool saveUndo = true); // into the place of the lower one
    // Into layer 0, which grows to hold them. Without `alphaCompositing` the view's background fills what is
    // transparent.
    void LayersMergeAll(bool alphaCompositing = true, bool saveUndo = true);
    bool LayersCropped() const; // all of them
    void SetLayersCropped(bool cropped); // no undo entry

    // ---- All layers as one picture
    void LayersSaveMergedTo(TIEBitmap& destination) const; // of LayersRect()
    void LayersDrawTo(TIEBitmap& destination, bool adjustBitmap = false) const; // over what it holds, or as above

    // ---- Layers in the form of a layered file; the compression codes are those of LayerPixels.h. A load is false
    // when the stream holds something else. Other failures raise EIEException; the layers read until then stay.
    void LayersSaveToStream(QIODevice& stream, int compression = -1, bool selectedOnly = false,
        bool excludeLayer0 = false, bool excludeImageLayers = false, bool saveThumbnail = false,
        const TIEProgressEvent& onProgress = {}, int version = -1) const;
    void LayersSaveToFile(const QString& fileName, int compression = -1) const;
    bool LayersLoadFromStream(QIODevice& stream, bool append = false, const TIEProgressEvent& onProgress = {});
    bool LayersLoadFromFile(const QString& fileName, bool append = false);
    // A layer for each element of an SVG file, from the stream where there is one. How many were added; -1 after a
    // fault, and those read until then stay. With `improveLayout` all layers are cropped to the page.
    int LayersImport(
        const QString& fileName, QIODevice* stream = nullptr, bool append = false, bool improveLayout = false);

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
    void ImageChange() override;
    virtual void Update(); // draws anew, unless updates are locked
    void LockUpdate() { ++fUpdateLock; }
    void UnlockUpdate();
    bool UpdateLocked() const { return fUpdateLock > 0; }

    TIETask ProgressTask = ietUnknown;
    TIEUpdateReason UpdateReason = ieurUnknown;
    TIEProgressEvent OnProgress; // given to hub and engine when they are made
    std::function<void()> OnFinishWork;
    std::function<void(TIEUndoSource)> OnSaveUndo;
    bool AsyncLoading = false; // files for layer 0 are loaded beside this thread; OnImageLoaded tells of the end
    std::function<void(TIEIOSeekDestination, const QString& fileName, int& index)> OnImageSeek; // may change the index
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
    bool IOLoadLayers(QIODevice& stream, TIOParams* params, bool append, TProgressRec& progress) override;
    void IOSaveLayers(QIODevice& stream, const TIOParams& params, bool selectedOnly, TProgressRec& progress) override;
    void IOBitmapChanged() override;
    bool IOAsyncLoading() const override { return AsyncLoading && LayersCurrent() == 0; }
    void IOSeek(TIEIOSeekDestination destination, const QString& fileName, int& index) override
    {
        if (OnImageSeek)
            OnImageSeek(destination, fileName, index);
    }
    void IONotify(TIEIOWorkType work) override;
    void SetIOTask(TIETask task) override { ProgressTask = task; }
    void IOResetModified(bool allLayers) override;
    TColor IOBackground() const override { return fBackground; }
    void SetIOBackground(TColor color) override { SetBackground(color); }

    // ---- What the engine asks of a view
    void PrepareProcBitmap() override;
    TIEBitmap& ProcBitmap() override { return fVisibleChannel == ievcAll ? *fBitmap : fChannel; }
    QSize ProcResolution() override;
    bool ProcSaveState(TIEUndoSource source, QIODevice& stream) override;
    void ProcRestoreState(TIEUndoSource source, QIODevice& stream) override;
    void ProcImageEdited() override;
    void ProcProportionsChanged() override;
    std::unique_ptr<TIEUndoStep> ProcRememberPlaces() override;
    void ProcPictureMoved(const QTransform& moved) override;
    void SetProcTask(TIETask task) override { ProgressTask = task; }

protected:
    bool UpdateEffectsChains(); // of all layers, before they are painted. True: an image is another one now
    virtual void SelectionChanged() { }
    virtual void ShowLayers() { } // their properties or their order have changed, but no pixels

private:
    class TLayersStep;

    void TellListeners();
    void DropOutgrownSelection();
    void PutChannelBack();
    std::vector<int> LayersNamedBy(int index) const;
    void SelectOnly(int index);
    void AppendLayers(TIELayerList layers);
    void ReplaceLayer(int index, std::unique_ptr<TIELayer> layer);
    void PutMerged(int index, TIEBitmap pixels, QPoint at);
    void ChangeLayers(int index, const QString& caption, const std::function<void(TIELayer&)>& change);
    void TakeLoadedLayers(TIELayerList layers, bool append, bool hasBackground);
    bool SavesLayersUndo();
    void SaveLayerState(TIEUndoSource source, QIODevice& stream) const;
    void RestoreLayerState(TIEUndoSource source, QIODevice& stream);
    void RestoreAllLayers(QIODevice& stream);

    TIELayerList fLayers;
    TIEBitmap fNoBitmap; // stands in where neither the current layer nor layer 0 has one
    int fCurrentLayer = 0;
    TIEBitmap* fBitmap; // of the current layer
    std::unique_ptr<TZidarUdIO> fIO;
    std::unique_ptr<TZidarUdProc> fProc;
    TIEMask fSelection;
    std::vector<QPoint> fPolySel;
    bool fSelected = false;
    TColor fBackground = clBlack;
    TIEVisibleChannel fVisibleChannel = ievcAll;
    TIEBitmap fChannel;
    int fUpdateLock = 0;
    std::shared_ptr<TIEBitmapOwner> fAsOwner;
    int fNextHandle = 1;
    std::map<int, TIEChangeEvent> fChangeEvents;
};
