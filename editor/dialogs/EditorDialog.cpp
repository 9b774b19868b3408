#include "editor/dialogs/EditorDialog.h"

#include "controls/commands/Messages.h"
#include "controls/widgets/DialogButtons.h"
#include "editor/document/Frame.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/resample/Resample.h"
#include "platform/ColorText.h"
#include "suite/launch/Help.h"

#include <QAbstractSpinBox>
#include <QButtonGroup>
#include <QPushButton>
#include <QRadioButton>

namespace {

constexpr int LeastWidth = 340; // for the title

} // namespace

TEditorDialog::TEditorDialog(QWidget* window, const QString& title)
    : QDialog(window)
    , fColumn(*new QVBoxLayout(this))
{
    setObjectName(title);
    setWindowTitle(title);
    AddHelpCommand(fCommands);
    fColumn.addStrut(LeastWidth);
}

void TEditorDialog::showEvent(QShowEvent* event)
{
    QDialog::showEvent(event);
    QWidget* first = nextInFocusChain();
    while (first != this && !(first->isVisible() && first->isEnabled() && (first->focusPolicy() & Qt::TabFocus)))
        first = first->nextInFocusChain();
    if (auto* number = qobject_cast<QAbstractSpinBox*>(first); number && !event->spontaneous()) {
        number->setFocus();
        number->selectAll();
    }
}

TOptionBox& TEditorDialog::AddGroup(const QString& title, QBoxLayout* layout)
{
    auto* group = new TOptionBox(title);
    (layout ? layout : &fColumn)->addWidget(group);
    return *group;
}

QPushButton& TEditorDialog::AddButtons(const QString& ok, const QString& cancel)
{
    auto* buttons = MakeDialogButtons(*this, QDialogButtonBox::NoButton);
    fColumn.addWidget(buttons);
    QPushButton* first = buttons->addButton(ok, QDialogButtonBox::AcceptRole);
    first->setObjectName("OkButton");
    first->setDefault(true);
    if (!cancel.isEmpty())
        buttons->addButton(cancel, QDialogButtonBox::RejectRole)->setObjectName("CancelButton");
    return *first;
}

QGroupBox* MakeRadioGroup(TListOption& option, int columns)
{
    auto* box = new QGroupBox(option.Caption);
    box->setObjectName(option.Name);
    box->setToolTip(option.Hint);
    auto* grid = new QGridLayout(box);
    grid->setVerticalSpacing(2);
    auto* buttons = new QButtonGroup(box);
    for (int index = 0; index < option.Items.size(); ++index) {
        buttons->addButton(new QRadioButton(option.Items[index]), index);
        grid->addWidget(buttons->button(index), index / columns, index % columns);
        if (option.Items[index].isEmpty()) // stands for no choice
            buttons->button(index)->hide();
    }
    QObject::connect(buttons, &QButtonGroup::idClicked, box, [&option](int index) { option = index; });
    option.Watch(box, [buttons, &option] { buttons->button(option)->setChecked(true); });
    return box;
}

TPreview::TPreview(QSize least)
{
    setMinimumSize(least);
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    setFocusPolicy(Qt::NoFocus);
    SetBackground(clBtnFace);
    SetDelayZoomFilter(true);
    Fit();
    fWork.OnProgress = [this](int percent) {
        if (std::exchange(fProgress, percent) != percent)
            viewport()->update();
    };
    fWork.OnFailure = [this](const QString& reason) { ShowWarning(this, window()->windowTitle(), reason); };
    connect(this, &TZidarUdView::DrawBackBuffer, this,
        [this](QPainter& painter) { PaintPreviewProgress(painter, *viewport(), fProgress); });
}

void TPreview::hideEvent(QHideEvent* event)
{
    if (!event->spontaneous()) // else it is only minimised
        fWork.Abandon();
    TZidarUdView::hideEvent(event);
}

void TPreview::ShowPicture(TIEBitmap picture)
{
    fWork.Abandon();
    TakePicture(std::move(picture));
}

void TPreview::TakePicture(TIEBitmap picture)
{
    CurrentBitmap().SwitchTo(picture);
    Update();
}

void TPreview::ShowEdited(TIEBitmap picture, std::function<void(TZidarUdProc& proc)> edit)
{
    ShowLater([picture = std::move(picture), edit = std::move(edit)](TWorker& worker) mutable {
        TZidarUdProc proc(picture);
        proc.OnProgress = ProgressOf(worker);
        edit(proc);
        return std::move(picture);
    });
}

const QStringList& ResampleFilterNames()
{
    static const QStringList names = { "None", "Triangle", "Hermite", "Bell", "Spline", "Lanczos3", "Mitchell",
        "Nearest", "Linear", "FastLinear", "Bilinear", "Bicubic", "ProjectBW", "ProjectWB" };
    return names;
}

TIEBitmap ReducedTo(const TIEBitmap& picture, QSize largest)
{
    const QSize own(picture.Width(), picture.Height());
    const QSize size = own.scaled(largest.boundedTo(own), Qt::KeepAspectRatio).expandedTo({ 1, 1 });
    TIEBitmap reduced = size == own ? picture : IEWorkBitmap(size.width(), size.height(), picture.PixelFormat());
    if (size != own)
        IEResampleBitmapInto(picture, reduced, rfFastLinear);
    IECheckMemory(reduced.SetPixelFormat(ie24RGB));
    return reduced;
}

QList<TMDIChild*> DocumentsInOrder(const TEditorFrame& frame)
{
    QList<TMDIChild*> documents = frame.MDIChildren();
    std::ranges::stable_partition(documents, [&](TMDIChild* document) { return document == frame.ActiveMDIChild(); });
    return documents;
}
