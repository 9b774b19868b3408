// An XMP packet as a tree that knows its places in the text, so that an edit changes what it means and nothing else.
#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <memory>
#include <vector>

// A namespace and a name within it. Prefixes are the packet's own affair.
struct TXmpName
{
    const char* Space;
    const char* Name;
};

namespace Xmp {

inline constexpr char Rdf[] = "http://www.w3.org/1999/02/22-rdf-syntax-ns#";
inline constexpr char Basic[] = "http://ns.adobe.com/xap/1.0/";
inline constexpr char DublinCore[] = "http://purl.org/dc/elements/1.1/";
inline constexpr char Photoshop[] = "http://ns.adobe.com/photoshop/1.0/";
inline constexpr char Iptc[] = "http://iptc.org/std/Iptc4xmpCore/1.0/xmlns/";
inline constexpr char IptcExtension[] = "http://iptc.org/std/Iptc4xmpExt/2008-02-29/";
inline constexpr char Tiff[] = "http://ns.adobe.com/tiff/1.0/";
inline constexpr char Exif[] = "http://ns.adobe.com/exif/1.0/";
inline constexpr char Regions[] = "http://www.metadataworkinggroup.com/schemas/regions/";

} // namespace Xmp

// An element, or an attribute, which means the same in XMP.
struct TXmpNode
{
    QString Space, Name;
    QString Text; // of an attribute, or of an element without others in it
    std::vector<TXmpNode> Children; // the attributes first
    qsizetype From = 0, To = 0; // all of it, in the packet's text
    qsizetype TextFrom = 0, TextTo = 0; // what lies within it
    bool IsAttribute = false;

    bool Is(TXmpName name) const { return Name == QLatin1String(name.Name) && Space == QLatin1String(name.Space); }
    const TXmpNode* Find(TXmpName name) const; // the first of that name within it, however deep
    std::vector<const TXmpNode*> All(TXmpName name) const; // those that don't lie within another one
    QStringList Texts() const; // its own, or those of its list
};

enum class TXmpKind : uint8_t { Text, Bag, Seq, Alt };

class TXmpPacket
{
public:
    explicit TXmpPacket(const QByteArray& packet);

    bool IsReadable() const { return fIsReadable; } // else it has no properties and takes no edits
    // Those of the picture itself, whichever way and how often they are written.
    std::vector<const TXmpNode*> Properties(TXmpName name) const;
    std::vector<const TXmpNode*> PropertiesOf(const char* space) const;
    QStringList Texts(TXmpName name) const;
    bool Has(TXmpName name) const { return !Properties(name).empty(); }

    // ---- Edits. What Properties() answers stays as it was read; Result() has them all.
    void Set(
        TXmpName name, TXmpKind kind, const QStringList& texts); // in place of the old one, else added; none: Remove
    void Remove(TXmpName name);
    void Remove(const TXmpNode& node);
    void SetText(const TXmpNode& node, const QString& text);

    QByteArray Result() const; // byte for byte the old one but for the edits

private:
    struct TEdit
    {
        qsizetype From, To;
        QString Text;
    };

    QString fText;
    TXmpNode fRoot;
    std::vector<TEdit> fEdits;
    bool fIsReadable = false;
};
