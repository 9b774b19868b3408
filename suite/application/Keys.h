// What Enter does on a focused button, a letter in an open menu, and a key that is held.
#pragma once

#include <QKeyEvent>

#include <memory>

bool HandleOrdinaryKey(QObject& receiver, const QKeyEvent& event); // true: it was for us

// An X server repeats a held key by letting it go and pressing it again at the same time. A busy program often reads
// only the half of that, and then Qt takes it for another press.
class THeldKey
{
public:
    std::unique_ptr<QKeyEvent> Marked(const QEvent& event); // the same, where it repeats and doesn't say so
    bool IsDone(const QObject& receiver, const QEvent& event) const; // a shortcut that runs once a press, and has run

private:
    int fKey = 0;
    quint64 fReleased = 0; // milliseconds
    bool fRepeats = false;
};
