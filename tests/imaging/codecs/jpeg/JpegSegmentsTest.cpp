#include "imaging/codecs/jpeg/JpegSegments.h"

#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/blocks/PhotoshopResources.h"
#include "imaging/io/libjpeg/JpegEngine.h"
#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/tiff/IfdWriter.h"
#include "platform/ByteReader.h"
#include "platform/Streams.h"

#include <QCryptographicHash>

#include <gtest/gtest.h>

namespace {

QByteArray Segment(uint8_t marker, const QByteArray& data)
{
    QByteArray segment("\xFF\0\0\0", 4);
    segment[1] = char(marker);
    IEStoreBE16(segment.data() + 2, uint16_t(data.size() + 2));
    return segment + data;
}

const QByteArray Begin("\xFF\xD8");
const QByteArray JFIF = Segment(iejmAPP0, QByteArray("JFIF\0\1\1\1\0H\0H\0\0", 14));
const QByteArray XMP = Segment(iejmAPP1, QByteArray("http://ns.adobe.com/xap/1.0/\0<x:xmpmeta/>", 41));
const QByteArray OldEXIF = Segment(iejmAPP1, QByteArray("Exif\0\0old", 9));
const QByteArray Profile = Segment(iejmAPP2, "colours");
const QByteArray Adobe = Segment(iejmAPP14, "Adobe");
// The compressed data holds a stuffed byte, a restart marker and something that looks like a segment behind its end.
const QByteArray Image = Segment(iejmDQT, "tables") + Segment(iejmSOS, "scan")
    + QByteArray("\x12\xFF\0\xFF\xD0\x34\xFF\xD9 more \xFF\xE1\xFF", 16);

QByteArray Resource(uint16_t id, const QByteArray& data)
{
    QByteArray resource("8BIM\0\0\0\0\0\0\0\0", 12);
    IEStoreBE16(resource.data() + 4, id);
    IEStoreBE32(resource.data() + 8, uint32_t(data.size()));
    return resource + data + QByteArray(data.size() % 2, '\0');
}

const QByteArray Photoshop("Photoshop 3.0\0", 14);
const QByteArray Paths = Resource(2000, "a path");
const QByteArray OldIPTC = Resource(0x0404, QByteArray("\x1C\2\x78\0\3old", 8));
const QByteArray Checksum = Resource(0x0425, "0123456789abcdef");

// Empty when the routine answers false.
template <typename Routine> QByteArray Replace(const QByteArray& file, const Routine& routine)
{
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    TIEBlockStream input(file);
    TIEMemoryStream output;
    const bool replaced = routine(input, output, progress);
    EXPECT_TRUE(replaced || output.data().isEmpty());
    return output.data();
}

QByteArray ReplaceIPTC(const QByteArray& file, const TIEIPTCInfoList& info)
{
    TIOParams params;
    params.IPTC_Info->Assign(info);
    return Replace(file, [&](QIODevice& input, QIODevice& output, TProgressRec& progress) {
        return IEJpegReplaceIPTC(input, output, params, progress);
    });
}

QByteArray ReplaceEXIF(const QByteArray& file, const TIOParams& params)
{
    return Replace(file, [&](QIODevice& input, QIODevice& output, TProgressRec& progress) {
        return IEJpegReplaceEXIF(input, output, params, progress);
    });
}

} // namespace

TEST(JpegSegments, StartAndLength)
{
    const QByteArray file = Begin + JFIF + Image;
    const QByteArray behindOthers = "1234" + file;
    TIEBlockStream stream(behindOthers);
    stream.seek(4);
    EXPECT_EQ(IEFindJpegSOI(stream), 4);
    EXPECT_EQ(IEJpegStreamLength(stream), file.size() - 8);
    EXPECT_EQ(stream.pos(), 4);
    stream.seek(0);
    EXPECT_EQ(IEFindJpegSOI(stream, false), -1);
    EXPECT_EQ(IEFindJpegSOI(stream), 4);

    const QByteArray document = QByteArray::fromHex("3842505300010000000000000003000000100000001000080003") + file;
    TIEBlockStream withPreview(document);
    EXPECT_EQ(IEFindJpegSOI(withPreview), -1);
}

TEST(JpegSegments, PlacesOfIPTC)
{
    TIEIPTCInfoList info;
    info.AddStringItem(2, 120, "new");
    const QByteArray added = Segment(iejmAPP13, info.SaveToStandardBuffer(true));

    EXPECT_EQ(ReplaceIPTC(Begin + JFIF + XMP + Image, info), Begin + JFIF + XMP + added + Image);
    EXPECT_EQ(ReplaceIPTC(Begin + JFIF + Adobe + Image, info), Begin + JFIF + added + Adobe + Image);
    EXPECT_EQ(ReplaceIPTC(Begin + Image, info), Begin + added + Image);
    const QByteArray old = Segment(iejmAPP13, Photoshop + OldIPTC);
    EXPECT_EQ(ReplaceIPTC(Begin + JFIF + old + XMP + Image, info), Begin + JFIF + added + XMP + Image);
    EXPECT_EQ(ReplaceIPTC(Begin + old + Profile + old + Image, info), Begin + added + Profile + old + Image);
    EXPECT_EQ(ReplaceIPTC(Begin + JFIF + old + Image, TIEIPTCInfoList()), Begin + JFIF + Image);
}

TEST(JpegSegments, EveryPacketIsEdited)
{
    const auto packet = [](const QByteArray& text) {
        return Segment(iejmAPP1, QByteArray("http://ns.adobe.com/xap/1.0/\0", 29) + text);
    };
    const auto digest = [](const QByteArray& whole) {
        return QCryptographicHash::hash(whole, QCryptographicHash::Md5).toHex().toUpper();
    };
    const auto piece = [&](const QByteArray& whole, qsizetype from, qsizetype length) {
        QByteArray numbers(8, '\0');
        IEStoreBE32(numbers.data(), uint32_t(whole.size()));
        IEStoreBE32(numbers.data() + 4, uint32_t(from));
        return Segment(iejmAPP1,
            QByteArray("http://ns.adobe.com/xmp/extension/\0", 35) + digest(whole) + numbers + whole.mid(from, length));
    };
    const QByteArray before = "the old rest", after = "the new rest";
    const QByteArray file = Begin + packet("old, see " + digest(before)) + piece(before, 0, 6) + piece(before, 6, 6)
        + Profile + packet("another old one") + Image;
    const auto edited = [&](const TIEPacketEdit& edit) {
        return Replace(file, [&](QIODevice& input, QIODevice& output, TProgressRec& progress) {
            return IEJpegReplaceXMP(input, output, edit, progress);
        });
    };
    EXPECT_EQ(edited([](const QByteArray& text) { return text; }), file);
    EXPECT_EQ(edited([](QByteArray text) { return text.replace("old", "new"); }),
        Begin + packet("new, see " + digest(after)) + packet("another new one") + piece(after, 0, 12) + Profile
            + Image);
}

TEST(JpegSegments, PlacesOfEXIF)
{
    TIOParams params;
    params.EXIF_HasEXIFData = true;
    params.EXIF_XPRating = 4;
    const QByteArray added = Segment(iejmAPP1, BuildExifBlock(params, true));

    EXPECT_EQ(ReplaceEXIF(Begin + JFIF + Profile + Image, params), Begin + JFIF + added + Profile + Image);
    EXPECT_EQ(ReplaceEXIF(Begin + JFIF + XMP + OldEXIF + Image, params), Begin + JFIF + added + XMP + Image);
    EXPECT_EQ(ReplaceEXIF(Begin + XMP + OldEXIF + Image, params), Begin + XMP + added + Image);
    EXPECT_EQ(ReplaceEXIF(Begin + OldEXIF + OldEXIF + Image, params), Begin + added + Image);
    EXPECT_EQ(ReplaceEXIF(Begin + Adobe + Image, params), Begin + added + Adobe + Image);
    EXPECT_EQ(ReplaceEXIF(Begin + JFIF + OldEXIF + Image, TIOParams()), Begin + JFIF + Image);

    params.EXIF_ImageDescription = QByteArray(70000, 'x');
    EXPECT_EQ(ReplaceEXIF(Begin + JFIF + OldEXIF + Image, params), "");
}

TEST(JpegSegments, OtherResourcesStayBesideIPTC)
{
    TIEIPTCInfoList info;
    info.AddStringItem(2, 120, "new");
    const QByteArray records = info.SaveToStandardBuffer(true);
    const QByteArray file = Begin + JFIF + Segment(iejmAPP13, Photoshop + OldIPTC + Checksum + Paths) + Image;
    EXPECT_EQ(ReplaceIPTC(file, info), Begin + JFIF + Segment(iejmAPP13, records + Checksum + Paths) + Image);
    EXPECT_EQ(ReplaceIPTC(file, TIEIPTCInfoList()), Begin + JFIF + Segment(iejmAPP13, Photoshop + Paths) + Image);

    // One that fills more than a segment, and what isn't a resource at all.
    const QByteArray large = Resource(1036, QByteArray(70000, 't')) + "junk";
    std::vector<QByteArray> segments = { Photoshop + large.left(60000), Photoshop + large.mid(60000) };
    ASSERT_TRUE(IEReplaceIPTCRecords(segments, info));
    ASSERT_EQ(segments.size(), 2u);
    EXPECT_EQ(segments[0] + segments[1].mid(Photoshop.size()), records + large);
}

TEST(JpegSegments, RefusedFilesGiveNothing)
{
    TIEIPTCInfoList info;
    info.AddStringItem(2, 120, "new");
    EXPECT_TRUE(ReplaceIPTC(Begin + JFIF + QByteArray("\xFF\x05") + Image, info).isEmpty());
    EXPECT_TRUE(ReplaceIPTC(Begin + JFIF.left(9), info).isEmpty());
    EXPECT_TRUE(ReplaceIPTC("", info).isEmpty());
    EXPECT_TRUE(ReplaceIPTC("??" + JFIF + Segment(iejmAPP1, Begin + Image) + Image, info).isEmpty());
    info.AddBufferItem(2, 120, QByteArray(65500, 'x'));
    EXPECT_TRUE(ReplaceIPTC(Begin + JFIF + Image, info).isEmpty());
}

TEST(JpegSegments, ResolutionOfPhotoshop)
{
    QByteArray segment = Photoshop + Paths + Resource(0x03ED, QByteArray(16, '\0'));
    IEUpdatePhotoshopResolution(segment, 300, 72);
    EXPECT_EQ(segment.last(16), QByteArray("\x01\x2C\0\0\0\1\0\1\0\x48\0\0\0\1\0\1", 16));
    QByteArray cut = segment.chopped(1);
    IEUpdatePhotoshopResolution(cut, 1, 1);
    EXPECT_EQ(cut, segment.chopped(1));
}

TEST(JpegSegments, AnEditKeepsTheOtherRecordsAsTheyAre)
{
    const QByteArray others("\x1C\2\0\0\2\0\4"
                            "\x1C\2\x5A\0\4K\xF6ln"
                            "\x1C\2\x50\0\0",
        21); // version, Latin-1, empty
    const auto file = [&](const QByteArray& caption) {
        const QByteArray records = others + QByteArray("\x1C\2\x78\0", 4) + char(caption.size()) + caption;
        return Begin + Segment(iejmAPP13, Photoshop + Paths + Resource(0x0404, records) + Checksum) + Image;
    };
    TIEIPTCInfoList info;
    ASSERT_TRUE(info.LoadFromStandardBuffer(file("old").sliced(6)));
    info.SetStringItem(info.IndexOf(2, 120), "longer");
    EXPECT_EQ(ReplaceIPTC(file("old"), info), file("longer"));
}

TEST(JpegSegments, ThePlacesInATrailerFollowIt)
{
    const auto trailer = [](qsizetype start) {
        QByteArray bytes("AXS!\1\0\0\1\0\0\0\0TEXT\0\0\0\4....textAXS!....\0\0\0\0", 40);
        IEStoreBE32(bytes.data() + 20, uint32_t(start + 24));
        IEStoreBE32(bytes.data() + 32, uint32_t(start));
        return bytes + "and another trailer";
    };
    const QByteArray image = Begin + JFIF + Image;
    TIEIPTCInfoList info;
    info.AddStringItem(2, 120, "new");
    const QByteArray longer = ReplaceIPTC(image, info);
    EXPECT_EQ(ReplaceIPTC(image + trailer(image.size()), info), longer + trailer(longer.size()));
}

TEST(JpegSegments, OffsetsOfPicturesBehindTheImageFollowThem)
{
    const QByteArray header("MM\0*\0\0\0\10", 8), exif("Exif\0\0", 6), index("MPF\0", 4);
    const QByteArray second = Begin + Segment(iejmDQT, "second");
    const auto make = [&](uint32_t fromExif, uint32_t fromIndex) {
        TIETIFFIFDWriter page(std::endian::big), note(std::endian::big), images(std::endian::big);
        note.WriteSingleLong(0x88, fromExif);
        page.WriteSubIFD(34665).WriteArrayOfByte(37500, ttUndefined, note.Layout(0));
        QByteArray entries(32, '\0');
        IEStoreBE32(entries.data() + 24, fromIndex);
        images.WriteArrayOfByte(0xB002, ttUndefined, entries);
        return Begin + Segment(iejmAPP1, exif + header + page.Layout(8))
            + Segment(iejmAPP2, index + header + images.Layout(8)) + Image + second;
    };
    const auto distance = [&](const QByteArray& file, const QByteArray& from) {
        return uint32_t(file.indexOf(second) - file.indexOf(from) - from.size());
    };
    QByteArray file = make(0, 0);
    file = make(distance(file, exif), distance(file, index));

    TIOParams params;
    ASSERT_TRUE(IELoadEXIFFromBuffer(file.sliced(6, IELoadBE16(file.constData() + 4) - 2), params, true));
    params.EXIF_XPRating = 3;
    params.IPTC_Info->AddStringItem(2, 120, "new");
    for (const bool isEXIF : { true, false, true }) { // the last time the record is older than the file
        file = isEXIF ? ReplaceEXIF(file, params) : ReplaceIPTC(file, *params.IPTC_Info);
        ASSERT_FALSE(file.isEmpty());
        const qsizetype entry = file.indexOf(QByteArray("\0\x88\0\4", 4));
        EXPECT_EQ(IELoadBE32(file.constData() + entry + 8), distance(file, exif));
        EXPECT_EQ(IELoadBE32(file.constData() + file.indexOf(index) + 4 + 26 + 24), distance(file, index));
    }
}

TEST(JpegSegments, ANumberThatLeadsToPixelsByChanceStays)
{
    const auto make = [](const QByteArray& pixels, uint32_t place) {
        TIETIFFIFDWriter page, note;
        note.WriteSingleLong(0x88, place);
        page.WriteSubIFD(34665).WriteArrayOfByte(37500, ttUndefined, note.Layout(0));
        return Begin + Segment(iejmAPP1, QByteArray("Exif\0\0II*\0\10\0\0\0", 14) + page.Layout(8))
            + Segment(iejmSOS, "scan") + pixels + "\xFF\xD9";
    };
    TIEIPTCInfoList info;
    info.AddStringItem(2, 120, "new");
    for (const QByteArray& pixels : { QByteArray("\x12\xD8\xFF\0\x34", 5), QByteArray("\x12\xD8\xFF\xD5\x34", 5) }) {
        const QByteArray file = make(pixels, uint32_t(make(pixels, 0).indexOf(pixels)));
        const QByteArray exif = file.first(file.indexOf("\xFF\xDA"));
        EXPECT_TRUE(ReplaceIPTC(file, info).startsWith(exif));
    }
}
