#include "editor/brushes/TransparencyPicker.h"

#include "controls/commands/Messages.h"
#include "editor/brushes/PickDialog.h"
#include "editor/layers/LayerCommands.h"
#include "editor/tools/ToolSwitch.h"
#include "imaging/layers/ImageLayer.h"

#include <QKeyEvent>
#include <QMainWindow>
#include <QMdiArea>
#include <QMenuBar>
#include <QScopedValueRollback>
#include <QToolBar>

namespace {

constexpr char ButtonName[] = "PickTransparencyColorButton";

// Tells the colour of the background under the pointer.
class TPickTool : public TIEMouseTool
{
public:
    using TIEMouseTool::TIEMouseTool;

    std::function<void(TColor)> OnColor;
    std::function<void(bool isFirstOfDrag)> OnPick;
    std::function<void()> OnEscape;

    bool Press(const TIEPointer& at) override
    {
        fPicked.clear();
        Drag(at);
        return true;
    }
    void Drag(const TIEPointer& at) override
    {
        Hover(at);
        if (const auto color = ColorAt(at); color && !fPicked.contains(*color)) {
            fPicked << *color;
            OnPick(fPicked.size() == 1);
        }
    }
    void Hover(const TIEPointer& at) override
    {
        if (const auto color = ColorAt(at))
            OnColor(*color);
    }
    bool WantsKey(const QKeyEvent& event) const override { return event.key() == Qt::Key_Escape; }
    void Key(const QKeyEvent&) override { OnEscape(); }
    std::optional<QCursor> Cursor(const TIEPointer&) const override { return Qt::CrossCursor; }
    bool ScrollsAtEdges() const override { return false; }

private:
    std::optional<TColor> ColorAt(const TIEPointer& at) const
    {
        const TIEImageLayer* const background = IEAsImageLayer(fView.Layer(0));
        const TIEBitmap& bitmap = fView.BackgroundBitmap();
        if (!background || bitmap.IsEmpty())
            return {};
        const QPointF place = background->BitmapTransform().inverted().map(at.Page);
        if (place.x() < 0 || place.y() < 0 || place.x() >= bitmap.Width() || place.y() >= bitmap.Height())
            return {};
        return TRGB2TColor(bitmap.GetPixels(int(place.x()), int(place.y())));
    }

    QSet<TColor> fPicked;
};

class TTransparencyPicker : public QObject
{
public:
    TTransparencyPicker(TEditorFrame& frame, TToolSwitch& tools);

private:
    void Begin(TZidarUdView& view);
    void MakeDialog();
    void FollowTools();
    void EnableMainMenu(bool enabled);
    void SetTransparent(bool saveUndo);

    TEditorFrame& fFrame;
    TToolSwitch& fTools;
    TPickDialog* fDialog = nullptr;
};

TTransparencyPicker::TTransparencyPicker(TEditorFrame& frame, TToolSwitch& tools)
    : QObject(&frame)
    , fFrame(frame)
    , fTools(tools)
{
    tools.Add({ .Name = ButtonName,
        .Text = tr("Pick Transparency Color"),
        .Icon = "color-picker",
        .Apply = [this](TZidarUdView& view) { Begin(view); },
        .PopsUp = false });
    connect(&tools, &TToolSwitch::Applied, this, &TTransparencyPicker::FollowTools);
}

void TTransparencyPicker::MakeDialog()
{
    fDialog = new TPickDialog(fFrame.Window());
    const QWidget& area = fFrame.Area();
    fDialog->move(area.mapToGlobal(QPoint(area.width() - fDialog->sizeHint().width() - 24, 64)));
    connect(fDialog, &TPickDialog::SetButtonClick, this, [this] { SetTransparent(true); });
    connect(fDialog, &QDialog::finished, this, [this] {
        EnableMainMenu(true);
        if (fTools.IsChosen(ButtonName))
            fTools.Choose(TToolSwitch::FirstTool);
    });
}

void TTransparencyPicker::Begin(TZidarUdView& view)
{
    if (!fDialog)
        MakeDialog();
    DeselectPixelsAndLayers(view);
    auto& tool = view.Tool<TPickTool>();
    tool.OnColor = [this](TColor color) { fDialog->SetColor(color); };
    tool.OnPick = [this](bool isFirstOfDrag) { SetTransparent(isFirstOfDrag); };
    tool.OnEscape = [this] { QMetaObject::invokeMethod(fDialog, &QDialog::reject, Qt::QueuedConnection); };
    view.SetMouseInteractGeneral(miScroll);
    view.SetMouseTool(&tool);
    EnableMainMenu(false);
    fDialog->show();
}

void TTransparencyPicker::FollowTools()
{
    if (fDialog && fDialog->isVisible() && !(fTools.IsChosen(ButtonName) && fFrame.HasDocument()))
        fDialog->reject();
}

void TTransparencyPicker::EnableMainMenu(bool enabled)
{
    for (QWidget* bar : fFrame.ToolBars() + QList<QWidget*> { fFrame.Window().menuBar() })
        bar->setEnabled(enabled);
}

void TTransparencyPicker::SetTransparent(bool saveUndo)
{
    RunGuarded(fDialog, fDialog->windowTitle(), [&] {
        const QScopedValueRollback undo(fFrame.View().Proc().AutoUndo, saveUndo);
        fFrame.Document().ChooseBackground(); // Edit would also end the drag
        fFrame.EditCurrentLayer(tr("Pick transparency color"),
            [color = fDialog->Color()](TZidarUdProc& proc) { proc.SetTransparentColors(color, color, 0); });
    });
}

} // namespace

void AddTransparencyPicker(TEditorFrame& frame)
{
    new TTransparencyPicker(frame, TToolSwitch::Of(frame));
}
