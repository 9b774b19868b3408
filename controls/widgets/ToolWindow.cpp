#include "controls/widgets/ToolWindow.h"

#include <QGuiApplication>
#include <QKeyEvent>
#include <QMainWindow>

TToolWindow::TToolWindow(QMainWindow& owner, const QString& caption)
    : QDockWidget(caption, &owner)
    , fOwner(owner)
{
    setAttribute(Qt::WA_ShowWithoutActivating);
    hide();
}

void TToolWindow::Show(bool dockable, Qt::DockWidgetArea side)
{
    fFocusedBefore = fOwner.focusWidget();
    setAllowedAreas(dockable ? Qt::LeftDockWidgetArea | Qt::RightDockWidgetArea : Qt::NoDockWidgetArea);
    const std::unique_ptr<QWidget> former(titleBarWidget());
    setTitleBarWidget(dockable ? nullptr : new QWidget); // the desktop's own title bar is enough
    if (dockable)
        Dock(side);
    else
        Float(side);
}

void TToolWindow::Dock(Qt::DockWidgetArea side)
{
    if (isWindow())
        destroy(); // the desktop's window, which would still answer for close(), and close nothing
    if (fOwner.dockWidgetArea(this) == Qt::NoDockWidgetArea)
        fOwner.addDockWidget(side, this);
    setFloating(false);
    show();
    const TToolWindow* other = Neighbour();
    fOwner.resizeDocks({ this }, { std::max(DockWidth, other ? other->width() : 0) }, Qt::Horizontal);
}

TToolWindow* TToolWindow::Neighbour()
{
    for (TToolWindow* other : fOwner.findChildren<TToolWindow*>(Qt::FindDirectChildrenOnly))
        if (other != this && other->isVisible() && !other->isFloating()
            && fOwner.dockWidgetArea(other) == fOwner.dockWidgetArea(this))
            return other;
    return nullptr;
}

TToolWindow* TToolWindow::FloatingAbove(const QWidget& owner)
{
    for (TToolWindow* tool : owner.findChildren<TToolWindow*>(Qt::FindDirectChildrenOnly))
        if (tool->isVisible() && tool->isFloating())
            return tool;
    return nullptr;
}

// Outside the owner's layout it is a plain window, which the desktop frames and moves.
void TToolWindow::Float(Qt::DockWidgetArea side)
{
    constexpr int Margin = 24;
    if (fOwner.dockWidgetArea(this) != Qt::NoDockWidgetArea)
        fOwner.removeDockWidget(this);
    setFloating(true);
    setWindowFlags(Qt::Tool);
    if (std::exchange(fSide, side) == side && QGuiApplication::screenAt(fPlace.center())) {
        resize(fPlace.size());
        move(fPlace.topLeft());
    } else {
        const QRect around = fOwner.geometry().adjusted(Margin, 3 * Margin, -Margin, -Margin);
        const QSize size = sizeHint().boundedTo(around.size()).expandedTo(minimumSizeHint());
        setGeometry(
            { QPoint(side == Qt::LeftDockWidgetArea ? around.left() : around.right() - size.width(), around.top()),
                size });
    }
    show();
    raise();
}

void TToolWindow::closeEvent(QCloseEvent* event)
{
    if (isFloating())
        fPlace = { pos(), size() };
    TToolWindow* other = isFloating() ? nullptr : Neighbour();
    if (!isFloating() && !other)
        DockWidth = width();
    QDockWidget::closeEvent(event);
    if (fFocusedBefore && isAncestorOf(fOwner.focusWidget())) // else the keys go to whatever comes next
        (fFocusedBefore->isVisible() ? fFocusedBefore.data() : fOwner.centralWidget())->setFocus();
    hide();
    if (other)
        fOwner.resizeDocks({ other }, { other->DockWidth }, Qt::Horizontal);
    Q_EMIT Closed();
}

// Esc here is no command of the owner.
bool TToolWindow::event(QEvent* event)
{
    if (event->type() != QEvent::ShortcutOverride || static_cast<QKeyEvent*>(event)->key() != Qt::Key_Escape
        || !isFloating())
        return QDockWidget::event(event);
    event->accept();
    return true;
}

void TToolWindow::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Escape && isFloating())
        close();
    else
        QDockWidget::keyPressEvent(event);
}
