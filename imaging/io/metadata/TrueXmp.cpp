#include "imaging/io/metadata/TrueXmp.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/metadata/Faces.h"
#include "imaging/io/metadata/HiddenPictures.h"
#include "imaging/io/metadata/MakersTexts.h"
#include "imaging/io/metadata/People.h"
#include "imaging/io/metadata/XmpPacket.h"
#include "imaging/io/params/IOParams.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr TXmpSpace Area = { "http://ns.adobe.com/xmp/sType/Area#", "stArea" };
constexpr TXmpSpace Dimensions = { "http://ns.adobe.com/xap/1.0/sType/Dimensions#", "stDim" };
constexpr TXmpSpace People = { "http://ns.microsoft.com/photo/1.2/t/Region#", "MPReg" };
constexpr TXmpSpace Panorama = { "http://ns.google.com/photos/1.0/panorama/", "GPano" };

constexpr TXmpName NamesOfPeople[] = { { Xmp::Regions, "Name" }, { People, "PersonDisplayName" },
    { Xmp::IptcExtension, "Name" }, { Xmp::IptcExtension, "PersonInImage" } };

// What was written in the picture, in plain words.
constexpr TXmpName TextsInPicture = { Xmp::Photoshop, "TextLayers" };

// Of data that stands behind the picture in the file that was read: films, further pictures, gain maps.
constexpr TXmpSpace BehindThePicture[] = { Xmp::Container, Xmp::GoogleCamera,
    { "http://ns.adobe.com/hdr-gain-map/1.0/", "hdrgm" } };

// Regions of other programs, as shares of width and height.
constexpr TXmpSpace OtherRegions[] = { Xmp::AcdseeRegions, { "http://ns.apple.com/faceinfo/1.0/", "apple-fi" } };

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

QSize SizeBefore(const TIEPictureChange& change, QSize size)
{
    return change.Before.isEmpty() ? size : change.Before;
}

// Of an area in the picture that was read: whether nobody can recognise any more who is there.
using THidingTest = std::function<bool(const QRectF& area)>;

class TTruth
{
public:
    TTruth(
        TXmpPacket& packet, const TIEPictureChange& change, QSize size, THidingTest isUnrecognisable, TIEPeople& people)
        : fPacket(packet)
        , fChange(change)
        , fSize(size)
        , fBefore(SizeBefore(change, size))
        , fIsUnrecognisable(std::move(isUnrecognisable))
        , fPeople(people)
    { }

    void Mend(int orientation)
    {
        for (const TXmpNode* property : fPacket.Properties())
            if (IsOneOf(*property, BehindThePicture) || (!fChange.IsNone() && HoldsPicture(*property))
                || (IsOneOf(*property, OtherRegions) && !fChange.ShowsTheWhole()))
                fPacket.Remove(*property);
        SetNumber({ Xmp::Tiff, "Orientation" }, orientation); // also where the picture was turned back to how it was
        if (fChange.IsNone())
            return;
        for (const auto& [name, isHeight] : Sizes)
            SetNumber(name, isHeight ? fSize.height() : fSize.width());
        if (fChange.Pixels)
            fPacket.Remove(TextsInPicture);
        MendRegions();
        if (fChange.KeepsPlaces())
            return;
        for (const TXmpName& name : CountedInPixels)
            fPacket.Remove(name);
        MendPanorama();
    }

    void MendRegions()
    {
        MendRegions({ Xmp::Regions, "Regions" }, [this](const TXmpNode& region) { return MoveByMiddle(region); });
        MendRegions(
            { Xmp::MicrosoftRegions, "RegionInfo" }, [this](const TXmpNode& region) { return MoveRectangle(region); });
        MendRegions(
            { Xmp::IptcExtension, "ImageRegion" }, [this](const TXmpNode& region) { return MoveByCorner(region); });
    }

private:
    void SetNumber(TXmpName name, int number)
    {
        for (const TXmpNode* property : fPacket.Properties(name))
            fPacket.SetText(*property, QString::number(number));
    }

    // `move` answers whether the region is still in the picture. Where nobody knows what became of them, all their
    // people may be.
    template <typename Move> void MendRegions(TXmpName name, const Move& move)
    {
        for (const TXmpNode* property : fPacket.Properties(name)) {
            fPacket.RemoveItems(*property, [&](const TXmpNode& region) {
                const bool isThere = move(region);
                for (const TXmpName& person : NamesOfPeople)
                    if (const TXmpNode* const found = region.Find(person))
                        for (const QString& text : found->Texts())
                            fPeople.Note(text, isThere || !fChange.Move);
                return !isThere;
            });
            for (const auto& [side, length] : { std::pair("w", fSize.width()), { "h", fSize.height() } })
                if (const TXmpNode* applied = property->Find({ Dimensions, side }))
                    fPacket.SetText(*applied, QString::number(length));
        }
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
        if (!now || fIsUnrecognisable(area))
            return {};
        return isInPixels ? now : scaled(*now, 1.0 / fSize.width(), 1.0 / fSize.height());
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
        for (const TXmpNode* corner : polygon->All(Xmp::Item))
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
    const QSize fSize, fBefore;
    const THidingTest fIsUnrecognisable;
    TIEPeople& fPeople;
};

// An area in the picture that was read.
bool IsHidden(
    const QRectF& area, const TIOParams& record, const TIEPictureChange& change, QSize size, const TIEBitmap& picture)
{
    const auto isSame = [&area](const auto& face) {
        constexpr double Rounding = 1;
        return (face.first.center() - area.center()).manhattanLength() < Rounding
            && std::abs(face.first.width() - area.width()) < Rounding;
    };
    const auto face = std::ranges::find_if(record.XMP_Faces, isSame);
    return change.Pixels && face != record.XMP_Faces.end()
        && IEIsUnrecognisable(face->second, IELookOf(area, change, size, picture), change.Parts.intersects(area));
}

constexpr size_t MostFaces = 500; // that are looked at: more are no people

} // namespace

bool IENamesFaces(const TIOParams& params)
{
    return params.XMP_Info.contains("Region") || !IEMakersFaces(params, { params.Width, params.Height }).empty();
}

void IERememberFaces(TIOParams& params, const TIEBitmap& picture)
{
    params.XMP_Faces.clear();
    if (!IENamesFaces(params))
        return;
    const QSize size(picture.Width(), picture.Height());
    const auto remember = [&](const QRectF& area) {
        if (!area.isEmpty() && params.XMP_Faces.size() < MostFaces)
            params.XMP_Faces.push_back({ area, IELookOf(area, picture.Change, size, picture) });
        return false;
    };
    std::ranges::for_each(IEMakersFaces(params, SizeBefore(picture.Change, size)), remember);
    TXmpPacket packet(params.XMP_Info);
    TIEPeople people;
    TTruth(packet, picture.Change, size, remember, people).MendRegions();
}

bool IEKeepMakersFaces(TIOParams& record, const TIEPictureChange& change, QSize size, const TIEBitmap& picture)
{
    bool areAllThere = true;
    IEForgetMakersFaces(record, SizeBefore(change, size), [&](const QRectF& face) {
        const bool isHidden = IsHidden(face, record, change, size, picture);
        areAllThere &= !isHidden;
        return isHidden || !change.KeepsPlaces();
    });
    return areAllThere;
}

QByteArray IETrueXMP(const QByteArray& packet, const TIOParams& record, const TIEPictureChange& change, QSize size,
    const TIEBitmap& picture, TIEPeople& people)
{
    if (packet.isEmpty())
        return packet;
    TXmpPacket edited(packet);
    if (!edited.IsReadable())
        return change.IsNone() || !IEHoldsPicture(QString::fromLatin1(packet)) ? packet : QByteArray();
    size_t looks = 0;
    const auto isUnrecognisable = [&](const QRectF& area) {
        return looks++ < MostFaces && IsHidden(area, record, change, size, picture);
    };
    TTruth(edited, change, size, isUnrecognisable, people).Mend(record.TIFF_Orientation);
    return edited.Result();
}
