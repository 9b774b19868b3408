// What has happened to a picture since it was read. Whoever writes a file holds what it says of the picture against it.
#pragma once

#include <QSize>
#include <QTransform>

struct TIEPictureChange
{
    bool Pixels = false; // colours or transparency of any
    bool Places = false; // some are where no Move tells: bent, covered by another picture, or this is another one
    QSize Before; // its size when it was read; empty while nothing has moved
    QTransform Move; // from where its points were then, in pixels

    bool IsNone() const { return !Pixels && !Places && Move.isIdentity() && Before.isEmpty(); }
    bool IsTurned() const; // or mirrored: the record's orientation isn't its own any more

    void Moved(const QTransform& move, QSize before); // also tells that pixels have changed
    void Replaced() { Pixels = Places = true; }
};
