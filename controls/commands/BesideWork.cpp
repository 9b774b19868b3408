#include "controls/commands/BesideWork.h"

#include "controls/commands/InnerLoop.h"

#include <QApplication>
#include <QLabel>
#include <QPointer>
#include <QScreen>
#include <QTextEdit>
#include <QTimer>
#include <QWindow>

#include <algorithm>
#include <functional>
#include <optional>

namespace {

constexpr char MayBeCovered[] = "MayBeCovered";

// Where the keys of a window belong that stands beside the work.
class TBesideWork : public QObject
{
public:
    TBesideWork(QWidget& window, bool speaks)
        : QObject(&window)
        , fWindow(window)
        , fSpeaks(speaks)
        , fIsWanted(!window.testAttribute(Qt::WA_ShowWithoutActivating))
    {
        constexpr int DesktopSettles = 30; // milliseconds
        fActivated.setSingleShot(true);
        fActivated.setInterval(DesktopSettles);
        connect(&fActivated, &QTimer::timeout, this, &TBesideWork::FindOutWhy);
        window.installEventFilter(this);
        connect(qApp, &QGuiApplication::focusWindowChanged, this, &TBesideWork::KeysWent, Qt::QueuedConnection);
        All().push_back(this);
    }

    ~TBesideWork() override { All().removeOne(this); }

    static QList<TBesideWork*>& All()
    {
        static QList<TBesideWork*> all;
        return all;
    }

    static TBesideWork* Of(const QWidget& window)
    {
        const auto found = std::ranges::find(All(), &window, [](const TBesideWork* one) { return &one->fWindow; });
        return found == All().end() ? nullptr : *found;
    }

    bool IsWanted() const { return fIsWanted; }

    void Open()
    {
        fWork = WorkNow();
        if (!fWork)
            return;
        if (!fBefore)
            fBefore = fWork->windowHandle();
        fWindow.windowHandle()->installEventFilter(this); // which hears of each click
        fWindow.windowHandle()->setTransientParent(fWork->windowHandle()); // else a modal one would block it
        if (fWork != fWindow.parentWidget()) // one that shows how far work is goes without ever having had the keys
            connect(
                fWork->windowHandle(), &QWindow::visibleChanged, this, &TBesideWork::KeysWent, Qt::QueuedConnection);
        Place();
    }

    // People may work in another window than the one that the message belongs to, where Delete means something else.
    void GiveKeysBack() const
    {
        const auto isBefore = [this](const TBesideWork* one) { return one->fWindow.windowHandle() == fBefore; };
        if (fBefore && fBefore->isVisible() && !QApplication::activeModalWidget()
            && std::ranges::none_of(All(), isBefore))
            fBefore->requestActivate();
        else if (QWidget* work = WorkNow(); work && work->isVisible())
            work->activateWindow();
    }

    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::WindowDeactivate && !fWindow.isHidden()) // one that closes takes that along
            fIsWanted = fIsClicked = false;
        else if (event->type() == QEvent::MouseButtonRelease)
            fIsClicked = true;
        else if (event->type() == QEvent::WindowActivate) // soon the pointer is elsewhere
            fIsPointedAt = fWindow.frameGeometry().contains(QCursor::pos());
        if (event->type() == QEvent::WindowActivate || event->type() == QEvent::Move
            || event->type() == QEvent::MouseButtonRelease)
            fActivated.start();
        return false;
    }

private:
    // Its title takes the keys without a click that Qt tells of, and when a window closes, the desktop gives them to
    // any other.
    void FindOutWhy()
    {
        if (QApplication::activePopupWidget()) // its own menu
            return fActivated.start();
        if (!fWindow.isActiveWindow() || fIsWanted || QGuiApplication::mouseButtons() != Qt::NoButton)
            return;
        const bool isChosen = !fIsClicked && fBefore && fBefore->isVisible();
        if (isChosen && fWindow.geometry().contains(QCursor::pos())) // the click may be on its way
            return;
        fIsWanted = (isChosen && !fIsPointedAt) || IsTextSelected();
        if (!fIsWanted)
            GiveKeysBack();
    }

    // To copy it
    bool IsTextSelected() const
    {
        return std::ranges::any_of(fWindow.findChildren<QLabel*>(), &QLabel::hasSelectedText)
            || std::ranges::any_of(fWindow.findChildren<QTextEdit*>(),
                [](const QTextEdit* details) { return details->textCursor().hasSelection(); });
    }

    QWidget* WorkNow() const
    {
        QWidget* const modal = QApplication::activeModalWidget();
        return fSpeaks && modal ? modal : fWindow.parentWidget();
    }

    void KeysWent()
    {
        QWindow* const now = QGuiApplication::focusWindow();
        if (now && now != fWindow.windowHandle())
            fBefore = now;
        const QWidget* const work = WorkNow();
        if (work && work != fWork && work->isActiveWindow() && fWindow.isVisible())
            FollowPerson();
    }

    void FollowPerson()
    {
        fWindow.setAttribute(Qt::WA_ShowWithoutActivating);
        fWindow.setParent(
            fWindow.parentWidget(), fWindow.windowFlags()); // the desktop learns that with a new window only
        fWindow.show();
    }

    void Place()
    {
        const QWidget* const work =
            IsDialogOpen() ? fWindow.parentWidget() : fWork.data(); // else it covers the dialog's buttons
        QList<QRect> rooms = { work->geometry() };
        for (const QWidget* pane : work->findChildren<QWidget*>())
            if (pane->property(MayBeCovered).toBool() && pane->isVisible())
                rooms.push_front({ pane->mapToGlobal(QPoint()), pane->size() });
        std::optional<QPoint> place;
        for (qsizetype i = 0; i < rooms.size() && !place; ++i)
            place = FreePlace(rooms[i]);
        fWindow.move(place.value_or(CornerOf(rooms.first()).topLeft()));
    }

    QRect CornerOf(const QRect& room) const
    {
        constexpr QPoint Edge(24, 48); // with its frame, above a status bar
        QRect place({}, fWindow.size());
        place.moveBottomRight(room.bottomRight() - Edge);
        place.moveLeft(std::max(place.left(), fWork->screen()->availableGeometry().left()));
        return place;
    }

    // In the lower right corner, above those that stand there already.
    std::optional<QPoint> FreePlace(const QRect& room) const
    {
        constexpr int Gap = 36; // with the title
        QRect place = CornerOf(room);
        QList<const QWidget*> others;
        for (const TBesideWork* other : All())
            if (other != this && other->fWindow.isVisible())
                others += &other->fWindow;
        std::ranges::sort(others, std::greater(), &QWidget::y);
        for (const QWidget* other : others)
            if (other->geometry().intersects(place))
                place.moveBottom(other->geometry().top() - Gap);
        if (place.top() - Gap < fWork->screen()->availableGeometry().top())
            return {};
        return place.topLeft();
    }

    QWidget& fWindow;
    const bool fSpeaks;
    QPointer<QWidget> fWork;
    QPointer<QWindow> fBefore = QGuiApplication::focusWindow(); // that had the keys
    bool fIsWanted; // by the person, who has asked for it or reached it by keyboard
    bool fIsClicked = false; // since it has the keys
    bool fIsPointedAt = false; // when it got them
    QTimer fActivated;
};

} // namespace

void StandBesideWork(QWidget& window, bool speaks)
{
    TBesideWork* const one = TBesideWork::Of(window);
    (one ? one : new TBesideWork(window, speaks))->Open();
}

void GiveKeysBack(const QWidget& window)
{
    if (const TBesideWork* one = TBesideWork::Of(window))
        one->GiveKeysBack();
}

bool WantsKeys(const QWidget& window)
{
    const TBesideWork* const one = TBesideWork::Of(window);
    return one && one->IsWanted();
}

void LetStandOn(QWidget& pane)
{
    pane.setProperty(MayBeCovered, true);
}

bool IsDialogOpen()
{
    return TInnerLoop::IsOpen() && QApplication::activeModalWidget();
}
