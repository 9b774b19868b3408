#include "imaging/io/metadata/Twins.h"

#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/blocks/MarkerList.h"
#include "imaging/io/metadata/ExifTags.h"
#include "imaging/io/metadata/People.h"
#include "imaging/io/metadata/XmpPacket.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/params/IptcFields.h"
#include "platform/TextFile.h"
#include "platform/TrimmedBlanks.h"

#include <QSet>

#include <cmath>

namespace {

constexpr int Caption = 120, DateCreated = 55, TimeCreated = 60, Program = 65, ProgramVersion = 70;

struct TExifTexts
{
    using TRead = QStringList (*)(const TIOParams& params);
    using TWrite = void (*)(TIOParams& params, const QStringList& texts);
    constexpr TExifTexts(TRead read = nullptr, TWrite write = nullptr)
        : Read(read)
        , Write(write)
    { }
    TRead Read;
    TWrite Write; // where IPTC has the value too
};

template <QByteArray TIOEXIFFields::*Field>
constexpr TExifTexts Text = { [](const TIOParams& params) { return QStringList(IEDecode8Bit(params.*Field)); },
    [](TIOParams& params, const QStringList& texts) { params.*Field = texts.join("; ").toUtf8(); } };

// "Ann; Bob"
QStringList Items(const QString& text)
{
    QStringList items = text.split(u';');
    for (QString& item : items)
        item = item.trimmed();
    return items;
}

template <QString TIOEXIFFields::*Field>
constexpr TExifTexts List = { [](const TIOParams& params) { return Items(params.*Field); },
    [](TIOParams& params, const QStringList& texts) { params.*Field = texts.join(u';'); } };

constexpr TExifTexts Artists = { [](const TIOParams& params) { return Items(IEDecode8Bit(params.EXIF_Artist)); },
    Text<&TIOEXIFFields::EXIF_Artist>.Write };

constexpr TExifTexts Title = { [](const TIOParams& params) { return QStringList(params.EXIF_XPTitle); },
    [](TIOParams& params, const QStringList& texts) { params.EXIF_XPTitle = texts.join("; "); } };

QStringList Comment(const TIOParams& params)
{
    return { params.EXIF_UserComment };
}

QStringList Rating(const TIOParams& params)
{
    return params.EXIF_XPRating < 0 ? QStringList() : QStringList(QString::number(params.EXIF_XPRating));
}

QStringList RatingPercent(const TIOParams& params)
{
    return params.EXIF_XPRating < 0 ? QStringList()
                                    : QStringList(QString::number(IERatingInPercent(params.EXIF_XPRating)));
}

// "46,57.08N"
QStringList Coordinate(const QByteArray& reference, double degrees, double minutes, double seconds)
{
    if (reference.isEmpty())
        return {};
    const double all = std::abs(degrees) * 60 + minutes + seconds / 60;
    return { QString::number(std::floor(all / 60), 'f', 0) + u',' + QString::number(std::fmod(all, 60), 'f', 8)
        + QString::fromLatin1(reference.first(1)) };
}

QStringList Latitude(const TIOParams& p)
{
    return p.EXIF_GPSVersionID.isEmpty() ? QStringList()
                                         : Coordinate(p.EXIF_GPSLatitudeRef, p.EXIF_GPSLatitudeDegrees,
                                             p.EXIF_GPSLatitudeMinutes, p.EXIF_GPSLatitudeSeconds);
}

QStringList Longitude(const TIOParams& p)
{
    return p.EXIF_GPSVersionID.isEmpty() ? QStringList()
                                         : Coordinate(p.EXIF_GPSLongitudeRef, p.EXIF_GPSLongitudeDegrees,
                                             p.EXIF_GPSLongitudeMinutes, p.EXIF_GPSLongitudeSeconds);
}

// The data sets of IPTC's record 2 are those that the IPTC Photo Metadata Standard maps to XMP.
struct TTwin
{
    TXmpName Name;
    TXmpKind Kind = TXmpKind::Text;
    int DataSet = 0; // 0: none
    std::array<TExifTexts, 2> Exif = {};

    bool IsList() const { return Kind == TXmpKind::Bag || Kind == TXmpKind::Seq; }
};

const TTwin Twins[] = {
    { { Xmp::DublinCore, "title" }, TXmpKind::Alt, 5, { Title } },
    { { Xmp::Photoshop, "Urgency" }, TXmpKind::Text, 10 },
    { { Xmp::Photoshop, "Category" }, TXmpKind::Text, 15 },
    { { Xmp::Photoshop, "SupplementalCategories" }, TXmpKind::Bag, 20 },
    { { Xmp::DublinCore, "subject" }, TXmpKind::Bag, IPTCKeywords, { List<&TIOEXIFFields::EXIF_XPKeywords> } },
    { { Xmp::Photoshop, "Instructions" }, TXmpKind::Text, 40 },
    { { Xmp::Photoshop, "DateCreated" }, TXmpKind::Text, DateCreated },
    { { Xmp::Basic, "CreatorTool" }, TXmpKind::Text, Program },
    { { Xmp::DublinCore, "creator" }, TXmpKind::Seq, 80, { Artists, List<&TIOEXIFFields::EXIF_XPAuthor> } },
    { { Xmp::Photoshop, "AuthorsPosition" }, TXmpKind::Text, 85 },
    { { Xmp::Photoshop, "City" }, TXmpKind::Text, 90 },
    { { Xmp::Iptc, "Location" }, TXmpKind::Text, 92 },
    { { Xmp::Photoshop, "State" }, TXmpKind::Text, 95 },
    { { Xmp::Iptc, "CountryCode" }, TXmpKind::Text, 100 },
    { { Xmp::Photoshop, "Country" }, TXmpKind::Text, 101 },
    { { Xmp::Photoshop, "TransmissionReference" }, TXmpKind::Text, 103 },
    { { Xmp::Photoshop, "Headline" }, TXmpKind::Text, 105 },
    { { Xmp::Photoshop, "Credit" }, TXmpKind::Text, 110 },
    { { Xmp::Photoshop, "Source" }, TXmpKind::Text, 115 },
    { { Xmp::DublinCore, "rights" }, TXmpKind::Alt, 116, { Text<&TIOEXIFFields::EXIF_Copyright> } },
    { { Xmp::DublinCore, "description" }, TXmpKind::Alt, Caption, { Text<&TIOEXIFFields::EXIF_ImageDescription> } },
    { { Xmp::Photoshop, "CaptionWriter" }, TXmpKind::Text, 122 },
    { { Xmp::Basic, "Rating" }, TXmpKind::Text, 0, { Rating } },
    { { Xmp::MicrosoftPhoto, "Rating" }, TXmpKind::Text, 0, { RatingPercent } },
    { { Xmp::Tiff, "ImageDescription" }, TXmpKind::Alt, 0, { Text<&TIOEXIFFields::EXIF_ImageDescription> } },
    { { Xmp::Tiff, "Artist" }, TXmpKind::Text, 0, { Text<&TIOEXIFFields::EXIF_Artist> } },
    { { Xmp::Tiff, "Copyright" }, TXmpKind::Alt, 0, { Text<&TIOEXIFFields::EXIF_Copyright> } },
    { { Xmp::Exif, "UserComment" }, TXmpKind::Alt, 0, { Comment } },
    { { Xmp::Exif, "GPSLatitude" }, TXmpKind::Text, 0, { Latitude } },
    { { Xmp::Exif, "GPSLongitude" }, TXmpKind::Text, 0, { Longitude } },
};

const TTwin* TwinOf(int dataSet)
{
    const auto found = std::ranges::find(Twins, dataSet, &TTwin::DataSet);
    return found == std::end(Twins) ? nullptr : found;
}

// "20200102" and "103000+0100" as "2020-01-02T10:30:00+01:00"
QString CreationTime(const TIOParams& params)
{
    QString date = ReadIPTCField(*params.IPTC_Info, 2, DateCreated);
    QString time = ReadIPTCField(*params.IPTC_Info, 2, TimeCreated);
    if (date.size() != 8)
        return date;
    date.insert(6, u'-').insert(4, u'-');
    if (time.size() != 11)
        return date;
    return date + u'T' + time.insert(9, u':').insert(4, u':').insert(2, u':');
}

QStringList TextsOfIPTC(const TIOParams& params, int dataSet)
{
    QStringList texts =
        dataSet == DateCreated ? QStringList(CreationTime(params)) : ReadIPTCFields(*params.IPTC_Info, 2, dataSet);
    if (dataSet == Program && !texts.isEmpty())
        texts = { (texts[0] + u' ' + ReadIPTCField(*params.IPTC_Info, 2, ProgramVersion)).trimmed() };
    texts.removeAll(QString());
    return texts;
}

// What each of its twins says, IPTC first.
QList<QStringList> TextsOf(const TTwin& twin, const TIOParams& params)
{
    QList<QStringList> all;
    if (twin.DataSet != 0)
        all += TextsOfIPTC(params, twin.DataSet);
    for (const TExifTexts& texts : twin.Exif)
        if (texts.Read) {
            all += texts.Read(params);
            all.last().removeAll(QString());
        }
    return all;
}

struct TEditedTwin
{
    const TTwin& Twin;
    QList<QStringList> Before, Now;
};

std::vector<TEditedTwin> EditedTwins(const TIOParams& params)
{
    std::vector<TEditedTwin> edited;
    if (params.AsRead)
        for (const TTwin& twin : Twins)
            if (const QList<QStringList> before = TextsOf(twin, *params.AsRead), now = TextsOf(twin, params);
                now != before)
                edited.push_back({ twin, before, now });
    return edited;
}

// Only a text of its own outlasts the change of another one, with whoever else tells it.
bool IsItsOwn(const QStringList& texts, const QList<QStringList>& before, const QList<QStringList>& now)
{
    for (qsizetype i = 0; i < now.size(); ++i)
        if (now[i] != before[i] && (before[i].isEmpty() || before[i] == texts))
            return false;
    return !texts.isEmpty() && now.contains(texts);
}

// What was changed counts; where that was cleared, what is left.
QStringList NewTexts(const QList<QStringList>& before, const QList<QStringList>& now)
{
    QStringList left;
    for (qsizetype i = now.size() - 1; i >= 0; --i)
        if (!now[i].isEmpty())
            left = now[i];
    for (qsizetype i = 0; i < now.size(); ++i)
        if (now[i] != before[i] && !now[i].isEmpty())
            return now[i];
    return left;
}

// The items of lists, of which there may be tens of thousands. One that IPTC has cut is the same as the whole one.
class TItems
{
public:
    TItems(const TTwin& twin, const QList<QStringList>& lists)
        : fTwin(twin)
    {
        for (const QStringList& list : lists)
            for (const QString& text : list)
                Add(text);
    }

    void Add(const QString& text)
    {
        fTexts += text;
        for (const QString& form : FormsInIPTC(text, fTwin.DataSet))
            fForms += form;
    }
    bool Have(const QString& text) const
    {
        return fForms.contains(text)
            || std::ranges::any_of(
                FormsInIPTC(text, fTwin.DataSet), [this](const QString& form) { return fTexts.contains(form); });
    }

private:
    const TTwin& fTwin;
    QSet<QString> fTexts, fForms;
};

// What has gone from the others goes, what has come there comes, and all else stays as it is.
QStringList NewList(
    const TTwin& twin, QStringList list, const QList<QStringList>& before, const QList<QStringList>& now)
{
    const TItems old(twin, before), present(twin, now);
    list.removeIf([&](const QString& text) { return old.Have(text) && !present.Have(text); });
    TItems known(twin, { list });
    for (qsizetype i = 0; i < now.size(); ++i)
        for (const TItems earlier(twin, { before[i] }); const QString& text : now[i])
            if (!earlier.Have(text) && !known.Have(text)) {
                known.Add(text);
                list += text;
            }
    if (twin.Kind != TXmpKind::Seq)
        return list;
    QHash<QString, qsizetype> places;
    for (const QString& text : NewTexts(before, now))
        places.insert(text, places.size());
    std::ranges::stable_sort(list, {}, [&](const QString& text) {
        qsizetype place = places.size();
        for (const QString& form : FormsInIPTC(text, twin.DataSet))
            place = std::min(place, places.value(form, place));
        return place;
    });
    return list;
}

// Photo managers repeat the keywords in lists of their own, which others prefer to read.
QByteArray FollowKeywords(const QByteArray& packet, const TTwin& twin, const QStringList& subject,
    const QList<QStringList>& before, const QList<QStringList>& now)
{
    const TItems old(twin, before), present(twin, now);
    QStringList added;
    for (const QStringList& texts : now)
        for (const QString& text : texts)
            if (!old.Have(text))
                added += text;
    added.removeDuplicates();
    TIEPeople keywords;
    for (const QStringList& texts : before + QList<QStringList> { subject })
        for (const QString& text : texts)
            keywords.Note(text, present.Have(text) || !old.Have(text));
    const TXmpPacket all(packet);
    TXmpPacket edited(keywords.WithoutAsKeywords(packet));
    for (const auto& [name, kind] : IEKeywordTrees) {
        const QStringList listed = edited.Texts(name);
        QSet<QString> known(listed.begin(), listed.end());
        for (const QString& text : listed)
            if (!present.Have(text)) // else it is a keyword with a slash
                known += IELeafOf(text);
        QStringList more = added;
        more.removeIf([&](const QString& text) { return known.contains(text); });
        if (all.Has(name) && !more.isEmpty())
            edited.Set(name, kind, listed + more);
    }
    return edited.Result();
}

// Also as drones write it beside EXIF's fields: "GpsLatitude", "Latitude".
bool IsOfPlace(const TXmpNode& node)
{
    return node.Name.startsWith("GPS", Qt::CaseInsensitive) || node.Name.endsWith("latitude", Qt::CaseInsensitive)
        || node.Name.endsWith("longitude", Qt::CaseInsensitive);
}

// Also that of what is seen, within lists.
void RemovePlace(TXmpPacket& packet, const TXmpNode& node)
{
    if (IsOfPlace(node))
        return packet.Remove(node);
    for (const TXmpNode& child : node.Children)
        RemovePlace(packet, child);
}

// Only texts that the packet doesn't have yet. What nobody can read gives way to them.
QByteArray PacketWith(std::span<const TTwin> twins, const TIOParams& params)
{
    constexpr uint8_t COM = 0xFE;
    TXmpPacket packet(params.XMP_Info);
    for (const TTwin& twin : twins) {
        QStringList texts = twin.DataSet != 0 ? TextsOfIPTC(params, twin.DataSet) : QStringList();
        if (const int comment = params.JPEG_MarkerList->IndexOf(COM);
            twin.DataSet == Caption && texts.isEmpty() && comment >= 0)
            texts = { IEDecode8Bit(params.JPEG_MarkerList->MarkerData(comment)) };
        if (texts.join(QString()).isEmpty() || packet.Has(twin.Name))
            continue;
        if (!packet.IsReadable())
            packet = TXmpPacket({});
        packet.Set(twin.Name, twin.Kind, texts);
    }
    return packet.Result();
}

} // namespace

void IEMakeTwinsAgree(TIOParams& params)
{
    for (const auto& [twin, before, now] : EditedTwins(params)) {
        if (twin.DataSet == 0)
            continue;
        QList<QStringList> old, changed;
        for (qsizetype i = 0; i < now.size(); ++i)
            if (now[i] != before[i] && (twin.IsList() || !now[i].isEmpty())) {
                old += before[i];
                changed += now[i];
            }
        for (qsizetype i = 0; !changed.isEmpty() && i < now.size(); ++i) {
            if (now[i] != before[i] || now[i].isEmpty() || (!twin.IsList() && IsItsOwn(now[i], before, now)))
                continue;
            const QStringList texts = twin.IsList() ? NewList(twin, now[i], old, changed) : changed[0];
            if (texts == now[i])
                continue;
            if (i == 0)
                WriteIPTCFields(*params.IPTC_Info, 2, twin.DataSet, texts);
            else
                twin.Exif[size_t(i - 1)].Write(params, texts);
        }
    }
}

// XMP follows what has gone since the record was read, so all others count as read in each field.
void IEReplaceList(TIOParams& params, int dataSet, const QStringList& texts)
{
    const TTwin& twin = *TwinOf(dataSet);
    const TXmpPacket packet(params.XMP_Info);
    QStringList others = packet.Texts(twin.Name);
    for (const QStringList& told : TextsOf(twin, params))
        others += told;
    if (dataSet == IPTCKeywords)
        for (const QString& text : IERepeatedKeywords(params.XMP_Info))
            others += texts.contains(IELeafOf(text)) ? QString() : text.trimmed();
    const TItems present(twin, { texts });
    others.removeIf([&present](const QString& text) { return text.isEmpty() || present.Have(text); });

    const auto asRead = std::make_shared<TIOParams>();
    asRead->AssignMetadata(*params.AsRead);
    WriteIPTCFields(*asRead->IPTC_Info, 2, dataSet, others);
    if (!TextsOfIPTC(params, dataSet).isEmpty())
        WriteIPTCFields(*params.IPTC_Info, 2, dataSet, texts);
    for (const TExifTexts& field : twin.Exif)
        if (field.Write) {
            const QStringList told = field.Read(params);
            field.Write(*asRead, others);
            if (!told.join(QString()).isEmpty() && told != texts)
                field.Write(params, texts);
        }
    params.AsRead = asRead;
}

QByteArray IEFollowTwins(const QByteArray& packet, const TIOParams& params)
{
    const std::vector<TEditedTwin> changes = packet.isEmpty() ? std::vector<TEditedTwin>() : EditedTwins(params);
    if (changes.empty())
        return packet;
    bool hasLostPlace = false, hasNewPlace = false;
    TXmpPacket edited(packet);
    for (const auto& [twin, before, now] : changes) {
        hasLostPlace |= twin.Exif[0].Read == Latitude && now[0].isEmpty();
        hasNewPlace |= twin.Exif[0].Read == Latitude || twin.Exif[0].Read == Longitude;
        if (const QStringList texts = edited.Texts(twin.Name); !edited.Has(twin.Name))
            continue;
        else if (twin.IsList())
            edited.Set(twin.Name, twin.Kind, NewList(twin, texts, before, now));
        else if (!IsItsOwn(texts.mid(0, 1), before, now))
            edited.Set(twin.Name, twin.Kind, NewTexts(before, now));
    }
    if (hasNewPlace && params.EXIF_GPSAltitudeRef.isEmpty()) // the old one's may stand there alone
        for (const char* name : { "GPSAltitude", "GPSAltitudeRef" })
            edited.Remove({ Xmp::Exif, name });
    for (const TXmpNode* property : edited.Properties())
        if (hasNewPlace && IsOfPlace(*property) && property->Space != QLatin1String(Xmp::Exif.Uri))
            edited.Remove(*property);
    QByteArray result = hasLostPlace ? IEWithoutPlace(edited.Result()) : edited.Result();
    for (const auto& [twin, before, now] : changes)
        if (twin.DataSet == IPTCKeywords)
            result = FollowKeywords(result, twin, edited.Texts(twin.Name), before, now);
    return result;
}

QByteArray IEWithoutPlace(const QByteArray& packet)
{
    TXmpPacket edited(packet);
    for (const TXmpNode* property : edited.Properties())
        RemovePlace(edited, *property);
    return edited.Result();
}

QByteArray IEWithoutThumbnails(const QByteArray& packet)
{
    TXmpPacket edited(packet);
    edited.Remove({ Xmp::Basic, "Thumbnails" });
    return packet.isEmpty() ? packet : edited.Result();
}

bool IEHasPlaceInXMP(int dataSet)
{
    return dataSet == TimeCreated || dataSet == ProgramVersion || TwinOf(dataSet);
}

QStringList IETextsInIPTCOrXMP(const TIOParams& params, int dataSet)
{
    QStringList texts = ReadIPTCFields(*params.IPTC_Info, 2, dataSet);
    if (const TTwin* const twin = params.XMP_Info.isEmpty() ? nullptr : TwinOf(dataSet))
        texts += TXmpPacket(params.XMP_Info).Texts(twin->Name);
    texts.removeDuplicates();
    return texts;
}

QString IEUserComment(const TIOParams& params)
{
    return TrimmedBlanks(params.EXIF_UserComment).isEmpty() && !params.XMP_Info.isEmpty()
        ? TXmpPacket(params.XMP_Info).Texts({ Xmp::Exif, "UserComment" }).value(0)
        : params.EXIF_UserComment;
}

QByteArray IEXMPWithTexts(const TIOParams& params)
{
    return PacketWith(Twins, params);
}

QByteArray IEXMPWithComment(const TIOParams& params)
{
    return ReadIPTCField(*params.IPTC_Info, 2, Caption).isEmpty() ? PacketWith({ TwinOf(Caption), 1 }, params)
                                                                  : params.XMP_Info;
}
