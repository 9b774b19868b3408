#include "viewer/options/ViewerOptions.h"

#include <QCheckBox>
#include <QColorDialog>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>
#include <QScreen>
#include <QScrollArea>
#include <QSlider>
#include <QSpinBox>
#include <QStackedWidget>

TViewerOptions::TViewerOptions(QWidget* parent)
    : QDialog(parent)
    , fTabs(new QListWidget)
    , fPages(new QStackedWidget)
{
    setWindowTitle(tr("Options"));
    MakeGeneralPage();
    MakeListPage();
    MakeFontPage();
    MakeThumbviewPage();
    MakeCachePage();
    MakeColorPage();
    MakePicturePage(tr("Preview"), "view-preview", "ForPreview", Options().Preview);
    MakePicturePage(tr("Full Screen"), "view-fullscreen", "ForFullScreen", Options().FullScreen);
    MakeFullScreenModes();

    fTabs->setFixedWidth(fTabs->sizeHintForColumn(0) + 24);
    fTabs->setCurrentRow(0);
    connect(fTabs, &QListWidget::currentRowChanged, fPages, &QStackedWidget::setCurrentIndex);
    auto* buttons = new QDialogButtonBox;
    QPushButton* defaults = buttons->addButton(tr("Default Settings"), QDialogButtonBox::ResetRole);
    defaults->setToolTip(tr("Reset settings to default"));
    connect(defaults, &QPushButton::clicked, this, &TViewerOptions::DefaultSettings1Click);
    QPushButton* close = buttons->addButton(tr("&Close"), QDialogButtonBox::RejectRole);
    close->setDefault(true);
    connect(close, &QPushButton::clicked, this, &QWidget::close);

    auto* layout = new QGridLayout(this);
    layout->addWidget(fTabs, 0, 0);
    layout->addWidget(fPages, 0, 1);
    layout->addWidget(buttons, 1, 0, 1, 2);
    layout->setColumnStretch(1, 1);
    resize(QSize(680, 600).boundedTo(screen()->availableSize() * 0.9));
    ShowAll();
}

void TViewerOptions::ShowAll()
{
    fShowing = true;
    for (const auto& show : fShow)
        show();
    fShowing = false;
}

void TViewerOptions::DefaultSettings1Click()
{
    Options().Reset();
    ShowAll();
    Q_EMIT Changed();
}

// ---- Controls

QVBoxLayout* TViewerOptions::AddPage(const QString& title, const char* icon)
{
    new QListWidgetItem(QIcon::fromTheme(icon), title, fTabs);
    auto* page = new QWidget;
    auto* all = new QVBoxLayout(page);
    fPage = new QVBoxLayout;
    all->addLayout(fPage);
    all->addStretch();
    auto* scroll = new QScrollArea;
    scroll->setWidget(page);
    scroll->setWidgetResizable(true);
    scroll->setFrameShape(QFrame::NoFrame);
    fPages->addWidget(scroll);
    return fPage;
}

QVBoxLayout* TViewerOptions::AddGroup(const QString& title)
{
    auto* group = new QGroupBox(title);
    fPage->addWidget(group);
    return new QVBoxLayout(group);
}

QFormLayout* TViewerOptions::AddForm(QVBoxLayout* group)
{
    auto* form = new QFormLayout;
    group->addLayout(form);
    return form;
}

template <typename TButton>
QAbstractButton* TViewerOptions::AddButton(QVBoxLayout* group, const char* name, const QString& caption, bool& option)
{
    auto* button = new TButton(caption);
    button->setObjectName(name);
    group->addWidget(button);
    connect(button, &QAbstractButton::toggled, this, [this, &option](bool checked) {
        if (fShowing)
            return;
        option = checked;
        Q_EMIT Changed();
    });
    fShow.emplace_back([button, &option] { button->setChecked(option); });
    return button;
}

QAbstractButton* TViewerOptions::AddCheck(QVBoxLayout* group, const char* name, const QString& caption, bool& option)
{
    return AddButton<QCheckBox>(group, name, caption, option);
}

QAbstractButton* TViewerOptions::AddRadio(QVBoxLayout* group, const char* name, const QString& caption, bool& option)
{
    return AddButton<QRadioButton>(group, name, caption, option);
}

void TViewerOptions::AddList(
    QFormLayout* form, const QString& name, const QString& label, const QStringList& items, int& option)
{
    auto* list = new QComboBox;
    list->setObjectName(name);
    list->addItems(items);
    form->addRow(label, list);
    connect(list, &QComboBox::activated, this, [this, &option](int index) {
        option = index;
        Q_EMIT Changed();
    });
    fShow.emplace_back([list, &option] { list->setCurrentIndex(option); });
}

void TViewerOptions::AddHeight(QFormLayout* form, const char* name, const QString& label, int& option)
{
    constexpr int Lowest = 15, Highest = 50;
    auto* height = new QSpinBox;
    height->setObjectName(name);
    height->setRange(Lowest - 1, Highest);
    height->setSpecialValueText(tr("By font"));
    form->addRow(label, height);
    connect(height, &QSpinBox::valueChanged, this, [this, &option](int value) {
        if (fShowing)
            return;
        option = value < Lowest ? 0 : value;
        Q_EMIT Changed();
    });
    fShow.emplace_back([height, &option] { height->setValue(option); });
}

void TViewerOptions::AddSlider(
    QFormLayout* form, const char* name, const QString& label, int lowest, int highest, int unit, int& option)
{
    auto* slider = new QSlider(Qt::Horizontal);
    slider->setObjectName(name);
    slider->setRange(lowest, highest);
    slider->setPageStep(std::max(1, (highest - lowest) / 10));
    auto* value = new QLabel;
    value->setMinimumWidth(value->fontMetrics().horizontalAdvance("000"));
    auto* row = new QHBoxLayout;
    row->addWidget(slider, 1);
    row->addWidget(value);
    form->addRow(label, row);
    connect(slider, &QSlider::valueChanged, this, [this, &option, value, unit](int position) {
        value->setText(QString::number(position * unit));
        if (fShowing)
            return;
        option = position;
        Q_EMIT Changed();
    });
    fShow.emplace_back([slider, value, unit, &option] {
        slider->setValue(option);
        value->setText(QString::number(option * unit));
    });
}

void TViewerOptions::AddColor(QFormLayout* form, const char* name, const QString& label, TColorOption& option)
{
    auto* button = new QPushButton;
    button->setObjectName(name);
    form->addRow(label, button);
    const auto colorOf = [](TColorOption color) {
        const int32_t value = IEResolveColor(color.Color == clDefault ? clWindowText : color.Color);
        return QColor(value & 0xff, value >> 8 & 0xff, value >> 16 & 0xff);
    };
    const auto show = [button, &option, colorOf] {
        QPixmap sample(48, 16);
        sample.fill(colorOf(option));
        button->setIcon(sample);
        button->setIconSize(sample.size());
        const bool ofDesktop = option.Color == clDefault || uint32_t(option.Color) >= 0xff000000u;
        button->setText(ofDesktop ? tr("Desktop's color") : colorOf(option).name());
    };
    connect(button, &QPushButton::clicked, this, [this, &option, colorOf, show, label] {
        const QColor chosen = QColorDialog::getColor(colorOf(option), this, label);
        if (!chosen.isValid())
            return;
        option.Color = chosen.red() | chosen.green() << 8 | chosen.blue() << 16;
        show();
        Q_EMIT Changed();
    });
    fShow.emplace_back(show);
}
