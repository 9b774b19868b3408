// One of the windows that show the chosen picture. Its bounds are those of its frame.
#pragma once

#include "controls/commands/Commands.h"
#include "suite/picture/PictureView.h"

class TScreenForm : public QWidget
{
    Q_OBJECT
public:
    TScreenForm();
    void SetNumber(int number); // which its name and title tell

    TPictureView& Picture() { return fPicture; }
    TCommands& Commands() { return fCommands; }
    TPictureWish WishFor(const QString& path, QSize size) const { return fOptions.WishFor(path, size); }

    void Show(bool fullScreen); // in front, but the keys stay where they are. Only who comes back goes to full screen
    void LoseMonitor(); // hidden until it is shown again, on its monitor if that is back
    bool WasShown() const { return fWasShown; }
    void SetFullScreen(bool fullScreen); // on its monitor, above other windows; and back to how it was

    QRect Placement() const; // where it is, or in full screen where it goes back to
    QRect Recorded() const { return fRecorded; } // when it last went to full screen; maximised: its monitor
    void SetPlacement(QRect bounds); // a side of 0 stays as it is

Q_SIGNALS:
    void Closed();

protected:
    void closeEvent(QCloseEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void SetBounds(const QRect& bounds);
    QMargins Frame() const;

    TPictureOptions fOptions;
    TPictureView fPicture { fOptions, this };
    TCommands fCommands { *this };
    bool fWasShown = false;
    QRect fRecorded { 0, 0, 0, 0 };
    QRect fLostPlace;

    // Kept while it is full screen, or has lost its monitor
    Qt::WindowStates fState;
    QMargins fFrame;
    QRect fBefore, fAfter;
};
