// The engine's commands for the clipboard. They stand here since they need the view's layers and the codecs.
#include "imaging/processing/engine/Proc.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/documents/layers/LayersFile.h"
#include "imaging/io/icc/PictureColors.h"
#include "imaging/layers/LayerMerging.h"
#include "imaging/layers/LayerRendering.h"
#include "imaging/layers/TextLayer.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/resample/Resample.h"
#include "imaging/view/Clipboard.h"
#include "imaging/view/SelectedPixels.h"
#include "imaging/view/View.h"
#include "platform/Streams.h"
#include "platform/desktop/ClipboardData.h"

#include <QClipboard>
#include <QGuiApplication>

namespace {

bool IsOffered(TIEClipboardCopyFormat format)
{
    return IEGlobalSettings().ClipboardCopyFormats & format;
}

TIEView* ViewOf(const TZidarUdProc& proc)
{
    return dynamic_cast<TIEView*>(proc.AttachedZidarUd());
}

// Leaves the task and the progress alone: these commands take no time to speak of.
void SaveImageUndo(TZidarUdProc& proc, const QString& caption, int code)
{
    if (proc.AutoUndo)
        proc.SaveUndo(caption, ieuImage, true, code);
}

struct TSelection
{
    const TIEMask& Mask;
    QRect Box; // empty: there is none
};

TSelection SelectionOf(TZidarUdProc& proc)
{
    static const TIEMask none;
    const TIEView* const view = ViewOf(proc);
    return { view ? view->SelectionMask() : none,
        proc.Selected() && proc.PrepareBitmap({}, true) ? proc.SelectedRect() : QRect() };
}

bool CopyPixels(TZidarUdProc& proc, const QRect& box, const TIEMask& mask)
{
    return IECopyBitmapToClipboard(proc.IEBitmap(), IsOffered(iefZidarUd), IsOffered(iefPNG), box, mask,
        mask.IsEmpty() ? clWhite : proc.Background(), { proc.GetDefaultDpiX(), proc.GetDefaultDpiY() });
}

bool ClipCopyImage(TZidarUdProc& proc, bool cut, bool deleteOnly)
{
    if (!proc.PrepareBitmap({}, true) || (!deleteOnly && !CopyPixels(proc, {}, {})))
        return false;
    if (!cut)
        return true;
    SaveImageUndo(proc, deleteOnly ? "Clear" : "Cut", deleteOnly ? ieopClear : ieopCut);
    if (TIEView* view = ViewOf(proc)) {
        view->Blank();
    } else {
        proc.IEBitmap().FreeImage();
        proc.Update();
    }
    return true;
}

bool ClipCopySelection(TZidarUdProc& proc, bool cut, bool cutAlpha, bool deleteOnly)
{
    const auto [mask, box] = SelectionOf(proc);
    if (box.isEmpty() || (!deleteOnly && !CopyPixels(proc, box, mask)))
        return false;
    if (!cut)
        return true;
    TIEBitmap& bitmap = proc.IEBitmap();
    TIEBitmap hole = IECopyOfArea(bitmap, { box.x(), box.y(), box.right() + 1, box.bottom() + 1 }, true);
    hole.FillRect(0, 0, box.width() - 1, box.height() - 1, proc.Background());
    const TIEView* const view = ViewOf(proc);
    cutAlpha = cutAlpha && (!view || view->VisibleChannel() == ievcAll);
    if (cutAlpha && ((view && view->EnableAlphaChannel) || bitmap.HasAlphaChannel()))
        hole.AlphaFillRect(0, 0, box.width() - 1, box.height() - 1, 0);
    SaveImageUndo(
        proc, deleteOnly ? "Delete Selection" : "Cut Selection", deleteOnly ? ieopDeleteSelection : ieopCutSelection);
    IEPasteSelected(bitmap, mask, hole, box.topLeft(), false);
    proc.Update(box);
    return true;
}

// One layer as it is, several as they are seen together. `copies` has them over an empty page, which crops none. A
// plain one's picture is the copy's own.
std::shared_ptr<TIEBitmap> PictureOfLayers(const std::shared_ptr<TIELayerList>& copies, TIELayerSpan below)
{
    if (copies->size() > 2)
        return std::make_shared<TIEBitmap>(IEMergeLayers(*copies, IELayersRect(*copies), ie24RGB));
    TIELayer& layer = *copies->back();
    if (const TIEImageLayer* const image = IEAsImageLayer(layer); image && image->IsPlain())
        return { copies, layer.Bitmap() };
    return std::make_shared<TIEBitmap>(std::move(*IERasterizeLayer(layer, 1, true, { .Below = below })->Bitmap()));
}

QByteArray FileOf(TIELayerSpan layers)
{
    TIEMemoryStream stream;
    TProgressRec progress;
    IEWriteLayers(stream, layers, { .Record = { .Compression = IENRaw } }, progress);
    return stream.data();
}

void CopyLayers(TIEView& view)
{
    view.WaitForImageReady();
    const auto copies = std::make_shared<TIELayerList>();
    copies->push_back(std::make_unique<TIEImageLayer>());
    for (const auto& layer : view.Layers())
        if (layer->Selected)
            copies->push_back(layer->Clone());
    const int shown = view.CurrentLayer().Selected ? view.LayersCurrent() : view.FirstSelectedLayer();
    const auto picture = PictureOfLayers(copies, std::span(view.Layers()).first(size_t(shown)));
    picture->ColorProfile = view.BackgroundBitmap().ColorProfile;
    auto data = std::make_unique<TIELazyMimeData>();
    if (!picture->IsEmpty())
        data->OfferPicture(picture, true, IsOffered(iefPNG), clWhite, view.ProcResolution());
    data->Offer(IELayerClipboardFormat, [copies] { return FileOf(std::span(*copies).subspan(1)); });
    if (const auto* text = dynamic_cast<const TIETextLayer*>(view.Layers()[size_t(shown)].get()))
        data->setText(text->Text);
    QGuiApplication::clipboard()->setMimeData(data.release());
}

bool ClipCopyLayers(TZidarUdProc& proc, bool cut, bool deleteOnly)
{
    TIEView* const view = ViewOf(proc);
    if (!view || view->LayersSelCount() == 0)
        return false;
    if (!deleteOnly)
        CopyLayers(*view);
    if (cut && !(view->LayerOptions & loPreventLayerDelete)) {
        if (!deleteOnly && view->LayersSelCount(false) > 0)
            view->SaveLayersUndo("Cut", view->LayersRemovedWith(TIEView::SelectedLayers), ieopCutLayers);
        view->LayersRemoveEx(TIEView::SelectedLayers, deleteOnly);
    }
    return true;
}

bool ClipPasteImage(TZidarUdProc& proc)
{
    TIEBitmap picture;
    if (!proc.PrepareBitmap({}, true) || !IEGetClipboardBitmap(picture, &proc.IEBitmap()))
        return false;
    proc.CheckNotChannel();
    SaveImageUndo(proc, "Paste", ieopPaste);
    proc.IEBitmap().AssignEx(picture);
    if (TIEView* view = ViewOf(proc))
        view->Deselect();
    proc.IEBitmap().Change.Replaced();
    proc.Update();
    return true;
}

bool ClipPasteSelection(TZidarUdProc& proc, bool mergeAlpha, bool maintainAspectRatio, bool canStretch)
{
    const auto [mask, box] = SelectionOf(proc);
    TIEBitmap picture;
    if (box.isEmpty() || !IEGetClipboardBitmap(picture, &proc.IEBitmap()))
        return false;
    const QSize own(picture.Width(), picture.Height());
    const QSize size = !maintainAspectRatio
        ? box.size()
        : own.scaled(canStretch ? box.size() : box.size().boundedTo(own), Qt::KeepAspectRatio).expandedTo({ 1, 1 });
    if (size != own)
        IEResampleBitmapInPlace(picture, rfNone, size.width(), size.height());
    SaveImageUndo(proc, "Paste", maintainAspectRatio && !canStretch ? ieopPasteFitted : ieopPasteStretched);
    IEPasteSelected(proc.IEBitmap(), mask, picture, box.topLeft(), mergeAlpha);
    proc.Update(box);
    return true;
}

// Layers from a larger picture may lie where nobody would see them.
void MoveIntoPage(TIEView& view, int first)
{
    const QRectF page = IEPageRect(view.Layers());
    QRectF all;
    for (int i = first; i < view.LayersCount(); ++i)
        all |= view.Layer(i).Rect();
    if (page.isEmpty() || all.intersects(page))
        return;
    const QPoint way = (page.center() - all.center()).toPoint();
    for (int i = first; i < view.LayersCount(); ++i) {
        view.Layer(i).PosX += way.x();
        view.Layer(i).PosY += way.y();
    }
}

bool ClipPasteLayers(TZidarUdProc& proc)
{
    TIEView* const view = ViewOf(proc);
    if (!view)
        return false;
    if (const QByteArray layers = ClipboardData(IELayerClipboardFormat); !layers.isEmpty()) {
        TIEBlockStream stream(layers);
        if (!IsIENStream(stream))
            return false;
        view->SaveLayersUndo("Paste", {}, ieopPasteLayers);
        const int count = view->LayersCount();
        if (!view->LayersLoadFromStream(stream, true))
            return false;
        for (int i = count; i < view->LayersCount(); ++i)
            if (TIEBitmap* const bitmap = view->Layer(i).Bitmap()) {
                bitmap->ColorProfile = IEClipboardProfile();
                IEMatchColors(*bitmap, view->BackgroundBitmap());
            }
        MoveIntoPage(*view, count);
        view->LayersChanged();
        return true;
    }
    TIEBitmap picture;
    if (!IEGetClipboardBitmap(picture, &view->BackgroundBitmap()))
        return false;
    view->SaveLayersUndo("Paste", {}, ieopPasteLayers);
    view->LayersAdd(std::make_unique<TIEImageLayer>(std::move(picture)));
    return true;
}

} // namespace

bool TZidarUdProc::CanCopyToClipboard(TIECopyPasteType source)
{
    const TIEView* const view = ViewOf(*this);
    switch (source) {
    case iecpFullImage:
        return PrepareBitmap({}, false) && fIEBitmap->Width() > 1 && fIEBitmap->Height() > 1;
    case iecpSelection:
        return Selected();
    case iecpLayer:
        return view && view->LayersSelCount(false) > 0;
    default:
        return CanCopyToClipboard(iecpFullImage) || CanCutToClipboard(iecpAuto);
    }
}

bool TZidarUdProc::CanCutToClipboard(TIECopyPasteType source)
{
    return source == iecpAuto ? Selected() || CanCopyToClipboard(iecpLayer) : CanCopyToClipboard(source);
}

bool TZidarUdProc::CopyToClipboard(TIECopyPasteType source)
{
    if (source == iecpAuto)
        source = Selected() ? iecpSelection : CanCopyToClipboard(iecpLayer) ? iecpLayer : iecpFullImage;
    return source == iecpSelection ? ClipCopySelection(*this, false, false, false)
        : source == iecpLayer      ? ClipCopyLayers(*this, false, false)
                                   : ClipCopyImage(*this, false, false);
}

bool TZidarUdProc::CutToClipboard(TIECopyPasteType source, bool cutAlpha, bool deleteOnly)
{
    if (source == iecpAuto && !CanCutToClipboard(iecpAuto))
        return false;
    if (source == iecpAuto)
        source = Selected() ? iecpSelection : iecpLayer;
    return source == iecpSelection ? ClipCopySelection(*this, true, cutAlpha, deleteOnly)
        : source == iecpLayer      ? ClipCopyLayers(*this, true, deleteOnly)
                                   : ClipCopyImage(*this, true, deleteOnly);
}

bool TZidarUdProc::CanPasteFromClipboard(TIECopyPasteType dest, bool inclImagesAsLayers)
{
    const TIEView* const view = ViewOf(*this);
    if (dest != iecpLayer)
        return (dest != iecpSelection || Selected()) && IEClipboardHasBitmap();
    return view
        && (IEClipboardHasLayers() || ((inclImagesAsLayers || view->LayersCurrent() > 0) && IEClipboardHasBitmap()));
}

bool TZidarUdProc::PasteFromClipboard(TIECopyPasteType dest, bool mergeAlpha, bool maintainAspectRatio, bool canStretch)
{
    if (dest == iecpAuto)
        dest = CanPasteFromClipboard(iecpLayer, false) ? iecpLayer : Selected() ? iecpSelection : iecpFullImage;
    return dest == iecpSelection ? ClipPasteSelection(*this, mergeAlpha, maintainAspectRatio, canStretch)
        : dest == iecpLayer      ? ClipPasteLayers(*this)
                                 : ClipPasteImage(*this);
}

bool TZidarUdProc::PointPasteFromClip(int xDest, int yDest, bool mergeAlpha)
{
    TIEBitmap picture;
    if (!PrepareBitmap({}, true) || !IEGetClipboardBitmap(picture, fIEBitmap))
        return false;
    SaveImageUndo(*this, "Paste", ieopPasteAtPoint);
    const TIEView* const view = ViewOf(*this);
    const QPoint chosen(xDest, yDest),
        place = view && view->SelectionBase == iesbClientArea ? view->ClientToBitmap(chosen) : chosen;
    IEPasteSelected(*fIEBitmap, {}, picture, place, mergeAlpha);
    Update({ place, QSize(picture.Width(), picture.Height()) });
    return true;
}

bool TZidarUdProc::SelCopyToClip()
{
    return CopyToClipboard(Selected() ? iecpSelection : iecpFullImage);
}

bool TZidarUdProc::SelCutToClip(bool cutAlpha)
{
    return CutToClipboard(iecpSelection, cutAlpha);
}

bool TZidarUdProc::SelPasteFromClip(bool mergeAlpha, bool maintainAspectRatio, bool canStretch)
{
    return PasteFromClipboard(Selected() ? iecpSelection : iecpFullImage, mergeAlpha, maintainAspectRatio, canStretch);
}
