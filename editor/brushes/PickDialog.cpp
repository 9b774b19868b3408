#include "editor/brushes/PickDialog.h"

#include "controls/widgets/ColorButton.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>

TPickDialog::TPickDialog(QWidget& frame)
    : QDialog(&frame, Qt::Tool)
    , PickColor(new TColorButton(tr("Transparent Color")))
    , ValueLabel(new QLabel)
{
    setObjectName("PickDialog");
    setWindowTitle(tr("Pick Transparency Color"));
    PickColor->setObjectName("PickColor");
    PickColor->setAutoDefault(false);
    PickColor->setContextMenuPolicy(Qt::CustomContextMenu); // the right button chooses too
    connect(PickColor, &QWidget::customContextMenuRequested, PickColor, &QPushButton::click);
    ValueLabel->setObjectName("ValueLabel");
    connect(PickColor, &TColorButton::ColorChange, this, &TPickDialog::ShowValue);

    auto* note = new QLabel(tr("Note! Click on color to select one or click on the image \nwith left mouse button."));
    note->setObjectName("Memo1");
    note->setStyleSheet("background: rgb(214, 223, 247); color: black; padding: 6px");
    auto* buttons = new QDialogButtonBox;
    QPushButton* const set = buttons->addButton(tr("Set"), QDialogButtonBox::ApplyRole);
    set->setObjectName("SetButton");
    set->setAutoDefault(false);
    buttons->addButton(tr("&Close"), QDialogButtonBox::RejectRole)->setDefault(true);
    connect(set, &QPushButton::clicked, this, &TPickDialog::SetButtonClick);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto* row = new QHBoxLayout;
    row->addWidget(PickColor);
    row->addWidget(ValueLabel, 1);
    auto* form = new QFormLayout(this);
    form->setSizeConstraint(QLayout::SetFixedSize);
    form->addRow(tr("Transparent Color:"), row);
    form->addRow(note);
    form->addRow(buttons);
}

TColor TPickDialog::Color() const
{
    return PickColor->SelectedColor();
}

void TPickDialog::SetColor(TColor color)
{
    PickColor->SetSelectedColor(color);
    ShowValue();
}

void TPickDialog::ShowValue()
{
    const TRGB color = TColor2TRGB(Color());
    ValueLabel->setText(QStringLiteral("%1, %2, %3").arg(color.r).arg(color.g).arg(color.b));
}
