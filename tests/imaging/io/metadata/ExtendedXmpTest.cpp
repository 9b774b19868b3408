#include "imaging/io/metadata/ExtendedXmp.h"

#include "imaging/io/blocks/MarkerList.h"
#include "imaging/io/metadata/XmpBlock.h"
#include "imaging/io/metadata/XmpPacket.h"
#include "imaging/io/params/IOParams.h"

#include <gtest/gtest.h>

TEST(ExtendedXmp, OnlyTheLargestPropertiesLeaveThePacket)
{
    constexpr TXmpName Title = { Xmp::DublinCore, "title" }, Notes = { Xmp::DublinCore, "description" },
                       Drawing = { { "urn:drawing", "d" }, "data" }, City = { Xmp::Photoshop, "City" };
    const QByteArray notes = QByteArray("a note ").repeated(5000), drawing = QByteArray("M 1 > 2 ").repeated(20000);
    TIOParams params;
    params.SetXMP_Info(
        "<x:xmpmeta xmlns:x='adobe:ns:meta/'><r:RDF xmlns:r='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
        "<r:Description r:about='' xmlns:dc='http://purl.org/dc/elements/1.1/' xmlns:d='urn:drawing' "
        "d:data='"
        + drawing + "'><dc:title>A title</dc:title><dc:description><r:Alt><r:li>" + notes
        + "</r:li></r:Alt></dc:description></r:Description></r:RDF></x:xmpmeta>");
    TIEMarkerList markers;
    markers.AddMarker(0xE0, "JFIF");
    for (const int time : { 1, 2, 3 }) { // written, read and written again
        SCOPED_TRACE(time);
        IEJpegPutXMP(markers, params);
        ASSERT_GT(markers.Count(), 3);
        const TXmpPacket seen(IEGetXMPPayload(markers.MarkerData(1)).toByteArray());
        EXPECT_EQ(seen.Texts(Title), QStringList("A title"));
        EXPECT_EQ(seen.Texts(Notes).size(), 1);
        EXPECT_FALSE(seen.Has(Drawing));
        const int count = markers.Count();

        TIOParams read;
        ASSERT_TRUE(IEReadXMPFromBuffer(markers.MarkerData(1), read));
        IEJpegTakeExtendedXMP(markers, read);
        TXmpPacket whole(read.XMP_Info);
        EXPECT_EQ(whole.Texts(Drawing), QStringList(QString::fromLatin1(drawing).trimmed()));
        EXPECT_EQ(whole.Texts(Notes).size(), 1);
        TIEMarkerList again;
        again.Assign(markers);
        IEJpegPutXMP(again, read);
        ASSERT_EQ(again.Count(), count);
        for (int i = 0; i < count && time > 1; ++i)
            EXPECT_EQ(again.MarkerData(i), markers.MarkerData(i)) << i;
        whole.Set(City, TXmpKind::Text, { QString::number(time) });
        params.SetXMP_Info(whole.Result());
    }
}

TEST(ExtendedXmp, WhatLeavesThePacketTakesItsNamespacesAlong)
{
    constexpr TXmpName Note = { Xmp::Basic, "Note" };
    TIOParams params;
    params.SetXMP_Info(
        "<x:xmpmeta xmlns:x='adobe:ns:meta/'><r:RDF xmlns:r='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
        "<r:Description r:about='' xmlns:xmp='http://ns.adobe.com/xap/1.0/'><xmp:Note xmlns:xmpMM='urn:mm'>"
        + QByteArray("a note ").repeated(10000) + "</xmp:Note></r:Description></r:RDF></x:xmpmeta>");
    TIEMarkerList markers;
    IEJpegPutXMP(markers, params);
    TIOParams read;
    ASSERT_TRUE(IEReadXMPFromBuffer(markers.MarkerData(0), read));
    IEJpegTakeExtendedXMP(markers, read);
    EXPECT_TRUE(TXmpPacket(read.XMP_Info).Has(Note));
}

TEST(ExtendedXmp, NothingIsLostWhereMoreThanPropertiesIsLong)
{
    TIOParams params;
    params.SetXMP_Info("<x:xmpmeta xmlns:x='adobe:ns:meta/'><!--" + QByteArray(90'000, '-').replace("--", "- ")
        + "--><r:RDF xmlns:r='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><r:Description r:about='' "
          "xmlns:xmp='http://ns.adobe.com/xap/1.0/'><xmp:Rating>4</xmp:Rating></r:Description></r:RDF></x:xmpmeta>");
    TIEMarkerList markers;
    IEJpegPutXMP(markers, params);
    TIOParams read;
    ASSERT_TRUE(IEReadXMPFromBuffer(markers.MarkerData(0), read));
    IEJpegTakeExtendedXMP(markers, read);
    EXPECT_EQ(read.XMP_Info, params.XMP_Info);
}
