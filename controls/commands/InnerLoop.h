// Whoever waits for an answer or for work handles events meanwhile, inside whatever called it. So it is called from the
// program's own event loop, before anything has changed, and nothing ends the program until it has returned.
#pragma once

#include <QScopedValueRollback>

#include <concepts>
#include <functional>

class QDialog;
class QEvent;

class TInnerLoop
{
public:
    enum TKind : uint8_t { Work, Question };

    // `stop` is for work that the end of the program may cut short. Questions belong to the window's thread: what must
    // be asked is asked before work begins beside it. The test build ends where it isn't.
    explicit TInnerLoop(TKind kind = Work, std::function<void()> stop = {});
    ~TInnerLoop();
    TInnerLoop(const TInnerLoop&) = delete;
    TInnerLoop& operator=(const TInnerLoop&) = delete;

    static bool IsOpen();
    // Stops the work that stands above all questions, and closes the dialog that is open now, as without an answer.
    // What can't end at once is left alone until the next call. False: the user was asked and wants to go on.
    static bool EndInnermost();

    // Kept by the application while it handles the event. The test build ends where a loop is opened beneath a
    // socket's event or a close, whose objects may be gone afterwards.
    [[nodiscard]] static QScopedValueRollback<bool> Handling(const QEvent& event);

private:
    const TKind fKind;
    const std::function<void()> fStop;
    TInnerLoop* const fOuter;
};

// Lives in a close that may ask, since it has changed nothing yet. Other starts of the program wait for the answer.
class TAskingClose
{
public:
    TAskingClose();

    static bool IsOpen();

private:
    const QScopedValueRollback<bool> fMustReturn, fIsOpen;
};

// All dialogs and menus are opened through these.
template <std::invocable TOpen> auto WaitForAnswer(TOpen open)
{
    const TInnerLoop loop(TInnerLoop::Question);
    return open();
}
int WaitForAnswer(QDialog& dialog);
inline int WaitForAnswer(QDialog&& dialog)
{
    return WaitForAnswer(dialog);
}
