#include "suite/metadata/Tags.h"

#include "platform/TrimmedBlanks.h"
#include "suite/metadata/Fields.h"
#include "suite/metadata/ImageRecord.h"
#include "suite/settings/SizeTexts.h"

#include <QDateTime>
#include <QFileInfo>

namespace {

using TValue = std::optional<QString>;

constexpr const char* ExifLabels[] = { "Image Description", "Make", "Model", "Orientation", "Software", "Date & Time",
    "Copyright", "Exposure Time", "FNumber", "Exposure Program", "ISO Speed Ratings", "Date & Time Original",
    "Date & Time Digitized", "Compressed Bits Per Pixel", "Shutter Speed Value", "Aperture Value", "Brightness Value",
    "Subject Distance", "Metering Mode", "Light Source", "Flash", "Focal Length", "Color Space", "Exif Image Width",
    "Exif Image Height", "User Comment", "Artist", "XP Title", "XP Comment", "XP Author", "XP Keywords", "XP Subject",
    "XP Rating", "GPS Latitude,Longitude" };
constexpr const char* IptcLabels[] = { "Object name", "Caption/Abstract", "Keywords", "Special Instructions", "By-line",
    "By-line Title", "City", "Province/State", "Country/Primary Location Name", "Original Transmission Reference",
    "Credit", "Source", "Writer/Editor", "Edit status", "Urgency", "Category", "Supplemental Category",
    "Fixture Identifier", "Reference Service", "Reference Number", "Copyright Notice", "Image Type" };
constexpr const char* NotForNames[] = { "Path", "Extension", "Full Path", "Position", "Image Description", "Software",
    "Caption/Abstract", "Original Transmission Reference", "Fixture Identifier", "Reference Service",
    "Reference Number" };
constexpr const char* DateFormats[] = { "dd mm yyyy", "ddmmyyyy", "mmddyyyy", "mm dd yyyy", "yyyy dd mm", "yyyyddmm",
    "yyyymmdd", "yyyy mm dd" };

TTag FileTag(const QString& caption, QString (*value)(const QString& path))
{
    return { '<' + caption + '>', caption, tgFile, [=](TTagSource& source) -> TValue { return value(source.Path); } };
}

TTag TimeTag(const QString& caption, QFile::FileTime which)
{
    return { '<' + caption + '>', caption, tgFile, [=](TTagSource& source) -> TValue {
                const QFileInfo file(source.Path);
                if (!file.isReadable())
                    return {};
                const QDateTime time = file.fileTime(which); // not every file system knows when a file was made
                return (time.isValid() ? time : file.lastModified()).toString("yyyyMMdd hh.mm.ss");
            } };
}

TTag FieldTag(const TField& field, TTagGroup group)
{
    const QString prefix = field.Label.startsWith("Pixel ") ? "Image " : "";
    return { '<' + prefix + field.Label + '>', field.Label, group, [&field](TTagSource& source) -> TValue {
                return IsLeftAsTag(field, source.Params()) ? TValue() : field.Text(source.Params());
            } };
}

TTag CurrentDateTag(const QString& format)
{
    return { "<Current Date|" + format + '>', format, tgCurrentDate,
        [=](TTagSource&) -> TValue { return QDate::currentDate().toString(QString(format).replace('m', 'M')); } };
}

QString DirectoryOf(const QString& path)
{
    return path.left(path.lastIndexOf('/') + 1);
}

QString SizeOf(const QString& path)
{
    const QFileInfo file(path);
    return file.exists() ? FormatFileSize(sfAuto, 2, file.size(), LocaleOfLists) : QString();
}

TTags MakeOverlayTags()
{
    TTags tags = {
        FileTag("File Name", FileNameWithoutExt),
        FileTag("Folder", [](const QString& path) { return path.section('/', -2, -2); }),
        FileTag("Path", DirectoryOf),
        FileTag("Extension", FileExtension),
        FileTag("Full Path", [](const QString& path) { return path; }),
        TimeTag("Accessed Date", QFile::FileAccessTime),
        TimeTag("Creation Date", QFile::FileBirthTime),
        TimeTag("Modified Date", QFile::FileModificationTime),
        FileTag("Size", SizeOf),
        { "<Position>", "Position", tgFile, [](TTagSource& source) -> TValue { return source.Position; } },
    };
    for (const TField& field : ImageFields())
        tags.push_back(FieldTag(field, tgImage));
    for (const char* label : ExifLabels)
        tags.push_back(FieldTag(FieldOf(label), tgEXIF));
    for (const char* label : IptcLabels)
        tags.push_back(FieldTag(FieldOf(label), tgIPTC));
    return tags;
}

// By one of the file systems that pictures travel on.
bool IsForbiddenInNames(QChar c)
{
    return c < u' ' || QStringView(u"\\/:*?\"<>|").contains(c);
}

TTag Guarded(TTag tag)
{
    tag.Value = [plain = tag.Value](TTagSource& source) {
        TValue value = plain(source);
        if (!value)
            return value;
        value = TrimmedBlanks(*value).toString(); // cameras fill what nobody has told them
        std::replace_if(value->begin(), value->end(), IsForbiddenInNames, '_');
        return value;
    };
    return tag;
}

TTags MakeRenameTags()
{
    TTags tags;
    for (const TTag& tag : OverlayTags())
        if (std::ranges::none_of(NotForNames, [&](const char* caption) { return tag.Caption == caption; }))
            tags.push_back(tag.Group == tgFile ? tag : Guarded(tag));
    auto place = std::ranges::find(tags, tgImage, &TTag::Group);
    for (const char* format : DateFormats)
        place = tags.insert(place, CurrentDateTag(format)) + 1;
    return tags;
}

} // namespace

const TIOParams& TTagSource::Params()
{
    if (!Record)
        Record = std::make_shared<TImageRecord>(Path);
    return Record->Params();
}

const TTags& OverlayTags()
{
    static const TTags tags = MakeOverlayTags();
    return tags;
}

const TTags& RenameTags()
{
    static const TTags tags = MakeRenameTags();
    return tags;
}

QString ExpandTags(QString mask, const TTags& tags, TTagSource source)
{
    for (const TTag& tag : tags)
        if (mask.contains(tag.Tag))
            if (const TValue value = tag.Value(source))
                mask = ExpandRuleTag(mask, tag.Tag, *value);
    return mask;
}

QString ExpandRuleTag(QString text, const QString& tag, const QString& value)
{
    return text.replace(tag, value);
}

QString FileExtension(const QString& path)
{
    const qsizetype dot = path.lastIndexOf('.');
    return dot > path.lastIndexOf('/') ? path.sliced(dot) : QString();
}

QString FileNameWithoutExt(const QString& path)
{
    return path.sliced(path.lastIndexOf('/') + 1).chopped(FileExtension(path).size());
}
