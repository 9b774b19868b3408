#include "suite/metadata/Fields.h"

#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/metadata/Twins.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/params/IptcFields.h"
#include "platform/TextFile.h"
#include "suite/metadata/NumberTexts.h"

#include <stdexcept>

namespace {

bool HasSize(const TIOParams& p)
{
    return p.Width > 0 && p.Height > 0;
}

TField::TText Whole(int TIOParams::*field)
{
    return [=](const TIOParams& p) { return QString::number(p.*field); };
}

QString Megapixels(const TIOParams& p)
{
    return HasSize(p) ? FixedText(double(p.Width) * p.Height / 1e6, 2) : QString();
}

QString AspectRatio(const TIOParams& p)
{
    return HasSize(p) ? FixedText(double(p.Width) / p.Height, 2) : QString();
}

TField Iptc(int dataSet, const QString& label)
{
    return { label, [=](const TIOParams& p) { return ReadIPTCFields(*p.IPTC_Info, 2, dataSet).join("; "); },
        [=](const TIOParams& p) { return ReadIPTCFields(*p.IPTC_Info, 2, dataSet).value(0); }, {}, dataSet };
}

QString Position(const TIOParams& p)
{
    if (p.EXIF_GPSVersionID.isEmpty())
        return {};
    const auto coordinate = [&p](const QString& name) -> TCoordinateTexts {
        const auto part = [&](const char* partName) { return FieldOf(name + partName).Text(p); };
        return { part("Degrees"), part("Minutes"), part("Seconds"), part("Ref") };
    };
    const QString position = PositionText(coordinate("GPS Latitude "), coordinate("GPS Longitude "));
    return position == "0 0 0,0 0 0" ? QString() : position; // so reads a block that holds only a date or an altitude
}

std::span<const TField> OtherFields()
{
    static const TField fields[] = {
        { "GPS Latitude,Longitude", Position },
        { "XMP Info", [](const TIOParams& p) { return IEDecode8Bit(p.XMP_Info); } },
        { "Other Info", [](const TIOParams& p) { return p.PNG_TextValues.value(p.PNG_TextValues.size() - 1); } },
    };
    return fields;
}

constexpr const char* RuleLabels[] = { "Pixel X Dimension", "Pixel Y Dimension", "Megapixels", "Aspect Ratio",
    "Bits Per Sample", "Samples Per Pixel", "DPI", "Image Description", "Make", "Model", "Orientation", "Software",
    "Date & Time", "Copyright", "Exposure Time", "FNumber", "Exposure Program", "ISO Speed Ratings",
    "Date & Time Original", "Date & Time Digitized", "Compressed Bits Per Pixel", "Shutter Speed Value",
    "Aperture Value", "Brightness Value", "Subject Distance", "Metering Mode", "Light Source", "Flash", "Focal Length",
    "Color Space", "Exif Image Width", "Exif Image Height", "User Comment", "Artist", "XP Title", "XP Comment",
    "XP Author", "XP Keywords", "XP Subject", "XP Rating", "GPS Latitude Ref", "GPS Latitude Degrees",
    "GPS Latitude Minutes", "GPS Latitude Seconds", "GPS Longitude Ref", "GPS Longitude Degrees",
    "GPS Longitude Minutes", "GPS Longitude Seconds", "Object name", "Caption/Abstract", "Keywords",
    "Special Instructions", "By-line", "By-line Title", "City", "Province/State", "Country/Primary Location Name",
    "Original Transmission Reference", "Credit", "Source", "Writer/Editor", "Edit status", "Urgency", "Category",
    "Supplemental Category", "Fixture Identifier", "Reference Service", "Reference Number", "Copyright Notice",
    "Image Type", "XMP Info", "Other Info" };

} // namespace

std::span<const TField> ImageFields()
{
    static const TField fields[] = {
        { "Pixel X Dimension", Whole(&TIOParams::Width) },
        { "Pixel Y Dimension", Whole(&TIOParams::Height) },
        { "Megapixels", Megapixels },
        { "Aspect Ratio", AspectRatio },
        { "Bits Per Sample", Whole(&TIOParams::BitsPerSample) },
        { "Samples Per Pixel", Whole(&TIOParams::SamplesPerPixel) },
        { "DPI", Whole(&TIOParams::DpiX) },
    };
    return fields;
}

std::span<const TField> IptcFields()
{
    static const TField fields[] = {
        Iptc(5, "Object name"),
        Iptc(120, "Caption/Abstract"),
        Iptc(25, "Keywords"),
        Iptc(40, "Special Instructions"),
        Iptc(55, "Date Created (CCYYMMDD)"),
        Iptc(60, "Time Created (HHMMSS±HHMM)"),
        Iptc(80, "By-line"),
        Iptc(85, "By-line Title"),
        Iptc(90, "City"),
        Iptc(95, "Province/State"),
        Iptc(100, "Country/Primary Location Code"),
        Iptc(101, "Country/Primary Location Name"),
        Iptc(103, "Original Transmission Reference"),
        Iptc(110, "Credit"),
        Iptc(115, "Source"),
        Iptc(122, "Writer/Editor"),
        Iptc(7, "Edit status"),
        Iptc(10, "Urgency"),
        Iptc(15, "Category"),
        Iptc(20, "Supplemental Category"),
        Iptc(22, "Fixture Identifier"),
        Iptc(30, "Release Date (CCYYMMDD)"),
        Iptc(35, "Release Time (HHMMSS±HHMM)"),
        Iptc(45, "Reference Service"),
        Iptc(47, "Reference Date (CCYYMMDD)"),
        Iptc(50, "Reference Number"),
        Iptc(65, "Originating Program"),
        Iptc(70, "Program Version"),
        Iptc(75, "Object Cycle (a=morning, b=evening, c=both)"),
        Iptc(116, "Copyright Notice"),
        Iptc(130, "Image Type"),
    };
    return fields;
}

const TField& FieldOf(const QString& label)
{
    for (const auto fields : { ImageFields(), ExifFields(), IptcFields(), OtherFields() })
        if (const auto found = std::ranges::find(fields, label, &TField::Label); found != fields.end())
            return *found;
    throw std::logic_error("There is no metadata field " + label.toStdString());
}

const TFields& RuleFields()
{
    static const TFields fields = [] {
        TFields list;
        for (const char* label : RuleLabels)
            list.push_back(&FieldOf(label));
        return list;
    }();
    return fields;
}

bool IsLeftAsTag(const TField& field, const TIOParams& params)
{
    return !HasSize(params) && (field.Label == "Megapixels" || field.Label == "Aspect Ratio");
}

QStringList RuleTexts(const TField& field, const TIOParams& params)
{
    if (field.DataSet)
        if (const QStringList entries = IETextsInIPTCOrXMP(params, field.DataSet); !entries.isEmpty())
            return entries;
    return { IsLeftAsTag(field, params) ? '<' + field.Label + '>' : field.Text(params) };
}
