// The one table of the metadata fields and their texts. All of it works on any thread.
//
//     const TImageRecord record(path);
//     FieldOf("Exposure Time").Text(record.Params()); // "1/250 sec"
#pragma once

#include <QStringList>

#include <functional>
#include <optional>
#include <span>
#include <vector>

class TIOParams;

struct TField
{
    using TText = std::function<QString(const TIOParams&)>; // empty: the image has no such value

    QString Label;
    TText Cell; // in the information window and its exports: dates as stored, all keywords
    TText Text = Cell; // in masks and rules: "20050723 14.30.00", the first keyword
    // For the fields whose text carries a unit: seconds, millimetres. Empty for the others.
    std::function<std::optional<double>(const TIOParams&)> Number = {};
    int DataSet = 0; // of IPTC's record 2
    bool IsDate = false; // its text is digits of a date and time, among separators
};
using TFields = std::vector<const TField*>;

const TField& FieldOf(const QString& label); // an unknown label raises

std::span<const TField> ImageFields(); // size, depth, resolution
std::span<const TField> ExifFields(); // the 95 rows of the EXIF grid
std::span<const TField> IptcFields(); // the 31 rows of the IPTC grid

// The 72 fields that a search rule can test. Settings store the index.
const TFields& RuleFields();
// What a rule compares: the field's Text, or each entry of an IPTC field, which may stand in XMP as well. For
// "Megapixels" and "Aspect Ratio" of an image without a size the label between "<" and ">".
QStringList RuleTexts(const TField& field, const TIOParams& params);

bool IsLeftAsTag(const TField& field, const TIOParams& params); // those two cases
