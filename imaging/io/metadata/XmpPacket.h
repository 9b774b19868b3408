// An XMP packet as a tree that knows its places in the text, so that an edit changes what it means and nothing else.
#pragma once

#include <QByteArray>
#include <QString>
#include <QStringConverter>
#include <QStringList>

#include <functional>
#include <vector>

struct TXmpSpace
{
    const char* Uri;
    const char* Prefix; // the usual one, for what is added; a packet may have others
};
struct TXmpName
{
    TXmpSpace Space;
    const char* Name;
};

namespace Xmp {

inline constexpr TXmpSpace Rdf = { "http://www.w3.org/1999/02/22-rdf-syntax-ns#", "rdf" };
inline constexpr TXmpSpace Basic = { "http://ns.adobe.com/xap/1.0/", "xmp" };
inline constexpr TXmpSpace DublinCore = { "http://purl.org/dc/elements/1.1/", "dc" };
inline constexpr TXmpSpace Photoshop = { "http://ns.adobe.com/photoshop/1.0/", "photoshop" };
inline constexpr TXmpSpace Iptc = { "http://iptc.org/std/Iptc4xmpCore/1.0/xmlns/", "Iptc4xmpCore" };
inline constexpr TXmpSpace IptcExtension = { "http://iptc.org/std/Iptc4xmpExt/2008-02-29/", "Iptc4xmpExt" };
inline constexpr TXmpSpace Tiff = { "http://ns.adobe.com/tiff/1.0/", "tiff" };
inline constexpr TXmpSpace Exif = { "http://ns.adobe.com/exif/1.0/", "exif" };
inline constexpr TXmpSpace Regions = { "http://www.metadataworkinggroup.com/schemas/regions/", "mwg-rs" };
inline constexpr TXmpSpace AcdseeRegions = { "http://ns.acdsee.com/regions/", "acdsee-rs" };
inline constexpr TXmpSpace MicrosoftRegions = { "http://ns.microsoft.com/photo/1.2/", "MP" };
inline constexpr TXmpSpace MicrosoftPhoto = { "http://ns.microsoft.com/photo/1.0/", "MicrosoftPhoto" };
inline constexpr TXmpSpace Lightroom = { "http://ns.adobe.com/lightroom/1.0/", "lr" };
inline constexpr TXmpSpace DigiKam = { "http://www.digikam.org/ns/1.0/", "digiKam" };
// Of what stands behind a photo: films, further pictures.
inline constexpr TXmpSpace Container = { "http://ns.google.com/photos/1.0/container/", "Container" };
inline constexpr TXmpSpace GoogleCamera = { "http://ns.google.com/photos/1.0/camera/", "GCamera" };
inline constexpr TXmpName Item = { Rdf, "li" }; // of a list

} // namespace Xmp

// An element, or an attribute, which means the same in XMP.
struct TXmpNode
{
    QString Space, Name;
    QString Text; // of an attribute, or of an element without others in it, but for its rdf:value
    std::vector<TXmpNode> Children; // the attributes first
    qsizetype From = 0, To = 0; // all of it, in the packet's text
    qsizetype TextFrom = 0, TextTo = 0; // what lies within it
    bool IsAttribute = false;

    bool Is(TXmpName name) const;
    const TXmpNode* Find(TXmpName name) const; // the first of that name within it, however deep
    std::vector<const TXmpNode*> All(TXmpName name) const; // those that don't lie within another one
    QStringList Texts() const; // its own, or those of its list
};

enum class TXmpKind : uint8_t { Text, Bag, Seq, Alt };

class TXmpPacket
{
public:
    explicit TXmpPacket(const QByteArray& packet); // an empty one is begun when something is added

    bool IsReadable() const { return fIsReadable; } // else it has no properties, and takes no edits
    // Those of the picture itself, whichever way and how often they are written.
    std::vector<const TXmpNode*> Properties() const;
    std::vector<const TXmpNode*> Properties(TXmpName name) const;
    QStringList Texts(TXmpName name) const;
    bool Has(TXmpName name) const { return !Properties(name).empty(); }

    // ---- Edits. The properties stay as they were read; Result() has them all.
    void Set(TXmpName name, TXmpKind kind, const QStringList& texts); // in place of the old one, or added
    void Remove(TXmpName name);
    void Remove(const TXmpNode& node);
    void RemoveItems(
        const TXmpNode& list, const std::function<bool(const TXmpNode& item)>& isGone); // without any left all
    void SetText(const TXmpNode& node, const QString& text);
    // Those of that other packet, as they are written there, and in their order.
    void Add(const TXmpPacket& other, const std::vector<const TXmpNode*>& properties);

    QByteArray Result() const; // byte for byte the old packet but for the edits

private:
    struct TEdit
    {
        qsizetype From, To;
        QString Text;
    };

    void Replace(const TXmpNode& node, const QString& content);
    TEdit Replacement(const TXmpNode& node, const QString& content) const;
    QString RdfPrefix() const;
    QString Standalone(
        const TXmpNode& property, const std::function<QString(const QString& prefix)>& declarationOf) const;

    QStringConverter::Encoding fEncoding;
    QString fText;
    QString fByteOrderMark; // before it
    TXmpNode fRdf;
    std::vector<TEdit> fEdits;
    QString fAdded;
    QByteArray fPacket;
    bool fIsReadable = false;
};
