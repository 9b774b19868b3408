#include "suite/options/OptionsWindow.h"

#include "controls/widgets/KeepChosen.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QListWidget>
#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QStackedWidget>

namespace {

// Qt's own keeps the size that its page had while it was still empty.
struct TPageArea : QScrollArea
{
    QSize sizeHint() const override
    {
        widget()->layout()->activate();
        return widget()->sizeHint().expandedTo({ WholeWidth(), 0 });
    }
    QSize minimumSizeHint() const override // only on a small screen it scrolls to the side too
    {
        constexpr int FitsSmallScreens = 560;
        return { std::min(WholeWidth(), FitsSmallScreens), QScrollArea::minimumSizeHint().height() };
    }

private:
    int WholeWidth() const { return widget()->minimumSizeHint().width() + verticalScrollBar()->sizeHint().width(); }
};

} // namespace

QWidget* MakeScrollable(QWidget* page)
{
    auto* scroll = new TPageArea;
    scroll->setWidget(page);
    scroll->setWidgetResizable(true);
    scroll->setFrameShape(QFrame::NoFrame);
    scroll->setFocusPolicy(Qt::NoFocus); // it follows the focus of its fields
    page->setAutoFillBackground(false); // it may stand in a group, which has a shade of its own
    scroll->viewport()->setAutoFillBackground(false);
    return scroll;
}

TOptionBox::TOptionBox(const QString& title)
    : QGroupBox(title)
    , fLines(new QFormLayout(this))
{
    fLines->setFieldGrowthPolicy(QFormLayout::ExpandingFieldsGrow);
    fLines->setVerticalSpacing(4);
}

void TOptionBox::AddOption(const TOptionBase& option, QWidget* control)
{
    if (dynamic_cast<const TCheckOption*>(&option)) // it bears its caption itself
        fLines->addRow(control);
    else
        fLines->addRow(option.Caption, control);
}

QWidget& TOptionBox::AddLine(const QString& label, const std::vector<QWidget*>& controls)
{
    auto* line = new QWidget;
    auto* layout = new QHBoxLayout(line);
    layout->setContentsMargins({});
    for (QWidget* control : controls)
        layout->addWidget(control);
    if (!layout->expandingDirections().testFlag(Qt::Horizontal))
        layout->addStretch();
    if (label.isEmpty())
        fLines->addRow(line);
    else
        fLines->addRow(label, line);
    return *line;
}

TOptionsWindow::TOptionsWindow(QWidget* parent)
    : QDialog(parent)
    , fTabs(new QListWidget)
    , fPages(new QStackedWidget)
    , fButtons(new QDialogButtonBox)
{
    setWindowTitle(tr("Options"));
    fTabs->setIconSize({ 22, 22 });
    fTabs->setSpacing(1);
    KeepChosen(*fTabs);
    connect(fTabs, &QListWidget::currentRowChanged, fPages, &QStackedWidget::setCurrentIndex);
    QPushButton* close = fButtons->addButton(tr("&Close"), QDialogButtonBox::RejectRole);
    close->setObjectName("CloseButton1");
    close->setDefault(true);
    connect(close, &QPushButton::clicked, this, &QWidget::close);

    auto* upper = new QHBoxLayout;
    upper->setSpacing(12);
    upper->addWidget(fTabs);
    upper->addWidget(fPages, 1);
    auto* layout = new QVBoxLayout(this);
    layout->addLayout(upper, 1);
    layout->addWidget(fButtons);
}

QWidget& TOptionsWindow::AddPage(const QString& title, const char* icon)
{
    new QListWidgetItem(QIcon::fromTheme(icon), QString(title).replace("&&", "&"), fTabs);
    fTabs->setFixedWidth(fTabs->sizeHintForColumn(0) + 24);
    fTabs->setCurrentRow(0);
    fTabs->setHidden(fTabs->count() == 1);

    auto* page = new QWidget;
    fColumns = new QHBoxLayout(page);
    fColumns->setContentsMargins({});
    fColumns->setSpacing(12);
    AddColumn();
    fPages->addWidget(MakeScrollable(page));
    return *page;
}

void TOptionsWindow::showEvent(QShowEvent* event)
{
    QDialog::showEvent(event);
    fButtons->setFocusProxy(nullptr); // Tab would go to it from the list
    for (QWidget* button : fButtons->findChildren<QPushButton*>()) // they were made before the pages
        setTabOrder(previousInFocusChain(), button);
}

void TOptionsWindow::AddColumn()
{
    fColumn = new QVBoxLayout;
    fColumn->addStretch();
    fColumns->addLayout(fColumn, 1);
}

TOptionBox& TOptionsWindow::AddGroup(const QString& title)
{
    auto* group = new TOptionBox(title);
    fColumn->insertWidget(fColumn->count() - 1, group);
    return *group;
}

TOptionBox& TOptionsWindow::AddStyleGroup(TStyleOption& style)
{
    QComboBox* list = MakeControl(style, [this] {
        close();
        if (parentWidget())
            QMetaObject::invokeMethod(parentWidget()->window(), &QWidget::close, Qt::QueuedConnection);
    });
    TOptionBox& group = AddGroup(style.Caption);
    group.AddLine({}, { list });
    return group;
}
