// The text of an SVG file as a tree, after XML 1.0 but forgiving. Entities of a document's own are not expanded.
#pragma once

#include <QHash>
#include <QString>

#include <deque>
#include <vector>

// clang-format off
enum TIESVGTagType : uint8_t {
    iestSVG, iestImage, iestPath, iestRect, iestCircle, iestEllipse, iestLine, iestPolyline, iestPolygon, iestText,
    iestMarker, iestDesc, iestMetadata, iestForeignObject, iestLink, iestGroup, iestTitle, iestComment, iestHeader,
    iestDefine, iestStyle, iestSwitch, iestLinearGradient, iestRadialGradient, iestUse, iestSymbol, iestOther
};
// clang-format on

constexpr bool IESVGIsDrawable(TIESVGTagType type)
{
    return type >= iestImage && type <= iestText;
}

// Its children are walked like the document itself.
constexpr bool IESVGIsContainer(TIESVGTagType type)
{
    return type == iestSVG || type == iestGroup || type == iestLink || type == iestSwitch || type == iestDefine;
}

inline bool IESVGIsBlank(QChar c)
{
    return c.unicode() <= u' ';
}

struct TIESVGAttribute
{
    QStringView Name, Value; // with references decoded
};

struct TIESVGNode
{
    TIESVGTagType Type = iestOther;
    bool IsClosed = true; // its end tag was found
    QStringView Name = {}; // empty: a run of characters
    QStringView StartTag = {};
    QStringView Text = {}; // from its start tag to its end tag; of characters: these, decoded
    std::vector<TIESVGAttribute> Attributes = {};
    std::vector<TIESVGNode> Children = {};
    const TIESVGNode* Parent = nullptr; // none: the top

    QStringView Attribute(QStringView name) const; // trimmed; empty when absent
    QStringView Reference() const; // href, or else xlink:href
    const TIESVGNode* Child(TIESVGTagType type) const; // the first one
    QString InnerText() const; // the characters directly in it
};

class TIESVGDocument
{
public:
    explicit TIESVGDocument(QString text);
    TIESVGDocument(const TIESVGDocument&) = delete;

    const QString& Text() const { return fText; }
    const TIESVGNode& Top() const { return fTop; } // around all
    const TIESVGNode* Root() const { return fRoot; } // the first svg element
    const std::vector<const TIESVGNode*>& Styles() const { return fStyles; }
    const TIESVGNode* FindById(QStringView id) const; // with or without "#"; of several the first
    const QString& Error() const { return fError; } // what ended the reading; the tree holds all before it

private:
    friend class TIESVGTreeBuilder;
    void Index(TIESVGNode& node);

    const QString fText;
    std::deque<QString> fDecoded; // what the nodes look at where the text has references
    TIESVGNode fTop;
    const TIESVGNode* fRoot = nullptr;
    std::vector<const TIESVGNode*> fStyles;
    QHash<QStringView, const TIESVGNode*> fById;
    QString fError;
};

QString IESVGLoadText(QByteArrayView content); // UTF-8, UTF-16 with its mark, else Windows-1252
QString IESVGDecodeText(QStringView text); // the five named references, and all numeric ones
