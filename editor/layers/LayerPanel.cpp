#include "editor/layers/LayerPanel.h"

#include "controls/commands/Messages.h"
#include "controls/imageview/ImageView.h"
#include "controls/layers/LayerChange.h"
#include "controls/layers/LayerEditing.h"
#include "controls/layers/LayerList.h"
#include "controls/widgets/ColorButton.h"
#include "controls/widgets/DrawnItems.h"

#include <QAction>
#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QSpinBox>

namespace {

constexpr TColor Red = IEMakeColor(255, 0, 0), Blue = IEMakeColor(0, 0, 255);
constexpr char UndoCaption[] = QT_TRANSLATE_NOOP("TLayerPanel", "Update Layer Properties");

template <typename T, typename... Arguments> T* Make(T*& member, const char* name, const Arguments&... arguments)
{
    member = new T(arguments...);
    member->setObjectName(name);
    return member;
}

QLayout* RowOf(std::initializer_list<QWidget*> widgets)
{
    auto* row = new QHBoxLayout;
    for (QWidget* widget : widgets)
        row->addWidget(widget);
    return row;
}

QGroupBox* GroupOf(const QString& title, QLayout* content)
{
    auto* group = new QGroupBox(title);
    content->setContentsMargins(6, 4, 6, 4);
    content->setSpacing(4);
    group->setLayout(content);
    return group;
}

} // namespace

TLayerPanel::TLayerPanel()
{
    setObjectName("RightScrollBox");
    setFrameShape(NoFrame);
    setWidgetResizable(true);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    auto* content = new QWidget;
    auto* layout = new QVBoxLayout(content);
    layout->setContentsMargins(6, 6, 6, 6);
    layout->setSpacing(4);
    QFont bold = font();
    bold.setBold(true);
    Make(lblSelectedLayer, "lblSelectedLayer")->setFont(bold);
    layout->addWidget(lblSelectedLayer);
    layout->addWidget(
        GroupOf(tr("Brush"), RowOf({ Make(BrushPropertiesButton, "BrushPropertiesButton", tr("Properties")) })));
    layout->addWidget(MakeGeneralGroup());
    layout->addWidget(MakeStyleGroup());
    Make(LayerList, "IELayerMView1")->setMinimumHeight(120);
    LayerList->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    layout->addWidget(GroupOf(tr("Layers"), RowOf({ LayerList })), 1);
    setWidget(content);
    setMinimumWidth(sizeHint().width());
    ConnectControls();
}

TLayerPanel::~TLayerPanel() = default;

QSize TLayerPanel::sizeHint() const
{
    return widget()->minimumSizeHint() + QSize(verticalScrollBar()->sizeHint().width(), 0);
}

QGroupBox* TLayerPanel::MakeGeneralGroup()
{
    auto* column = new QVBoxLayout;
    Make(lblRectangle, "lblRectangle", tr("Rectangle:"))->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    column->addWidget(lblRectangle);
    column->addWidget(Make(LayerCropped, "LayerCropped", tr("Crop to Background")));
    column->addWidget(Make(LayerAspectRatio, "LayerAspectRatio", tr("Aspect Ratio Locked")));
    return GroupOf(tr("General"), column);
}

QGroupBox* TLayerPanel::MakeStyleGroup()
{
    auto* form = new QFormLayout;
    form->addRow(Make(LayerStyleBorder, "LayerStyleBorder", tr("Border/Line:")),
        Make(LayerStyleBorderColor, "LayerStyleBorderColor", tr("Border Color")));
    form->addRow(
        Make(lblBorderWidth, "lblBorderWidth", tr("Width:")), Make(LayerStyleBorderWidth, "LayerStyleBorderWidth"));
    form->addRow(Make(LayerStyleSolidFill, "LayerStyleSolidFill", tr("Solid Fill:")),
        Make(LayerStyleSolidFillColor, "LayerStyleSolidFillColor", tr("Fill Color")));
    form->addRow(Make(lblGradient, "lblGradient", tr("Gradient:")), Make(LayerStyleGradient, "LayerStyleGradient"));
    form->addRow(QString(), Make(LayerStyleFillColor2, "LayerStyleFillColor2", tr("Second Color")));
    form->addRow(tr("Opacity:"), Make(LayerStyleOpacity, "LayerStyleOpacity", Qt::Horizontal));
    form->addRow(tr("Blend:"), Make(LayerStyleOperation, "LayerStyleOperation"));
    form->addRow(tr("Feather:"), Make(LayerStyleEdgeFeather, "LayerStyleEdgeFeather"));
    form->addRow(RowOf({ Make(LayerStyleSoftShadow, "LayerStyleSoftShadow", tr("Soft Shadow")),
        Make(LayerStyleAntiAlias, "LayerStyleAntiAlias", tr("Anti-Alias")) }));

    LayerStyleOpacity->setRange(0, 100);
    LayerStyleOperation->addItems(IELayerOperationNames());
    LayerStyleOperation->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    LayerStyleGradient->setMinimumWidth(LayerStyleGradient->sizeHint().width() * 2 / 3);
    LayerStyleBorderWidth->setRange(1, 1000);
    LayerStyleEdgeFeather->setRange(0, 250);
    for (QSpinBox* box : { LayerStyleBorderWidth, LayerStyleEdgeFeather })
        box->setKeyboardTracking(false);
    return GroupOf(tr("Style"), form);
}

void TLayerPanel::ConnectControls()
{
    for (QCheckBox* box : findChildren<QCheckBox*>())
        connect(box, &QCheckBox::toggled, this, &TLayerPanel::LayerControlChange);
    for (TColorButton* button : findChildren<TColorButton*>())
        connect(button, &TColorButton::ColorChange, this, &TLayerPanel::LayerControlChange);
    for (QSpinBox* box : findChildren<QSpinBox*>())
        connect(box, &QSpinBox::valueChanged, this, &TLayerPanel::LayerControlChange);
    for (QComboBox* box : findChildren<QComboBox*>())
        connect(box, &QComboBox::activated, this, &TLayerPanel::LayerControlChange);
    connect(LayerStyleOpacity, &QSlider::valueChanged, this, &TLayerPanel::LayerControlChange);
    connect(LayerStyleOpacity, &QSlider::sliderPressed, this, [this] {
        if (fView)
            fOpacityDrag = std::make_unique<TIELayerChange>(*fView);
    });
    connect(LayerStyleOpacity, &QSlider::sliderReleased, this, &TLayerPanel::EndOpacityDrag);
}

void TLayerPanel::SetBrushAction(QAction& action)
{
    BrushPropertiesButton->setEnabled(action.isEnabled());
    connect(&action, &QAction::enabledChanged, BrushPropertiesButton, &QWidget::setEnabled);
    connect(BrushPropertiesButton, &QPushButton::clicked, &action, &QAction::trigger);
}

// A number that was typed counts when its field is left, which a click on a tab or a key for a command doesn't do.
void TLayerPanel::EndTyping()
{
    for (QSpinBox* box : { LayerStyleBorderWidth, LayerStyleEdgeFeather })
        box->interpretText();
}

void TLayerPanel::SetView(TZidarUdView* view)
{
    EndTyping();
    EndOpacityDrag();
    fView = view;
    LayerList->AttachTo(view);
    RefreshControls();
    fLastLayerKind.reset();
}

void TLayerPanel::ShowRectangle(const QRect& rect)
{
    lblRectangle->setText(
        tr("X: %1, Y: %2, W: %3, H: %4").arg(rect.x()).arg(rect.y()).arg(rect.width()).arg(rect.height()));
}

void TLayerPanel::RefreshControls()
{
    if (!fView || fHasNewValue)
        return;
    const QScopedValueRollback updating(fUpdating, true);
    TIELayer& layer = fView->CurrentLayer();
    fLastLayerKind = layer.Kind();
    lblSelectedLayer->setText(tr("Layer %1 (%2)").arg(fView->LayersCurrent()).arg(IELayerKindToStr(layer.Kind())));
    LayerCropped->setChecked(layer.Cropped);
    LayerAspectRatio->setChecked(layer.AspectRatioLocked);
    ShowRectangle(layer.Rect().toRect());

    const bool hasBorder = IEOutlineColor(layer) != clNone && IEOutlineWidth(layer) > 0;
    LayerStyleBorder->setChecked(hasBorder);
    LayerStyleBorderColor->SetSelectedColor(hasBorder ? IEOutlineColor(layer) : clBlack);
    LayerStyleBorderWidth->setValue(hasBorder ? IEOutlineWidth(layer) : 1);
    LayerStyleSolidFill->setChecked(layer.FillColor != clNone);
    LayerStyleSolidFillColor->SetSelectedColor(layer.FillColor != clNone ? layer.FillColor : Red);
    LayerStyleFillColor2->SetSelectedColor(layer.FillColor2 != clNone ? layer.FillColor2 : Blue);
    LayerStyleGradient->setCurrentIndex(layer.FillColor2 != clNone ? layer.FillGradient : gpgNone);
    LayerStyleGradient->SetColors(layer.FillColor, layer.FillColor2);
    LayerStyleOpacity->setValue(int(layer.Opacity * 100 + 1e-4)); // 0.29 is stored as a little less
    LayerStyleSoftShadow->setChecked(layer.SoftShadow.Enabled);
    LayerStyleOperation->setCurrentIndex(layer.Operation < LayerStyleOperation->count() ? layer.Operation : ielNormal);
    LayerStyleEdgeFeather->setValue(layer.AlphaEdgeFeathering);
    LayerStyleAntiAlias->setChecked(layer.AntiAlias);
    EnableStyleControls();
}

void TLayerPanel::EnableStyleControls()
{
    const TIELayer& layer = fView->CurrentLayer();
    const bool isFilled = IESupportsFill(layer) && LayerStyleSolidFill->isChecked();
    const bool allowsGradient = isFilled && IESupportsGradient(layer);
    for (QWidget* widget : QList<QWidget*> { lblBorderWidth, LayerStyleBorderColor, LayerStyleBorderWidth })
        widget->setEnabled(LayerStyleBorder->isChecked());
    LayerStyleSolidFill->setEnabled(IESupportsFill(layer));
    LayerStyleSolidFillColor->setEnabled(isFilled);
    lblGradient->setEnabled(allowsGradient);
    LayerStyleGradient->setEnabled(allowsGradient);
    LayerStyleFillColor2->setEnabled(allowsGradient && LayerStyleGradient->currentIndex() > 0);
}

void TLayerPanel::AssignControlValues(bool saveUndo)
{
    if (fUpdating || !fView)
        return;
    TIELayerChange change(*fView);
    TIELayer& layer = fView->CurrentLayer();
    layer.AspectRatioLocked = LayerAspectRatio->isChecked();
    layer.Cropped = LayerCropped->isChecked();
    IEOutlineColor(layer) = LayerStyleBorder->isChecked() ? LayerStyleBorderColor->SelectedColor() : clNone;
    if (LayerStyleBorder->isChecked())
        IEOutlineWidth(layer) = LayerStyleBorderWidth->value();
    layer.FillColor = LayerStyleSolidFill->isChecked() ? LayerStyleSolidFillColor->SelectedColor() : clNone;
    const int gradient = LayerStyleGradient->currentIndex();
    layer.FillColor2 = gradient > 0 ? LayerStyleFillColor2->SelectedColor() : clNone;
    if (gradient > 0)
        layer.FillGradient = TIEGDIPlusGradient(gradient);
    layer.SoftShadow.Enabled = LayerStyleSoftShadow->isChecked();
    layer.AlphaEdgeFeathering = LayerStyleEdgeFeather->value();
    layer.Opacity = LayerStyleOpacity->value() / 100.0;
    layer.Operation = TIERenderOperation(LayerStyleOperation->currentIndex());
    layer.AntiAlias = LayerStyleAntiAlias->isChecked();
    if (saveUndo)
        RunGuarded(this, tr(UndoCaption), [&] { change.Commit(tr(UndoCaption)); });
    else
        fView->LayersChanged();
}

void TLayerPanel::LayerControlChange()
{
    if (fUpdating || !fView)
        return;
    {
        const QScopedValueRollback newValue(fHasNewValue, true);
        TIELayerEditing::Of(*fView).EndTextEditing(); // what is changed is the layer with its text
    }
    AssignControlValues(!fOpacityDrag);
    RefreshControls();
}

// With an entry for each of its steps, one drag would push all else out of the undo list.
void TLayerPanel::EndOpacityDrag()
{
    if (const auto drag = std::move(fOpacityDrag); drag && fView)
        RunGuarded(this, tr(UndoCaption), [&] { drag->Commit(tr(UndoCaption)); });
}
