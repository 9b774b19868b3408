#include "suite/picture/ZoomCommands.h"

#include "controls/imageview/ImageView.h"

#include <QMenu>
#include <QMouseEvent>
#include <QSignalBlocker>
#include <QSlider>

#include <algorithm>

namespace {

constexpr int Presets[] = { 1600, 800, 700, 600, 500, 400, 300, 200, 150, 100, 75, 50, 40, 30, 20, 10, 5 };

} // namespace

TZoomCommands::TZoomCommands(TZidarUdView& view, const TPictureOptions& options)
    : QObject(&view)
    , fView(view)
    , fOptions(options)
    , fItems(this)
{
    for (const int percent : Presets) {
        QAction* preset = fItems.addAction(tr("%1 %").arg(percent));
        preset->setData(percent);
        connect(preset, &QAction::triggered, this, [this, percent] {
            SetPresetZoom(percent);
            fView.setFocus();
        });
    }
    fCustomZoom = fItems.addAction(tr("Custom:"));
    connect(fCustomZoom, &QAction::triggered, &fView, [this] { fView.setFocus(); });
    for (QAction* item : fItems.actions())
        item->setCheckable(true);

    connect(&view, &TZidarUdView::ZoomIn, this, [this] { ShowZoom(fCustomZoom); });
    connect(&view, &TZidarUdView::ZoomOut, this, [this] { ShowZoom(fCustomZoom); });
    connect(&view, &TZidarUdView::FitChange, this, &TZoomCommands::ShowFit);
    connect(&view, &TZidarUdView::MouseWheelUp, this, [this](QPointF at) { Wheel(1, at); });
    connect(&view, &TZidarUdView::MouseWheelDown, this, [this](QPointF at) { Wheel(-1, at); });
    connect(&view, &TZidarUdView::MouseDown, this, [this](QMouseEvent* event) { PictureMouseDown(*event); });
    connect(&view, &TZidarUdView::MouseUp, this, [this](QMouseEvent* event) { PictureMouseUp(*event); });
    connect(&view, &TZidarUdView::KeyDown, this, &TZoomCommands::PictureKeyPress);
    ShowZoom(PresetOf(100));
}

void TZoomCommands::AddTo(QMenu& menu)
{
    menu.addActions(fItems.actions());
}

// It shows its nearest end for a fitted zoom beyond its range, and mustn't apply that.
QSlider* TZoomCommands::MakeSlider()
{
    auto* slider = new QSlider(Qt::Horizontal);
    slider->setRange(LowestZoom, HighestZoom);
    slider->setValue(ShownZoom());
    slider->setPageStep(20);
    slider->setToolTip(tr("Zoom"));
    slider->setFocusPolicy(Qt::NoFocus);
    slider->setMinimumWidth(80);
    slider->setMaximumWidth(200);
    connect(slider, &QSlider::valueChanged, this, &TZoomCommands::SetCustomZoom);
    connect(this, &TZoomCommands::ZoomChanged, slider, [slider](int percent) {
        const QSignalBlocker blocker(slider);
        slider->setValue(percent);
        slider->setToolTip(tr("Zoom: %1 %").arg(percent));
    });
    return slider;
}

int TZoomCommands::ShownZoom() const
{
    return int(std::lround(fView.Zoom()));
}

QAction* TZoomCommands::PresetOf(int percent) const
{
    for (QAction* item : fItems.actions())
        if (item->data().toInt() == percent)
            return item;
    return nullptr;
}

void TZoomCommands::FollowView()
{
    if (fView.IsFitted())
        ShowFit();
    else if (fItems.checkedAction() == fCustomZoom || fItems.checkedAction() != PresetOf(ShownZoom()))
        ShowZoom(fCustomZoom);
}

void TZoomCommands::ShowZoom(QAction* checked)
{
    const int zoom = ShownZoom();
    if (checked == fCustomZoom)
        fCustomZoom->setText(tr("Custom: %1 %").arg(zoom));
    checked->setChecked(true);
    Q_EMIT ZoomChanged(zoom);
}

void TZoomCommands::SetPresetZoom(int percent)
{
    fView.SetZoom(percent);
    ShowZoom(PresetOf(percent));
}

void TZoomCommands::SetCustomZoom(int percent)
{
    fView.SetZoom(percent);
    ShowZoom(fCustomZoom);
}

void TZoomCommands::FitZoom(bool fittedIs100)
{
    fFittedIs100 = fittedIs100;
    if (fOptions.AutoFitSmallImages)
        fView.Fit();
    else
        fView.SetAutoShrink(true);
    ShowFit();
}

void TZoomCommands::ShowFit()
{
    const QSize view = fView.ClientSize(), picture = fView.PageSize();
    const bool small = picture.width() < view.width() && picture.height() < view.height();
    const bool as100 = small && (fFittedIs100 || !fOptions.AutoFitSmallImages);
    ShowZoom(as100 ? PresetOf(100) : fCustomZoom);
}

void TZoomCommands::StepZoomIn()
{
    Step(1);
}

void TZoomCommands::StepZoomOut()
{
    Step(-1);
}

void TZoomCommands::Step(int direction)
{
    if (fItems.checkedAction() != fCustomZoom || fView.IsFitted()) {
        StepToPreset(direction, QRectF(fView.viewport()->rect()).center());
        return;
    }
    const int zoom = std::clamp(ShownZoom() + direction, LowestZoom, HighestZoom);
    if ((zoom - ShownZoom()) * direction > 0)
        SetCustomZoom(zoom);
}

void TZoomCommands::StepToPreset(int direction, QPointF at)
{
    if (fView.IsEmpty())
        return;
    const int zoom = ShownZoom(), fitted = int(std::lround(fView.FittedZoom(fOptions.AutoFitSmallImages)));
    std::optional<int> next;
    const auto consider = [&](int step) {
        if ((step - zoom) * direction > 0 && (!next || (*next - step) * direction > 0))
            next = step;
    };
    std::ranges::for_each(Presets, consider);
    consider(fitted);
    if (next == fitted) {
        FitZoom(fFittedIs100);
    } else if (next) {
        fView.ZoomAt(at, *next);
        ShowZoom(PresetOf(*next));
    }
}

void TZoomCommands::Wheel(int direction, QPointF at)
{
    if (fOptions.MouseWheel == mwopZoom)
        StepToPreset(direction, at);
    else
        direction > 0 ? Q_EMIT PreviousImage() : Q_EMIT NextImage();
}

void TZoomCommands::PictureMouseDown(const QMouseEvent& event)
{
    if (event.button() != Qt::LeftButton || fOptions.MouseInteract != miopQuickZoom || fView.IsEmpty())
        return;
    fView.BeginQuickZoom(event.position(), fOptions.QuickZoomPercent(), fOptions.CenterImagewithQuickZoom);
    Q_EMIT ZoomChanged(ShownZoom());
}

void TZoomCommands::PictureMouseUp(const QMouseEvent& event)
{
    if (event.button() != Qt::LeftButton)
        return;
    fView.EndQuickZoom();
    Q_EMIT ZoomChanged(ShownZoom());
}

void TZoomCommands::PictureKeyPress(QKeyEvent* event)
{
    if (event->text() == "+")
        StepZoomIn();
    else if (event->text() == "-")
        StepZoomOut();
    else
        return;
    event->accept();
}
