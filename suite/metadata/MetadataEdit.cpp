#include "suite/metadata/MetadataEdit.h"

#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/metadata/MakersTexts.h"
#include "imaging/io/metadata/SeenPictures.h"
#include "imaging/io/metadata/Twins.h"
#include "imaging/io/params/IptcFields.h"
#include "imaging/processing/geometry/Orientation.h"
#include "imaging/processing/resample/Resample.h"
#include "platform/FileToRead.h"
#include "platform/PlainDigits.h"
#include "platform/SafeFile.h"
#include "suite/metadata/ClearMetadata.h"
#include "suite/metadata/Fields.h"
#include "suite/metadata/ImageRecord.h"
#include "suite/metadata/Topics.h"

#include <QBuffer>
#include <QDate>
#include <QRegularExpression>

#include <variant>

namespace {

using P = TIOEXIFFields;

struct TWritable
{
    const char* Label;
    std::variant<QByteArray P::*, QString P::*, int P::*, double P::*> Field;
    const char* Pattern = nullptr; // absent: any text
    const char* Wanted = nullptr;
    double Most = 0; // of a number
};

constexpr char Decimal[] = R"((\d+\.?\d*|\.\d+)(e-\d+)?)";
constexpr int PositionFieldCount = 9;
const QByteArray UnicodeComment("UNICODE\0", 8);

const TWritable Writables[] = {
    { "Image Description", &P::EXIF_ImageDescription },
    { "Copyright", &P::EXIF_Copyright },
    { "User Comment", &P::EXIF_UserComment },
    { "Artist", &P::EXIF_Artist },
    { "XP Title", &P::EXIF_XPTitle },
    { "XP Comment", &P::EXIF_XPComment },
    { "XP Author", &P::EXIF_XPAuthor },
    { "XP Keywords", &P::EXIF_XPKeywords },
    { "XP Subject", &P::EXIF_XPSubject },
    { "XP Rating", &P::EXIF_XPRating, R"(-1|\d+)", "a whole number", 65535 },
    { "GPS Version ID", &P::EXIF_GPSVersionID, R"(\d{1,3}(\.\d{1,3}){0,3})", "a version such as 2.2.0.0" },
    { "GPS Latitude Ref", &P::EXIF_GPSLatitudeRef, "[NSns]", "N or S" },
    { "GPS Latitude Degrees", &P::EXIF_GPSLatitudeDegrees, Decimal, "a number from 0 to 90", 90 },
    { "GPS Latitude Minutes", &P::EXIF_GPSLatitudeMinutes, Decimal, "a number from 0 to 60", 60 },
    { "GPS Latitude Seconds", &P::EXIF_GPSLatitudeSeconds, Decimal, "a number from 0 to 60", 60 },
    { "GPS Longitude Ref", &P::EXIF_GPSLongitudeRef, "[EWew]", "E or W" },
    { "GPS Longitude Degrees", &P::EXIF_GPSLongitudeDegrees, Decimal, "a number from 0 to 180", 180 },
    { "GPS Longitude Minutes", &P::EXIF_GPSLongitudeMinutes, Decimal, "a number from 0 to 60", 60 },
    { "GPS Longitude Seconds", &P::EXIF_GPSLongitudeSeconds, Decimal, "a number from 0 to 60", 60 },
};

// CCYYMMDD, where 00 stands for a month or day that isn't known.
bool IsIptcDate(const QString& text)
{
    QString day = text;
    for (const int at : { 4, 6 })
        if (day.mid(at, 2) == "00")
            day.replace(at, 2, "01");
    return text.size() == 8 && QDate::fromString(day, "yyyyMMdd").isValid();
}

bool IsIptcTime(const QString& text)
{
    static const QRegularExpression form(R"(^([01]\d|2[0-3])([0-5]\d){2}[+-](0\d|1[0-4])[0-5]\d$)");
    return form.match(text).hasMatch();
}

bool IsDigit(const QString& text)
{
    return text.size() == 1 && text[0] >= u'0' && text[0] <= u'9';
}

// What the IPTC Information Interchange Model lets the data sets of its record 2 hold.
struct TIptcRule
{
    int DataSet;
    int Longest; // bytes
    bool Repeats = false;
    bool (*Holds)(const QString& text) = nullptr; // absent: any text
    const char* Wanted = nullptr;
};

constexpr char WantedDate[] = "a date such as 20261231", WantedTime[] = "a time such as 143000+0100";

constexpr TIptcRule IptcRules[] = { { 5, 64 }, { 7, 64 }, { 10, 1, false, IsDigit, "a digit" }, { 15, 3 },
    { 20, 32, true }, { 22, 32 }, { 25, 64, true }, { 30, 8, false, IsIptcDate, WantedDate },
    { 35, 11, false, IsIptcTime, WantedTime }, { 40, 256 }, { 45, 10, true }, { 47, 8, true, IsIptcDate, WantedDate },
    { 50, 8, true }, { 55, 8, false, IsIptcDate, WantedDate }, { 60, 11, false, IsIptcTime, WantedTime }, { 65, 32 },
    { 70, 10 }, { 75, 1 }, { 80, 32, true }, { 85, 32, true }, { 90, 32 }, { 95, 32 }, { 100, 3 }, { 101, 64 },
    { 103, 32 }, { 110, 32 }, { 115, 32 }, { 116, 128 }, { 120, 2000 }, { 122, 32, true }, { 130, 2 } };

const TIptcRule& RuleOf(const TField& field)
{
    return *std::ranges::find(IptcRules, field.DataSet, &TIptcRule::DataSet);
}

QStringList EntriesOf(const TField& field, const QString& text)
{
    return RuleOf(field).Repeats ? SplitSemicolonList(text) : QStringList(text.trimmed());
}

QString TextIn(const TMetadataEdit& edit, const QString& label)
{
    const auto found = edit.find(label);
    return found == edit.end() ? QString() : found->second;
}

QString Quoted(const QString& text)
{
    constexpr int Shown = 60; // characters
    return '"' + (text.size() > Shown ? text.left(Shown) + u'…' : text) + '"';
}

// Of a row with a pattern: "52,5" does for "52.5", in the digits of every language.
QString PlainValue(const QString& typed)
{
    return InPlainDigits(typed).replace(',', '.').trimmed();
}

void Put(P& exif, const TWritable& row, QString text)
{
    if (row.Pattern)
        text = PlainValue(text).toUpper();
    if (const auto* bytes = std::get_if<QByteArray P::*>(&row.Field))
        exif.** bytes = text.toUtf8();
    else if (const auto* wide = std::get_if<QString P::*>(&row.Field))
        exif.** wide = text;
    else if (const auto* number = std::get_if<double P::*>(&row.Field))
        exif.** number = text.toDouble();
    else
        exif.*std::get<int P::*>(row.Field) = text.toInt();
}

// Its altitude, and what the camera calls it.
void ForgetOldPlace(TIOParams& params)
{
    params.EXIF_GPSAltitudeRef.clear();
    params.EXIF_GPSAltitude = 0;
    IEForgetMakersPlace(params);
}

// A value that reads as the edit does keeps its bytes.
void PutExif(TIOParams& params, const TMetadataEdit& edit)
{
    std::vector<const TWritable*> changed;
    for (const TWritable& row : Writables) {
        const QString text = TextIn(edit, row.Label);
        const bool isMeant = PositionLabels().contains(row.Label)
            ? HasWholePosition(edit)
            : edit.contains(row.Label) && (!row.Pattern || !text.trimmed().isEmpty());
        if (isMeant && text != FieldOf(row.Label).Cell(params))
            changed.push_back(&row);
    }
    for (const TWritable* row : changed) {
        Put(params, *row, TextIn(edit, row->Label));
        if (row->Field == decltype(row->Field)(&P::EXIF_UserComment)
            && !params.EXIF_UserCommentCode.startsWith("ASCII"))
            params.EXIF_UserCommentCode = UnicodeComment;
        if (row->Label != QLatin1String("GPS Version ID") && PositionLabels().contains(row->Label))
            ForgetOldPlace(params);
    }
}

// What XMP tells of a field that is to be cleared becomes a part of it: XMP follows.
void TakeFromXMP(TIOParams& params, const TMetadataEdit& edit)
{
    for (const TField& field : IptcFields())
        if (edit.contains(field.Label) && TextIn(edit, field.Label).isEmpty())
            WriteIPTCFields(*params.IPTC_Info, 2, field.DataSet, IETextsInIPTCOrXMP(params, field.DataSet));
    if (edit.contains("User Comment") && TextIn(edit, "User Comment").isEmpty()) {
        params.EXIF_UserComment = IEUserComment(params);
        params.EXIF_UserCommentCode = UnicodeComment;
    }
    params.KeepAsRead();
}

// By their data sets.
std::span<const std::pair<int, QStringList>> FieldsOfLists()
{
    static const std::pair<int, QStringList> lists[] = { { 20, { "Supplemental Category" } },
        { IPTCKeywords, { "Keywords", "XP Keywords" } }, { 80, { "By-line", "Artist", "XP Author" } } };
    return lists;
}

void ReplaceLists(TIOParams& params, const TMetadataEdit& edit)
{
    for (const auto& [dataSet, labels] : FieldsOfLists()) {
        QStringList texts;
        for (const QString& label : labels)
            texts += SplitSemicolonList(TextIn(edit, label));
        texts.removeDuplicates();
        if (!texts.isEmpty())
            IEReplaceList(params, dataSet, texts);
    }
}

void PutIptc(TIOParams& params, const TMetadataEdit& edit)
{
    for (const TField& field : IptcFields()) {
        const QString text = TextIn(edit, field.Label);
        if (edit.contains(field.Label) && text != field.Cell(params))
            WriteIPTCFields(*params.IPTC_Info, 2, field.DataSet, EntriesOf(field, text));
    }
    for (const TTopic& topic : Topics())
        for (const int dataSet : edit.contains(topic.Name) ? topic.DataSets : std::vector<int>())
            ClearIPTCField(*params.IPTC_Info, 2, dataSet);
}

bool HaveSameFields(const P& a, const P& b)
{
    return std::ranges::all_of(Writables,
        [&](const TWritable& row) { return std::visit([&](auto field) { return a.*field == b.*field; }, row.Field); });
}

void ProvideExif(TIOParams& params)
{
    if (!std::exchange(params.EXIF_HasEXIFData, true) && params.EXIF_ExifVersion.isEmpty())
        params.EXIF_ExifVersion = "0230";
}

QString ProblemOf(const TImageRecord& record)
{
    if (!record.IsRead())
        return record.Error();
    return record.Params().FileType == ioJPEG ? QString() : QObject::tr("Only JPEG files can be written.");
}

QString FailureOf(const TZidarUdIO& io)
{
    return io.Error().isEmpty() ? QObject::tr("The file is damaged.") : io.Error();
}

// That no single field holds.
std::vector<TMetadataPart> ClearedParts(const TMetadataEdit& edit)
{
    std::vector<TMetadataPart> parts;
    if (RemovesPosition(edit))
        parts.push_back(mpGPS);
    for (const TTopic& topic : Topics())
        if (edit.contains(topic.Name))
            parts.push_back(topic.Part);
    return parts;
}

// The file gets both or neither.
bool Inject(TZidarUdIO& io, QIODevice& input, QIODevice& output, bool exif, bool iptc)
{
    if (!exif && !iptc)
        return output.write(input.readAll()) >= 0;
    if (!exif || !iptc)
        return exif ? io.InjectJpegEXIF(input, output) : io.InjectJpegIPTC(input, output);
    QBuffer between;
    between.open(QIODevice::ReadWrite);
    return io.InjectJpegEXIF(input, between) && between.seek(0) && io.InjectJpegIPTC(between, output);
}

// Of the upright thumbnail, which is 160 pixels wide as the file stores it.
QSize ThumbnailSize(const TIOParams& params)
{
    constexpr int Width = 160, MostHeight = 1024;
    const int height = int(std::clamp(double(Width) * params.Height / params.Width + 0.5, 1.0, 1e9));
    const QSize size =
        QSize(Width, height).scaled(Width, std::min(height, MostHeight), Qt::KeepAspectRatio).expandedTo({ 1, 1 });
    return IELiesOnItsSide(params.EXIF_Orientation) ? size.transposed() : size;
}

} // namespace

const QStringList& WritableExifLabels()
{
    static const QStringList labels = [] {
        QStringList list;
        for (const TWritable& row : Writables)
            list += row.Label;
        return list;
    }();
    return labels;
}

const QStringList& PositionLabels()
{
    static const QStringList labels = WritableExifLabels().last(PositionFieldCount);
    return labels;
}

bool IsClearedWhenEmpty(const QString& label)
{
    return std::ranges::none_of(Writables, [&](const TWritable& row) { return row.Pattern && label == row.Label; });
}

bool IsLongText(const QString& label)
{
    constexpr int LongDataSets[] = { 5, 120, 25, 40, 101, 116 };
    return WritableExifLabels().contains(label) ? IsClearedWhenEmpty(label) && label != "Copyright"
                                                : std::ranges::count(LongDataSets, FieldOf(label).DataSet) > 0;
}

bool HasWholePosition(const TMetadataEdit& edit)
{
    return std::ranges::all_of(PositionLabels(),
        [&](const QString& label) { return label.endsWith("Seconds") || !TextIn(edit, label).trimmed().isEmpty(); });
}

bool RemovesPosition(const TMetadataEdit& edit)
{
    return std::ranges::all_of(PositionLabels().sliced(1),
        [&](const QString& label) { return edit.contains(label) && TextIn(edit, label).trimmed().isEmpty(); });
}

QStringList FieldsOfSameList(const QString& label)
{
    for (const auto& [dataSet, labels] : FieldsOfLists())
        if (labels.contains(label))
            return labels;
    return {};
}

QStringList ProblemsOf(const TMetadataEdit& edit)
{
    QStringList problems;
    const auto refuse = [&](const QString& label, const QString& wanted, const QString& found) {
        problems += QObject::tr("%1 must be %2, not %3.").arg(label, wanted, found);
    };
    for (const TWritable& row : Writables) {
        const QString typed = TextIn(edit, row.Label).trimmed(), text = PlainValue(typed);
        if (!row.Pattern || typed.isEmpty())
            continue;
        const QRegularExpression form(QRegularExpression::anchoredPattern(row.Pattern));
        if (!form.match(text).hasMatch() || (row.Most > 0 && text.toDouble() > row.Most))
            refuse(row.Label, row.Wanted, Quoted(typed));
    }
    for (const TField& field : IptcFields()) {
        const TIptcRule& rule = RuleOf(field);
        for (const QString& entry : EntriesOf(field, TextIn(edit, field.Label)))
            if (rule.Holds && !entry.isEmpty() && !rule.Holds(entry))
                refuse(field.Label, rule.Wanted, Quoted(entry));
            else if (const qsizetype length = entry.toUtf8().size(); length > rule.Longest)
                refuse(field.Label,
                    QObject::tr("at most %1 letters long (accented ones count as two)").arg(rule.Longest),
                    QObject::tr("%1 as in %2").arg(length).arg(Quoted(entry)));
    }
    return problems;
}

QString WriteMetadata(const TFile& file, const TMetadataEdit& edit, TOtherItems others)
{
    if (const QStringList problems = ProblemsOf(edit); !problems.isEmpty())
        return problems.join('\n');
    TSafeFile output(file);
    TIEFileToRead input;
    if (!IEOpenToChange(output, file, input))
        return output.Error();
    const TImageRecord record(input);
    if (const QString problem = ProblemOf(record); !problem.isEmpty())
        return problem;
    TIOParams& params = record.Params();
    const P exifBefore = params;
    const QByteArray iptcBefore = params.IPTC_Info->DataSets();
    TakeFromXMP(params, edit);
    if (others == TOtherItems::Go)
        ReplaceLists(params, edit);
    PutExif(params, edit);
    PutIptc(params, edit);
    IEMakeTwinsAgree(params);
    const bool exif = !HaveSameFields(params, exifBefore);
    const bool iptc = params.IPTC_Info->DataSets() != iptcBefore
        || (!exif && IEFollowTwins(params.XMP_Info, params) != params.XMP_Info); // which goes with either
    if (exif)
        ProvideExif(params);
    const std::vector<TMetadataPart> parts = ClearedParts(edit);
    if (!exif && !iptc && parts.empty())
        return {};
    QBuffer edited; // from which these go
    edited.open(QIODevice::WriteOnly);
    QIODevice& target = parts.empty() ? output.Device() : edited;
    if (!input.seek(0) || !Inject(record.IO(), input, target, exif, iptc))
        return output.Error().isEmpty() ? FailureOf(record.IO()) : output.Error();
    if (!parts.empty()) {
        QByteArray bytes = edited.data();
        for (const TMetadataPart part : parts)
            bytes = WithoutMetadata(bytes, part, file.Path);
        if (input.seek(0) && input.readAll() == bytes)
            return {};
        output.Device().write(bytes);
    }
    return output.Commit() ? QString() : output.Error();
}

QString WriteNewExifThumbnail(const TFile& file)
{
    TSafeFile output(file);
    TIEFileToRead input;
    if (!IEOpenToChange(output, file, input))
        return output.Error();
    const TImageRecord record(input);
    if (const QString problem = ProblemOf(record); !problem.isEmpty())
        return problem;
    TZidarUdIO picture;
    picture.Params().OptimizeLoadingParams(640, 640, false);
    picture.Params().SetEnableAdjustOrientation(true);
    if (!input.seek(0) || !picture.LoadFromStream(input))
        return FailureOf(picture);
    const QSize size = ThumbnailSize(record.Params());
    auto thumbnail = std::make_unique<TIEBitmap>();
    thumbnail->Assign(*picture.IEBitmap());
    thumbnail->SetPixelFormat(ie24RGB);
    IEResampleBitmapInPlace(*thumbnail, rfTriangle, size.width(), size.height());
    record.Params().EXIF_Bitmap = std::move(thumbnail);
    ProvideExif(record.Params());
    if (input.seek(0) && Inject(record.IO(), input, output.Device(), true, false) && output.Commit())
        return {};
    return output.Error().isEmpty() ? FailureOf(record.IO()) : output.Error();
}

QStringList SplitSemicolonList(const QString& text)
{
    QStringList parts;
    for (const QString& part : text.split(';'))
        if (!part.trimmed().isEmpty())
            parts += part.trimmed();
    return parts;
}
