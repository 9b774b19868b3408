#include "controls/dialogs/print/PrintControls.h"

#include "controls/dialogs/print/PrintDialogs.h"
#include "controls/widgets/ColorButton.h"
#include "controls/widgets/DecimalBox.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLineEdit>

namespace {

bool IsMetric()
{
    return IEDialogsMeasureUnit() == ieduCm || IEDialogsMeasureUnit() == ieduSelectableDefCm;
}

double UnitsPerInch()
{
    return IsMetric() ? 2.54 : 1;
}

} // namespace

TPrintControls::TPrintControls(std::function<void()> changed)
    : fChanged(std::move(changed))
{ }

template <typename Control, typename Signal, typename Store>
Control* TPrintControls::Bind(Control* control, const char* name, Signal signal, Store store)
{
    control->setObjectName(name);
    QObject::connect(control, signal, control, store);
    QObject::connect(control, signal, control, [this] { fChanged(); });
    return control;
}

QWidget* TPrintControls::Check(const char* name, const QString& text, bool& value)
{
    auto* box = new QCheckBox(text);
    box->setChecked(value);
    return Bind(box, name, &QCheckBox::toggled, [&value](bool on) { value = on; });
}

QWidget* TPrintControls::Count(const char* name, int& value, int largest)
{
    auto* box = new QSpinBox;
    box->setRange(1, largest);
    box->setValue(value);
    return Bind(box, name, &QSpinBox::valueChanged, [&value](int count) { value = count; });
}

QWidget* TPrintControls::Number(const char* name, double& value, double least, double largest, const QString& suffix)
{
    auto* box = new TDecimalBox;
    box->setDecimals(1);
    box->setSingleStep(least);
    box->setRange(least, largest);
    box->setSuffix(suffix);
    box->setValue(value);
    return Bind(box, name, &QDoubleSpinBox::valueChanged, [&value](double number) { value = number; });
}

QWidget* TPrintControls::Text(const char* name, QString& value)
{
    return Bind(new QLineEdit(value), name, &QLineEdit::textChanged, [&value](const QString& text) { value = text; });
}

QWidget* TPrintControls::Color(const char* name, const QString& title, TColor& value)
{
    auto* button = new TColorButton(title);
    button->setAutoDefault(false);
    button->SetSelectedColor(value);
    return Bind(button, name, &TColorButton::ColorChange, [&value](int32_t color) { value = color; });
}

QComboBox* TPrintControls::Choice(
    const char* name, const QStringList& texts, int index, std::function<void(int)> choose)
{
    auto* box = new QComboBox;
    box->addItems(texts);
    box->setCurrentIndex(index);
    return Bind(box, name, &QComboBox::activated, std::move(choose));
}

QWidget* TPrintControls::Length(const char* name, double& inches, double largest)
{
    auto* box = new TDecimalBox;
    box->setSingleStep(0.1);
    ShowLength(fLengths.emplace_back(TLength { box, &inches, largest }));
    return Bind(box, name, &QDoubleSpinBox::valueChanged, [&inches](double shown) { inches = shown / UnitsPerInch(); });
}

QComboBox* TPrintControls::Unit()
{
    if (IEDialogsMeasureUnit() < ieduSelectableDefInches)
        return nullptr;
    return Choice(
        "UnitComboBox", { QComboBox::tr("Inches"), QComboBox::tr("Centimetres") }, IsMetric(), [this](int index) {
            IEDialogsMeasureUnit() = index == 0 ? ieduSelectableDefInches : ieduSelectableDefCm;
            ShowLengths();
        });
}

void TPrintControls::ShowLengths()
{
    std::ranges::for_each(fLengths, ShowLength);
}

void TPrintControls::ShowLength(const TLength& length)
{
    const QSignalBlocker follows(length.Box);
    length.Box->setSuffix(IsMetric() ? QComboBox::tr(" cm") : QComboBox::tr(" in"));
    length.Box->setMaximum(length.Largest * UnitsPerInch());
    length.Box->setValue(*length.Inches * UnitsPerInch());
}

QGroupBox* GroupOf(const QString& title, std::initializer_list<TControlRow> rows)
{
    auto* group = new QGroupBox(title);
    auto* form = new QFormLayout(group);
    form->setFieldGrowthPolicy(QFormLayout::ExpandingFieldsGrow);
    for (const TControlRow& row : rows) {
        if (row.Control && row.Label.isEmpty())
            form->addRow(row.Control);
        else if (row.Control)
            form->addRow(row.Label, row.Control);
    }
    return group;
}

QLayout* ColumnOf(std::initializer_list<QWidget*> groups)
{
    auto* column = new QVBoxLayout;
    for (QWidget* group : groups)
        if (group)
            column->addWidget(group);
    column->addStretch();
    return column;
}
