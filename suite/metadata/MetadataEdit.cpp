#include "suite/metadata/MetadataEdit.h"

#include "imaging/io/hub/IO.h"
#include "imaging/io/params/IptcFields.h"
#include "imaging/processing/resample/Resample.h"
#include "platform/SafeFile.h"
#include "suite/metadata/Fields.h"
#include "suite/metadata/ImageRecord.h"

#include <QBuffer>
#include <QFile>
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

// Those of ours that the IPTC Information Interchange Model lets stand several times.
constexpr int RepeatableDataSets[] = { 20, 25, 45, 47, 50, 80, 85, 122 };

QString TextIn(const TMetadataEdit& edit, const QString& label)
{
    const auto found = edit.find(label);
    return found == edit.end() ? QString() : found->second;
}

void Put(P& exif, const TWritable& row, QString text)
{
    if (row.Pattern)
        text = text.trimmed().toUpper();
    if (const auto* bytes = std::get_if<QByteArray P::*>(&row.Field))
        exif.** bytes = text.toUtf8();
    else if (const auto* wide = std::get_if<QString P::*>(&row.Field))
        exif.** wide = text;
    else if (const auto* number = std::get_if<double P::*>(&row.Field))
        exif.** number = text.toDouble();
    else
        exif.*std::get<int P::*>(row.Field) = text.toInt();
}

// A value that reads as the edit does keeps its bytes. These two answer whether anything has changed.
bool PutExif(TIOParams& params, const TMetadataEdit& edit)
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
            params.EXIF_UserCommentCode = QByteArray("UNICODE\0", 8);
    }
    return !changed.empty();
}

bool PutIptc(TIOParams& params, const TMetadataEdit& edit)
{
    bool changed = false;
    for (const TField& field : IptcFields()) {
        const QString text = TextIn(edit, field.Label);
        if (!edit.contains(field.Label) || text == field.Cell(params))
            continue;
        const bool repeats = std::ranges::count(RepeatableDataSets, field.DataSet);
        WriteIPTCFields(*params.IPTC_Info, 2, field.DataSet, repeats ? SplitSemicolonList(text) : QStringList(text));
        changed = true;
    }
    return changed;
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

// The file gets both or neither.
bool Inject(TZidarUdIO& io, QIODevice& input, QIODevice& output, bool exif, bool iptc)
{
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
    return params.EXIF_Orientation >= 5 && params.EXIF_Orientation <= 8 ? size.transposed() : size;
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

QString ProblemOf(const TMetadataEdit& edit)
{
    for (const TWritable& row : Writables) {
        const QString text = TextIn(edit, row.Label).trimmed();
        if (!row.Pattern || text.isEmpty())
            continue;
        const QRegularExpression form(QRegularExpression::anchoredPattern(row.Pattern));
        if (!form.match(text).hasMatch() || (row.Most > 0 && text.toDouble() > row.Most))
            return QObject::tr("%1 must be %2, not \"%3\".").arg(row.Label, row.Wanted, text);
    }
    return {};
}

QString WriteMetadata(const TFile& file, const TMetadataEdit& edit)
{
    if (const QString problem = ProblemOf(edit); !problem.isEmpty())
        return problem;
    TSafeFile output(file);
    QFile input;
    if (!output.Open() || !output.ReadOld(input))
        return output.Error();
    const TImageRecord record(input);
    if (const QString problem = ProblemOf(record); !problem.isEmpty())
        return problem;
    const bool exif = PutExif(record.Params(), edit), iptc = PutIptc(record.Params(), edit);
    if (exif)
        ProvideExif(record.Params());
    if (!exif && !iptc)
        return {};
    if (input.seek(0) && Inject(record.IO(), input, output.Device(), exif, iptc) && output.Commit())
        return {};
    return output.Error().isEmpty() ? FailureOf(record.IO()) : output.Error();
}

QString WriteNewExifThumbnail(const QString& path)
{
    TSafeFile output(path);
    QFile input;
    if (!output.Open() || !output.ReadOld(input))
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
