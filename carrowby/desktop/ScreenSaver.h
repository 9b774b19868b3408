// Holds the screen saver off, through org.freedesktop.ScreenSaver. Nothing here waits for the desktop, which forgets
// the request when the program ends.
#pragma once

#include <QObject>

#include <optional>

class TScreenSaverHold : public QObject
{
public:
    void SetHeld(bool held);

private:
    void Release();

    bool fHeld = false, fAsking = false;
    std::optional<uint> fCookie;
};
