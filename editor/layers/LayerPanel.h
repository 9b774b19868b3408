// The right-hand panel: the style of the current layer, the button for the brush, and the list of layers.
#pragma once

#include "imaging/layers/Layer.h"

#include <QPointer>
#include <QScrollArea>

class QAction;
class QCheckBox;
class QComboBox;
class QGroupBox;
class QLabel;
class QPushButton;
class QSlider;
class QSpinBox;
class TColorButton;
class TGradientComboBox;
class TIELayerChange;
class TIELayerMView;
class TZidarUdView;

class TLayerPanel : public QScrollArea
{
    Q_OBJECT
public:
    TLayerPanel();
    ~TLayerPanel() override;

    void SetView(TZidarUdView* view); // nullptr: there is no document
    void SetBrushAction(QAction& action);
    void RefreshControls();
    void EndTyping();
    void AssignControlValues(bool saveUndo);
    void ShowRectangle(const QRect& rect);
    std::optional<TIELayerKind> LastLayerKind() const { return fLastLayerKind; }

    QSize sizeHint() const override;

private:
    QGroupBox* MakeGeneralGroup();
    QGroupBox* MakeStyleGroup();
    void ConnectControls();
    void EnableStyleControls();
    void LayerControlChange();
    void EndOpacityDrag();

    QPointer<TZidarUdView> fView;
    std::optional<TIELayerKind> fLastLayerKind;
    bool fUpdating = false;
    bool fHasNewValue = false; // which isn't the layer's yet
    std::unique_ptr<TIELayerChange> fOpacityDrag;

    QLabel *lblSelectedLayer, *lblRectangle, *lblBorderWidth, *lblGradient;
    QCheckBox *LayerCropped, *LayerAspectRatio, *LayerStyleBorder, *LayerStyleSolidFill, *LayerStyleSoftShadow,
        *LayerStyleAntiAlias;
    TColorButton *LayerStyleBorderColor, *LayerStyleSolidFillColor, *LayerStyleFillColor2;
    QSpinBox *LayerStyleBorderWidth, *LayerStyleEdgeFeather;
    TGradientComboBox* LayerStyleGradient;
    QSlider* LayerStyleOpacity;
    QComboBox* LayerStyleOperation;
    QPushButton* BrushPropertiesButton;
    TIELayerMView* LayerList;
};
