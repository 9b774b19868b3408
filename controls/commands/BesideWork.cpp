#include "controls/commands/BesideWork.h"

#include "controls/commands/Commands.h"
#include "controls/commands/InnerLoop.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDialog>
#include <QLabel>
#include <QMouseEvent>
#include <QPointer>
#include <QPushButton>
#include <QTimer>
#include <QVBoxLayout>

#include <algorithm>
#include <functional>
#include <optional>
#include <set>
#include <vector>

namespace {

constexpr char MayBeCovered[] = "MayBeCovered";

bool HasRoom(const QWidget* window, const QWidget& dialog)
{
    const QSize size = dialog.sizeHint().expandedTo(dialog.minimumSize());
    return window && window->isVisible() && window->size().expandedTo(size) == window->size();
}

// The one in use, or else the owner
QWidget* WindowFor(const QWidget& dialog, QWidget* owner, bool speaks)
{
    const bool mayGoAlong = (speaks || !owner->isVisible()) && !IsDialogOpen();
    QWidget* const active = mayGoAlong ? QApplication::activeWindow() : nullptr;
    return HasRoom(active, dialog) ? active : owner;
}

// Stays where a panel was for as long as somebody clicks on: that isn't meant for what lies beneath.
class TShield : public QWidget
{
public:
    explicit TShield(const QWidget& panel)
        : QWidget(panel.parentWidget())
    {
        setAttribute(Qt::WA_NoMousePropagation);
        setGeometry(panel.geometry());
        connect(&fEnd, &QTimer::timeout, this, &QObject::deleteLater);
        fEnd.start(Moment);
    }

protected:
    void mousePressEvent(QMouseEvent*) override { fEnd.start(Moment); }

private:
    static constexpr int Moment = 500; // milliseconds

    QTimer fEnd;
};

// Where the keys are while a panel stands in a window, and where they belong afterwards.
class TKeysBeside
{
public:
    explicit TKeysBeside(QWidget& panel)
        : fPanel(panel)
    { }

    bool AreHere() const { return fAreHere; }

    // Enter means the default button only then, also where the window is a dialog.
    void SetHere(bool on)
    {
        fAreHere = on;
        for (QPushButton* button : fPanel.findChildren<QPushButton*>())
            fDefault = button->isDefault() ? button : fDefault;
        if (fDefault)
            fDefault->setDefault(on);
    }

    // A click on the panel makes its window the active one, though the person may be typing in another.
    void Note(bool isWindowActivated)
    {
        QWidget* const focused = QApplication::focusWidget();
        if (!focused)
            return;
        const QWidget* const window = fPanel.window();
        if (fAreHere && fWork && fWork->window() == window && focused->window() != window)
            fWork->setFocus(); // for whoever comes back
        SetHere(fPanel.isAncestorOf(focused));
        const bool isClicked = isWindowActivated && focused->window() == window
            && fPanel.rect().contains(fPanel.mapFromGlobal(QCursor::pos()));
        if (fAreHere || isClicked)
            return;
        fWork = focused;
        fWindowOfWork = focused->window();
    }

    void GiveBack() const
    {
        if (fWindowOfWork && fWindowOfWork->isVisible() && !fWindowOfWork->isActiveWindow())
            fWindowOfWork->activateWindow();
        if (fWork)
            fWork->setFocus();
    }

private:
    QWidget& fPanel;
    QPointer<QWidget> fWork = QApplication::focusWidget(); // which has them otherwise
    QPointer<QWidget> fWindowOfWork = QApplication::activeWindow(); // may stay longer
    QPushButton* fDefault = nullptr;
    bool fAreHere = false;
};

// The dialog's frame. It goes when that is deleted, never before: what follows work may ask something inside it.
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
        for (QPushButton* button : dialog.findChildren<QPushButton*>())
            button->setAutoDefault(false);
        connect(&dialog, &QObject::destroyed, this, &QObject::deleteLater);
        connect(fOwner, &QObject::destroyed, this, &QObject::deleteLater);
        qApp->installEventFilter(this);
    }

    static TPanel* Of(const QDialog& dialog) { return dynamic_cast<TPanel*>(dialog.parentWidget()); }

    bool HasKeys() const { return fKeys.AreHere(); }

    void Open(QWidget& window)
    {
        setParent(&window);
        fDialog->show();
        show();
        raise();
        Place();
        fKeys.SetHere(false);
        if (&window != fOwner && !HasRoom(&window, *fDialog)) // a message breaks its lines only now
            Open(*fOwner);
    }

protected:
    // Who types here doesn't mean the window's commands.
    bool event(QEvent* event) override
    {
        const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride;
        if (!isKey || !IsForText(*static_cast<QKeyEvent*>(event)))
            return QFrame::event(event);
        event->accept();
        return true;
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
        if (!widget || !IsOpen())
            return false;
        if (type == QEvent::Hide && widget == fDialog && fDialog->isHidden())
            Close();
        else if (type == QEvent::Resize && widget == parentWidget())
            Place();
        else if ((type == QEvent::Hide && widget == parentWidget())
            || (type == QEvent::WindowActivate && widget->isWindow() && !IsDialogOpen()))
            QMetaObject::invokeMethod(this, &TPanel::FollowPerson, Qt::QueuedConnection); // the owner may be ending
        else if ((type == QEvent::KeyPress || type == QEvent::FocusIn) && !fDialog->isHidden())
            fKeys.Note(
                type == QEvent::FocusIn && static_cast<QFocusEvent*>(event)->reason() == Qt::ActiveWindowFocusReason);
        else if (type == QEvent::MouseButtonRelease && isAncestorOf(widget))
            EndClick(qobject_cast<QLabel*>(widget));
        return false;
    }

private:
    bool IsOpen() const { return fDialog && fOwner && !isHidden(); }

    void FollowPerson()
    {
        if (!IsOpen())
            return;
        if (QWidget* const window = WindowFor(*fDialog, fOwner, fSpeaks); window != parentWidget())
            Open(*window);
    }

    void EndClick(QLabel* text) const
    {
        if (text && text->hasSelectedText())
            text->setFocus(); // to copy it
        else
            fKeys.GiveBack();
    }

    void Close()
    {
        (new TShield(*this))->show();
        if (fKeys.AreHere())
            fKeys.GiveBack();
        hide();
    }

    void Place()
    {
        const QPoint most(parentWidget()->width() - width(), parentWidget()->height() - height());
        const QPoint place = fPlace.value_or(PlaceToStandIn());
        move(std::min(std::max(place.x(), 0), most.x()), std::min(std::max(place.y(), 0), most.y()));
    }

    // The first free place from the pane's lower right corner up, then further left; the same from that of the window.
    // Where none is left, it lies on the others.
    QPoint PlaceToStandIn() const
    {
        constexpr QPoint Edge(16, 40); // above a status bar
        constexpr int Gap = 8;
        const QWidget& window = *parentWidget();
        QRect room = window.rect();
        for (const QWidget* pane : window.findChildren<QWidget*>())
            if (pane->property(MayBeCovered).toBool() && pane->isVisible() && pane->height() > height())
                room = { pane->mapTo(&window, QPoint()), pane->size() };
        std::vector<QRect> others;
        for (const QObject* other : window.children())
            if (const auto* panel = dynamic_cast<const TPanel*>(other); panel && panel != this && panel->isVisible())
                others.push_back(panel->geometry());
        QRect place({}, size());
        for (const QPoint corner : { room.bottomRight() - Edge, window.rect().bottomRight() - Edge }) {
            std::set<int, std::greater<>> rights { corner.x() }, bottoms { corner.y() };
            for (const QRect& other : others) {
                rights.insert(std::min(corner.x(), other.left() - Gap));
                bottoms.insert(std::min(corner.y(), other.top() - Gap));
            }
            for (const int right : rights)
                for (const int bottom : bottoms) {
                    place.moveBottomRight({ right, bottom });
                    const auto isCovered = [&place](const QRect& other) { return other.intersects(place); };
                    if (window.rect().contains(place) && std::ranges::none_of(others, isCovered))
                        return place.topLeft();
                }
        }
        place.moveBottomRight(room.bottomRight() - Edge);
        return place.topLeft();
    }

    const QPointer<QWidget> fDialog;
    const QPointer<QWidget> fOwner;
    const bool fSpeaks;
    TKeysBeside fKeys { *this };
    QPoint fGrip;
    std::optional<QPoint> fPlace; // where somebody has moved it
};

} // namespace

void StandBesideWork(QDialog& dialog, bool speaks)
{
    dialog.setAttribute(Qt::WA_ShowWithoutActivating);
    QWidget* const owner = dialog.parentWidget();
    QWidget* const window = owner ? WindowFor(dialog, owner, speaks) : nullptr;
    if (HasRoom(window, dialog))
        return (new TPanel(dialog, speaks))->Open(*window);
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
