#include "imaging/io/metadata/TrueXmp.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/metadata/People.h"
#include "imaging/io/params/IOParams.h"

#include <gtest/gtest.h>

namespace {

constexpr QSize Before(400, 200);

QByteArray PacketWith(const QByteArray& properties)
{
    return "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
           "<rdf:Description rdf:about='' xmlns:dc='http://purl.org/dc/elements/1.1/' "
           "xmlns:tiff='http://ns.adobe.com/tiff/1.0/' xmlns:exif='http://ns.adobe.com/exif/1.0/' "
           "xmlns:rs='http://www.metadataworkinggroup.com/schemas/regions/' "
           "xmlns:a='http://ns.adobe.com/xmp/sType/Area#' xmlns:d='http://ns.adobe.com/xap/1.0/sType/Dimensions#' "
           "xmlns:MP='http://ns.microsoft.com/photo/1.2/' xmlns:RI='http://ns.microsoft.com/photo/1.2/t/RegionInfo#' "
           "xmlns:R='http://ns.microsoft.com/photo/1.2/t/Region#' xmlns:c='http://ns.google.com/photos/1.0/camera/' "
           "xmlns:p='http://ns.google.com/photos/1.0/panorama/'>"
        + properties + "</rdf:Description></rdf:RDF></x:xmpmeta>";
}

QByteArray Face(const QByteArray& name, const QByteArray& area)
{
    return "<rdf:li><rdf:Description rs:Name='" + name + "'><rs:Area " + area
        + " a:unit='normalized'/></rdf:Description></rdf:li>";
}

QByteArray Faces(const QByteArray& size, const QByteArray& faces)
{
    return "<rs:Regions rdf:parseType='Resource'><rs:AppliedToDimensions " + size
        + " d:unit='pixel'/><rs:RegionList><rdf:Bag>" + faces + "</rdf:Bag></rs:RegionList></rs:Regions>";
}

TIEPictureChange Moved(const QTransform& move, QSize after)
{
    TIEPictureChange change;
    change.Moved(move, Before, after);
    return change;
}

QByteArray TrueXmp(const QByteArray& packet, const TIEPictureChange& change, QSize size, int orientation)
{
    TIOParams record;
    record.TIFF_Orientation = orientation;
    TIEPeople people;
    return IETrueXMP(packet, record, change, size, {}, people);
}

} // namespace

TEST(TrueXmp, FacesStayWithTheirPeople)
{
    const QByteArray title = "<dc:title>Two</dc:title>";
    const QByteArray packet = PacketWith(title
        + Faces("d:w='400' d:h='200'",
            Face("Ann", "a:x='0.25' a:y='0.5' a:w='0.1' a:h='0.2'")
                + Face("Bob", "a:x='0.75' a:y='0.5' a:w='0.1' a:h='0.2'"))
        + "<MP:RegionInfo rdf:parseType='Resource'><RI:Regions><rdf:Bag><rdf:li R:Rectangle='0.7, 0.4, 0.1, 0.2' "
          "R:PersonDisplayName='Bob'/></rdf:Bag></RI:Regions></MP:RegionInfo>");
    // Cut: the right half.
    const QByteArray right = TrueXmp(packet, Moved(QTransform::fromTranslate(-200, 0), { 200, 200 }), { 200, 200 }, 1);
    EXPECT_EQ(right,
        PacketWith(title + Faces("d:w='200' d:h='200'", Face("Bob", "a:x='0.5' a:y='0.5' a:w='0.2' a:h='0.2'"))
            + "<MP:RegionInfo rdf:parseType='Resource'><RI:Regions><rdf:Bag><rdf:li R:Rectangle='0.4, 0.4, 0.2, 0.2' "
              "R:PersonDisplayName='Bob'/></rdf:Bag></RI:Regions></MP:RegionInfo>"));
    // From the corner: the left half.
    EXPECT_EQ(TrueXmp(packet, Moved({}, { 200, 200 }), { 200, 200 }, 1),
        PacketWith(title + Faces("d:w='200' d:h='200'", Face("Ann", "a:x='0.5' a:y='0.5' a:w='0.2' a:h='0.2'"))));
    // Turned to the right.
    const QByteArray turned = TrueXmp(packet, Moved(QTransform(0, 1, -1, 0, 200, 0), { 200, 400 }), { 200, 400 }, 1);
    EXPECT_TRUE(turned.contains("a:x='0.5' a:y='0.25' a:w='0.2' a:h='0.1'")) << turned.toStdString();
    // Nobody is left, or nobody knows where.
    TIEPictureChange other;
    other.Replaced();
    for (const TIEPictureChange& change : { Moved(QTransform::fromTranslate(-10, 0), { 40, 20 }), other })
        EXPECT_EQ(TrueXmp(packet, change, { 40, 20 }, 1), PacketWith(title));
}

TEST(TrueXmp, TextsThatWereCutAwayOrCoveredCannotBeRead)
{
    const QByteArray packet = PacketWith("<P:TextLayers xmlns:P='http://ns.adobe.com/photoshop/1.0/'><rdf:Bag><rdf:li "
                                         "P:LayerName='Address' P:LayerText='Secret'/></rdf:Bag></P:TextLayers>");
    TIEPictureChange covered;
    covered.ChangedPart({ 10, 10, 20, 20 });
    for (const TIEPictureChange& change : { Moved({}, { 200, 100 }), covered })
        EXPECT_EQ(TrueXmp(packet, change, { 200, 100 }, 1), PacketWith({}));
    EXPECT_EQ(TrueXmp(packet, Moved({ -1, 0, 0, 1, 400, 0 }, Before), Before, 1), packet);
}

TEST(TrueXmp, CirclesPointsAndPolygonsAreRegionsToo)
{
    const auto packet = [](const QByteArray& circle, const QByteArray& point, const QByteArray& polygon) {
        return PacketWith(Faces("d:w='200' d:h='100'", Face("Ann", circle) + Face("Focus", point))
            + "<I:ImageRegion xmlns:I='http://iptc.org/std/Iptc4xmpExt/2008-02-29/'><rdf:Bag><rdf:li><I:rbUnit>relative"
              "</I:rbUnit><I:rbVertices><rdf:Seq>"
            + polygon + "</rdf:Seq></I:rbVertices></rdf:li></rdf:Bag></I:ImageRegion>");
    };
    const QByteArray corners = "<rdf:li I:rbX='0.2' I:rbY='0.2'/><rdf:li I:rbX='0.4' I:rbY='0.2'/>";
    const QByteArray before = packet("a:x='0.25' a:y='0.5' a:d='0.1'", "a:x='0.3' a:y='0.4'", corners);
    EXPECT_EQ(TrueXmp(before, Moved(QTransform::fromScale(0.5, 0.5), { 200, 100 }), { 200, 100 }, 1), before);
    EXPECT_EQ(TrueXmp(before, Moved({}, { 200, 100 }), { 200, 100 }, 1),
        packet("a:x='0.5' a:y='1' a:d='0.2'", "a:x='0.6' a:y='0.8'",
            "<rdf:li I:rbX='0.4' I:rbY='0.4'/><rdf:li I:rbX='0.8' I:rbY='0.4'/>"));
}

TEST(TrueXmp, SizesAndOrientationAreThoseOfThePicture)
{
    const QByteArray packet = PacketWith("<tiff:Orientation>6</tiff:Orientation><tiff:ImageWidth>400</tiff:ImageWidth>"
                                         "<exif:PixelYDimension>200</exif:PixelYDimension><p:FullPanoWidthPixels>800"
                                         "</p:FullPanoWidthPixels>");
    EXPECT_EQ(TrueXmp(packet, Moved(QTransform::fromScale(0.5, 0.5), { 200, 100 }), { 200, 100 }, 1),
        PacketWith(
            "<tiff:Orientation>1</tiff:Orientation><tiff:ImageWidth>200</tiff:ImageWidth>"
            "<exif:PixelYDimension>100</exif:PixelYDimension><p:FullPanoWidthPixels>400</p:FullPanoWidthPixels>"));
    EXPECT_EQ(TrueXmp(packet, {}, Before, 6), packet);
}

TEST(TrueXmp, WhatStoodBehindThePictureIsNoLongerPromised)
{
    EXPECT_EQ(TrueXmp(PacketWith("<c:MotionPhoto>1</c:MotionPhoto><dc:title>A</dc:title>"), {}, Before, 1),
        PacketWith("<dc:title>A</dc:title>"));
}

TEST(TrueXmp, AThumbnailGoesHoweverItIsWritten)
{
    TIEPictureChange change;
    change.Pixels = true;
    const QByteArray title = "<dc:title>" + QByteArray("Rindfleischetikettierung ").repeated(40) + "</dc:title>";
    const QByteArray lines = (QByteArray("/9j/4AAQ").repeated(9) + '\n').repeated(9);
    for (const QByteArray& thumbnail :
        { "<dc:type>" + lines + "</dc:type>", "<dc:type><rdf:li dc:source='" + lines + "'/></dc:type>" })
        EXPECT_EQ(TrueXmp(PacketWith(title + thumbnail), change, Before, 1), PacketWith(title));
}
