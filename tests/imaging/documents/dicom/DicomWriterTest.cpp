#include "imaging/documents/dicom/DicomWriter.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/io/multiframe/MultiFrameIO.h"
#include "platform/Streams.h"
#include "tests/imaging/documents/dicom/DicomFiles.h"

#include <gtest/gtest.h>

namespace {

TIEBitmap Frame(int number, TIEPixelFormat format)
{
    TIEBitmap bitmap = Rainbow(19, 11);
    bitmap.FillRect(0, 0, 9, number, clWhite);
    bitmap.SetPixels(18, 10, {});
    bitmap.SetPixelFormat(format);
    return bitmap;
}

double MeanDifference(const TIEBitmap& a, const TIEBitmap& b)
{
    double sum = 0;
    for (int y = 0; y < a.Height(); ++y)
        for (int x = 0; x < a.Width(); ++x)
            sum += std::abs(a.GetPixels(x, y).r - b.GetPixels(x, y).r)
                + std::abs(a.GetPixels(x, y).b - b.GetPixels(x, y).b);
    return sum / 2 / a.Width() / a.Height();
}

QByteArray Injected(const QByteArray& file, const TIEDicomTags* tags)
{
    TIEBlockStream source(file);
    TIEMemoryStream dest;
    return IEDicomInjectTags(source, tags, dest) ? dest.data() : QByteArray();
}

} // namespace

TEST(DicomWriter, SeriesComeBackInEveryCompression)
{
    const std::pair<TIEDicomCompression, std::vector<TIEPixelFormat>> cases[] = { { iedcUncompressed_Implicit,
                                                                                      { ie8g, ie16g, ie24RGB, ie32f } },
        { iedcUncompressed_BE, { ie8g, ie16g, ie24RGB, ie32f } }, { iedcRLE, { ie8g, ie16g, ie24RGB } },
        { iedcLosslessJPEG2000, { ie8g, ie16g, ie24RGB } }, { iedcJPEG, { ie8g, ie24RGB } } };
    for (const auto& [compression, formats] : cases)
        for (const TIEPixelFormat format : formats) {
            SCOPED_TRACE(std::to_string(compression) + IEPixelFormatName(format));
            TIEMultiBitmap frames, loaded;
            TZidarUdMIO output(frames), input(loaded);
            for (int i = 0; i < 3; ++i)
                frames.Insert(i, std::make_unique<TIEBitmap>(Frame(i, format)));
            output.Params(0)->SetDICOM_Compression(compression);
            output.Params(0)->SetDICOM_FrameTime(40);
            TIEMemoryStream file;
            ASSERT_TRUE(output.SaveToStream(file, ioDICOM));
            EXPECT_EQ(file.size() % 2, 0);
            ASSERT_TRUE(input.LoadFromBuffer(file.data()));
            ASSERT_EQ(loaded.Count(), 3);
            for (int i = 0; i < 3; ++i) {
                ASSERT_EQ(loaded.Frame(i).Bitmap->PixelFormat(), format);
                EXPECT_LE(MeanDifference(*loaded.Frame(i).Bitmap, Frame(i, format)), compression == iedcJPEG ? 12 : 0);
                EXPECT_EQ(loaded.Frame(i).DelayTime, 40);
            }

            frames.Insert(3, std::make_unique<TIEBitmap>(4, 4, format));
            EXPECT_FALSE(output.SaveToStream(file, ioDICOM));
            EXPECT_EQ(output.Error(), "DICOM saving: Frame sizes do not match");
        }
}

TEST(DicomWriter, WhatIsToldOfAFrameFollowsIt)
{
    const TDicomFile form = { .Frames = "3" };
    const auto frame = [&](const char* place) { return Item(form.Element(0x0020'0032, "DS", place)); };
    const QByteArray places = frame("0\\0\\1 ") + frame("0\\0\\2 ") + frame("0\\0\\3 ");
    const QByteArray data =
        form.Native("aaaabbbbcccc", form.Element(0x0032'4000, "LT", "knee") + form.Element(0x5200'9230, "SQ", places));
    TIEMultiBitmap frames;
    TZidarUdMIO io(frames);
    ASSERT_TRUE(io.LoadFromBuffer(data));
    const auto saved = [&] {
        TIEMemoryStream file;
        EXPECT_TRUE(io.SaveToStream(file, ioDICOM));
        QByteArray all;
        TLoadedDicom dicom(file.data());
        EXPECT_EQ(dicom.Tags().GetTagString(0x0032, 0x4000), "knee");
        if (const TIEDicomItems* items = dicom.Tags().GetTagChildren(0x5200, 0x9230))
            for (const TIEDicomTags& item : *items)
                all +=
                    item.GetTag(0x0020, 0x0032) ? item.GetTagString(0x0020, 0x0032).trimmed().right(1).toLatin1() : "-";
        return all;
    };
    EXPECT_EQ(saved(), "123");
    frames.Move(2, 0);
    TIEMemoryStream pages;
    EXPECT_TRUE(io.SaveToStream(pages, ioTIFF));
    EXPECT_EQ(saved(), "312");
    frames.Move(2, 0);
    QBuffer closed;
    EXPECT_FALSE(io.SaveToStream(closed, ioDICOM));
    EXPECT_EQ(saved(), "231");
    frames.Delete(1);
    EXPECT_EQ(saved(), "21");
    for (const int place : { 1, 0 }) {
        frames.Insert(place, std::make_unique<TIEBitmap>(4, 1, ie8g));
        EXPECT_EQ(saved(), place ? "2-1" : "-2-1");
    }
    frames.Frame(1).Bitmap->Change.Replaced();
    EXPECT_EQ(saved(), "---1");
}

TEST(DicomWriter, AFrameThatWasMirroredAloneTellsSo)
{
    const TDicomFile form = { .Frames = "2" };
    const QByteArray ways = form.Element(0x0020'0037, "DS", "1\\0\\0\\0\\1\\0");
    const QByteArray shared = Item(form.Element(0x0020'9116, "SQ", Item(ways)));
    const QByteArray each = Item(form.Element(0x0018'9074, "DT", "2020"));
    TIEMultiBitmap frames;
    TZidarUdMIO io(frames);
    ASSERT_TRUE(io.LoadFromBuffer(form.Native(
        "aaaabbbb", ways + form.Element(0x5200'9229, "SQ", shared) + form.Element(0x5200'9230, "SQ", each + each))));
    const QSize size(4, 1);
    frames.Frame(1).Bitmap->Change.Moved(QTransform(-1, 0, 0, 1, size.width(), 0), size, size);
    TIEMemoryStream file;
    ASSERT_TRUE(io.SaveToStream(file, ioDICOM));

    TLoadedDicom saved(file.data());
    const auto waysIn = [](const TIEDicomTags& tags) {
        int index = 0;
        const TIEDicomTags* const owner = tags.FindNestedTag(0x0020, 0x0037, index);
        return owner ? owner->GetTagString(index).trimmed() : QString();
    };
    EXPECT_FALSE(saved.Tags().GetTag(0x0020, 0x0037));
    EXPECT_EQ(waysIn(saved.Tags().GetTagChildren(0x5200, 0x9229)->at(0)), "");
    EXPECT_EQ(waysIn(saved.Tags().GetTagChildren(0x5200, 0x9230)->at(0)), "1\\0\\0\\0\\1\\0");
    EXPECT_EQ(waysIn(saved.Tags().GetTagChildren(0x5200, 0x9230)->at(1)), "-1\\0\\0\\0\\1\\0");
}

TEST(DicomWriter, SavesThePictureAsItWasShown)
{
    const TDicomFile file = { .Allocated = 16, .Stored = 12, .Signed = 1 };
    const QByteArray window = file.Element(0x0028'1050, "DS", "40") + file.Element(0x0028'1051, "DS", "400");
    const QByteArray data = file.Native(Words({ -500, -100, 100, 500 }),
        file.Element(0x5200'9229, "SQ", Item(file.Element(0x0028'9132, "SQ", Item(window)))));
    for (const TIEDicomRange range : { iedrAdjust, iedrSetBlackWhite }) {
        TLoadedDicom first(data, 0, range);
        EXPECT_NEAR(first.Bitmap.GetPixels(1, 0).g, 38, 1);
        first.Tags().AddTag(0x0032, 0x4000, dvLT, QByteArray(70'001, 'x'));
        TIEMemoryStream saved;
        ASSERT_TRUE(first.IO.SaveToStream(saved, ioDICOM));
        TLoadedDicom second(saved.data());
        ASSERT_TRUE(second.Ok);
        EXPECT_LT(MeanDifference(first.Bitmap, second.Bitmap), 1);
        EXPECT_EQ(second.Tags().GetTag(0x0032, 0x4000)->DataLen(), 70'002);
    }
}

TEST(DicomWriter, AnEditedPictureDoesNotPassForTheOriginal)
{
    const TDicomFile form;
    const QByteArray frames = Item(form.Element(0x0018'9226, "SQ", Item(form.Element(0x0008'9007, "CS", "ORIGINAL"))));
    TLoadedDicom original(form.Native("abcd",
        form.Element(0x0008'0008, "CS", "ORIGINAL\\PRIMARY\\AXIAL") + form.Element(0x0008'0018, "UI", "1.2.3")
            + form.Element(0x0028'2110, "CS", "01") + form.Element(0x5200'9229, "SQ", frames)));
    QStringList numbers = { "1.2.3" };
    for (int i = 0; i < 2; ++i) {
        TIEMemoryStream file;
        ASSERT_TRUE(original.IO.SaveToStream(file, ioDICOM));
        TLoadedDicom saved(file.data());
        const QString number = saved.Tags().GetTagString(0x0008, 0x0018);
        EXPECT_TRUE(number.startsWith("2.25.") && !numbers.contains(number)) << number.toStdString();
        numbers += number;
        EXPECT_EQ(saved.Tags().GetTagString(0x0002, 0x0003), number);
        EXPECT_EQ(saved.Tags().GetTagString(0x0008, 0x0008).trimmed(), "DERIVED\\PRIMARY\\AXIAL");
        EXPECT_EQ(saved.Tags().GetTagString(0x0028, 0x2110).trimmed(), "01");
        int index = 0;
        const TIEDicomTags* const frame = saved.Tags().FindNestedTag(0x0008, 0x9007, index);
        EXPECT_TRUE(frame && frame->GetTagString(index).trimmed() == "DERIVED");
    }
}

TEST(DicomWriter, FloatsBecomeIntegersAndKeepTheirLevels)
{
    TIEBitmap bitmap(2, 1, ie32f);
    bitmap.Scanline<float>(0)[0] = 0.25f;
    bitmap.Scanline<float>(0)[1] = 0.5f;
    TZidarUdIO io(bitmap);
    TIEMemoryStream file;
    ASSERT_TRUE(io.SaveToStream(file, ioDICOM));
    EXPECT_TRUE(file.data().endsWith(Words<uint32_t>({ 1 << 30, 1u << 31 })));
    EXPECT_EQ(TLoadedDicom(file.data()).Pixels().toHex(), "0000803e0000003f");
}

TEST(DicomWriter, FilesBeginWithTheirMetaGroup)
{
    TIEBitmap bitmap = Frame(1, ie8g);
    TZidarUdIO output(bitmap), input;
    output.Params().DICOM_Tags().SetTagString(0x0000, 0x0002, "1.2.3"); // as in a recorded message
    TIEMemoryStream file;
    ASSERT_TRUE(output.SaveToStream(file, ioDICOM));
    EXPECT_TRUE(input.LoadFromBuffer(file.data()));
}

TEST(DicomWriter, RefusesBeforeWriting)
{
    TIOParams params;
    params.SamplesPerPixel = 4;
    TIEMemoryStream file;
    EXPECT_THROW(IEDicomWriterCreate(file, params, 1, true, {}), EIEException);
    EXPECT_EQ(file.size(), 0);
}

TEST(DicomInjection, ChangesTheNameAndNothingElse)
{
    for (const char* syntax : { "", ".1", ".2" }) {
        const TDicomFile form = { .Syntax = syntax, .Width = 2, .Allocated = 16, .Stored = 16 };
        const QByteArray tail =
            form.Element(0x0018'9087, "FD", "12345678") + form.Element(0x0029'1001, "OB", "private!");
        const QByteArray after = form.Element(0x7FE1'1001, "OB", "behind"), file = form.Native("abcd", tail) + after;
        TLoadedDicom before(file);
        before.Tags().SetTagString(0x0010, 0x0010, "New^Longer^Name");
        before.Tags().SetTagNumeric(0x0028, 0x0010, 99);
        const QByteArray changed = Injected(file, &before.Tags());
        EXPECT_TRUE(changed.endsWith(form.Element(0x7FE0'0010, "OW", "abcd") + after));
        EXPECT_TRUE(changed.contains(form.Element(0x0010'0010, "PN", "New^Longer^Name")));
        EXPECT_TRUE(changed.contains(form.Element(0x0018'9087, "FD", "12345678")));
        EXPECT_TRUE(changed.contains(form.Element(0x0029'1001, "OB", "private!")));
        EXPECT_EQ(TLoadedDicom(changed).Pixels(), before.Pixels());
        EXPECT_EQ(Injected(changed, nullptr), changed);
    }
}

TEST(DicomInjection, KeptTextsFollowANewCharacterSet)
{
    const TDicomFile form;
    const QByteArray file = form.Native("abcd",
        form.Element(0x0008'0005, "CS", "ISO_IR 144")
            + form.Element(0x5200'9229, "SQ", Item(form.Element(0x0008'0104, "LO", "\xD4\xD0"))));
    TLoadedDicom before(file);
    before.Tags().SetTagString(0x0010, 0x0010, "Müller");
    TLoadedDicom after(Injected(file, &before.Tags()));
    EXPECT_EQ(after.Tags().GetTagChildren(0x5200, 0x9229)->at(0).GetTag(0)->Data, "да");
}

TEST(DicomInjection, RefusesWhatItCannotKeep)
{
    const TDicomFile form;
    EXPECT_THROW(Injected(form.Header(), nullptr), EIEException);
    EXPECT_FALSE(Injected(form.Header() + form.Element(0x0040'A730, "SQ", Item({})), nullptr).isEmpty());
    EXPECT_TRUE(Injected(TDicomFile { .Syntax = ".1.99" }.Native("abcd"), nullptr).isEmpty());
    const QByteArray cutItem = Item(form.Element(0x0008'0104, "LO", "text").chopped(2));
    EXPECT_TRUE(Injected(form.Native("abcd", form.Element(0x0040'A730, "SQ", cutItem)), nullptr).isEmpty());
}
