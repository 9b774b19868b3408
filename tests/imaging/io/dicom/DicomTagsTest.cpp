#include "imaging/io/dicom/DicomTags.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/io/dicom/DicomCharacterSets.h"
#include "imaging/io/dicom/DicomDictionary.h"
#include "imaging/io/params/IOParams.h"
#include "platform/Streams.h"

#include <gtest/gtest.h>

TEST(DicomDictionary, FindsEveryEntry)
{
    for (int i = 0; i < IEDicomTagCount(); ++i)
        ASSERT_EQ(IEDicomTagIndex(IEDicomTagInfoAt(i).Group, IEDicomTagInfoAt(i).Element), i);
    EXPECT_EQ(IEDicomTagName(0x0002, 0x0010), u"Transfer Syntax UID");
    EXPECT_EQ(IEDicomTagVR(0x7FE0, 0x0010), dvOW);
    EXPECT_EQ(IEDicomTagVR(0x6002, 0x0010), dvUS);
    EXPECT_EQ(IEDicomTagVR(0x0019, 0x0010), dvUSorSS);
    EXPECT_EQ(IEDicomTagVR(0x0028, 0x0013), dvUnknown);
}

TEST(DicomTags, KeepTheirOrder)
{
    TIEDicomTags tags;
    tags.AddTag(0xFFFE, 0xE000, dvUnknown, {});
    for (const char* date : { "11", "22", "33" })
        tags.SetTagString(0x0008, 0x0020, date, false);
    tags.SetCharacterSet("ISO_IR 100");
    QStringList texts;
    for (int i = 0; i < tags.Count(); ++i)
        texts += tags.GetTagString(i);
    EXPECT_EQ(texts.join('|'), "ISO_IR 100|11|22|33|");
    tags.SetTagString(0x0008, 0x0020, "44");
    EXPECT_EQ(tags.Count(), 3);

    TIEDicomTags source;
    source.AddTag(0x0008, 0x0020, dvDA, {});
    tags.CopyTag(source, 0);
    EXPECT_EQ(tags.IndexOf(0x0008, 0x0020), -1);
    EXPECT_EQ(tags.CharacterSet(), "ISO_IR 100");
}

TEST(DicomTags, ValuesFitTheirRepresentation)
{
    TIEDicomTags tags;
    tags.SetTagString(0x0010, 0x0010, "ABC");
    EXPECT_EQ(tags.GetTagString(0x0010, 0x0010), "ABC ");
    tags.SetTagString(0x0008, 0x0018, "1.2");
    EXPECT_EQ(tags.GetTag(0x0008, 0x0018)->Data, QByteArray("1.2", 4));
    tags.SetTagNumeric(0x0028, 0x0106, -2.9);
    EXPECT_EQ(tags.GetTag(0x0028, 0x0106)->DataType, dvSS);
    EXPECT_EQ(tags.GetTagString(0x0028, 0x0106), "-2");
    tags.SetTagNumeric(0x0011, 0x1001, 1.5);
    EXPECT_EQ(tags.GetTagString(0x0011, 0x1001), "1.500000");
    EXPECT_EQ(tags.GetTagString(tags.AddTag(0x0028, 0x0107, dvUSorSS, "\x01\x01")), "257");
    EXPECT_EQ(tags.GetTagNumeric(tags.AddTag(0x0018, 0x9087, dvFD, "abc"), -1), -1);
    EXPECT_THROW(tags.SetTagNumeric(0x0010, 0x0010, 1), EIEException);
    EXPECT_THROW(tags.SetTagString(0x0028, 0x0010, "1"), EIEException);
    tags.AnonymizeTag(0x0010, 0x0010, "");
    EXPECT_EQ(tags.GetTagString(0x0010, 0x0010), "  ");
}

TEST(DicomTags, TextsSurviveEveryCharacterSet)
{
    EXPECT_EQ(IEDicomDecodeText("Yamada=\x1B$B;3ED\x1B(B^x", "\\ISO 2022 IR 87"), "Yamada=山田^x");
    EXPECT_EQ(IEDicomDecodeText("Hong=\x1B$)C\xFB\xF3^\x1B$)C\xC8\xAB", "\\ISO 2022 IR 149"), "Hong=洪^홍");

    TIEDicomTags item, tags;
    item.AddTag(0x0008, 0x0104, dvLO, "\xB4\xD0");
    tags.SetCharacterSet("ISO_IR 144");
    tags.AddTag(0x0008, 0x1032, dvSQ, {}, { item });
    tags.SetTagString(0x0010, 0x0010, "Люк");
    EXPECT_EQ(tags.GetTag(0x0010, 0x0010)->Data, "\xBB\xEE\xDA ");
    tags.SetTagString(0x0008, 0x0080, "王");
    EXPECT_EQ(tags.CharacterSet(), "ISO_IR 192");
    EXPECT_EQ(tags.GetTagString(0x0010, 0x0010), "Люк");
    int index = 0;
    const TIEDicomTags* holder = tags.FindNestedTag(0x0008, 0x0104, index);
    EXPECT_EQ(holder->GetTag(index)->Data, "Да");
    EXPECT_EQ(holder->GetTagString(index), "Да");
}

TEST(DicomTags, StreamFormIsChecked)
{
    TIEDicomTags item, tags, loaded;
    item.SetTagString(0x0008, 0x0104, "in");
    tags.AddTag(0x0008, 0x1032, dvSQ, {}, { item, item });
    TIEMemoryStream stream;
    tags.SaveToStream(stream);
    EXPECT_EQ(stream.size(), 29 + 2 * 31);
    stream.seek(0);
    loaded.LoadFromStream(stream);
    EXPECT_EQ(loaded.GetTagChildren(0)->at(1).GetTagString(0), "in");
    for (const QByteArray& faulty : { stream.data().chopped(1), stream.data().first(29).repeated(1000),
             QByteArray(stream.data()).replace(9, 1, "\x7F") }) {
        TIEBlockStream input(faulty);
        EXPECT_THROW(TIEDicomTags().LoadFromStream(input), EIEException);
    }
}

TEST(DicomTags, HoldOptionsOfTheRecord)
{
    TIOParams params, copy;
    params.SetDICOM_Compression(iedcRLE);
    EXPECT_EQ(params.DICOM_Tags().GetTagString(0x0002, 0x0010), "1.2.840.10008.1.2.5");
    EXPECT_FALSE(params.ContainsInfo() & ierDicomTags);
    params.DICOM_Tags().SetTagString(0x0002, 0x0010, "1.2.840.10008.1.2.4.50 ");
    params.DICOM_Tags().SetTagString(0x0018, 0x0040, "25");
    params.FileType = ioDICOM;
    EXPECT_EQ(params.ImageDelayTime(), 40);
    copy.Assign(params);
    params.SetImageDelayTime(100);
    EXPECT_EQ(params.DICOM_Tags().GetTagString(0x0018, 0x0040), "10");
    EXPECT_EQ(copy.DICOM_FrameTime(), 40);
    EXPECT_EQ(copy.DICOM_Compression(), iedcJPEG);
}
