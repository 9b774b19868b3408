// The control for each kind of option.
#include "controls/commands/InnerLoop.h"
#include "suite/options/OptionsWindow.h"

#include "controls/commands/Messages.h"
#include "controls/widgets/ColorButton.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QRadioButton>
#include <QSlider>
#include <QSpinBox>

namespace {

template <typename TControl, typename TOption, typename TShow, typename TSignal>
TControl* Bind(TControl* control, TOption& option, TShow show, TSignal chosen)
{
    control->setObjectName(option.Name);
    if (!option.Hint.isEmpty())
        control->setToolTip(option.Hint);
    option.Watch(control, [control, show, &option] { (control->*show)(option); });
    QObject::connect(control, chosen, control, [&option](decltype(option.Value()) value) { option = value; });
    return control;
}

QComboBox* BindList(QComboBox* list, TListOption& option)
{
    list->addItems(option.Items);
    list->setMaxVisibleItems(20);
    return Bind(list, option, &QComboBox::setCurrentIndex, &QComboBox::activated);
}

// Keys open it where they would choose, since each choice asks a question.
class TOpeningList : public QComboBox
{
protected:
    void keyPressEvent(QKeyEvent* event) override
    {
        const int chosen = currentIndex();
        QSignalBlocker silent(this);
        QComboBox::keyPressEvent(event);
        const int next = currentIndex();
        setCurrentIndex(chosen);
        silent.unblock();
        if (next == chosen)
            return;
        showPopup();
        view()->setCurrentIndex(model()->index(next, modelColumn()));
    }
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }
};

} // namespace

QAbstractButton* MakeControl(TCheckOption& option)
{
    return Bind(new QCheckBox(option.Caption), option, &QCheckBox::setChecked, &QCheckBox::toggled);
}

QAbstractButton* MakeControl(TRadioOption& option)
{
    return Bind(new QRadioButton(option.Caption), option, &QRadioButton::setChecked, &QRadioButton::toggled);
}

QSpinBox* MakeControl(TNumberOption& option)
{
    auto* box = new QSpinBox;
    box->setRange(option.Range.Lowest, option.Range.Highest);
    box->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    return Bind(box, option, &QSpinBox::setValue, &QSpinBox::valueChanged);
}

QWidget* MakeControl(TSliderOption& option)
{
    auto* slider = new QSlider(Qt::Horizontal);
    slider->setRange(option.Range.Lowest, option.Range.Highest);
    slider->setPageStep(std::max(1, (option.Range.Highest - option.Range.Lowest) / 10));
    auto* number = new QLabel;
    number->setMinimumWidth(number->fontMetrics().horizontalAdvance("0000"));
    option.Watch(number, [number, &option] { number->setNum(option * option.Unit); });

    auto* both = new QWidget;
    both->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    auto* layout = new QHBoxLayout(both);
    layout->setContentsMargins({});
    layout->addWidget(Bind(slider, option, &QSlider::setValue, &QSlider::valueChanged), 1);
    layout->addWidget(number);
    return both;
}

QComboBox* MakeControl(TListOption& option)
{
    return BindList(new QComboBox, option);
}

QComboBox* MakeControl(TStyleOption& option, const std::function<void()>& closeProgram)
{
    QComboBox* list = BindList(new TOpeningList, option);
    QObject::connect(list, &QComboBox::activated, list, [list, closeProgram, inUse = option.Value()](int chosen) {
        const QString question = QObject::tr("%1 restart required, close %1 now?")
                                     .arg(QApplication::applicationDisplayName().remove("Torvane "));
        if (chosen != inUse && WaitForAnswer([&] {
                return QMessageBox::question(
                    list->window(), QObject::tr("Style"), question, QMessageBox::Ok | QMessageBox::Cancel);
            }) == QMessageBox::Ok)
            closeProgram();
    });
    return list;
}

QLineEdit* MakeControl(TTextOption& option)
{
    auto* edit = new QLineEdit;
    edit->setObjectName(option.Name);
    edit->setToolTip(option.Hint);
    option.Watch(edit, [edit, &option] { edit->setText(option); });
    QObject::connect(edit, &QLineEdit::editingFinished, edit, [edit, &option] { option = edit->text(); });
    return edit;
}

TColorButton* MakeControl(TColorOption& option)
{
    return Bind(new TColorButton(option.Caption), option, &TColorButton::SetSelectedColor, &TColorButton::ColorChange);
}

QPushButton* MakeButton(const char* name, const QString& caption, const std::function<void()>& run)
{
    auto* button = new QPushButton(caption);
    button->setObjectName(name);
    button->setAutoDefault(false);
    button->setMinimumWidth(button->sizeHint().width() + 12);
    QObject::connect(
        button, &QPushButton::clicked, button, [button, run] { RunGuarded(button, button->text().remove('&'), run); });
    return button;
}
