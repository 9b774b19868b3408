#include "controls/commands/BesideWork.h"

#include "controls/commands/InnerLoop.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDialog>
#include <QLabel>
#include <QMouseEvent>
#include <QPointer>
#include <QTimer>
#include <QVBoxLayout>

#include <algorithm>
#include <functional>
#include <optional>

namespace {

constexpr char MayBeCovered[] = "MayBeCovered";

QWidget* WindowInUse(QWidget* owner, bool speaks)
{
    QWidget* const active = speaks && !IsDialogOpen() ? QApplication::activeWindow() : nullptr;
    return active && active->isVisible() ? active : owner;
}

bool HasRoom(const QWidget* window, const QDialog& dialog)
{
    return window && window->isVisible() && window->size().expandedTo(dialog.sizeHint()) == window->size();
}

class TPanel : public QFrame
{
public:
    TPanel(QDialog& dialog, bool speaks)
        : fDialog(&dialog)
        , fOwner(dialog.parentWidget())
        , fSpeaks(speaks)
    {
        setFrameStyle(StyledPanel | Raised);
        setAutoFillBackground(true);
        setAttribute(Qt::WA_NoMousePropagation);
        auto* layout = new QVBoxLayout(this);
        layout->setSizeConstraint(QLayout::SetFixedSize);
        layout->addWidget(new QLabel("<b>" + dialog.windowTitle().toHtmlEscaped() + "</b>"));
        layout->addWidget(&dialog);
        for (QAbstractButton* button : dialog.findChildren<QAbstractButton*>())
            button->setFocusPolicy(Qt::FocusPolicy(button->focusPolicy() & Qt::TabFocus));
        for (QLabel* text : dialog.findChildren<QLabel*>())
            text->setFocusPolicy(Qt::NoFocus);
        connect(fOwner, &QObject::destroyed, this, &QObject::deleteLater);
        qApp->installEventFilter(this);
    }

    static TPanel* Of(const QDialog& dialog) { return dynamic_cast<TPanel*>(dialog.parentWidget()); }

    bool HasKeys() const { return fHasKeys; }

    void Open(QWidget& window)
    {
        setParent(&window);
        fDialog->show();
        show();
        raise();
        Place();
        GiveKeysBack(); // which Qt may give to a default button
    }

protected:
    // Who types here doesn't mean the window's commands.
    bool event(QEvent* event) override
    {
        const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride;
        if (!isKey || static_cast<QKeyEvent*>(event)->modifiers() & Qt::AltModifier)
            return QFrame::event(event);
        event->accept();
        return true;
    }

    void childEvent(QChildEvent* event) override
    {
        if (event->removed() && !fDialog && layout()) // deleted
            Close();
    }

    void resizeEvent(QResizeEvent*) override { Place(); }

    void mousePressEvent(QMouseEvent* event) override { fGrip = event->position().toPoint(); }

    void mouseMoveEvent(QMouseEvent* event) override
    {
        fPlace = mapToParent(event->position().toPoint() - fGrip);
        Place();
    }

    bool eventFilter(QObject* object, QEvent* event) override
    {
        auto* const widget = qobject_cast<QWidget*>(object);
        const QEvent::Type type = event->type();
        if (!widget || !fDialog)
            return false;
        if (type == QEvent::Hide && widget == fDialog && fDialog->isHidden())
            Close();
        else if (type == QEvent::Resize && widget == parentWidget())
            Place();
        else if ((type == QEvent::Hide && widget == parentWidget())
            || (type == QEvent::WindowActivate && widget->isWindow() && !IsDialogOpen()))
            FollowPerson();
        else if (type == QEvent::FocusIn && widget->window() == window()
            && !fDialog->isHidden()) { // else it takes them along
            fHasKeys = isAncestorOf(widget);
            fWork = fHasKeys ? fWork.data() : widget;
        } else if (type == QEvent::MouseButtonRelease && isAncestorOf(widget))
            KeepKeysToCopy(qobject_cast<QLabel*>(widget));
        return false;
    }

private:
    void FollowPerson()
    {
        QWidget* const window = WindowInUse(fOwner, fSpeaks);
        if (window != parentWidget() && (HasRoom(window, *fDialog) || parentWidget()->isHidden()))
            Open(*window);
    }

    static void KeepKeysToCopy(QLabel* text)
    {
        if (text && text->hasSelectedText())
            text->setFocus();
    }

    void GiveKeysBack() const
    {
        if (fHasKeys)
            (fWork ? fWork.data() : window())->setFocus();
    }

    // The next click may still be meant for it.
    void Close()
    {
        constexpr int Moment = 500; // milliseconds
        fDialog = nullptr;
        delete layout();
        setFrameShape(NoFrame);
        setAutoFillBackground(false);
        for (QWidget* child : findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
            child->hide();
        GiveKeysBack();
        QTimer::singleShot(Moment, this, &QObject::deleteLater);
    }

    void Place()
    {
        const QPoint most(parentWidget()->width() - width(), parentWidget()->height() - height());
        const QPoint place = fPlace.value_or(CornerToStandIn());
        move(std::min(std::max(place.x(), 0), most.x()), std::min(std::max(place.y(), 0), most.y()));
    }

    // The lower right one, above those that stand there already.
    QPoint CornerToStandIn() const
    {
        constexpr QPoint Edge(16, 40); // above a status bar
        constexpr int Gap = 8;
        const QWidget& window = *parentWidget();
        QRect room = window.rect();
        for (const QWidget* pane : window.findChildren<QWidget*>())
            if (pane->property(MayBeCovered).toBool() && pane->isVisible() && pane->height() > height())
                room = { pane->mapTo(&window, QPoint()), pane->size() };
        QRect place({}, size());
        place.moveBottomRight(room.bottomRight() - Edge);
        QList<const QWidget*> others;
        for (const QObject* other : window.children())
            if (const auto* panel = dynamic_cast<const TPanel*>(other); panel && panel != this && panel->fDialog)
                others += panel;
        std::ranges::sort(others, std::greater(), &QWidget::y);
        for (const QWidget* other : others)
            if (other->geometry().intersects(place))
                place.moveBottom(other->geometry().top() - Gap);
        return place.topLeft();
    }

    QPointer<QDialog> fDialog; // until it closes
    const QPointer<QWidget> fOwner;
    const bool fSpeaks;
    QPointer<QWidget> fWork = QApplication::focusWidget(); // which has the keys otherwise
    bool fHasKeys = false;
    QPoint fGrip;
    std::optional<QPoint> fPlace; // where somebody has moved it
};

} // namespace

void StandBesideWork(QDialog& dialog, bool speaks)
{
    QWidget* const window = WindowInUse(dialog.parentWidget(), speaks);
    if (HasRoom(window, dialog))
        return (new TPanel(dialog, speaks))->Open(*window);
    dialog.setAttribute(Qt::WA_ShowWithoutActivating);
    dialog.show();
}

bool IsBesideWork(const QObject& opened)
{
    return dynamic_cast<const TPanel*>(&opened);
}

bool HadKeys(const QDialog& dialog)
{
    const TPanel* const panel = TPanel::Of(dialog);
    return panel && panel->HasKeys();
}

void LetStandOn(QWidget& pane)
{
    pane.setProperty(MayBeCovered, true);
}

bool IsDialogOpen()
{
    return TInnerLoop::IsOpen() && QApplication::activeModalWidget();
}
