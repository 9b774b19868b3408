// The EXIF and GPS fields (CIPA DC-008).
#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/metadata/ExifTagTables.h"
#include "imaging/io/params/IOParams.h"
#include "platform/TextFile.h"
#include "platform/TrimmedBlanks.h"
#include "suite/metadata/Fields.h"
#include "suite/metadata/NumberTexts.h"

#include <cmath>

namespace {

using P = TIOEXIFFields;
using TText = TField::TText;

struct TName
{
    int Value;
    const char* Text;
};

constexpr TName Orientations[] = { { 1, "Top left side" }, { 2, "Top right side" }, { 3, "Bottom right side" },
    { 4, "Bottom left side" }, { 5, "Left side top" }, { 6, "Right side top" }, { 7, "Right side bottom" },
    { 8, "Left side bottom" } };
constexpr TName Units[] = { { 1, "No-unit" }, { 2, "Inches" }, { 3, "Centimeter" } };
constexpr TName Positionings[] = { { 1, "Center of pixel array" }, { 2, "Datum point" } };
constexpr TName Programs[] = { { 0, "Unknown" }, { 1, "Manual control" }, { 2, "Normal" }, { 3, "Aperture priority" },
    { 4, "Shutter priority" }, { 5, "Creative (slow program)" }, { 6, "Action(high-speed program)" },
    { 7, "Portrait mode" }, { 8, "Landscape mode" } };
constexpr TName MeteringModes[] = { { 0, "Unknown" }, { 1, "Average" }, { 2, "Center weighted average" }, { 3, "Spot" },
    { 4, "Multi-spot" }, { 5, "Multi-segment" }, { 6, "Partial" }, { 255, "Other" } };
constexpr TName LightSources[] = { { 0, "Unknown" }, { 1, "Daylight" }, { 2, "Fluorescent" }, { 3, "Tungsten" },
    { 10, "Flash" }, { 17, "Standard light A" }, { 18, "Standard light B" }, { 19, "Standard light C" }, { 20, "D55" },
    { 21, "D65" }, { 22, "D75" }, { 255, "Other" } };
constexpr TName Flashes[] = { { 0, "Flash did not fire" }, { 1, "Flash fired" },
    { 5, "Flash fired but strobe return light not detected" }, { 7, "Flash fired and strobe return light detected" },
    { 9, "Flash fired, compulsory flash mode" }, { 25, "(25) Onboard Flash fired" }, { 73, "(73) Onboard Flash fired" },
    { 89, "(89) Onboard Flash fired" } };
constexpr TName ColorSpaces[] = { { 1, "sRGB" }, { 65535, "Uncalibrated" } };
constexpr TName SensingMethods[] = { { 0, "Unknown" }, { 2, "1 chip color area sensor" } };
constexpr TName FileSources[] = { { 3, "Digital Still Camera" } };

// ---- Kinds of fields

TText Stored(QByteArray P::*field)
{
    return [=](const P& p) { return IEDecode8Bit(p.*field); };
}

TText Stored(QString P::*field)
{
    return [=](const P& p) { return (p.*field).section(QChar(0), 0, 0); };
}

TText Date(QByteArray P::*field)
{
    return [=](const P& p) { return ExifDateText(IEDecode8Bit(p.*field)); };
}

TText Named(int P::*field, std::span<const TName> names)
{
    return [=](const P& p) {
        const auto found = std::ranges::find(names, p.*field, &TName::Value);
        return found == names.end() ? QString() : QString(found->Text);
    };
}

TText Whole(int P::*field, int absent)
{
    return [=](const P& p) { return p.*field == absent ? QString() : QString::number(p.*field); };
}

TText Fixed(double P::*field, int decimals, int width, double absent = -1)
{
    return [=](const P& p) { return p.*field == absent ? QString() : FixedText(p.*field, decimals, width); };
}

TText Resolution(double P::*field)
{
    return [=](const P& p) { return FixedText(p.*field, 2, 8); };
}

template <size_t Size> TText Element(std::array<double, Size> P::*field, size_t index)
{
    return [=](const P& p) { return (p.*field)[index] == -1 ? QString() : FixedText((p.*field)[index], 2, 8); };
}

TText Trimmed(const TText& text)
{
    return [=](const TIOParams& p) { return TrimmedBlanks(text(p)).toString(); };
}

TText WithUnit(const TText& text, const char* unit)
{
    return [=](const TIOParams& p) {
        const QString value = text(p);
        return value.isEmpty() ? value : value + unit;
    };
}

TText WithGPS(const TText& text)
{
    return [=](const TIOParams& p) { return p.EXIF_GPSVersionID.isEmpty() ? QString() : text(p); };
}

TText GPSNumber(double P::*field)
{
    return WithGPS([=](const P& p) { return GeneralText(p.*field); });
}

auto NumberOf(double P::*field)
{
    return [=](const P& p) { return p.*field == -1 ? std::nullopt : std::optional(p.*field); };
}

// ---- Fields of their own kind

QString ExposureTime(const P& p)
{
    return p.EXIF_ExposureTime == -1 ? QString() : FormatExposureTime(p.EXIF_ExposureTime) + " sec";
}

std::optional<double> ShutterSeconds(const P& p)
{
    if (p.EXIF_ShutterSpeedValue == -1 && !IEHasExifTag(p, tagShutterSpeed))
        return {};
    return std::exp2(-p.EXIF_ShutterSpeedValue);
}

QString ShutterSpeed(const P& p)
{
    return ShutterSeconds(p) ? FormatShutterSpeed(p.EXIF_ShutterSpeedValue) + " sec" : QString();
}

QString ISOSpeed(const P& p)
{
    return p.EXIF_ISOSpeedRatings[0] ? QString::number(p.EXIF_ISOSpeedRatings[0]) : QString();
}

QString Aperture(const P& p)
{
    return p.EXIF_ApertureValue == -1 ? QString() : GeneralText(p.EXIF_ApertureValue);
}

QString MaxAperture(const P& p)
{
    const double value = p.EXIF_MaxApertureValue > 0 ? std::ceil(2 * std::log2(p.EXIF_MaxApertureValue)) : 0;
    return value == 0 ? QString() : FixedText(value, 1, 4);
}

QString ThumbnailWidth(const TIOParams& p)
{
    return p.EXIF_Bitmap && p.EXIF_Bitmap->Width() ? QString::number(p.EXIF_Bitmap->Width()) : QString();
}

QString ThumbnailHeight(const TIOParams& p)
{
    return p.EXIF_Bitmap && p.EXIF_Bitmap->Height() ? QString::number(p.EXIF_Bitmap->Height()) : QString();
}

QString SceneType(const P& p)
{
    if (p.EXIF_SceneType == 0x1000000)
        return "Undefined";
    return p.EXIF_SceneType == -1 ? QString() : QString::number(p.EXIF_SceneType);
}

QString UserComment(const P& p)
{
    return p.EXIF_UserCommentCode.isEmpty() ? QString() : TrimmedBlanks(p.EXIF_UserComment).toString();
}

QString UserCommentCode(const P& p)
{
    const QString code = TrimmedBlanks(IEDecode8Bit(p.EXIF_UserCommentCode)).toString();
    return code.isEmpty() ? "Undefined" : code;
}

} // namespace

std::span<const TField> ExifFields()
{
    static const TField fields[] = {
        { "Image Description", Stored(&P::EXIF_ImageDescription) },
        { "Make", Stored(&P::EXIF_Make) },
        { "Model", Stored(&P::EXIF_Model) },
        { "Orientation", Named(&P::EXIF_Orientation, Orientations) },
        { "X Resolution", Resolution(&P::EXIF_XResolution) },
        { "Y Resolution", Resolution(&P::EXIF_YResolution) },
        { "Resolution Unit", Named(&P::EXIF_ResolutionUnit, Units) },
        { "Software", Stored(&P::EXIF_Software) },
        { "Date & Time", Stored(&P::EXIF_DateTime), Date(&P::EXIF_DateTime), {}, 0, true },
        { "White Point", Element(&P::EXIF_WhitePoint, 0) },
        { "Primary Chromaticities", Element(&P::EXIF_PrimaryChromaticities, 0) },
        { "YCbCr Coefficients", Element(&P::EXIF_YCbCrCoefficients, 1) },
        { "YCbCr Positioning", Named(&P::EXIF_YCbCrPositioning, Positionings) },
        { "Reference Black & White", Element(&P::EXIF_ReferenceBlackWhite, 0) },
        { "Copyright", Stored(&P::EXIF_Copyright) },
        { "Exposure Time", ExposureTime, ExposureTime, NumberOf(&P::EXIF_ExposureTime) },
        { "FNumber", Fixed(&P::EXIF_FNumber, 1, 4), Trimmed(Fixed(&P::EXIF_FNumber, 1, 4)) },
        { "Exposure Program", Named(&P::EXIF_ExposureProgram, Programs) },
        { "ISO Speed Ratings", ISOSpeed },
        { "Exif Version", Stored(&P::EXIF_ExifVersion) },
        { "Date & Time Original", Stored(&P::EXIF_DateTimeOriginal), Date(&P::EXIF_DateTimeOriginal), {}, 0, true },
        { "Date & Time Digitized", Stored(&P::EXIF_DateTimeDigitized), Date(&P::EXIF_DateTimeDigitized), {}, 0, true },
        { "Compressed Bits Per Pixel", Fixed(&P::EXIF_CompressedBitsPerPixel, 1, 8, 0),
            Trimmed(Fixed(&P::EXIF_CompressedBitsPerPixel, 1, 8, 0)) },
        { "Shutter Speed Value", ShutterSpeed, ShutterSpeed, ShutterSeconds },
        { "Aperture Value", Aperture },
        { "Brightness Value", Fixed(&P::EXIF_BrightnessValue, 2, 8, -1000) },
        { "Exposure Bias Value", Fixed(&P::EXIF_ExposureBiasValue, 2, 8, -1000) },
        { "Max Aperture Value", MaxAperture },
        { "Subject Distance", Fixed(&P::EXIF_SubjectDistance, 2, 8) },
        { "Metering Mode", Named(&P::EXIF_MeteringMode, MeteringModes) },
        { "Light Source", Named(&P::EXIF_LightSource, LightSources) },
        { "Flash", Named(&P::EXIF_Flash, Flashes) },
        { "Focal Length", WithUnit(Fixed(&P::EXIF_FocalLength, 1, 4), " mm."),
            WithUnit(Fixed(&P::EXIF_FocalLength, 1, 4), " mm"), NumberOf(&P::EXIF_FocalLength) },
        { "Subsec Time", Stored(&P::EXIF_SubsecTime) },
        { "Subsec Time Original", Stored(&P::EXIF_SubsecTimeOriginal) },
        { "Subsec Time Digitized", Stored(&P::EXIF_SubsecTimeDigitized) },
        { "Flash Pix Version", Stored(&P::EXIF_FlashPixVersion) },
        { "Color Space", Named(&P::EXIF_ColorSpace, ColorSpaces) },
        { "Exif Image Width", Whole(&P::EXIF_ExifImageWidth, 0), ThumbnailWidth },
        { "Exif Image Height", Whole(&P::EXIF_ExifImageHeight, 0), ThumbnailHeight },
        { "Related Sound File", Stored(&P::EXIF_RelatedSoundFile) },
        { "Focal Plane X Resolution", Fixed(&P::EXIF_FocalPlaneXResolution, 2, 8) },
        { "Focal Plane Y Resolution", Fixed(&P::EXIF_FocalPlaneYResolution, 2, 8) },
        { "Focal Plane Resolution Unit", Named(&P::EXIF_FocalPlaneResolutionUnit, Units) },
        { "Exposure Index", Fixed(&P::EXIF_ExposureIndex, 2, 8) },
        { "Sensing Method", Named(&P::EXIF_SensingMethod, SensingMethods) },
        { "File Source", Named(&P::EXIF_FileSource, FileSources) },
        { "Scene Type", SceneType },
        { "User Comment", UserComment },
        { "User Comment Code", UserCommentCode },
        { "Artist", Stored(&P::EXIF_Artist) },
        { "XP Title", Stored(&P::EXIF_XPTitle) },
        { "XP Comment", Stored(&P::EXIF_XPComment) },
        { "XP Author", Stored(&P::EXIF_XPAuthor) },
        { "XP Keywords", Stored(&P::EXIF_XPKeywords) },
        { "XP Subject", Stored(&P::EXIF_XPSubject) },
        { "XP Rating", Whole(&P::EXIF_XPRating, -1) },
        { "GPS Version ID", Stored(&P::EXIF_GPSVersionID) },
        { "GPS Latitude Ref", Trimmed(Stored(&P::EXIF_GPSLatitudeRef)) },
        { "GPS Latitude Degrees", GPSNumber(&P::EXIF_GPSLatitudeDegrees) },
        { "GPS Latitude Minutes", GPSNumber(&P::EXIF_GPSLatitudeMinutes) },
        { "GPS Latitude Seconds", GPSNumber(&P::EXIF_GPSLatitudeSeconds) },
        { "GPS Longitude Ref", Trimmed(Stored(&P::EXIF_GPSLongitudeRef)) },
        { "GPS Longitude Degrees", GPSNumber(&P::EXIF_GPSLongitudeDegrees) },
        { "GPS Longitude Minutes", GPSNumber(&P::EXIF_GPSLongitudeMinutes) },
        { "GPS Longitude Seconds", GPSNumber(&P::EXIF_GPSLongitudeSeconds) },
        { "GPS Altitude Ref", WithGPS(Trimmed(Stored(&P::EXIF_GPSAltitudeRef))) },
        { "GPS Altitude", WithUnit(GPSNumber(&P::EXIF_GPSAltitude), " m.") },
        { "GPS Time Stamp Hour", GPSNumber(&P::EXIF_GPSTimeStampHour) },
        { "GPS Time Stamp Minute", GPSNumber(&P::EXIF_GPSTimeStampMinute) },
        { "GPS Time Stamp Second", GPSNumber(&P::EXIF_GPSTimeStampSecond) },
        { "GPS Satellites", Trimmed(Stored(&P::EXIF_GPSSatellites)) },
        { "GPS Status", Trimmed(Stored(&P::EXIF_GPSStatus)) },
        { "GPS MeasureMode", Trimmed(Stored(&P::EXIF_GPSMeasureMode)) },
        { "GPS DOP", GPSNumber(&P::EXIF_GPSDOP) },
        { "GPS Speed Ref", Trimmed(Stored(&P::EXIF_GPSSpeedRef)) },
        { "GPS Speed", GPSNumber(&P::EXIF_GPSSpeed) },
        { "GPS Track Ref", Trimmed(Stored(&P::EXIF_GPSTrackRef)) },
        { "GPS Track", GPSNumber(&P::EXIF_GPSTrack) },
        { "GPS Img. Direction Ref", Trimmed(Stored(&P::EXIF_GPSImgDirectionRef)) },
        { "GPS Img. Direction", GPSNumber(&P::EXIF_GPSImgDirection) },
        { "GPS Map Datum", Trimmed(Stored(&P::EXIF_GPSMapDatum)) },
        { "GPS Dest. Latitude Ref", Trimmed(Stored(&P::EXIF_GPSDestLatitudeRef)) },
        { "GPS Dest. Latitude Degrees", GPSNumber(&P::EXIF_GPSDestLatitudeDegrees) },
        { "GPS Dest. Latitude Minutes", GPSNumber(&P::EXIF_GPSDestLatitudeMinutes) },
        { "GPS Dest. Latitude Seconds", GPSNumber(&P::EXIF_GPSDestLatitudeSeconds) },
        { "GPS Dest. Longitude Ref", Trimmed(Stored(&P::EXIF_GPSDestLongitudeRef)) },
        { "GPS Dest. Longitude Degrees", GPSNumber(&P::EXIF_GPSDestLongitudeDegrees) },
        { "GPS Dest. Longitude Minutes", GPSNumber(&P::EXIF_GPSDestLongitudeMinutes) },
        { "GPS Dest. Longitude Seconds", GPSNumber(&P::EXIF_GPSDestLongitudeSeconds) },
        { "GPS Dest. Bearing Ref", Trimmed(Stored(&P::EXIF_GPSDestBearingRef)) },
        { "GPS Dest. Bearing", GPSNumber(&P::EXIF_GPSDestBearing) },
        { "GPS Dest. Distance Ref", Trimmed(Stored(&P::EXIF_GPSDestDistanceRef)) },
        { "GPS Dest. Distance", GPSNumber(&P::EXIF_GPSDestDistance) },
        { "GPS Date Stamp", Trimmed(Stored(&P::EXIF_GPSDateStamp)) },
    };
    return fields;
}
