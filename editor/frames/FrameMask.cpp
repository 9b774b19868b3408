#include "editor/frames/FrameMask.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/framegrid/FrameGrid.h"
#include "controls/widgets/ProgressWindow.h"
#include "editor/dialogs/EditorDialog.h"
#include "editor/document/Frame.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "suite/application/OwnedWindow.h"
#include "suite/launch/Launchers.h"

#include <QFileDialog>
#include <QMainWindow>
#include <QPushButton>

namespace {

// The preview is a reduced copy; the full size is framed once, at the end.
class TFrameForm1 : public TEditorDialog
{
public:
    explicit TFrameForm1(QWidget* window)
        : TEditorDialog(window, tr("Frame Mask"))
    {
        fMasks->setObjectName("ZidarUdMView1");
        fMasks->setFixedWidth(290);
        fMasks->SetThumbSize({ 110, 84 });
        fMasks->SetStretchSmall(true);
        fMasks->SetSelectionFrame(Qt::red, 2);
        fMasks->SetEmptyText(tr("No pictures in this folder."));
        fMasks->FillFromDirectory(ProgramPath("Mask"));
        auto* tools = new QVBoxLayout;
        tools->addWidget(fMasks, 1);
        AddGroup({}, tools).Add(fFilter).AddLine(
            {}, { MakeControl(fInvert), MakeButton("BrowseButton", tr("&Browse"), [this] { Browse(); }) });
        auto* row = new QHBoxLayout;
        row->addLayout(tools);
        row->addWidget(fPreview, 1);
        fColumn.addLayout(row);
        AddButtons();
        connect(fMasks, &TZidarUdMView::ImageSelect, this, &TFrameForm1::ZidarUdMView1ImageSelect);
        fValues.Watch(this, [this] { ShowPreview(); });
        resize(900, 520);
    }

    // False also without a mask.
    bool Execute(const TMDIChild& document)
    {
        fUnframed = ReducedTo(document.Flattened(), { 1600, 1200 });
        fBackground = document.View().Background();
        ShowPreview();
        return WaitForAnswer(*this) && fMask;
    }
    // With the mask and the values of this moment.
    std::function<void(TIEBitmap&)> Framing() const
    {
        return
            [mask = fMask, filter = TResampleFilter(fFilter.Value()), invert = bool(fInvert), background = fBackground](
                TIEBitmap& picture) { ApplyFrameMask(picture, *mask, filter, invert, background); };
    }

private:
    void Browse()
    {
        const QString folder = WaitForAnswer([&] { return QFileDialog::getExistingDirectory(this, windowTitle()); });
        if (folder.isEmpty())
            return;
        fMasks->Clear();
        fMasks->FillFromDirectory(folder);
    }
    void ZidarUdMView1ImageSelect(int index)
    {
        const QString path = fMasks->ImageFileName(index);
        const auto mask = std::make_shared<TIEBitmap>();
        TZidarUdIO io(*mask);
        bool isLoaded = false;
        const auto load = [&](TWorker& worker) {
            io.OnProgress = [&](int) {
                if (worker.Stopped())
                    io.Abort();
            };
            isLoaded = io.LoadFromFile(path, true);
        };
        if (!WaitWithProgress(this, windowTitle(), load))
            return;
        fMask = isLoaded ? mask : nullptr;
        if (!isLoaded)
            ShowWarning(this, windowTitle(), io.Error(), path);
        ShowPreview();
    }
    void ShowPreview()
    {
        if (!fMask || fUnframed.IsEmpty())
            return fPreview->ShowPicture(fUnframed);
        fPreview->ShowLater([picture = fUnframed, frame = Framing()](TWorker&) mutable {
            frame(picture);
            return std::move(picture);
        });
    }

    TZidarUdMView* const fMasks = new TZidarUdMView;
    TPreview* const fPreview = new TPreview({ 360, 300 });
    TCheckOption fInvert { &fValues, "InvertCheckBox", tr("Invert Mask"), false };
    TListOption fFilter { &fValues, "FilterComboBox", tr("Filter:"), rfBilinear, ResampleFilterNames() };
    TIEBitmap fUnframed;
    std::shared_ptr<const TIEBitmap> fMask; // none: no mask was chosen yet
    TColor fBackground = clBlack;
};

void FrameMask1Click(TEditorFrame& frame)
{
    auto& form = OwnedWindow<TFrameForm1>(frame.Window());
    frame.Document().EndEditing();
    if (!form.Execute(frame.Document()))
        return;
    frame.EditAtOnce(form.windowTitle(), [&](TZidarUdProc& proc) {
        frame.View().LayersMergeAll();
        proc.ProcessWholeImage(
            form.windowTitle(), { ieopUnknown, iehpInStep, iepCover }, ietProcessing, ie24RGB, form.Framing());
    });
}

} // namespace

void ApplyFrameMask(TIEBitmap& picture, TIEBitmap mask, TResampleFilter filter, bool invert, TColor background)
{
    IECheckMemory(mask.SetPixelFormat(ie24RGB));
    mask.RemoveAlphaChannel(true, clWhite); // as its thumbnail shows it
    TZidarUdProc proc(mask);
    proc.Resample(picture.Width(), picture.Height(), filter);
    if (invert || mask.GetPixels(0, 0) == TRGB())
        proc.Negative();
    picture.RemoveAlphaChannel(true, background);
    IEForRows(TIEArea::Of(picture), {}, [&](int y) {
        TRGB* row = picture.Scanline<TRGB>(y);
        std::transform(row, row + picture.Width(), mask.Scanline<TRGB>(y), row, [](TRGB below, TRGB above) {
            const auto mixed = [&](int own, int laid) {
                return uint8_t((laid * above.r + own * (255 - above.r) + 127) / 255);
            };
            return TRGB { mixed(below.b, above.b), mixed(below.g, above.g), mixed(below.r, above.r) };
        });
    });
}

void AddFrameMaskCommand(TEditorFrame& frame)
{
    frame.Commands().Add(
        { "FrameMask1", QObject::tr("Frame Mask"), "", {}, [&frame] { FrameMask1Click(frame); }, frame.HasDocument });
}
