// Whose idea is it, what the program does now? What somebody has just asked for answers with a dialog; what comes by
// itself stands in the bar (WorkBar.h).
#pragma once

#include <QScopedValueRollback>

class TOccasion
{
public:
    enum TKind : uint8_t { Command, News }; // a key, a click and what it chose; what work and other programs tell

    explicit TOccasion(TKind kind)
        : fKind(Current, kind)
    {
        fCommands += kind == Command;
    }

    static void HasWaited() { Current = News; } // so long that the person may have turned to something else
    [[nodiscard]] static bool IsCommand() { return Current == Command; }
    [[nodiscard]] static int CommandsSoFar() { return fCommands; } // changes with each key and click

private:
    // Events of other threads, as the sound's, come to the application, too.
    static inline thread_local TKind Current = News;
    static inline thread_local int fCommands = 0;

    const QScopedValueRollback<TKind> fKind;
};
