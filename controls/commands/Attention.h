// No window comes between two keys. What opens by itself, and not because a person has just asked for it, waits until
// that person pauses, and then stands beside the work (BesideWork.h). What can't wait takes no key until then, and
// no click for a moment.
#pragma once

#include <QPointer>
#include <QScopedValueRollback>
#include <QWidget>

#include <functional>

// Lives while the program does something, and says whose idea that is.
class TOccasion
{
public:
    // A key or a click; what it chose; what work or other programs tell; what the program had put off; the next
    // question to somebody who has just answered one.
    enum TKind : uint8_t { Input, Command, News, Later, Next };
    explicit TOccasion(TKind kind);
    static void HasWaited(); // the person saw it, and may have turned to something else

private:
    const QScopedValueRollback<TKind> fKind;
};

bool IsPersonBusy(); // typing or clicking, or with a name half typed into a list. On any thread, as the next
int InputsSoFar(); // changes with each key and click
bool IsAskedFor(); // what opens now
bool IsInterrupting(); // it opens by itself, and now is no time for it

void NoteFocus(const QWidget* focused); // none: another program has it
bool IsPersonElsewhere(); // went to another program, and has done nothing here since

void WhenReturned(QObject& teller, std::function<void()> tell); // who called it; on the same occasion
void WhenPaused(std::function<void()> call); // from the program's own event loop, one after the other
void NextWaitsFor(QWidget& message); // until it is deleted
void PauseNow(); // runs what waits: the program is about to end

// The last window that opened by itself, until the person has seen it.
class TSurprise
{
public:
    void WindowOpens(QWidget& window);
    // A click soon after it has opened, and keys until a pause, were meant for what was there before.
    [[nodiscard]] bool Takes(const QObject& receiver, const QEvent& input);

private:
    QPointer<QWidget> fWindow;
    qint64 fEnd = 0, fPause = 0;
    quint64 fLastInput = 0, fInputBefore = 0; // by the desktop's clock
};
