#include "controls/commands/Attention.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QDeadlineTimer>
#include <QInputEvent>
#include <QTimer>
#include <QWindow>

#include <atomic>
#include <deque>

namespace {

// Milliseconds. Who types or clicks on does it again in a Pause; a window that is put off for longer than AtOnce is a
// surprise; before a Reaction nobody answers one.
constexpr qint64 Pause = 500, AtOnce = 300, Reaction = 250;

std::atomic<qint64> LastInput = -Pause;
std::atomic<int> Inputs = 0;
std::atomic<bool> IsInCell = false;
int InputsWhenLeft = -1;
qint64 LastWish = 0; // an input or a command
TOccasion::TKind Current = TOccasion::Later; // what is being done

std::deque<std::function<void()>> Waiting;
bool IsTelling = false;
QPointer<QWidget> Told; // and not closed yet

qint64 Time()
{
    return QDeadlineTimer::current().deadline();
}

void TellFirst()
{
    const QScopedValueRollback telling(IsTelling, true);
    const std::function<void()> call = std::move(Waiting.front());
    Waiting.pop_front();
    call();
}

void TellInPause()
{
    constexpr int LookAgain = 50; // milliseconds
    if (Waiting.empty() || Told)
        return;
    QTimer::singleShot(LookAgain, qApp, TellInPause);
    const TOccasion news(TOccasion::News);
    if (!IsTelling && !IsPersonBusy())
        TellFirst();
}

} // namespace

TOccasion::TOccasion(TKind kind)
    : fKind(Current, kind)
{
    if (kind == Input || kind == Command)
        LastWish = Time();
    if (kind == Input) {
        LastInput = LastWish;
        ++Inputs;
    }
}

void TOccasion::HasWaited()
{
    Current = News;
}

bool IsPersonBusy()
{
    return IsInCell || Time() - LastInput < Pause;
}

// A list takes what has been typed so far when its editor loses the focus.
void NoteFocus(const QWidget* focused)
{
    const QWidget* const parent = focused ? focused->parentWidget() : nullptr;
    IsInCell = parent && focused->testAttribute(Qt::WA_InputMethodEnabled)
        && qobject_cast<const QAbstractItemView*>(parent->parentWidget());
    if (!focused)
        InputsWhenLeft = Inputs;
}

bool IsPersonElsewhere()
{
    return !QApplication::activeWindow() && InputsWhenLeft == Inputs;
}

int InputsSoFar()
{
    return Inputs;
}

bool IsAskedFor()
{
    if (Current == TOccasion::Later)
        return Time() - LastWish < AtOnce;
    return Current != TOccasion::News; // however slow the machine is
}

bool IsInterrupting()
{
    return !IsAskedFor() && (IsPersonBusy() || Told);
}

void WhenReturned(QObject& teller, std::function<void()> tell)
{
    const auto run = [kind = IsAskedFor() ? TOccasion::Command : TOccasion::News, tell = std::move(tell)] {
        const TOccasion occasion(kind);
        tell();
    };
    QMetaObject::invokeMethod(&teller, run, Qt::QueuedConnection);
}

void WhenPaused(std::function<void()> call)
{
    Waiting.push_back(std::move(call));
    if (Waiting.size() == 1)
        QTimer::singleShot(0, qApp, TellInPause);
}

void NextWaitsFor(QWidget& message)
{
    Told = &message;
    QObject::connect(&message, &QObject::destroyed, qApp, TellInPause, Qt::QueuedConnection);
}

void PauseNow()
{
    const TOccasion asked(TOccasion::Command); // else it would wait for the pause that doesn't come
    while (!Waiting.empty())
        TellFirst();
}

void TSurprise::WindowOpens(QWidget& window)
{
    const bool isNext = Current == TOccasion::Next;
    if (IsAskedFor() && !isNext)
        return;
    fWindow = &window;
    fInputBefore = fLastInput;
    fPause = isNext || !window.isWindow() ? 0 : Pause; // panels don't get what somebody types
    fEnd = std::max(Time() + Reaction, LastInput + fPause);
}

bool TSurprise::Takes(const QObject& receiver, const QEvent& input)
{
    if (input.isInputEvent())
        fLastInput = static_cast<const QInputEvent&>(input).timestamp();
    const auto* widget = qobject_cast<const QWidget*>(&receiver);
    if (!fWindow
        || (widget ? widget != fWindow && !fWindow->isAncestorOf(widget) : &receiver != fWindow->windowHandle()))
        return false;
    const qint64 now = Time();
    // On a busy machine the second half of a double click may come late.
    const bool wasQuick = fLastInput > fInputBefore && fLastInput - fInputBefore < quint64(Reaction);
    if (now >= fEnd && !wasQuick)
        fWindow = nullptr;
    else if (input.type() == QEvent::KeyPress || input.type() == QEvent::ShortcutOverride)
        fEnd = std::max(fEnd, now + fPause);
    return fWindow;
}
