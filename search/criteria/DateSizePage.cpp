#include "search/criteria/Pages.h"

#include "controls/commands/Translate.h"
#include "search/criteria/DateTimeBox.h"
#include "search/options/Options.h"
#include "suite/options/OptionsWindow.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QRadioButton>

namespace {

TDateTimeBox* MakePicker(TDateTimeOption& option, const TCheckOption& used)
{
    auto* box = new TDateTimeBox(option.Part);
    box->setObjectName(option.Name);
    used.Watch(box, [box, &used] { box->setEnabled(used); });
    option.Watch(box, [box, &option] {
        if (!box->Problem().isEmpty() || box->Value() != option.Value())
            box->SetValue(option);
    });
    QObject::connect(box, &TDateTimeBox::Chosen, box, [&option](const QDateTime& value) { option = value; });
    return box;
}

// A chosen date is that of the time too.
QWidget* MakeDatePicker(TDateTimeOption& date, const TCheckOption& used, TDateTimeOption& time)
{
    TDateTimeBox* box = MakePicker(date, used);
    QObject::connect(box, &TDateTimeBox::Chosen, box,
        [&time](const QDateTime& day) { time = QDateTime(day.date(), time.Value().time(), Qt::UTC); });
    return box;
}

QWidget* MakeDateGroup(TDateSizeOptions& options)
{
    auto* group = new QGroupBox(options.DateSelection.Caption);
    group->setToolTip(tr("The dates of the files. They change when a photo is copied or edited:\n"
                         "for the day it was taken, add a rule for Date & Time Original on the next page."));
    auto* lines = new QFormLayout(group);
    lines->setVerticalSpacing(3);
    const QWidgetList choice = MakeRadioButtons(options.DateSelection, { tr("&Created"), tr("&Modified") });
    lines->addRow(choice[0], choice[1]);
    lines->addRow(
        MakeControl(options.UseFromDate), MakeDatePicker(options.FromDate, options.UseFromDate, options.FromTime));
    lines->addRow(MakeControl(options.UseFromTime), MakePicker(options.FromTime, options.UseFromTime));
    lines->addRow(MakeControl(options.UseToDate), MakeDatePicker(options.ToDate, options.UseToDate, options.ToTime));
    lines->addRow(MakeControl(options.UseToTime), MakePicker(options.ToTime, options.UseToTime));
    return group;
}

QWidget* MakeSizeGroup(TDateSizeOptions& options)
{
    auto* group = new QGroupBox(tr("Size"));
    auto* lines = new QFormLayout(group);
    for (TNumberOption* size : { &options.SizeMin, &options.SizeMax }) {
        QSpinBox* box = MakeControl(*size);
        box->setSuffix(' ' + tr("KB"));
        box->setToolTip(tr("0 is no limit"));
        lines->addRow(size->Caption, box);
    }
    return group;
}

QWidget* MakeAttributeGroup(TDateSizeOptions& options)
{
    auto* group = new QGroupBox(tr("Attributes"));
    group->setToolTip(tr("Ticked: files must have it. Empty: they must not. Grayed: it doesn't matter."));
    auto* lines = new QVBoxLayout(group);
    lines->setSpacing(2);
    for (TDateSizeOptions::TAttributeBox& attribute : options.Attributes) {
        TStateOption& state = attribute.State;
        auto* box = new QCheckBox(state.Caption);
        box->setObjectName(state.Name);
        box->setTristate();
        state.Watch(box, [box, &state] { box->setCheckState(state); });
        QObject::connect(box, &QCheckBox::clicked, box, [box, &state] { state = box->checkState(); });
        lines->addWidget(box);
    }
    lines->addStretch();
    return group;
}

} // namespace

QWidgetList MakeRadioButtons(TBoundedOption& option, const QStringList& items)
{
    QWidgetList buttons;
    for (int index = 0; index < items.size(); ++index) {
        auto* button = new QRadioButton(items[index]);
        button->setObjectName(option.Name + QString::number(index));
        buttons += button;
        option.Watch(button, [button, index, &option] { button->setChecked(option == index); });
        QObject::connect(button, &QRadioButton::clicked, button, [index, &option] { option = index; });
    }
    return buttons;
}

QWidget* MakeDateSizePage(TDateSizeOptions& options)
{
    auto* page = new QWidget;
    auto* layout = new QHBoxLayout(page);
    for (QWidget* group : { MakeDateGroup(options), MakeSizeGroup(options), MakeAttributeGroup(options) })
        layout->addWidget(group, 1);
    return page;
}
