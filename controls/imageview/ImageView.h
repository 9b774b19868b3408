// The window onto one image: a TIEView (image, hub, engine, selection) that is shown at a zoom and moved with the
// mouse.
//
//     view->LockPaint();
//     view->IO().Params().SetWidth(view->ClientSize().width()); // decode no more than is shown
//     view->IO().Params().SetHeight(view->ClientSize().height());
//     view->IO().LoadFromFile(path);
//     view->SetAutoShrink(true);
//     view->UnlockPaint(); // now it is painted, once
#pragma once

#include "controls/imageview/Photo.h"
#include "controls/imageview/SelectionOutline.h"
#include "controls/imageview/ViewGeometry.h"
#include "controls/imageview/tools/MouseTool.h"
#include "imaging/bitmap/ResampleFilter.h"
#include "imaging/layers/LayerCompositor.h"
#include "imaging/view/View.h"

#include <QAbstractScrollArea>
#include <QTimer>

// What the left mouse button does. Values are added up.
enum TIEMouseInteract : uint32_t {
    miZoom = 1 << 0, // a click zooms in, with the right button out; a drag moves the image
    miScroll = 1 << 1, // dragging moves the image
    miMovingScroll = 1 << 2, // which glides on when it is let go
    miSelect = 1 << 3, // dragging selects a rectangle
    miSelectPolygon = 1 << 4,
    miSelectCircle = 1 << 5,
    miSelectZoom = 1 << 6, // dragging zooms into a rectangle, a click shows the whole image
    miSelectMagicWand = 1 << 7,
    miSelectLasso = 1 << 8,
    miCloneTool = 1 << 12,
    miRetouchTool = 1 << 22,
};

enum TIEMouseWheelAction : uint8_t {
    iemwNone, // the wheel is left to the signals
    iemwVScroll,
    iemwZoom
};

struct TIEMouseWheelParams
{
    TIEMouseWheelAction Action = iemwZoom;
    bool InvertDirection = false;
    int Variation = 15; // percent of the zoom, or logical pixels, for one notch
    bool ScrollsInPercent = false; // of the view's height
    bool AltSwapsAction = false; // with Alt it scrolls where it zoomed, and the other way round
};

// What the picture casts on the background.
enum TIEBackgroundStyle : uint8_t { iebsSolid, iebsCropShadow, iebsSoftShadow, iebsGlow };

enum TIESelectionShape : uint8_t { iessNone, iessFree, iessRectangle, iessEllipse };

class TZidarUdView : public QAbstractScrollArea, public TIEView
{
    Q_OBJECT
public:
    explicit TZidarUdView(QWidget* parent = nullptr); // without scroll bars and border
    ~TZidarUdView() override;

    // ---- Image
    bool IsEmpty() const { return PageSize().isEmpty(); }
    QRect BitmapRect() const { return { 0, 0, CurrentBitmap().Width(), CurrentBitmap().Height() }; }
    // In pixels of the screen, as images are: what to decode for, and to compare an image's size with.
    QSize ClientSize() const;
    // Call it after changing pixels by hand. Zoom and options of the view apply by themselves, hub and engine tell it.
    void Update() override;
    // The same where only this part of the current layer's bitmap has changed, fast enough for every move of a brush.
    // It tells nobody else: call ImageChange() when the stroke ends.
    void UpdatePixels(const QRect& rect);
    // Before Update(): what the new image is a copy of. The page is then as large as the photo, whose own pixels are
    // read when they are needed.
    bool IsPhotoRead() const { return fPicture.IsPhotoRead(); }
    int Reduction() const { return fPicture.Reduction(); }
    void PhotoMovedTo(const QString& path) { fPicture.MovedTo(path); }
    void ExpectPhoto(TPhotoFile::TCopy copy) { fPicture.Expect(std::move(copy)); }
    void SetBackground(TColor color) override; // also a system colour
    void SetBackgroundStyle(TIEBackgroundStyle style, TColor glowColor = clWhite);
    void SetChessboard(int squareSize, TColor first, TColor second); // what shows through transparent pixels
    void SetPixelGrid(double fromZoom); // lines between the pixels from this zoom on; 0: never
    void SetVisibleChannel(TIEVisibleChannel channel) override;

    // ---- Zoom in percent: at 100 a pixel of the photo is a pixel of the screen. All of it keeps the place in the
    // middle of the view, if not said otherwise.
    double Zoom() const { return fGeometry.Zoom(); }
    void SetZoom(double percent); // ends Fit and AutoShrink
    void ZoomAt(QPointF point, double percent, bool center = false); // keeps the image under the point, or centres it
    void Fit(); // fills the view, enlarging where needed, also after the view changed its size
    bool AutoShrink() const { return fGeometry.Mode() == TIEViewGeometry::Shrink; }
    bool IsFitted() const { return fGeometry.Mode() != TIEViewGeometry::Free; } // by either of both
    double FittedZoom(bool enlarge) const { return fGeometry.FittedZoom(enlarge); } // that Fit or AutoShrink gives
    void SetAutoShrink(bool shrink); // larger images are fitted, smaller ones show at 100 %
    void ZoomToRect(const QRect& rect); // of the image
    // As ZoomAt, and tells of it. The way out ends while there is something to see.
    void UserZoom(QPointF point, double percent);
    void UserZoom(double percent) { UserZoom(QRectF(viewport()->rect()).center(), percent); }
    // A step in or out, which goes no farther than to the fitted zoom, and to 100 %.
    void ZoomBy(double factor, QPointF point);
    void ZoomBy(double factor) { ZoomBy(factor, QRectF(viewport()->rect()).center()); }

    // While a mouse button is held: another zoom, and then everything as it was.
    void BeginQuickZoom(QPointF point, double percent, bool center);
    void EndQuickZoom(); // does nothing without a beginning

    // ---- Place
    void ScrollBy(int dx, int dy); // logical pixels
    void CenterOn(QPointF point); // of the page
    QRectF VisibleRect() const; // of the page
    TPhotoLook Look() const { return { PageSize(), VisibleRect().toAlignedRect() }; }
    TPhotoLook SharpLook() const; // what it takes of the photo's own pixels to show the same again
    QPoint ClientToBitmap(QPoint point) const override;
    QPointF ToImage(QPointF point) const; // from the view to the image; (0, 0) is the corner of the first pixel
    QPointF FromImage(QPointF point) const;
    QTransform PageToView() const; // as FromImage
    QTransform BitmapToView() const; // of the current layer's bitmap, however that is moved, scaled or turned
    QPointF ToBitmap(QPointF point) const { return BitmapToView().inverted().map(point); }
    QSize PageSize() const; // what is zoomed and scrolled: layer 0, or without it all that the others cover

    // ---- Painting. Locks nest; meanwhile the view goes on showing what it showed.
    void LockPaint();
    void UnlockPaint();
    TResampleFilter ZoomFilter() const { return fZoomFilter; }
    void SetZoomFilter(TResampleFilter filter);
    bool DelayZoomFilter() const { return fDelayZoomFilter; }
    void SetDelayZoomFilter(bool delay); // a fast filter while the image moves, the chosen one when it stands
    QImage Picture(); // the part shown, without selection and marks; while locked, as last painted
    QImage Overview(double scale); // the whole page

    // ---- Mouse and keys
    uint32_t MouseInteractGeneral() const { return fMouseInteract; }
    void SetMouseInteractGeneral(uint32_t interact); // chooses its tool too, or none
    TIEMouseTool* MouseTool() const { return fTool; }
    void SetMouseTool(TIEMouseTool* tool); // beside it, the middle button or the space bar move the image
    void CancelTool(); // what it has begun
    bool ToolWantsKey(const QKeyEvent& event) const;
    template <typename T> T& Tool() // made at first use
    {
        for (const auto& tool : fTools)
            if (const TIEMouseTool& known = *tool; typeid(known) == typeid(T))
                return static_cast<T&>(*tool);
        return static_cast<T&>(*fTools.emplace_back(std::make_unique<T>(*this)));
    }
    void SetToolCursor(std::optional<QCursor> cursor); // where the tool has none, until the interaction is set again
    TIEMouseWheelParams MouseWheelParams;
    int SmoothScrollValue = 0; // how long the image glides with miMovingScroll

    // ---- Selection
    double SelectionLockAspectRatio = -1; // width by height of what is dragged; -1 is free
    int MagicWandTolerance = 15;
    const TIESelectionStyle& SelectionStyle() const { return fOutline.Style(); }
    void SetSelectionStyle(const TIESelectionStyle& style);
    bool VisibleSelection() const { return fVisibleSelection; }
    void SetVisibleSelection(bool visible);
    TIESelectionShape SelectionShape() const;
    // These leave no selection where nothing of the bitmap is chosen.
    void SelectBox(const QRect& box, TIESelectionShape shape = iessRectangle);
    void ChangeSelection(bool keep, const std::function<void(TIEMask&)>& draw); // into the present one, or a new one
    void InvertSelection();
    void MoveSelection(int dx, int dy); // no farther than to the bitmap's edge
    QPoint AllowedSelectionMove(QPoint by) const;
    // One slot, which restoring leaves filled.
    void SaveSelection();
    void RestoreSelection(TIESelectionRestore option);
    bool HasSavedSelection() const { return !fSavedSelection.isEmpty(); }
    // For tools: the selection is shown so far beside its place, or not at all.
    void PreviewSelection(std::optional<QPoint> offset);
    QPoint SelectionOffset() const { return fSelectionOffset.value_or(QPoint()); }
    const TIESelectionOutline& SelectionOutline() const { return fOutline; }

Q_SIGNALS:
    void DrawBackBuffer(QPainter& painter); // paint over the finished picture, in logical pixels of the view
    void FinishWork(); // a load or an operation has ended
    void SelectionChange();
    void ViewChange(); // zoom, place or size may be others now
    void PictureChange(); // pixels or layers
    void PhotoRead(); // the photo of which the image is a reduced copy is there in its own size
    void ShowDialog(QWidget* form); // its engine is about to show one
    // The user zoomed with the mouse; the new zoom.
    void ZoomIn(double percent);
    void ZoomOut(double percent);
    void FitChange(double percent); // the view has another size, and the fitted zoom with it
    // Before the view does its own part. An event that is accepted by the receiver is not used any further.
    void MouseDown(QMouseEvent* event);
    void MouseMove(QMouseEvent* event);
    void MouseUp(QMouseEvent* event);
    void KeyDown(QKeyEvent* event);
    void KeyUp(QKeyEvent* event);
    void DblClick();
    void MouseWheelUp(QPointF at); // once for each notch
    void MouseWheelDown(QPointF at);

protected:
    bool event(QEvent* event) override;
    bool viewportEvent(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void changeEvent(QEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;

    void SelectionChanged() override;
    void ShowLayers() override;
    void IONotify(TIEIOWorkType work) override;
    void ProcKeepInSight(const QTransform& moved) override;

private:
    enum TDrag : uint8_t { dragNone, dragScroll, dragTool };

    QPointF ToScreen(QPointF point) const { return point * devicePixelRatioF(); }
    bool IsBackgroundPlain() const; // its bitmap can be shown as it is
    QTransform SelectionTransform() const; // from the current layer's bitmap to the page
    void GeometryChanged();
    void RedrawPicture(); // all of it, at the next paint

    bool BringUpToDate(); // the buffer
    void AllocateBuffer(QSize size);
    void DrawArea(const QRect& area);
    void DrawFrameShadow(const QRect& area);
    void DrawLayers(QPainter& painter, const QRect& area);
    void DrawChessboard(QPainter& painter, const QRect& area) const;
    void ScrollBuffer(QPoint by);
    void DrawFine();
    void PaintSelection(QPainter& painter);
    void March();
    void PaintPixelGrid(QPainter& painter) const;
    void KeepVisibleChannel(const QRect& area);

    void BeginDrag(const QMouseEvent& event);
    void EndDrag(const QMouseEvent& event);
    void Glide();
    void UpdateCursor();

    TIEPointer Pointer() const;
    void FollowPointer(const QMouseEvent& event);
    void DragTool();
    QPoint EdgeScrollStep() const;
    void ScrollAtEdge();
    bool GiveKeyToTool(const QKeyEvent& event);

    TIEViewGeometry fGeometry;
    std::unique_ptr<TIEViewGeometry> fBeforeQuickZoom;
    std::optional<QPointF> fMiddle; // of the view, in the bitmap: to come back there once that is shown
    TIEPhoto fPicture; // of layer 0
    TIELayerCompositor fCompositor;
    bool fShowsLayers = false; // the buffer holds more than that picture
    bool fFollowingScrollBars = true;

    // The finished picture of the viewport, in pixels of the screen, and what it was made for
    TIEPixelStore fBufferMemory;
    QImage fBuffer;
    QPoint fBufferPlace;
    double fBufferScale = 0; // 0: to be drawn anew
    QRegion fStale; // of the zoomed page: its pixels have changed
    TResampleFilter fBufferFilter = rfNone;
    QTimer fFineFilter;
    int fPaintLock = 0;
    bool fIsLoading = false;

    TResampleFilter fZoomFilter = rfFastLinear;
    bool fDelayZoomFilter = false;
    bool fVisibleSelection = true;
    TIEBackgroundStyle fBackgroundStyle = iebsSolid;
    TColor fGlowColor = clWhite;
    int fChessboardSize = 8; // logical pixels
    TColor fChessboard[2] = { clWhite, IEMakeColor(204, 204, 204) };
    double fPixelGridZoom = 0;

    TIESelectionOutline fOutline;
    QTimer fMarch;
    std::optional<QPoint> fSelectionOffset = QPoint();
    bool fSelectionIsEllipse = false;
    QByteArray fSavedSelection;

    uint32_t fMouseInteract = miScroll;
    TDrag fDrag = dragNone;
    std::optional<QPointF> fZoomClick; // where the mouse was pressed, until it moves
    QPointF fDragPoint; // logical pixels, as all of the mouse
    quint64 fDragTime = 0; // of the last move, in milliseconds
    QPointF fSpeed; // pixels in a millisecond
    QTimer fGlide;
    QPointF fGlideRest; // of a pixel
    int fWheelRest = 0; // of a notch

    std::vector<std::unique_ptr<TIEMouseTool>> fTools;
    TIEMouseTool* fTool = nullptr;
    std::optional<QCursor> fToolCursor;
    QPointF fPointer;
    Qt::KeyboardModifiers fModifiers;
    bool fSpaceHeld = false;
    QTimer fEdgeScroll;
};

// Locks painting as long as it lives.
class TIEPaintLock
{
public:
    explicit TIEPaintLock(TZidarUdView& view)
        : fView(view)
    {
        fView.LockPaint();
    }
    ~TIEPaintLock() { fView.UnlockPaint(); }
    TIEPaintLock(const TIEPaintLock&) = delete;
    TIEPaintLock& operator=(const TIEPaintLock&) = delete;

private:
    TZidarUdView& fView;
};
