#include "controls/dialogs/previews/EffectPage.h"

#include "controls/curves/ColorCurveControl.h"
#include "controls/curves/HistogramPainter.h"
#include "controls/dialogs/previews/FilterEditor.h"
#include "controls/widgets/ColorButton.h"
#include "controls/widgets/DrawnItems.h"
#include "controls/widgets/SliderBox.h"
#include "imaging/processing/effects/EffectKind.h"
#include "imaging/processing/resample/Resample.h"

#include <QCheckBox>
#include <QDoubleSpinBox>
#include <QGridLayout>
#include <QLabel>
#include <QPainter>
#include <QScopedValueRollback>

namespace {

// Enough of its pixels for a histogram.
TIEBitmap SampleOf(const TIEBitmap& source)
{
    TIEBitmap sample = IEWorkBitmap(std::min(source.Width(), 700), std::min(source.Height(), 700), ie24RGB);
    IEResampleBitmapInto(source, sample, rfNone);
    return sample;
}

// So that their sliders line up.
void MakeEquallyWide(const QList<QDoubleSpinBox*>& boxes)
{
    int widest = 0;
    for (const QDoubleSpinBox* box : boxes)
        widest = std::max(widest, box->sizeHint().width());
    for (QDoubleSpinBox* box : boxes)
        box->setMinimumWidth(widest);
}

// The levels outside `Low` to `High`, which become black or white, are shaded.
class THistogramBox : public QWidget
{
public:
    TIECurveHistograms Histograms = {};
    TIECurveChannel Channel = ieccRGB;
    int Low = 0, High = 255;

protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        const QRectF frame = QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5);
        painter.fillRect(frame, palette().base());
        PaintHistogram(painter, frame.adjusted(0, 6, 0, 0), Histograms, Channel, true);
        QColor shade = palette().color(QPalette::Active, QPalette::Highlight);
        shade.setAlpha(80);
        painter.fillRect(frame.adjusted(0, 0, -frame.width() * (255 - Low) / 255, 0), shade);
        painter.fillRect(frame.adjusted(frame.width() * High / 255, 0, 0, 0), shade);
        painter.setPen(QColor(128, 128, 128));
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(frame);
    }
};

} // namespace

TEffectPage::TEffectPage(TPreviewEffect operation, const TIEBitmap& source, QString& filtersDir, QWidget* parent)
    : QWidget(parent)
    , fKind(IEKindOf(operation))
    , fImageSize(source.Width(), source.Height())
{
    const QScopedValueRollback making(fShowing, true);
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    if (operation == peUserFilt) {
        layout->addWidget(MakeFilter(filtersDir));
        return;
    }
    if (operation == peColorCurve)
        layout->addWidget(MakeCurve(source), 2);
    auto* column = new QVBoxLayout;
    layout->addLayout(column, operation == peColorCurve ? 2 : 5);
    if (operation == peLevels || operation == peEqualize)
        layout->addWidget(MakeHistogram(source), 3);

    auto* grid = new QGridLayout;
    grid->setVerticalSpacing(4);
    AddControls(*grid, fKind.Page());
    auto* hint = new QLabel;
    hint->setWordWrap(true);
    hint->setForegroundRole(QPalette::PlaceholderText);
    fShows.emplace_back([this, hint] {
        hint->setText(fKind.Hint(fEffect));
        hint->setHidden(hint->text().isEmpty());
    });
    column->setSpacing(4);
    column->addLayout(grid);
    column->addWidget(hint);
    column->addStretch();
    const QList<QDoubleSpinBox*> numbers = findChildren<QDoubleSpinBox*>();
    MakeEquallyWide(numbers);
    for (QDoubleSpinBox* number : numbers) // on these pages a number that is half typed would push the others aside
        number->setKeyboardTracking(operation != peLevels && operation != peCrop);
}

void TEffectPage::Show(const TIEImageEffect& effect)
{
    const QScopedValueRollback showing(fShowing, true);
    fEffect = effect;
    for (const TShow& show : fShows)
        show();
}

void TEffectPage::Edit(const std::function<void(TIEImageEffect&)>& change)
{
    if (fShowing)
        return;
    TIEImageEffect edited = fEffect;
    change(edited);
    Q_EMIT Edited(edited);
}

// Captions stand in the columns 0 and 2. Check boxes beside a control follow it closely, a slider takes half the line.
void TEffectPage::AddControls(QGridLayout& grid, const TEffectControls& controls)
{
    const auto startsHalf = [&](size_t i) {
        return i < controls.size() && controls[i].Beside && controls[i].Kind == TEffectControl::Slider;
    };
    int row = -1;
    QHBoxLayout* line = nullptr;
    for (size_t i = 0; i < controls.size(); ++i) {
        const TEffectControl& control = controls[i];
        QWidget* widget = MakeControl(control);
        widget->setObjectName(control.Caption);
        QWidgetList parts = { widget };
        row += !control.Beside;
        const int column = startsHalf(i) ? 2 : 0;
        if (control.Kind != TEffectControl::Check) {
            auto* label = new QLabel(control.Caption + ':');
            label->setBuddy(widget);
            label->setIndent(column > 0 ? 10 : 0);
            grid.addWidget(label, row, column);
            parts += label;
        }
        if (control.Kind == TEffectControl::Slider) {
            grid.addWidget(widget, row, column + 1, 1, startsHalf(i) || startsHalf(i + 1) ? 1 : 3);
            grid.setColumnStretch(column + 1, 1);
        } else if (control.Beside) {
            line->addWidget(widget);
        } else {
            line = new QHBoxLayout;
            line->addWidget(widget);
            grid.addLayout(line, row, 1, 1, 3, Qt::AlignLeft);
            grid.setColumnStretch(1, 1);
        }
        if (control.Shown)
            fShows.emplace_back([this, parts, shown = control.Shown] {
                for (QWidget* part : parts)
                    part->setVisible(shown(fEffect));
            });
    }
}

QWidget* TEffectPage::MakeControl(const TEffectControl& control)
{
    const TEffectValue value = control.Value;
    const auto set = [this, value](double number) { Edit([&](TIEImageEffect& effect) { value.Set(effect, number); }); };
    if (control.Kind == TEffectControl::Check) {
        auto* box = new QCheckBox(control.Caption);
        connect(box, &QCheckBox::toggled, this, set);
        fShows.emplace_back([this, box, value] { box->setChecked(value.Get(fEffect) != 0); });
        return box;
    }
    if (control.Kind == TEffectControl::Color) {
        auto* button = new TColorButton(control.Caption);
        button->setAutoDefault(false);
        connect(button, &TColorButton::ColorChange, this, set);
        fShows.emplace_back([this, button, value] {
            const auto color = TColor(value.Get(fEffect));
            button->setEnabled(color != clNone);
            button->SetSelectedColor(color == clNone ? clBtnFace : color);
        });
        return button;
    }
    return control.Kind == TEffectControl::Slider ? MakeSlider(control) : MakeChoice(control);
}

QWidget* TEffectPage::MakeSlider(const TEffectControl& control)
{
    const TEffectValue value = control.Value;
    const double unit = std::array { 1, fImageSize.width(), fImageSize.height() }[control.Scale];
    auto* slider = new TSliderBox(control.Decimals, control.Suffix);
    slider->SetRange(control.LeastText.isEmpty() ? control.Least * unit : -1, control.Most * unit);
    slider->SpinBox().setSpecialValueText(control.LeastText);
    slider->SetGradient(control.Gradient);
    TIEImageEffect neutral;
    neutral.Resize_Width = control.Scale == TEffectControl::Plain ? 100 : fImageSize.width();
    neutral.Resize_Height = control.Scale == TEffectControl::Plain ? 100 : fImageSize.height();
    fKind.Settle(neutral, neutral, fImageSize);
    slider->SetNeutral(value.Get(neutral), control.Fine);
    connect(slider, &TSliderBox::ValueChange, this,
        [this, value](double number) { Edit([&](TIEImageEffect& effect) { value.Set(effect, number); }); });
    fShows.emplace_back([this, slider, value, shown = control.Shown] {
        if (!shown || shown(fEffect))
            slider->SetValue(value.Get(fEffect));
    });
    return slider;
}

QWidget* TEffectPage::MakeChoice(const TEffectControl& control)
{
    const TEffectValue value = control.Value;
    QComboBox* box = control.Kind == TEffectControl::Shape ? new TShapeComboBox : new QComboBox;
    for (int i = 0; i < box->count(); ++i)
        box->setItemData(i, double(i));
    for (const auto& [name, number] : control.Choices)
        box->addItem(name, number);
    connect(box, &QComboBox::activated, this, [this, box, value] {
        Edit([&](TIEImageEffect& effect) { value.Set(effect, box->currentData().toDouble()); });
    });
    fShows.emplace_back([this, box, value] { box->setCurrentIndex(box->findData(value.Get(fEffect))); });
    return box;
}

QWidget* TEffectPage::MakeHistogram(const TIEBitmap& source)
{
    auto* box = new THistogramBox;
    box->Histograms = IECurveHistograms(SampleOf(source));
    fShows.emplace_back([box, &e = fEffect] {
        const auto level = [&](TRGB levels) { return IEEqualizedLevel(e, levels); };
        const bool levels = e.Operation == peLevels;
        box->Channel = levels ? ieccRGB : IEEqualizedChannel(e);
        box->Low =
            levels ? e.Levels_Shadow : std::max(level(e.Equalization_ThresholdDown), level(e.Equalization_EqDown));
        box->High =
            levels ? e.Levels_Highlight : std::min(level(e.Equalization_ThresholdUp), level(e.Equalization_EqUp));
        box->update();
    });
    return box;
}

QWidget* TEffectPage::MakeCurve(const TIEBitmap& source)
{
    auto* curve = new TIEColorCurve;
    curve->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    curve->SetMargin(5);
    curve->CutHistogramPeaks = true;
    curve->BackgroundColor = clWindow;
    curve->GuidelineColor = curve->SightColor = curve->FrameColor;
    curve->PointColor = clWindowText;
    curve->PointShape = iesEllipse;
    curve->AssignSource(SampleOf(source));
    connect(curve, &TIEColorCurve::Change, this, [this, curve] {
        Edit([&](TIEImageEffect& effect) { effect.ColorCurve_CurvePoints = curve->WriteCurveToStr().toLatin1(); });
    });
    fShows.emplace_back([this, curve] {
        constexpr TColor Colors[] = { clWindowText, IEMakeColor(230, 60, 60), IEMakeColor(40, 170, 70),
            IEMakeColor(60, 120, 240) };
        curve->CurveColor = Colors[fEffect.ColorCurve_Channel];
        curve->SetChannel(fEffect.ColorCurve_Channel);
        if (const TIEColorCurves curves = IECurvesOf(fEffect); curves != curve->Curves())
            curve->SetCurves(curves);
    });
    return curve;
}

QWidget* TEffectPage::MakeFilter(QString& filtersDir)
{
    auto* editor = new TFilterEditor(filtersDir);
    connect(editor, &TFilterEditor::FilterChange, this, [this](const TGraphFilter& filter) {
        Edit([&](TIEImageEffect& effect) { effect.UserFilter_Values = filter; });
    });
    fShows.emplace_back([this, editor] { editor->SetFilter(fEffect.UserFilter_Values); });
    return editor;
}
