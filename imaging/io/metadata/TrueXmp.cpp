#include "imaging/io/metadata/TrueXmp.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/metadata/HiddenPictures.h"
#include "imaging/io/metadata/XmpPacket.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr TXmpSpace Area = { "http://ns.adobe.com/xmp/sType/Area#", "stArea" };
constexpr TXmpSpace Dimensions = { "http://ns.adobe.com/xap/1.0/sType/Dimensions#", "stDim" };
constexpr TXmpSpace People = { "http://ns.microsoft.com/photo/1.2/t/Region#", "MPReg" };
constexpr TXmpSpace Panorama = { "http://ns.google.com/photos/1.0/panorama/", "GPano" };
constexpr TXmpName Item = { Xmp::Rdf, "li" };

// Of data that stands behind the picture in the file that was read: films, further pictures, gain maps.
constexpr TXmpSpace BehindThePicture[] = { { "http://ns.google.com/photos/1.0/container/", "Container" },
    { "http://ns.google.com/photos/1.0/camera/", "GCamera" }, { "http://ns.adobe.com/hdr-gain-map/1.0/", "hdrgm" } };

// Regions of other programs, as shares of width and height.
constexpr TXmpSpace OtherRegions[] = { { "http://ns.acdsee.com/regions/", "acdsee-rs" },
    { "http://ns.apple.com/faceinfo/1.0/", "apple-fi" } };

constexpr std::pair<TXmpName, bool> Sizes[] = { { { Xmp::Tiff, "ImageWidth" }, false },
    { { Xmp::Tiff, "ImageLength" }, true }, { { Xmp::Exif, "PixelXDimension" }, false },
    { { Xmp::Exif, "PixelYDimension" }, true } };

// The EXIF data have them too, where they follow the picture.
constexpr TXmpName CountedInPixels[] = { { Xmp::Exif, "SubjectArea" }, { Xmp::Exif, "SubjectLocation" },
    { Xmp::Exif, "FocalPlaneXResolution" }, { Xmp::Exif, "FocalPlaneYResolution" } };

template <size_t N> bool IsOneOf(const TXmpNode& node, const TXmpSpace (&spaces)[N])
{
    return std::ranges::any_of(spaces, [&](const TXmpSpace& space) { return node.Space == QLatin1String(space.Uri); });
}

bool HoldsPicture(const TXmpNode& node)
{
    return IEHoldsPicture(node.Text) || std::ranges::any_of(node.Children, HoldsPicture);
}

class TTruth
{
public:
    TTruth(TXmpPacket& packet, const TIEPictureChange& change, QSize size, const TIEBitmap& picture)
        : fPacket(packet)
        , fChange(change)
        , fPicture(picture)
        , fSize(size)
        , fBefore(change.Before.isEmpty() ? size : change.Before)
    { }

    void Mend(int orientation)
    {
        for (const TXmpNode* property : fPacket.Properties())
            if (IsOneOf(*property, BehindThePicture) || (!fChange.IsNone() && HoldsPicture(*property))
                || (IsOneOf(*property, OtherRegions) && !fChange.ShowsTheWhole()))
                fPacket.Remove(*property);
        if (fChange.IsNone())
            return;
        for (const auto& [name, isHeight] : Sizes)
            SetNumber(name, isHeight ? fSize.height() : fSize.width());
        SetNumber({ Xmp::Tiff, "Orientation" }, orientation);
        MendRegions({ Xmp::Regions, "Regions" }, [this](const TXmpNode& region) { return MoveByMiddle(region); });
        MendRegions({ { "http://ns.microsoft.com/photo/1.2/", "MP" }, "RegionInfo" },
            [this](const TXmpNode& region) { return MoveRectangle(region); });
        MendRegions(
            { Xmp::IptcExtension, "ImageRegion" }, [this](const TXmpNode& region) { return MoveByCorner(region); });
        MendPeople();
        if (fChange.KeepsPlaces())
            return;
        for (const TXmpName& name : CountedInPixels)
            fPacket.Remove(name);
        MendPanorama();
    }

private:
    void SetNumber(TXmpName name, int number)
    {
        for (const TXmpNode* property : fPacket.Properties(name))
            fPacket.SetText(*property, QString::number(number));
    }

    // Without any left the whole list goes.
    template <typename Test> void RemoveItems(const TXmpNode& list, const Test& isGone)
    {
        std::vector<const TXmpNode*> gone;
        const std::vector<const TXmpNode*> items = list.All(Item);
        std::ranges::copy_if(items, std::back_inserter(gone), isGone);
        if (gone.size() == items.size())
            fPacket.Remove(list);
        else
            for (const TXmpNode* item : gone)
                fPacket.Remove(*item);
    }

    // `move` answers whether the region is still in the picture.
    template <typename Move> void MendRegions(TXmpName name, const Move& move)
    {
        for (const TXmpNode* property : fPacket.Properties(name)) {
            RemoveItems(*property, [&](const TXmpNode* region) {
                const bool isThere = move(*region);
                const TXmpNode* person = region->Find({ Xmp::Regions, "Name" });
                if (!person)
                    person = region->Find({ People, "PersonDisplayName" });
                if (person)
                    (isThere ? fStillThere : fGone) += person->Text;
                return !isThere;
            });
            for (const auto& [side, length] : { std::pair("w", fSize.width()), { "h", fSize.height() } })
                if (const TXmpNode* applied = property->Find({ Dimensions, side }))
                    fPacket.SetText(*applied, QString::number(length));
        }
    }

    // Who was named without a region may be anywhere, as may all where nobody knows what became of the regions.
    void MendPeople()
    {
        if (fChange.Move)
            for (const TXmpNode* property : fPacket.Properties({ Xmp::IptcExtension, "PersonInImage" }))
                RemoveItems(*property, [this](const TXmpNode* person) {
                    return fGone.contains(person->Text) && !fStillThere.contains(person->Text);
                });
    }

    // From shares of the old picture to shares of the new one, or from pixels to pixels.
    std::optional<QRectF> Now(QRectF area, bool isInPixels) const
    {
        const auto scaled = [](const QRectF& rect, double x, double y) {
            return QRectF(rect.x() * x, rect.y() * y, rect.width() * x, rect.height() * y);
        };
        if (!isInPixels)
            area = scaled(area, fBefore.width(), fBefore.height());
        const std::optional<QRectF> now = fChange.Now(area);
        if (!now || IsBlank(*now))
            return {};
        return isInPixels ? now : scaled(*now, 1.0 / fSize.width(), 1.0 / fSize.height());
    }

    // Who was there has been cleared away or covered, of which the corners may be left.
    bool IsBlank(const QRectF& area) const
    {
        constexpr int Steps = 16;
        const double x = double(fPicture.Width()) / fSize.width(), y = double(fPicture.Height()) / fSize.height();
        const QRectF place(area.x() * x, area.y() * y, area.width() * x, area.height() * y);
        if (place.width() < Steps || place.height() < Steps)
            return false;
        const auto colorOf = [&](int step) {
            const QPointF share(0.25 + 0.5 * (step % Steps) / Steps, 0.25 + 0.5 * (step / Steps) / Steps);
            return fPicture.GetPixels(std::clamp(int(place.x() + share.x() * place.width()), 0, fPicture.Width() - 1),
                std::clamp(int(place.y() + share.y() * place.height()), 0, fPicture.Height() - 1));
        };
        for (int step = 1; step < Steps * Steps; ++step)
            if (colorOf(step) != colorOf(0))
                return false;
        return true;
    }

    // Of x, y, width, height and a circle's diameter or radius: a circle has no sides, and a point none of the lengths.
    using TNames = std::array<const char*, 5>;
    bool Move(const TXmpNode& region, TXmpSpace space, const TNames& names, bool byMiddle, bool isInPixels)
    {
        std::array<const TXmpNode*, 5> nodes;
        std::array<double, 5> numbers;
        for (size_t i = 0; i < names.size(); ++i) {
            nodes[i] = region.Find({ space, names[i] });
            numbers[i] = nodes[i] ? nodes[i]->Text.toDouble() : 0;
        }
        const auto [x, y, width, height, ofCircle] = numbers;
        const double share = byMiddle ? 0.5 : 0;
        if (!nodes[0] || !nodes[1])
            return fChange.KeepsPlaces();
        const std::optional<QRectF> now = Now({ x - share * width, y - share * height, width, height }, isInPixels);
        if (!now || fChange.KeepsPlaces())
            return now.has_value();
        const double growth = std::sqrt(std::abs(fChange.Move->determinant()));
        const double moved[] = { now->x() + share * now->width(), now->y() + share * now->height(), now->width(),
            now->height(), ofCircle * growth * (isInPixels ? 1 : double(fBefore.width()) / fSize.width()) };
        for (size_t i = 0; i < nodes.size(); ++i)
            if (nodes[i])
                fPacket.SetText(*nodes[i], Text(moved[i]));
        return true;
    }

    bool MoveByMiddle(const TXmpNode& region)
    {
        const TXmpNode* const unit = region.Find({ Area, "unit" });
        return Move(region, Area, { "x", "y", "w", "h", "d" }, true, unit && unit->Text == u"pixel");
    }

    // The corners of a polygon come one by one.
    bool MoveByCorner(const TXmpNode& region)
    {
        constexpr TNames Names = { "rbX", "rbY", "rbW", "rbH", "rbRx" };
        const TXmpNode* const unit = region.Find({ Xmp::IptcExtension, "rbUnit" });
        const TXmpNode* const polygon = region.Find({ Xmp::IptcExtension, "rbVertices" });
        const bool isInPixels = unit && unit->Text == u"pixel";
        if (!polygon)
            return Move(region, Xmp::IptcExtension, Names, false, isInPixels);
        bool isThere = false;
        for (const TXmpNode* corner : polygon->All(Item))
            if (Move(*corner, Xmp::IptcExtension, Names, false, isInPixels))
                isThere = true;
            else
                fPacket.Remove(*corner);
        return isThere;
    }

    // "0.1, 0.2, 0.3, 0.4"; without one the person is somewhere in the picture.
    bool MoveRectangle(const TXmpNode& region)
    {
        const TXmpNode* const rectangle = region.Find({ People, "Rectangle" });
        const QStringList parts = rectangle ? rectangle->Text.split(u',') : QStringList();
        if (parts.size() != 4)
            return !rectangle || fChange.KeepsPlaces();
        const std::optional<QRectF> now =
            Now({ parts[0].toDouble(), parts[1].toDouble(), parts[2].toDouble(), parts[3].toDouble() }, false);
        if (now && !fChange.KeepsPlaces())
            fPacket.SetText(*rectangle,
                QStringList { Text(now->x()), Text(now->y()), Text(now->width()), Text(now->height()) }.join(", "));
        return now.has_value();
    }

    // Where a picture lies on the whole sphere, in pixels.
    void MendPanorama()
    {
        const double x = double(fSize.width()) / fBefore.width(), y = double(fSize.height()) / fBefore.height();
        for (const TXmpNode* property : fPacket.Properties())
            if (property->Space != QLatin1String(Panorama.Uri))
                continue;
            else if (!fChange.ShowsTheWhole())
                fPacket.Remove(*property);
            else if (property->Name.endsWith(u"Pixels") || property->Name.contains(u"Interior"))
                fPacket.SetText(*property,
                    QString::number(qRound(property->Text.toDouble()
                        * (property->Name.contains(u"Width") || property->Name.contains(u"Left") ? x : y))));
    }

    static QString Text(double number) { return QString::number(number, 'g', 7); }

    TXmpPacket& fPacket;
    const TIEPictureChange& fChange;
    const TIEBitmap& fPicture;
    const QSize fSize, fBefore;
    QStringList fGone, fStillThere; // people in regions
};

} // namespace

QByteArray IETrueXMP(
    const QByteArray& packet, const TIEPictureChange& change, QSize size, int orientation, const TIEBitmap& picture)
{
    if (packet.isEmpty())
        return packet;
    TXmpPacket edited(packet);
    if (!edited.IsReadable())
        return change.IsNone() || !IEHoldsPicture(QString::fromLatin1(packet)) ? packet : QByteArray();
    TTruth(edited, change, size, picture).Mend(orientation);
    return edited.Result();
}
