#include "imaging/view/View.h"

#include "imaging/bitmap/BitmapLinks.h"
#include "imaging/bitmap/SavedSelection.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/params/Resolution.h"
#include "imaging/layers/LayerPlaces.h"
#include "imaging/processing/colour/Channels.h"
#include "imaging/processing/engine/Proc.h"

namespace {

TIEChannel ChannelOf(TIEVisibleChannel shown)
{
    return shown == ievcRed ? iecRed : shown == ievcGreen ? iecGreen : iecBlue;
}

TIEBitmap ChannelPicture(const TIEBitmap& image, TIEVisibleChannel shown)
{
    double percent = 0;
    return image.IsEmpty() ? TIEBitmap() : std::move(*IEGetRGBChannel(image, ChannelOf(shown), percent, ie8g));
}

bool SameLevels(const TIEBitmap& a, const TIEBitmap& b)
{
    for (int y = 0; y < a.Height(); ++y)
        if (!std::equal(a.Scanline(y), a.Scanline(y) + a.Width(), b.Scanline(y)))
            return false;
    return true;
}

// Any of them may take itself off, and others, which then hear no more.
void Tell(const std::map<int, TIEProcView::TIEChangeEvent>& listeners, TIEViewChange change)
{
    for (auto next = listeners.begin(); next != listeners.end();) {
        const auto [handle, event] = *next;
        event(change);
        next = listeners.upper_bound(handle);
    }
}

} // namespace

TIEView::TIEView()
{
    fLayers.push_back(std::make_unique<TIEImageLayer>());
    fBitmap = fLayers.front()->Bitmap();
    fAsOwner = std::make_shared<TIEBitmapOwner>(
        TIEBitmapOwner { [this]() -> TZidarUdProc& { return Proc(); }, [this] { Update(); } });
    fBitmap->Owner = fAsOwner;
}

TIEView::~TIEView()
{
    Tell(fChangeEvents, ievcDestroyed);
}

TZidarUdIO& TIEView::IO()
{
    if (!fIO) {
        fIO = std::make_unique<TZidarUdIO>(*this);
        fIO->OnProgress = OnProgress;
    }
    return *fIO;
}

TZidarUdProc& TIEView::Proc()
{
    if (!fProc) {
        fProc = std::make_unique<TZidarUdProc>(this);
        fProc->OnProgress = OnProgress;
        fProc->OnFinishWork = OnFinishWork;
        fProc->OnSaveUndo = OnSaveUndo;
    }
    return *fProc;
}

void TIEView::Blank()
{
    fBitmap->FreeImage();
    Deselect();
    Update();
    ImageChange();
}

void TIEView::WaitForImageReady() const
{
    if (fIO && (AsyncLoading || fIO->AsyncMode))
        fIO->WaitThreads(false);
}

void TIEView::SetVisibleChannel(TIEVisibleChannel channel)
{
    if (std::exchange(fVisibleChannel, channel) == channel)
        return;
    fChannel.FreeImage();
    TellListeners();
}

void TIEView::SetBackground(TColor color)
{
    fBackground = color;
    Update();
}

void TIEView::Select(int x1, int y1, int x2, int y2)
{
    TIEMask mask;
    if (!mask.AllocateBits(fBitmap->Width(), fBitmap->Height(), 1))
        return;
    mask.DrawRectangle({ QPoint(std::min(x1, x2), std::min(y1, y2)), QPoint(std::max(x1, x2), std::max(y1, y2)) }, 1);
    SetSelectionMask(std::move(mask));
    fPolySel = { { x1, y1 }, { x2, y1 }, { x2, y2 }, { x1, y2 } };
}

void TIEView::SelectEllipse(int x1, int y1, int x2, int y2)
{
    TIEMask mask;
    if (!mask.AllocateBits(fBitmap->Width(), fBitmap->Height(), 1))
        return;
    const QRect bounds = QRect(QPoint(x1, y1), QPoint(x2, y2)).normalized();
    mask.DrawEllipse(bounds, 1);
    SetSelectionMask(std::move(mask));
}

void TIEView::SelectPolygon(const std::vector<QPoint>& points)
{
    TIEMask mask;
    if (!mask.AllocateBits(fBitmap->Width(), fBitmap->Height(), 1))
        return;
    mask.DrawPolygon(points, 1);
    SetSelectionMask(std::move(mask));
    fPolySel = points;
}

void TIEView::SetSelectionMask(TIEMask mask)
{
    fSelection = std::move(mask);
    fPolySel.clear();
    fSelected = true;
    SelectionChanged();
}

void TIEView::Deselect()
{
    fSelection.Clear();
    fPolySel.clear();
    fSelected = false;
    SelectionChanged();
}

void TIEView::SaveSelectionToStream(QIODevice& stream) const
{
    TIESavedSelection { fSelected, fPolySel, fSelection }.SaveToStream(stream);
}

bool TIEView::LoadSelectionFromStream(QIODevice& stream, TIESelectionRestore option)
{
    TIESavedSelection saved;
    if (!saved.LoadFromStream(stream, { fBitmap->Width(), fBitmap->Height() }, option == iersMoveToAdapt))
        return false;
    fSelection = std::move(saved.Mask);
    fPolySel = std::move(saved.Outline);
    fSelected = saved.Selected;
    SelectionChanged();
    return true;
}

int TIEView::RegisterBitmapChangeEvent(TIEChangeEvent event)
{
    fChangeEvents.emplace(fNextHandle, std::move(event));
    return fNextHandle++;
}

void TIEView::RemoveBitmapChangeEvent(int handle)
{
    fChangeEvents.erase(handle);
}

void TIEView::ImageChange()
{
    fBitmap->ResetEffectsChain(false);
    TellListeners();
}

void TIEView::DropOutgrownSelection()
{
    const bool fits = fSelection.Width() == fBitmap->Width() && fSelection.Height() == fBitmap->Height();
    if (fSelected && fSelection.Width() > 0 && !fits)
        Deselect();
}

void TIEView::TellListeners()
{
    DropOutgrownSelection();
    Tell(fChangeEvents, ievcBitmap);
}

void TIEView::UnlockUpdate()
{
    if (fUpdateLock > 0 && --fUpdateLock == 0) {
        Update();
        LayersChanged();
    }
}

void TIEView::IOBitmapChanged()
{
    UpdateReason = ieurImageLoaded;
    if (!CurrentLayer().Bitmap())
        SetLayersCurrent(0);
    fBitmap->ResetEffectsChain(true);
    Deselect();
    Update();
    ImageChange();
}

void TIEView::IOMoveCurrentLayer(int x, int y)
{
    Layer(fCurrentLayer).PosX = x;
    Layer(fCurrentLayer).PosY = y;
}

void TIEView::IONotify(TIEIOWorkType work)
{
    if ((work == ieftBeforeLoad || work == ieftBeforeSave) && VisibleChannel() != ievcAll)
        SetVisibleChannel(ievcAll); // files hold all channels
    if (work == ieftBeforeLoad && OnBeforeLoadImage)
        OnBeforeLoadImage();
    if (work == ieftAfterLoad && OnImageLoaded)
        OnImageLoaded();
    if (OnIONotify)
        OnIONotify(work);
}

void TIEView::IOResetModified(bool allLayers)
{
    fBitmap->Modified = false;
    for (const auto& layer : fLayers)
        if (allLayers && layer->Bitmap())
            layer->Bitmap()->Modified = false;
}

QSize TIEView::ProcResolution()
{
    return IEResolutionAfter(fBitmap->Change, IO().Params());
}

bool TIEView::ProcSaveState(TIEUndoSource source, QIODevice& stream)
{
    if (source == ieuSelection)
        SaveSelectionToStream(stream);
    else if (source >= ieuLayer)
        SaveLayerState(source, stream);
    return source == ieuSelection || source >= ieuLayer;
}

void TIEView::ProcRestoreState(TIEUndoSource source, QIODevice& stream)
{
    if (source == ieuSelection)
        LoadSelectionFromStream(stream, iersMoveToAdapt);
    else if (source >= ieuLayer)
        RestoreLayerState(source, stream);
}

void TIEView::PrepareProcBitmap()
{
    WaitForImageReady();
    if (fVisibleChannel != ievcAll)
        ChannelPicture(*fBitmap, fVisibleChannel).SwitchTo(fChannel);
}

// A channel that is as it was leaves the image its pixel format.
void TIEView::PutChannelBack()
{
    if (fChannel.IsEmpty() || fChannel.Width() != fBitmap->Width() || fChannel.Height() != fBitmap->Height())
        return;
    if (fChannel.PixelFormat() != ie8g || !SameLevels(fChannel, ChannelPicture(*fBitmap, fVisibleChannel)))
        IESetRGBChannel(*fBitmap, ChannelOf(fVisibleChannel), fChannel, false);
    fChannel.FreeImage();
    fBitmap->Changed();
    fBitmap->ResetEffectsChain(false);
}

void TIEView::ProcImageEdited()
{
    PutChannelBack();
    UpdateReason = ieurImageEdited;
    Update();
    TellListeners();
}

void TIEView::ProcProportionsChanged()
{
    if (LayersCount() < 2)
        return;
    CurrentLayer().RestoreAspectRatio();
    LayersChanged();
}

std::unique_ptr<TIEUndoStep> TIEView::ProcRememberPlaces()
{
    const bool areConcerned = LayersFollowPicture && LayersCount() > 1 && fBitmap == Layer(0).Bitmap();
    return areConcerned && !fBitmap->IsEmpty() ? RememberLayers({ 0 }) : nullptr;
}

void TIEView::ProcPictureMoved(const QTransform& moved)
{
    if (moved.isIdentity())
        return;
    ProcKeepInSight(moved);
    Deselect();
    if (!LayersFollowPicture || fBitmap != Layer(0).Bitmap())
        return;
    Layer(0).ResizedWidth = Layer(0).ResizedHeight = 0; // it is as large as its new image
    for (int i = 1; i < LayersCount(); ++i)
        IEFollowPicture(Layer(i), moved);
    LayersChanged();
}

bool TIEView::UpdateEffectsChains()
{
    bool changed = false;
    for (const auto& layer : fLayers) {
        try {
            changed |= layer->Bitmap() && layer->Bitmap()->UpdateEffectsChain();
        } catch (const std::exception&) { // painting goes on; applying the chain will say what is wrong
            changed = true;
        }
    }
    return changed;
}
