// Holds the screen saver off: through org.freedesktop.ScreenSaver, and for the desktops on X that lack it as a press of
// a key would. Nothing here waits for the desktop, which forgets the request when the program ends.
#pragma once

#include <QTimer>

#include <optional>

class TScreenSaverHold : public QObject
{
public:
    TScreenSaverHold();
    void SetHeld(bool held);

private:
    void Release();

    bool fHeld = false, fAsking = false;
    std::optional<uint> fCookie;
    QTimer fStayAwake;
};
