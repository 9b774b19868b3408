#include "editor/clipboard/ClipboardCommands.h"

#include "controls/commands/Messages.h"
#include "controls/layers/LayerEditing.h"
#include "editor/clipboard/ClipboardManager.h"
#include "editor/clipboard/LayerCropping.h"
#include "editor/tools/ToolSwitch.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/processing/engine/Proc.h"
#include "imaging/view/Clipboard.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMainWindow>

namespace {

void CheckCopied(bool copied)
{
    if (!copied)
        throw EIEException("The image is too small for the clipboard.");
}

void TakeResolution(TMDIChild& document)
{
    if (const QSize resolution = IEClipboardResolution(); !resolution.isEmpty())
        document.IO().Params().UpdateDpi(resolution.width(), resolution.height());
}

bool LayersLookSelected(TZidarUdView& view)
{
    return !view.Selected() && view.LayersSelCount(false) > 0 && TIELayerEditing::Of(view).MouseInteractLayers();
}

// What is seen of all layers, through the selection.
bool CopyFlattened(TZidarUdView& view)
{
    TIEBitmap merged;
    view.LayersSaveMergedTo(merged);
    TIEView flat;
    flat.SetBackground(view.Background());
    const QRect all = view.LayersRect(), page(QPoint(), view.PageSize());
    flat.CurrentBitmap().AssignEx(merged);
    flat.CurrentBitmap().ColorProfile = view.BackgroundBitmap().ColorProfile;
    const QSize resolution = view.ProcResolution();
    flat.IO().Params().UpdateDpi(resolution.width(), resolution.height());
    flat.Proc().AutoUndo = false;
    if (page != all)
        flat.Proc().Crop(page.translated(-all.topLeft()));
    if (view.Selected())
        flat.SetSelectionMask(view.SelectionMask());
    return flat.Proc().SelCopyToClip();
}

} // namespace

QRect VisibleBitmapRect(const TZidarUdView& view)
{
    return view.BitmapToView().inverted().mapRect(QRectF(view.viewport()->rect())).toAlignedRect() & view.BitmapRect();
}

TClipboardCommands::TClipboardCommands(TEditorFrame& frame)
    : QObject(&frame)
    , fFrame(frame)
{
    const TCondition image = [this] { return fFrame.HasDocument() && !fFrame.View().CurrentBitmap().IsEmpty(); };
    const TCondition canPaste = [this] { return fClipboardHasImage; };
    TCommands& commands = frame.Commands();
    commands.Add({
        { "CutItem", tr("Cu&t"), "edit-cut", { Qt::CTRL | Qt::Key_X }, [this] { CutItemClick(); }, image, {}, {},
            tr("Cut to clipboard") },
        { "CopyItem", tr("&Copy"), "edit-copy", { Qt::CTRL | Qt::Key_C }, [this] { CopyItemClick(); }, image, {}, {},
            tr("Copy to clipboard") },
        { "PastetoRect1", tr("&Paste"), "edit-paste", { Qt::CTRL | Qt::Key_V }, [this] { PastetoRect1Click(); },
            frame.HasDocument, {}, {}, tr("Paste from clipboard") },
        { "PasteasNewImage1", tr("Paste as New Image"), "document-new", { Qt::CTRL | Qt::ALT | Qt::Key_V },
            [this] { PasteasNewImage1Click(); }, canPaste },
        { "Clear1", tr("&Clear"), "edit-clear", {}, [this] { Clear1Click(); }, image, {}, {}, tr("Clears the image") },
        { "Crop1", tr("Crop"), "transform-crop", { Qt::CTRL | Qt::Key_R }, [this] { Crop1Click(); }, image, {}, {},
            tr("Crops selected area") },
        { "CropSelectedAreaButton", tr("Crop Selected Area"), "transform-crop", {}, [this] { Crop1Click(); }, image },
        { "CropVisibleArea1", tr("Crop Visible Area"), "", { Qt::CTRL | Qt::SHIFT | Qt::Key_R },
            [this] { CropVisibleArea1Click(); }, image },
    });
    commands.AddMenu({ "Paste2", tr("Paste"), "edit-paste", { "PastetoRect1", "PasteasNewImage1" }, canPaste });
    connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, this, &TClipboardCommands::UpdatePasteCommands);
    connect(qGuiApp, &QGuiApplication::applicationStateChanged, this, &TClipboardCommands::UpdatePasteCommands);
    connect(qGuiApp, &QCoreApplication::aboutToQuit, this, HandToClipboardManager);
    QTimer::singleShot(0, this, &TClipboardCommands::UpdatePasteCommands);
}

void TClipboardCommands::UpdatePasteCommands()
{
    fClipboardHasImage = IEClipboardHasBitmap();
    fFrame.Commands().UpdateSoon();
}

void TClipboardCommands::TellOfNoImage()
{
    ShowInformation(&fFrame.Window(), tr("Paste"), tr("There is no image in the clipboard."));
}

// A selection was made on the pixels of the current layer; without one the whole image is meant.
void TClipboardCommands::Edit(const QString& caption, const std::function<void(TZidarUdView&)>& edit)
{
    fFrame.Document().EndEditing();
    if (!fFrame.View().Selected() || !fFrame.View().CurrentLayer().Bitmap())
        fFrame.Document().ChooseBackground();
    fFrame.EditCurrentLayer(caption, [&](TZidarUdProc&) { edit(fFrame.View()); });
}

// Cut and Copy take what looks selected: pixels, else layers with their grips, else the whole image.
void TClipboardCommands::CutItemClick()
{
    if (LayersLookSelected(fFrame.View()))
        return fFrame.Commands().Run("Cut2");
    Edit(tr("Cut"), [](TZidarUdView& view) {
        CheckCopied(view.Selected() ? view.Proc().SelCutToClip() : view.Proc().CopyToClipboard(iecpFullImage));
        if (!view.Selected())
            view.Proc().Clear();
    });
}

// A selection that was made on another layer's pixels means those.
void TClipboardCommands::CopyItemClick()
{
    TZidarUdView& view = fFrame.View();
    if (LayersLookSelected(view))
        return fFrame.Commands().Run("Copy2");
    const bool onLayer = view.Selected() && &view.CurrentBitmap() != &view.BackgroundBitmap();
    CheckCopied(!fFrame.Document().HasLayers() || onLayer ? view.Proc().SelCopyToClip() : CopyFlattened(view));
}

// Layers come back as layers. They don't replace the picture that they were taken from.
void TClipboardCommands::PastetoRect1Click()
{
    const bool intoSelection = fFrame.View().Selected(), asLayers = !intoSelection && IEClipboardHasLayers();
    const bool replaces = !intoSelection && !asLayers;
    bool pasted = false;
    if (asLayers)
        TToolSwitch::Of(fFrame).ShowLayers();
    Edit(tr("Paste"), [&](TZidarUdView& view) {
        pasted = asLayers ? view.Proc().PasteFromClipboard(iecpLayer) : view.Proc().SelPasteFromClip();
    });
    if (!pasted) {
        TellOfNoImage();
    } else if (replaces) {
        fFrame.View().SetAutoShrink(true);
        if (!fFrame.Document().Pages()) // the others are still those of its file
            fFrame.Document().BecomeNew(tr("New%1").arg(fFrame.MDIChildren().size()));
        TakeResolution(fFrame.Document());
        ShowNote(fFrame.Window(), tr("The picture was replaced. Layer \u203A Paste puts it on top instead."));
    }
}

void TClipboardCommands::PasteasNewImage1Click()
{
    TIEBitmap image;
    if (!IEGetClipboardBitmap(image))
        return TellOfNoImage();
    TMDIChild& document = fFrame.NewDocument(std::move(image));
    TakeResolution(document);
    document.NoteUnsavedWork();
}

void TClipboardCommands::Clear1Click()
{
    Edit(tr("Clear"), [](TZidarUdView& view) { view.Selected() ? view.Proc().ClearSel() : view.Proc().Clear(); });
}

void TClipboardCommands::Crop1Click()
{
    if (fFrame.View().Selected())
        Edit({}, [](TZidarUdView& view) {
            CropAmongLayers(view, view.SelectionMask().Bounds(), [&] { view.Proc().CropSel(); });
        });
    else
        ShowInformation(&fFrame.Window(), tr("Crop"), tr("Please select an area first"));
}

void TClipboardCommands::CropVisibleArea1Click()
{
    if (!fFrame.View().Selected())
        fFrame.Document().ChooseBackground();
    const QRect visible = VisibleBitmapRect(fFrame.View());
    if (visible.isEmpty() || visible == fFrame.View().BitmapRect())
        return;
    Edit({}, [&](TZidarUdView& view) {
        const TIEMask selection = view.SelectionMask();
        const QRect box = selection.IsEmpty() ? QRect() : selection.Bounds() & visible;
        CropAmongLayers(view, visible, [&] { view.Proc().Crop(visible); });
        view.ChangeSelection(false, [&](TIEMask& kept) { // on the same pixels
            for (int y = box.top(); y <= box.bottom(); ++y)
                for (int x = box.left(); x <= box.right(); ++x)
                    kept.SetPixel(x - visible.x(), y - visible.y(), selection.GetPixel(x, y));
        });
    });
}
