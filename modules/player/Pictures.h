// The pictures of a video that Qt plays. Qt 6.4 takes the pixel formats that it doesn't know for ones that it does,
// shows wrong colours and reads past their end; so of all but the usual one it only tells the time, and we decode.
#pragma once

#include "modules/video/Video.h"

#include <QFile>

#include <optional>

class QVideoFrame;

class TPictures
{
public:
    explicit TPictures(const QString& path);

    bool IsPlayable() const { return fIsPlayable; } // no play list either, which could name any file or address
    void Note(const QVideoFrame& frame); // each one, shown or not
    QImage Of(const QVideoFrame& frame); // upright

private:
    QFile fFile;
    std::unique_ptr<TTimedDecoder> fDecoder; // absent: Qt's pictures are right
    std::optional<qint64> fFirstTime; // microseconds
    int fQuarters = 0; // clockwise, as the camera was held
    bool fIsPlayable = false;
};
