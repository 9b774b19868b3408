#include "controls/commands/Attention.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QDeadlineTimer>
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
qint64 LastWish = 0; // an input or a command
TOccasion::TKind Current = TOccasion::Later; // what is being done

std::deque<std::function<void()>> Waiting;
bool IsTelling = false;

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
    if (Waiting.empty())
        return;
    QTimer::singleShot(LookAgain, qApp, TellInPause);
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
    Current = Later;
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
}

int InputsSoFar()
{
    return Inputs;
}

bool IsAskedFor()
{
    const bool isAtOnce = Current == TOccasion::Input || Current == TOccasion::Command; // however slow the machine is
    return isAtOnce || (Current == TOccasion::Later && Time() - LastWish < AtOnce);
}

bool IsInterrupting()
{
    return Current == TOccasion::News && IsPersonBusy();
}

void WhenPaused(std::function<void()> call)
{
    Waiting.push_back(std::move(call));
    if (Waiting.size() == 1)
        QTimer::singleShot(0, qApp, TellInPause);
}

void PauseNow()
{
    const TOccasion isNoNews(TOccasion::Later); // else it would wait for the pause that doesn't come
    while (!Waiting.empty())
        TellFirst();
}

void TSurprise::WindowOpens(QWidget& window)
{
    if (IsAskedFor())
        return;
    fWindow = &window;
    fEnd = std::max(Time() + Reaction, LastInput + Pause);
}

bool TSurprise::Takes(const QObject& receiver)
{
    const auto* widget = qobject_cast<const QWidget*>(&receiver);
    if (!fWindow || (widget ? widget->window() != fWindow : &receiver != fWindow->windowHandle()))
        return false;
    const qint64 now = Time();
    if (now < fEnd)
        fEnd = now + Pause;
    else
        fWindow = nullptr;
    return fWindow;
}
