#include "controls/layers/LayerFields.h"

#include "controls/widgets/ColorButton.h"
#include "controls/widgets/DecimalBox.h"
#include "controls/widgets/TextBox.h"

#include <QCheckBox>
#include <QFontComboBox>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QToolButton>

void TIELayerFields::Change(const TChange& change) const
{
    for (int i = 0; i < fView->LayersCount(); ++i)
        if (fView->Layer(i).Selected || i == fView->LayersCurrent())
            change(fView->Layer(i));
    fView->LayersChanged();
}

void TIELayerFields::Switch(const QString& text, TPlace<bool> place) const
{
    auto* box = new QCheckBox(text);
    box->setChecked(Shown(place));
    QObject::connect(box, &QCheckBox::toggled, [*this, place](bool on) { Set(place, on); });
    fForm->addRow(box);
}

void TIELayerFields::Text(const QString& label, TPlace<QString> place) const
{
    auto* edit = new QLineEdit(Shown(place));
    edit->setObjectName(label);
    QObject::connect(edit, &QLineEdit::textChanged, [*this, place](const QString& text) { Set(place, text); });
    fForm->addRow(label, edit);
}

void TIELayerFields::LongText(const QString& label, TPlace<QString> place) const
{
    auto* edit = new TTextBox<QPlainTextEdit>(Shown(place));
    edit->setTabChangesFocus(true);
    edit->setFixedHeight(4 * edit->fontMetrics().lineSpacing());
    QObject::connect(edit, &QPlainTextEdit::textChanged, [*this, place, edit] { Set(place, edit->toPlainText()); });
    fForm->addRow(label, edit);
}

void TIELayerFields::Color(const QString& label, TPlace<TColor> place, TColor standIn) const
{
    auto* box = new QCheckBox(label);
    auto* button = new TColorButton(QString(label).remove(u':'));
    box->setChecked(Shown(place) != clNone);
    button->setEnabled(box->isChecked());
    button->SetSelectedColor(box->isChecked() ? Shown(place) : standIn);
    const auto apply = [*this, place, box, button] {
        button->setEnabled(box->isChecked());
        Set(place, box->isChecked() ? button->SelectedColor() : clNone);
    };
    QObject::connect(box, &QCheckBox::toggled, apply);
    QObject::connect(button, &TColorButton::ColorChange, apply);
    fForm->addRow(box, button);
}

void TIELayerFields::Number(const QString& label, double value, double least, double most, int decimals,
    const QString& unit, std::function<void(TIELayer&, double)> set) const
{
    auto* box = new TDecimalBox;
    box->setDecimals(decimals);
    box->setRange(std::min(least, value), std::max(most, value));
    box->setSuffix(unit);
    box->setValue(value);
    box->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    QObject::connect(box, &QDoubleSpinBox::valueChanged,
        [*this, set](double to) { Change([&](TIELayer& layer) { set(layer, to); }); });
    fForm->addRow(label, box);
}

void TIELayerFields::Pixels(const QString& label, TPlace<int> place, int most) const
{
    Number(label, Shown(place), 0, most, 0, QObject::tr(" px"), [place](TIELayer& layer, double to) {
        if (int* value = place(layer))
            *value = int(to);
    });
}

void TIELayerFields::Font(TPlace<TFont> place) const
{
    const TFont shown = Shown(place);
    auto* family = new QFontComboBox;
    family->setCurrentFont(QFont(shown.Name));
    QObject::connect(family, &QFontComboBox::currentFontChanged,
        [*this, place](const QFont& to) { Alter(place, [&](TFont& font) { font.Name = to.family(); }); });
    fForm->addRow(QObject::tr("Font:"), family);
    Number(QObject::tr("Size:"), shown.Size(), 1, 2000, 0, QObject::tr(" pt"), [place](TIELayer& layer, double to) {
        if (TFont* font = place(layer))
            font->SetSize(int(to));
    });

    auto* row = new QHBoxLayout;
    const std::tuple<TFontStyle, const char*, const char*> styles[] = { { fsBold, "Bold", "format-text-bold" },
        { fsItalic, "Italic", "format-text-italic" }, { fsUnderline, "Underline", "format-text-underline" },
        { fsStrikeOut, "Strike Out", "format-text-strikethrough" } };
    for (const auto& [style, text, icon] : styles) {
        auto* button = new QToolButton;
        button->setText(QObject::tr(text));
        button->setToolTip(button->text());
        button->setIcon(QIcon::fromTheme(icon));
        button->setCheckable(true);
        button->setChecked(shown.Style & style);
        QObject::connect(button, &QToolButton::toggled, [*this, place, bit = style](bool on) {
            Alter(place, [&](TFont& font) { font.Style = TFontStyles(on ? font.Style | bit : font.Style & ~bit); });
        });
        row->addWidget(button);
    }
    auto* color = new TColorButton(QObject::tr("Text Color"));
    color->SetSelectedColor(shown.Color);
    QObject::connect(color, &TColorButton::ColorChange,
        [*this, place](TColor to) { Alter(place, [&](TFont& font) { font.Color = to; }); });
    row->addWidget(color, 1);
    fForm->addRow(QObject::tr("Style:"), row);
}
