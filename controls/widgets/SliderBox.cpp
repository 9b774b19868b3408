#include "controls/widgets/SliderBox.h"

#include "controls/widgets/DecimalBox.h"

#include <QHBoxLayout>
#include <QMouseEvent>
#include <QPainter>
#include <QSlider>

#include <cmath>

class TSliderBox::TSlider : public QSlider
{
public:
    TSlider()
        : QSlider(Qt::Horizontal)
    {
        setAttribute(Qt::WA_Hover);
    }

    int Neutral = 0;
    bool FineNearNeutral = false;
    QList<QColor> Gradient;

    QSize sizeHint() const override { return { 80, 2 * Rim }; }
    QSize minimumSizeHint() const override { return { 48, 2 * Rim }; }

protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setOpacity(isEnabled() ? 1 : 0.4);
        PaintGroove(painter);
        const QColor accent = palette().color(QPalette::Active, QPalette::Highlight);
        painter.setPen(hasFocus() || underMouse() ? QPen(accent, 2) : QPen(QColor(120, 120, 120), 1));
        painter.setBrush(QColor(250, 250, 250));
        painter.drawEllipse(QPointF(PlaceOf(value()), height() / 2.0), KnobRadius, KnobRadius);
    }

    void mousePressEvent(QMouseEvent* event) override
    {
        if (event->button() != Qt::LeftButton)
            return;
        const double offset = event->position().x() - PlaceOf(value());
        fGrip = std::abs(offset) <= KnobRadius ? offset : 0;
        setSliderDown(true);
        if (std::abs(offset) > KnobRadius)
            mouseMoveEvent(event);
    }

    void mouseMoveEvent(QMouseEvent* event) override
    {
        const double share = std::clamp((event->position().x() - fGrip - Rim) / (width() - 2 * Rim), 0.0, 1.0);
        const double away = 2 * share - 1;
        if (isSliderDown())
            setValue(int(std::lround(FineNearNeutral ? std::lerp(Neutral, away < 0 ? minimum() : maximum(), away * away)
                                                     : std::lerp(minimum(), maximum(), share))));
    }

    void mouseReleaseEvent(QMouseEvent*) override { setSliderDown(false); }
    void mouseDoubleClickEvent(QMouseEvent*) override { setValue(Neutral); }

private:
    static constexpr int KnobRadius = 6, Rim = KnobRadius + 2;

    double PlaceOf(int steps) const
    {
        const auto part = [steps](double from, double to) { return from == to ? 0 : (steps - from) / (to - from); };
        double share = part(minimum(), maximum());
        if (FineNearNeutral)
            share = (1 + (steps < Neutral ? -std::sqrt(part(Neutral, minimum())) : std::sqrt(part(Neutral, maximum()))))
                / 2;
        return Rim + std::clamp(share, 0.0, 1.0) * (width() - 2 * Rim);
    }

    void PaintGroove(QPainter& painter) const
    {
        const auto bar = [&](double from, double to, double thickness, const QBrush& brush) {
            painter.setPen(QPen(brush, thickness, Qt::SolidLine, Qt::RoundCap));
            painter.drawLine(QPointF(from, height() / 2.0), QPointF(to, height() / 2.0));
        };
        QColor track = palette().color(QPalette::WindowText);
        track.setAlpha(60);
        const double left = Rim, right = width() - Rim, neutral = PlaceOf(Neutral);
        if (Neutral > minimum() && Neutral < maximum())
            painter.fillRect(QRectF(std::round(neutral) - 1, height() / 2.0 - 6, 2, 12), track);
        bar(left, right, Gradient.isEmpty() ? 4 : 8, track);
        if (Gradient.isEmpty())
            return bar(neutral, PlaceOf(value()), 4, palette().color(QPalette::Active, QPalette::Highlight));
        QLinearGradient gradient(left, 0, right, 0);
        for (qsizetype i = 0; i < Gradient.size(); ++i)
            gradient.setColorAt(double(i) / double(Gradient.size() - 1), Gradient[i]);
        bar(left, right, 6, gradient);
    }

    double fGrip = 0; // where the knob was taken, from its middle
};

TSliderBox::TSliderBox(int decimals, const QString& suffix, QWidget* parent)
    : QWidget(parent)
    , fSlider(new TSlider)
    , fSpinBox(new TDecimalBox)
    , fStepsInOne(std::pow(10, decimals))
{
    fSpinBox->setDecimals(decimals);
    fSpinBox->setSingleStep(1 / fStepsInOne);
    fSpinBox->setSuffix(suffix);
    fSpinBox->setAlignment(Qt::AlignRight);
    fSpinBox->setAccelerated(true);
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(4);
    layout->addWidget(fSlider, 1);
    layout->addWidget(fSpinBox);
    setFocusProxy(fSlider);
    setFocusPolicy(Qt::StrongFocus);

    connect(fSlider, &QSlider::valueChanged, this, [this](int steps) { fSpinBox->setValue(steps / fStepsInOne); });
    connect(fSpinBox, &QDoubleSpinBox::valueChanged, this, [this](double value) {
        const QSignalBlocker following(fSlider);
        fSlider->setValue(Steps(value));
        Q_EMIT ValueChange(value);
    });
}

int TSliderBox::Steps(double value) const
{
    return int(std::lround(std::clamp(value * fStepsInOne, -1e9, 1e9)));
}

void TSliderBox::SetRange(double least, double most)
{
    if (least != fSpinBox->minimum() || most != fSpinBox->maximum()) // it would write over what is being typed
        fSpinBox->setRange(least, most);
    const QSignalBlocker following(fSlider);
    fSlider->setRange(Steps(least), Steps(most));
    fSlider->setPageStep(std::max((Steps(most) - Steps(least)) / 20, 1));
    fSlider->setValue(Steps(Value()));
}

void TSliderBox::SetNeutral(double value, bool fineNearIt)
{
    fSlider->FineNearNeutral = fineNearIt;
    fSlider->Neutral = Steps(value);
    fSlider->update();
}

void TSliderBox::SetGradient(const QList<QColor>& colors)
{
    fSlider->Gradient = colors;
    fSlider->update();
}

double TSliderBox::Value() const
{
    return fSpinBox->value();
}

void TSliderBox::SetValue(double value)
{
    SetRange(std::min(value, fSpinBox->minimum()), std::max(value, fSpinBox->maximum()));
    if (Steps(value) != Steps(Value()))
        fSpinBox->setValue(value);
}
