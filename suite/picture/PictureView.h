// A view that shows a file: it follows the file when that changes, keeps the turns that the user gave the picture, and
// says in its middle why it shows nothing. The file is never written.
// A picture that is decoded within a Moment stands when Load returns; a slower one comes later, and the window can be
// used meanwhile.
#pragma once

#include "controls/files/disk/FolderWatch.h"
#include "controls/imageview/ImageView.h"
#include "platform/BackgroundWork.h"
#include "platform/FileId.h"
#include "suite/picture/PictureOptions.h"

#include <QTimer>

#include <deque>

class QElapsedTimer;
struct TFileMove;
class TZoomCommands;

class TPictureView : public TZidarUdView
{
    Q_OBJECT
public:
    explicit TPictureView(const TPictureOptions& options, QWidget* parent = nullptr); // which it follows

    const TPictureOptions& Options() const { return fOptions; }
    TZoomCommands& ZoomCommands() { return *fZoom; }

    // Loads and fits the picture; turns, zoom and place stay when it is the file shown already. False: it is still on
    // its way, or Error tells why, and the view shows what could be read.
    bool Load(TPictureWish wish);
    bool IsLoading() const { return fIsLoading; }
    // At once, or later in the order of asking; never when something else is shown before that.
    void WhenLoaded(std::function<void()> then);
    static int Moment; // milliseconds
    void ShowSameAs(TPictureView& other); // without decoding it again
    int Frame() const { return fWish.Frame; }
    void ShowFrame(int number, const TIEBitmap& frame, const QString& error = {}); // another one of the file shown
    void ShowNothing(const QString& note = {});
    void FollowFile(); // loads it again when that has changed; happens by itself where the system tells
    void ReadAgain(); // after a change of how pictures are read; its options see to that themselves

    QString Path() const { return fWish.Path; }
    const TFileStamp& Stamp() const { return fStamp; } // of the file when it was read
    TFile File() const { return { Path(), fId, fStamp.Time / 1'000'000 }; }
    QString Error() const { return fError; }
    double Seconds() const { return fSeconds; } // that the last load or turn took

    QSize AsSeen(QSize stored); // turned as the picture is
    bool HasPicture() const { return !IsEmpty() || IsLoading(); } // also one that is on its way, or still turning
    void RotateCW() { Rotate(3); }
    void RotateCCW() { Rotate(1); }
    void RotatebyEXIFOrientation(); // without the turns that were made here
    bool IgnoresOrientation(); // shown as it is stored, though the camera says how it is to be turned

    std::function<void()> OnFit; // how a picture is fitted; absent: as TZoomCommands::FitZoom does
    void FitPicture();

Q_SIGNALS:
    void PictureChanged(); // loaded, turned or gone

private:
    void TellReaders();
    void Read();
    void ReadNew(); // where its name has another file or version now
    void ShowLoading();
    void StopReading();
    void GiveUpWithVolume();
    void Rotate(int quarters);
    void Turn(const TPictureWish& turned, const QTransform& moved, std::function<void(TIEBitmap& bitmap)> turn);
    struct TTurning;
    void EndTurn(TTurning& turning);
    void Changed(const QElapsedTimer& clock);
    void WatchFolder();
    void FollowMoves(const QList<TFileMove>& moves);
    void PaintNote(QPainter& painter) const;

    const TPictureOptions& fOptions;
    TZoomCommands* fZoom;
    TPictureWish fWish;
    QByteArray fLook; // of the file whose picture was turned here
    TFileStamp fStamp;
    TFileId fId; // of what is seen; while nothing is, of what is to be
    TFolderWatch fWatch;
    QString fWatched;
    QString fNote, fError;
    double fSeconds = 0;
    TBackgroundWork fReading, fLooking;
    QTimer fAsksVolume;
    bool fIsLoading = false; // and has nothing to show yet
    std::deque<std::function<void()>> fWhenLoaded;
};
