// What Enter does on a focused button, a letter in an open menu and in a message, and a key that is held.
#pragma once

#include <QKeyEvent>

#include <memory>

bool HandleOrdinaryKey(QObject& receiver, const QKeyEvent& event); // true: it was for us
// Commands like Ctrl+Shift+2 on keyboards where digits need Shift: Qt finds none, or takes that for Ctrl+2.
bool IsShiftedDigit(const QKeyEvent& event); // which Qt must not take
bool HandleDigit(const QKeyEvent& event); // for a key that nobody wanted

// An X server repeats a held key by letting it go and pressing it again at the same time. A busy program often reads
// only the half of that, and then Qt takes it for another press.
class THeldKey
{
public:
    std::unique_ptr<QKeyEvent> Marked(const QEvent& event); // the same, where it repeats and doesn't say so
    // A shortcut that runs once a press, and has run; or a repetition that had to wait for the ones before it: what a
    // busy program doesn't manage mustn't go on after the key is let go.
    bool IsDone(const QObject& receiver, const QEvent& event) const;

private:
    void NoteDelay();

    int fKey = 0;
    quint64 fReleased = 0, fPressed = 0; // milliseconds
    qint64 fShortestWay = 0;
    bool fRepeats = false, fIsLate = false;
};
