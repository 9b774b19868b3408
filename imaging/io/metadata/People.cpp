#include "imaging/io/metadata/People.h"

#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/blocks/PhotoshopResources.h"
#include "imaging/io/metadata/ExtendedXmp.h"
#include "imaging/io/metadata/Twins.h"
#include "imaging/io/metadata/XmpPacket.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/params/IptcFields.h"

#include <QRegularExpression>

namespace {

constexpr TXmpSpace MediaPro = { "http://ns.iview-multimedia.com/mediapro/1.0/", "mediapro" };
constexpr TXmpSpace ExpressionMedia = { "http://ns.microsoft.com/expressionmedia/1.0/", "expressionmedia" };
constexpr TXmpSpace Acdsee = { "http://ns.acdsee.com/iptc/1.0/", "acdsee" };
constexpr TXmpSpace Getty = { "http://xmp.gettyimages.com/gift/1.0/", "GettyImagesGIFT" };
constexpr TXmpSpace Pdf = { "http://ns.adobe.com/pdf/1.3/", "pdf" };

// That repeat dc:subject.
constexpr TXmpName Keywords[] = { { Xmp::Lightroom, "hierarchicalSubject" }, { Xmp::Lightroom, "weightedFlatSubject" },
    { Xmp::DigiKam, "TagsList" }, { Xmp::MicrosoftPhoto, "LastKeywordXMP" }, { Xmp::MicrosoftPhoto, "LastKeywordIPTC" },
    { MediaPro, "CatalogSets" }, { ExpressionMedia, "CatalogSets" }, { Acdsee, "keywords" }, { Acdsee, "categories" },
    { Pdf, "Keywords" } };

constexpr TXmpName Subject[] = { { Xmp::DublinCore, "subject" } };
constexpr TXmpName Persons[] = { { Xmp::IptcExtension, "PersonInImage" },
    { Xmp::IptcExtension, "PersonInImageWDetails" }, { MediaPro, "People" }, { ExpressionMedia, "People" },
    { Xmp::AcdseeRegions, "Regions" }, { Getty, "Personality" } };

QChar SeparatorIn(const QString& keywords)
{
    return keywords.contains(u';') ? u';' : u','; // else a comma stands within a name: "Smith, Anna"
}

} // namespace

QString IELeafOf(const QString& keyword)
{
    const QChar separator = keyword.contains(u'|') ? u'|' : u'/'; // "Music|AC/DC"
    return keyword.sliced(keyword.lastIndexOf(separator) + 1).trimmed();
}

QStringList IERepeatedKeywords(const QByteArray& packet)
{
    static const QRegularExpression category(QStringLiteral("Assigned=\"1\"[^<>]*>([^<>]*)")); // others only hold these
    const TXmpPacket all(packet);
    QStringList keywords;
    for (const TXmpName& name : Keywords)
        for (const TXmpNode* property : all.Properties(name)) {
            if (property->Find(Xmp::Item))
                keywords += property->Texts();
            else if (!property->Text.contains(u'<'))
                keywords += property->Text.split(SeparatorIn(property->Text));
            for (const QRegularExpressionMatch& match : category.globalMatch(property->Text))
                keywords += match.captured(1).replace("&amp;", "&");
        }
    return keywords;
}

void TIEPeople::Note(const QString& name, bool isThere)
{
    if (!name.trimmed().isEmpty())
        (isThere ? fStillThere : fGone) += name.trimmed();
}

bool TIEPeople::IsGone(const QString& keyword) const
{
    const auto isName = [this](const QString& name) { return fGone.contains(name) && !fStillThere.contains(name); };
    return isName(keyword.trimmed()) || (isName(IELeafOf(keyword)) && !fStillThere.contains(keyword.trimmed()));
}

// In one text: "boat;Anna" or "<Category Assigned="0">People<Category Assigned="1">Anna</Category></Category>".
QString TIEPeople::Without(const QString& keywords) const
{
    if (IsGone(keywords))
        return {};
    static const QRegularExpression category(QStringLiteral("<Category\\b[^<>]*>([^<>]*)</Category>"));
    QString left;
    qsizetype done = 0;
    for (const QRegularExpressionMatch& match : category.globalMatch(keywords))
        if (IsGone(match.captured(1).replace("&amp;", "&"))) {
            left += QStringView(keywords).sliced(done, match.capturedStart() - done);
            done = match.capturedEnd();
        }
    left += QStringView(keywords).sliced(done);
    const QChar separator = SeparatorIn(left);
    QStringList all = left.split(separator);
    const qsizetype gone = all.removeIf([this](const QString& keyword) { return IsGone(keyword); });
    return gone > 0 ? all.join(separator).trimmed() : left;
}

bool TIEPeople::NamesGone(const TXmpNode& node) const
{
    return IsGone(node.Text)
        || std::ranges::any_of(node.Children, [this](const TXmpNode& child) { return NamesGone(child); });
}

QByteArray TIEPeople::WithoutInLists(const QByteArray& packet, std::span<const TXmpName> lists) const
{
    if (packet.isEmpty() || fStillThere.contains(fGone))
        return packet;
    TXmpPacket edited(packet);
    for (const TXmpName& name : lists)
        for (const TXmpNode* property : edited.Properties(name))
            if (property->Find(Xmp::Item))
                edited.RemoveItems(*property, [this](const TXmpNode& item) { return NamesGone(item); });
            else if (const QString left = Without(property->Text); left != property->Text)
                left.isEmpty() ? edited.Remove(*property) : edited.SetText(*property, left);
    return edited.Result();
}

QByteArray TIEPeople::WithoutAsKeywords(const QByteArray& packet) const
{
    return WithoutInLists(packet, Keywords);
}

QByteArray TIEPeople::WithoutInResources(const QByteArray& resources) const
{
    return IEEditIPTCRecords(resources, [this](TIEIPTCInfoList& info) { ForgetIn(info); });
}

void TIEPeople::ForgetIn(TIEIPTCInfoList& info) const
{
    constexpr int Keyword = 25;
    TIEPeople inIPTC = *this;
    for (const QString& name : fGone - fStillThere)
        for (const QString& form : FormsInIPTC(name))
            inIPTC.Note(form, false);
    info.DeleteItems([&](int idx) {
        return info.RecordNumber(idx) == 2 && info.DataSet(idx) == Keyword && inIPTC.IsGone(info.StringItem(idx));
    });
}

void TIEPeople::Forget(TIOParams& record) const
{
    if (fGone.isEmpty() || fStillThere.contains(fGone))
        return;
    const auto inXMP = [this](const QByteArray& packet) {
        return WithoutInLists(WithoutInLists(WithoutAsKeywords(packet), Subject), Persons);
    };
    const auto inResources = [this](const QByteArray& resources) { return WithoutInResources(resources); };
    record.SetXMP_Info(inXMP(record.XMP_Info));
    IEJpegEditFurtherXMP(*record.JPEG_MarkerList, record, inXMP);
    record.EXIF_XPKeywords = Without(record.EXIF_XPKeywords);
    ForgetIn(*record.IPTC_Info);
    record.TIFF_PhotoshopImageResources = inResources(record.TIFF_PhotoshopImageResources);
    for (qsizetype i = 0; i < std::min(record.PNG_TextKeys.size(), record.PNG_TextValues.size()); ++i)
        if (QString& text = record.PNG_TextValues[i]; record.PNG_TextKeys[i].startsWith(u"Raw profile type "))
            text = IEEditRawProfile(text, inResources);
        else if (record.PNG_TextKeys[i] == u"Keywords")
            text = Without(text);
    record.KeepAsRead(); // XMP has followed already
}
