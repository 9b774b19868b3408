#include "editor/geometry/ResizeForm.h"

#include "controls/commands/InnerLoop.h"
#include "imaging/bitmap/Rounding.h"

#include <QComboBox>
#include <QScopedValueRollback>
#include <QSpinBox>

int PixelsOf(int value, int unit, int whole)
{
    return unit == suPercent ? IERound(double(value) * whole / 100) : value;
}

TfResize::TSide::TSide(TOptionGroup* values, const QString& name)
    : Value(values, name + "Edit", name, 0, { 0, 999999 })
    , Unit(values, name + "ComboBox", {}, suPixels, { tr("percent"), tr("pixels") })
{ }

void TfResize::TSide::SetShare(double share)
{
    Value = std::max(IERound(share * (Unit == suPercent ? 100 : Original)), int(share > 0));
}

TfResize::TfResize(QWidget* window)
    : TEditorDialog(window, tr("Resize/resample"))
{
    TOptionBox& size = AddGroup(tr("Size"));
    AddSide(size, fWidth, fHeight);
    AddSide(size, fHeight, fWidth);
    size.Add(fAspectRatio);
    fImageGroup = &AddGroup(tr("Image")).Add(DPI, Filter);
    fCanvasGroup = &AddGroup(tr("Canvas")).Add(Horizontal, Vertical, Transparent);
    AddButtons();
    fColumn.setSizeConstraint(QLayout::SetFixedSize);
}

// Another unit keeps the size, and the other side follows in its own unit.
void TfResize::AddSide(TOptionBox& group, TSide& side, TSide& other)
{
    QSpinBox* field = MakeControl(side.Value);
    field->setKeyboardTracking(true);
    group.AddLine(side.Value.Caption, { field, MakeControl(side.Unit) });
    side.Value.Watch(this, [&] {
        if (const QScopedValueRollback busy(fDontChange); fAspectRatio && !std::exchange(fDontChange, true))
            other.SetShare(side.Share());
    });
    side.Unit.Watch(this, [&] {
        const QScopedValueRollback busy(fDontChange, true);
        side.SetShare(side.Unit == suPercent ? double(side.Value) / side.Original : side.Value / 100.0);
    });
}

bool TfResize::Execute(TKind kind, QSize size, int dpi)
{
    setWindowTitle(kind == Canvas ? tr("Resize Canvas") : tr("Resize Image"));
    fCanvasGroup->setVisible(kind == Canvas);
    fImageGroup->setVisible(kind == Image);
    fWidth.Original = std::max(size.width(), 1);
    fHeight.Original = std::max(size.height(), 1);
    fWidth.SetShare(1);
    fHeight.SetShare(1);
    DPI = dpi;
    fAspectRatio = fAspectRatio || kind == Image; // what was right for a canvas would squash the photo
    auto* width = findChild<QSpinBox*>(fWidth.Value.Name);
    width->setFocus();
    width->selectAll();
    return WaitForAnswer(*this);
}

QSize TfResize::Pixels() const
{
    return { PixelsOf(fWidth.Value, fWidth.Unit, fWidth.Original),
        PixelsOf(fHeight.Value, fHeight.Unit, fHeight.Original) };
}
