// What has happened to a picture since it was read. Whoever writes a file holds what it says of the picture against it.
#pragma once

#include <QRectF>
#include <QSize>
#include <QTransform>

#include <optional>

struct TIEPictureChange
{
    bool Pixels = false; // colours or transparency of any, or some are gone
    bool IsTurned = false; // or mirrored: the record's orientation isn't its own any more
    bool IsAnother = false; // than the one that was read, of which the record tells
    // Where its points went, in pixels. None: nobody knows, since it was bent or covered, or is another picture.
    std::optional<QTransform> Move = QTransform();
    QTransform Turns; // and stretches since it was read or replaced, also where nobody knows the points
    QSize Before, After; // its sizes at both ends of the move; empty while it has stayed as it was
    QRectF Parts; // around those of the old picture that were changed in another way than the rest
    QRectF Left; // of the old picture, within the present one: what was cut away doesn't come back with the room for it

    bool IsNone() const { return !Pixels && !IsTurned && KeepsPlaces(); }
    bool KeepsPlaces() const; // in pixels, and shows all of them and no others
    bool ShowsTheWhole() const; // each part at the same share of its width and height
    bool ShowsAll() const; // of the old picture, be it turned or with more around it
    std::optional<QRectF> Now(const QRectF& area) const; // none when it was cut away, or nobody knows
    void ChangedPart(const QRectF& area); // of the present picture

    // Where its points went, from a picture of one size to one of another. Only a turn in quarters and a mirror image
    // leave all pixels as they were. Where another size was left before, somebody hasn't told.
    void Moved(const QTransform& move, QSize from, QSize to);
    void Replaced(); // by another picture
};

// What lies over a whole picture and is as opaque as that: less makes a double exposure, which shows both.
constexpr bool IEHidesPeople(double opacity)
{
    return opacity > 0.9;
}
