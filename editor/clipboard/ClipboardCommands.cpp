#include "editor/clipboard/ClipboardCommands.h"

#include "controls/commands/Messages.h"
#include "controls/imageview/ImageView.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/processing/engine/Proc.h"
#include "imaging/view/Clipboard.h"

#include <QClipboard>
#include <QGuiApplication>

namespace {

void CheckCopied(bool copied)
{
    if (!copied)
        throw EIEException("The image is too small for the clipboard.");
}

// What is seen of all layers, through the selection.
bool CopyFlattened(TZidarUdView& view)
{
    TIEBitmap merged;
    view.LayersSaveMergedTo(merged);
    TIEView flat;
    flat.SetBackground(view.Background());
    const QRect all = view.LayersRect(), page(QPoint(), view.PageSize());
    flat.IEBitmap().AssignEx(merged);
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

TClipboardCommands::TClipboardCommands(TWorkspace& workspace)
    : fWorkspace(workspace)
{
    const TCondition image = workspace.HasImage(), canPaste = [this] { return fClipboardHasImage; };
    TCommands& commands = workspace.Commands();
    commands.Add({
        { "CutItem", tr("Cu&t"), "edit-cut", { Qt::CTRL | Qt::Key_X }, [this] { CutItemClick(); }, image, {}, {},
            tr("Cut to clipboard") },
        { "CopyItem", tr("&Copy"), "edit-copy", { Qt::CTRL | Qt::Key_C }, [this] { CopyItemClick(); }, image, {}, {},
            tr("Copy to clipboard") },
        { "PastetoRect1", tr("&Paste"), "edit-paste", { Qt::CTRL | Qt::Key_V }, [this] { PastetoRect1Click(); },
            workspace.HasDocument(), {}, {}, tr("Paste from clipboard") },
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
    QTimer::singleShot(0, this, &TClipboardCommands::UpdatePasteCommands);
}

void TClipboardCommands::UpdatePasteCommands()
{
    fClipboardHasImage = IEClipboardHasBitmap();
    fWorkspace.Commands().UpdateSoon();
}

void TClipboardCommands::TellOfNoImage()
{
    ShowInformation(&fWorkspace.Frame(), tr("Paste"), tr("There is no image in the clipboard."));
}

void TClipboardCommands::CutItemClick()
{
    fWorkspace.Edit(tr("Cut"), [](TZidarUdView& view) {
        CheckCopied(view.Selected() ? view.Proc().SelCutToClip() : view.Proc().CopyToClipboard(iecpFullImage));
        if (!view.Selected())
            view.Proc().Clear();
    });
}

// A selection that was made on another layer's pixels means those.
void TClipboardCommands::CopyItemClick()
{
    TZidarUdView& view = fWorkspace.View();
    const bool onLayer = view.Selected() && &view.IEBitmap() != &view.BackgroundBitmap();
    CheckCopied(view.LayersCount() == 1 || onLayer ? view.Proc().SelCopyToClip() : CopyFlattened(view));
}

void TClipboardCommands::PastetoRect1Click()
{
    const bool replaces = !fWorkspace.View().Selected();
    bool pasted = false;
    fWorkspace.Edit(tr("Paste"), [&](TZidarUdView& view) {
        if (replaces && IEClipboardHasBitmap())
            view.SetLayersCurrent(0);
        pasted = view.Proc().SelPasteFromClip();
    });
    if (!pasted) {
        TellOfNoImage();
    } else if (replaces) {
        fWorkspace.View().SetAutoShrink(true);
        fWorkspace.RenameAsNew();
    }
}

void TClipboardCommands::PasteasNewImage1Click()
{
    TIEBitmap image;
    if (IEGetClipboardBitmap(image))
        fWorkspace.NewDocument(std::move(image));
    else
        TellOfNoImage();
}

void TClipboardCommands::Clear1Click()
{
    fWorkspace.Edit(
        tr("Clear"), [](TZidarUdView& view) { view.Selected() ? view.Proc().ClearSel() : view.Proc().Clear(); });
}

void TClipboardCommands::Crop1Click()
{
    if (fWorkspace.View().Selected())
        fWorkspace.Edit({}, [](TZidarUdView& view) { view.Proc().CropSel(); });
    else
        ShowInformation(&fWorkspace.Frame(), tr("Crop"), tr("Please select an area first"));
}

void TClipboardCommands::CropVisibleArea1Click()
{
    const QRect visible = VisibleBitmapRect(fWorkspace.View());
    if (visible.isEmpty() || visible == fWorkspace.View().BitmapRect())
        return;
    fWorkspace.Edit({}, [&](TZidarUdView& view) {
        const TIEMask selection = view.SelectionMask();
        const QRect box = selection.IsEmpty() ? QRect() : selection.Bounds() & visible;
        view.Proc().Crop(visible);
        view.ChangeSelection(false, [&](TIEMask& kept) { // on the same pixels
            for (int y = box.top(); y <= box.bottom(); ++y)
                for (int x = box.left(); x <= box.right(); ++x)
                    kept.SetPixel(x - visible.x(), y - visible.y(), selection.GetPixel(x, y));
        });
    });
}
