#include "controls/commands/Commands.h"

#include "controls/commands/Messages.h"
#include "controls/commands/MovedFiles.h"
#include "controls/commands/Occasion.h"

#include <QAbstractScrollArea>
#include <QActionGroup>
#include <QApplication>
#include <QKeyEvent>
#include <QMenu>
#include <QMenuBar>
#include <QPointer>
#include <QToolBar>
#include <QToolButton>
#include <QWidgetAction>

namespace {

constexpr int ToolIconSize = 22;

[[noreturn]] void Refuse(const char* why, const QByteArray& name)
{
    throw std::logic_error(why + name.toStdString());
}

// As a title: without the underlined letter, which the caption of a button may have.
QString TitleOf(const QAction& action)
{
    return QAction(action.text()).iconText();
}

void RepeatWhileDown(QToolButton& button)
{
    button.setAutoRepeat(true);
    button.setAutoRepeatDelay(500); // who clicks slowly means one step
    button.setAutoRepeatInterval(50);
}

bool HasCaption(const QToolButton& button, const QAction& action)
{
    return button.toolButtonStyle() != Qt::ToolButtonIconOnly && action.priority() != QAction::LowPriority;
}

} // namespace

TCommands::TCommands(QWidget& window)
    : fWindow(window)
{
    connect(qApp, &QApplication::focusChanged, this, &TCommands::UpdateSoon);
}

TCommands::~TCommands() = default;

void TCommands::Register(const QByteArray& name, const char* icon, const QString& hint, TRow row)
{
    QAction& action = *row.Action;
    if (!fRows.emplace(name, std::move(row)).second)
        Refuse("There is already a command named ", name);
    action.setObjectName(name);
    action.setAutoRepeat(false); // held a moment too long, Delete would go on with the neighbours
    if (*icon)
        action.setIcon(QIcon::fromTheme(icon));
    const QString text = hint.isEmpty() ? TitleOf(action) : hint;
    const QString key = action.shortcut().toString(QKeySequence::NativeText);
    action.setToolTip(key.isEmpty() || text.contains(key) ? text : QStringLiteral("%1 (%2)").arg(text, key));
    UpdateSoon();
}

QAction& TCommands::Add(TCommand command)
{
    auto* action = new QAction(command.Text, this);
    action->setShortcuts(command.Keys);
    action->setCheckable(bool(command.Checked));
    if (*command.Group) {
        QActionGroup*& group = fGroups[command.Group];
        if (!group) {
            group = new QActionGroup(this);
            group->setExclusionPolicy(QActionGroup::ExclusionPolicy::ExclusiveOptional);
        }
        group->addAction(action);
    }
    if (!command.Keys.isEmpty())
        fWindow.addAction(action);
    connect(action, &QAction::triggered, this, [this, action, enabled = command.Enabled, run = std::move(command.Run)] {
        const QPointer<TCommands> alive(this);
        const TOccasion chosen(TOccasion::Command);
        if (!action->autoRepeat()) // a step may come again at once
            MovedFiles().BeginCommand();
        if (run && (!enabled || enabled()))
            RunGuarded(&fWindow, TitleOf(*action), run);
        if (alive)
            Update();
    });
    Register(command.Name, command.Icon, command.Hint,
        { action, std::move(command.Enabled), std::move(command.Checked), std::move(command.Visible) });
    return *action;
}

void TCommands::Add(std::initializer_list<TCommand> commands)
{
    for (const TCommand& command : commands)
        Add(command);
}

QMenu& TCommands::AddMenu(const TCommandMenu& row)
{
    auto* menu = new QMenu(row.Text, &fWindow);
    Fill(*menu, row.Items);
    connect(menu, &QMenu::aboutToShow, this, &TCommands::Update);
    Register(row.Name, row.Icon, row.Hint, { menu->menuAction(), row.Enabled, {}, row.Visible });
    return *menu;
}

void TCommands::AddWidget(const QByteArray& name, QWidget& widget, TCondition enabled)
{
    auto* action = new QWidgetAction(&fWindow);
    action->setDefaultWidget(&widget);
    Register(name, "", {}, { action, std::move(enabled), {}, {} });
}

QAction& TCommands::operator[](const QByteArray& name) const
{
    const auto found = fRows.find(name);
    if (found == fRows.end())
        Refuse("There is no command named ", name);
    return *found->second.Action;
}

QMenu& TCommands::Menu(const QByteArray& name) const
{
    QMenu* menu = (*this)[name].menu();
    if (!menu)
        Refuse("There is no menu named ", name);
    return *menu;
}

void TCommands::Run(const QByteArray& name)
{
    Update();
    if (QAction& action = (*this)[name]; action.isEnabled())
        action.trigger();
}

void TCommands::Fill(QWidget& menuOrBar, const TCommandNames& names) const
{
    auto* const bar = qobject_cast<QToolBar*>(&menuOrBar);
    for (const QByteArray& name : names) {
        QAction* action = name.isEmpty() ? new QAction(&menuOrBar) : &(*this)[name];
        action->setSeparator(name.isEmpty());
        menuOrBar.addAction(action);
        if (bar && action->menu())
            Button(*bar, name).setPopupMode(QToolButton::InstantPopup);
        else if (bar && !name.isEmpty() && action->autoRepeat() && action->shortcuts().isEmpty())
            RepeatWhileDown(Button(*bar, name));
    }
}

QToolButton& TCommands::Button(QToolBar& bar, const QByteArray& name) const
{
    auto* button = qobject_cast<QToolButton*>(bar.widgetForAction(&(*this)[name]));
    if (!button)
        Refuse("The bar has no button named ", name);
    return *button;
}

void TCommands::SetPopupMenu(QWidget& widget, const QByteArray& name)
{
    const auto* area = qobject_cast<QAbstractScrollArea*>(&widget);
    const QWidget* origin = area ? area->viewport() : &widget;
    widget.setContextMenuPolicy(Qt::CustomContextMenu);
    connect(&widget, &QWidget::customContextMenuRequested, this,
        [origin, menu = &Menu(name)](QPoint point) { menu->popup(origin->mapToGlobal(point)); });
}

void TCommands::LimitKeysTo(QWidget& widget, const TCommandNames& names)
{
    for (const QByteArray& name : names) {
        QAction& action = (*this)[name];
        fWindow.removeAction(&action);
        action.setShortcutContext(Qt::WidgetShortcut);
        widget.addAction(&action);
    }
}

void TCommands::RepeatWhileHeld(const TCommandNames& names)
{
    for (const QByteArray& name : names)
        (*this)[name].setAutoRepeat(true);
}

void TCommands::Update()
{
    fUpdatePlanned = false;
    for (const auto& [name, row] : fRows) {
        if (row.Visible)
            row.Action->setVisible(row.Visible());
        if (row.Enabled)
            row.Action->setEnabled(row.Enabled());
        if (row.Checked)
            row.Action->setChecked(row.Checked());
    }
    MakeReachable();
}

// Without a mouse: captions show their letters, and Tab goes to the buttons whose commands stand in no menu.
void TCommands::MakeReachable()
{
    for (const auto& [name, row] : fRows) {
        const QObjectList places = row.Action->associatedObjects();
        const bool inMenu = std::ranges::any_of(
            places, [](QObject* place) { return qobject_cast<QMenu*>(place) || qobject_cast<QMenuBar*>(place); });
        for (QObject* place : places) {
            auto* button = qobject_cast<QToolButton*>(place);
            if (!button)
                continue;
            const bool inBar = qobject_cast<QToolBar*>(button->parentWidget()); // else it stands among fields
            button->setFocusPolicy(inMenu && inBar ? Qt::NoFocus : Qt::TabFocus);
            if (HasCaption(*button, *row.Action) && row.Action->text().contains(u'&'))
                row.Action->setIconText(row.Action->text());
        }
    }
}

void TCommands::UpdateSoon()
{
    if (std::exchange(fUpdatePlanned, true))
        return;
    QMetaObject::invokeMethod(
        this,
        [this] {
            if (fUpdatePlanned)
                Update();
        },
        Qt::QueuedConnection);
}

bool IsForText(const QKeyEvent& key)
{
    const bool isFunction = key.key() >= Qt::Key_F1 && key.key() <= Qt::Key_F35 && key.key() != Qt::Key_F2; // edits
    return !isFunction && !(key.modifiers() & Qt::AltModifier)
        && !key.modifiers().testFlags(Qt::ControlModifier | Qt::ShiftModifier);
}

QToolBar* MakeToolBar(const char* name, const QString& title)
{
    auto* bar = new QToolBar;
    bar->setObjectName(name);
    bar->setAccessibleName(title);
    bar->setIconSize({ ToolIconSize, ToolIconSize });
    bar->setMovable(false);
    bar->setContextMenuPolicy(Qt::PreventContextMenu);
    return bar;
}
