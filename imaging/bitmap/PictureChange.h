// What has happened to a picture since it was read. Whoever writes a file holds what it says of the picture against it.
#pragma once

#include <QRectF>
#include <QSize>
#include <QTransform>

#include <optional>

struct TIEPictureChange
{
    bool Pixels = false; // colours or transparency of any, or some are gone
    bool Places = false; // some are where no Move tells: bent, covered by another picture, or this is another one
    bool IsTurned = false; // or mirrored: the record's orientation isn't its own any more
    QSize Before; // its size when it was read; empty while nothing has moved
    QTransform Move; // from where its points were then, in pixels

    bool IsNone() const { return !Pixels && !Places && !IsTurned && Move.isIdentity(); }
    bool KeepsPlaces() const { return !Places && Move.isIdentity(); }

    // Of a picture that is `size` now:
    bool ShowsTheWhole(QSize size) const; // each part at the same share of its width and height
    // Where an area of the old picture is. Nothing when it was cut away, or nobody knows.
    std::optional<QRectF> Now(const QRectF& area, QSize size) const;

    // Where its points went, from a picture of one size to one of another. Only a turn in quarters and a mirror image
    // leave all pixels as they were.
    void Moved(const QTransform& move, QSize from, QSize to);
    void Replaced(); // it isn't the picture that was read
};
