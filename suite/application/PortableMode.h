// Settings that travel: a portable program keeps them beside the executables, and an installed suite's stay untouched.
// While one runs, Portable.txt lies there and makes the programs beside it portable too.
#pragma once

#include <QFile>

inline const QString PortableSwitch = QStringLiteral("/portable");

class TPortableMode
{
public:
    // Before anything reads settings. False: the user doesn't want to start without it.
    [[nodiscard]] bool Start(bool asked);
    ~TPortableMode(); // the last program leaves nothing behind but a wallpaper in use

private:
    bool HoldMarker();

    QFile fMarker; // locked by all that are portable
};
