#include "imaging/io/params/ExifTexts.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/io/params/ExifValues.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/params/IptcFields.h"

TEST(ExifValues, TagsTellWhichNumbersAreThere)
{
    TIOEXIFFields exif;
    IESetExifNumber(exif, &TIOParams::EXIF_ExposureTime, 0.004);
    IESetExifNumber(exif, &TIOParams::EXIF_ExposureTime, 0.004);
    IESetExifNumber(exif, &TIOParams::EXIF_ExifImageWidth, 4000);
    EXPECT_EQ(exif.EXIF_Tags, (std::vector { 0x829A, 0xA002 }));
    IESetExifNumber(exif, &TIOParams::EXIF_ExposureTime, -1);
    IESetExifNumber(exif, &TIOParams::EXIF_ExifImageWidth, 0);
    EXPECT_TRUE(exif.EXIF_Tags.empty());
    for (const TIEExifNumber& number : IEExifNumbers())
        EXPECT_EQ(number.Value(exif), number.Absent) << number.Tag;
}

TEST(ExifValues, Coordinates)
{
    TIOEXIFFields exif;
    SetEXIF_GPSLatitude(exif, -33.3);
    EXPECT_EQ(exif.EXIF_GPSLatitudeRef, "S");
    EXPECT_EQ(exif.EXIF_GPSLatitudeDegrees, 33);
    EXPECT_EQ(exif.EXIF_GPSLatitudeMinutes, 18);
    EXPECT_EQ(exif.EXIF_GPSLatitudeSeconds, 0);
    EXPECT_EQ(exif.EXIF_GPSVersionID, "2.2.0.0");
    EXPECT_DOUBLE_EQ(EXIF_GPSLatitude(exif), -33.3);
    EXPECT_EQ(EXIF_GPSLatitude_Str(exif), "33° 18' 0\" S");
    EXPECT_EQ(EXIF_GPSLongitude_Str(exif), "");

    exif.EXIF_GPSLongitudeDegrees = 10;
    exif.EXIF_GPSLongitudeMinutes = 75.5;
    AdjustGPSCoordinates(exif);
    EXPECT_EQ(EXIF_GPSLongitude_Str(exif), "11° 15' 30\" E");
    EXPECT_EQ(exif.EXIF_GPSDestLatitudeRef, ""); // was absent and stays so
}

TEST(ExifValues, Dates)
{
    const QDateTime date(QDate(2021, 2, 28), QTime(10, 0, 59), Qt::UTC);
    EXPECT_EQ(IEDateTimeToEXIFDate(date), "2021:02:28 10:00:59");
    EXPECT_EQ(IEEXIFDateToDateTime("2021:02:28 10:00:59"), date);
    for (const char* text :
        { "", "0000:00:00 00:00:00", "2021:02:29 10:00:00", "2021:02:28 10:00", "    :  :     :  :  " })
        EXPECT_FALSE(IEEXIFDateToDateTime(text).isValid()) << text;
    EXPECT_EQ(IEDateTimeToEXIFDate({}), "");
}

TEST(ExifTexts, ReadBackWhatTheyShow)
{
    struct TCase
    {
        double TIOEXIFFields::*Field;
        QString (*Text)(const TIOEXIFFields&);
        void (*SetText)(TIOEXIFFields&, const QString&);
        double Value;
        const char* Expected;
    };
    using P = TIOParams;
    const TCase cases[] = {
        { &P::EXIF_ExposureTime, EXIF_ExposureTime2, SetEXIF_ExposureTime2, 0.004, "1/250" },
        { &P::EXIF_ExposureTime, EXIF_ExposureTime2, SetEXIF_ExposureTime2, 3, "3" },
        { &P::EXIF_FNumber, EXIF_FNumber2, SetEXIF_FNumber2, 2.8, "f/2.8" },
        { &P::EXIF_ShutterSpeedValue, EXIF_ShutterSpeedValue2, SetEXIF_ShutterSpeedValue2, 8, "1/256" },
        { &P::EXIF_ShutterSpeedValue, EXIF_ShutterSpeedValue2, SetEXIF_ShutterSpeedValue2, 13, "1/8192" },
        { &P::EXIF_ShutterSpeedValue, EXIF_ShutterSpeedValue2, SetEXIF_ShutterSpeedValue2, -1, "2" },
        { &P::EXIF_ApertureValue, EXIF_ApertureValue2, SetEXIF_ApertureValue2, 4, "f/4" },
        { &P::EXIF_MaxApertureValue, EXIF_MaxApertureValue2, SetEXIF_MaxApertureValue2, 2, "f/2" },
    };
    for (const TCase& c : cases) {
        TIOEXIFFields exif;
        EXPECT_EQ(c.Text(exif), "");
        c.SetText(exif, c.Expected);
        EXPECT_NEAR(exif.*c.Field, c.Value, 1e-9) << c.Expected;
        EXPECT_EQ(exif.EXIF_Tags.size(), 1u) << c.Expected;
        EXPECT_EQ(c.Text(exif), c.Expected);
        c.SetText(exif, "");
        EXPECT_EQ(c.Text(exif), "");
        EXPECT_TRUE(exif.EXIF_Tags.empty());
    }
}

TEST(ExifTexts, AcceptWhatPeopleWrite)
{
    TIOParams params;
    SetEXIF_ExposureTime2(params, "1/125 SECOND");
    EXPECT_EQ(params.EXIF_ExposureTime, 0.008);
    params.EXIF_ExposureTime = 2.6;
    EXPECT_EQ(EXIF_ExposureTime2(params), "3");
    SetEXIF_FNumber2(params, "F/4");
    EXPECT_EQ(params.EXIF_FNumber, 4);
    SetEXIF_FNumber2(params, "abc");
    EXPECT_EQ(params.EXIF_FNumber, -1);
    params.EXIF_ApertureValue = 3;
    EXPECT_EQ(EXIF_ApertureValue2(params), "f/2.8");
    SetEXIF_ApertureValue2(params, "f/2,8");
    EXPECT_NEAR(params.EXIF_ApertureValue, 2.97, 0.01);
    SetEXIF_XResolution2(params, "1/150 inch");
    EXPECT_EQ(params.DpiX, 150);
    EXPECT_EQ(EXIF_XResolution2(params), "1/150");
}

TEST(ExifTexts, NonsenseRaisesAndChangesNothing)
{
    TIOParams params;
    SetEXIF_ShutterSpeedValue2(params, "1/256");
    SetEXIF_ApertureValue2(params, "f/4");
    SetEXIF_ExposureTime2(params, "1/250");
    for (const char* text : { "1/0", "0", "x", "1/x", "-1", "21/5" }) {
        EXPECT_THROW(SetEXIF_ShutterSpeedValue2(params, text), EIEException) << text;
        EXPECT_THROW(SetEXIF_ExposureTime2(params, text), EIEException) << text;
    }
    EXPECT_THROW(SetEXIF_ApertureValue2(params, "f/0"), EIEException);
    EXPECT_THROW(SetEXIF_XResolution2(params, "300"), EIEException);
    EXPECT_THROW(SetEXIF_XResolution2(params, "1/0"), EIEException);
    EXPECT_EQ(params.EXIF_ShutterSpeedValue, 8);
    EXPECT_EQ(params.EXIF_ApertureValue, 4);
    EXPECT_EQ(params.EXIF_ExposureTime, 0.004);
    EXPECT_EQ(params.DpiX, 300);
}

TEST(ExifValues, DatesAndCaptionsAreSetInTheirOwnTypes)
{
    TIOParams params;
    const QDateTime date({ 2024, 1, 31 }, { 15, 45, 7 }, Qt::UTC);
    SetEXIF_DateTimeOriginal2(params, date);
    EXPECT_EQ(params.EXIF_DateTimeOriginal, "2024:01:31 15:45:07");
    EXPECT_EQ(EXIF_DateTimeOriginal2(params), date);
    EXPECT_FALSE(EXIF_DateTime2(params).isValid());
    SetIPTC_Photoshop(params, 120, QStringLiteral("Caf\u00E9"));
    EXPECT_EQ(IPTC_Photoshop(params, 120), QStringLiteral("Caf\u00E9"));
}
