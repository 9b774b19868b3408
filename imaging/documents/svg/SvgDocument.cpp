#include "imaging/documents/svg/SvgDocument.h"

#include "imaging/bitmap/Exception.h"
#include "platform/TextFile.h"

#include <algorithm>

namespace {

constexpr size_t DeepestNesting = 256;
constexpr qsizetype LongestReference = 12;

// By TIESVGTagType.
constexpr QStringView TagNames[] = { u"svg", u"image", u"path", u"rect", u"circle", u"ellipse", u"line", u"polyline",
    u"polygon", u"text", u"marker", u"desc", u"metadata", u"foreignObject", u"a", u"g", u"title", u"!--", u"?xml",
    u"defs", u"style", u"switch", u"linearGradient", u"radialGradient", u"use", u"symbol" };

TIESVGTagType TagTypeOf(QStringView name)
{
    return TIESVGTagType(std::ranges::find(TagNames, name) - TagNames);
}

char32_t CharacterNamed(QStringView name) // 0: none
{
    constexpr std::pair<QStringView, char32_t> Named[] = { { u"lt", '<' }, { u"gt", '>' }, { u"amp", '&' },
        { u"quot", '"' }, { u"apos", '\'' } };
    for (const auto& [known, character] : Named)
        if (name == known)
            return character;
    const uint code = name.startsWith(u"#x") ? name.mid(2).toUInt(nullptr, 16)
        : name.startsWith(u'#')              ? name.mid(1).toUInt()
                                             : 0;
    return code > QChar::LastValidCodePoint || QChar::isSurrogate(code) ? 0 : code;
}

} // namespace

class TIESVGTreeBuilder
{
public:
    explicit TIESVGTreeBuilder(TIESVGDocument& document)
        : fDocument(document)
        , fText(document.fText)
        , fOpen { &document.fTop }
    { }

    void Build()
    {
        for (qsizetype tag; (tag = fText.indexOf(u'<', fAt)) >= 0;) {
            if (tag > fAt && KeepsCharacters())
                Add({ .Text = Decoded(fText.sliced(fAt, tag - fAt)) });
            fAt = fStart = tag;
            ReadTag();
        }
    }

private:
    [[noreturn]] void Fail(const char* what) const { throw EIEException(what + std::to_string(fStart + 1)); }
    QChar Peek() const { return fAt < fText.size() ? fText[fAt] : QChar(u'>'); }
    QStringView FromStart() const { return fText.sliced(fStart, fAt - fStart); }
    TIESVGNode& Add(TIESVGNode node) { return fOpen.back()->Children.emplace_back(std::move(node)); }
    bool KeepsCharacters() const { return fOpen.back()->Type == iestLink || !IESVGIsContainer(fOpen.back()->Type); }

    QStringView Decoded(QStringView text)
    {
        return text.contains(u'&') ? QStringView(fDocument.fDecoded.emplace_back(IESVGDecodeText(text))) : text;
    }

    bool Take(QStringView marker)
    {
        const bool isThere = fText.sliced(fAt).startsWith(marker);
        fAt += isThere ? marker.size() : 0;
        return isThere;
    }

    QStringView TakeWhile(auto belongs)
    {
        const qsizetype first = fAt;
        while (Peek() != u'>' && belongs(Peek()))
            ++fAt;
        return fText.sliced(first, fAt - first);
    }

    QStringView TakeName()
    {
        return TakeWhile([](QChar c) { return !IESVGIsBlank(c) && c != u'/' && c != u'='; });
    }

    QStringView TakeUpTo(QStringView marker) // and the marker
    {
        const qsizetype end = marker.size() == 1 ? fText.indexOf(marker[0], fAt) : fText.indexOf(marker, fAt);
        if (end < 0)
            Fail("No closure at ");
        const qsizetype first = std::exchange(fAt, end + marker.size());
        return fText.sliced(first, end - first);
    }

    void ReadTag()
    {
        if (Take(u"<!--")) {
            TakeUpTo(u"-->");
            Add({ iestComment, true, TagNames[iestComment], FromStart(), FromStart() });
        } else if (Take(u"<![CDATA[")) {
            Add({ .Text = TakeUpTo(u"]]>") });
        } else if (Take(u"</")) {
            Close(TakeUpTo(u">").trimmed());
        } else {
            ++fAt;
            const QStringView name = TakeName();
            if (name.isEmpty())
                Fail("Invalid tag at ");
            if (name[0] == u'?' || name[0] == u'!')
                ReadDeclaration(name);
            else
                ReadStartTag(name);
        }
    }

    void ReadDeclaration(QStringView name)
    {
        fAt = fStart + 2;
        TakeWhile([&](QChar c) { return name[0] == u'!' && c != u'['; });
        if (Take(u"[")) // the declarations inside a document type
            TakeUpTo(u"]");
        TakeUpTo(name[0] == u'?' ? QStringView(u"?>") : QStringView(u">"));
        Add({ TagTypeOf(name), true, name, FromStart(), FromStart() });
    }

    void ReadStartTag(QStringView name)
    {
        TIESVGNode node = { .Type = TagTypeOf(name), .Name = name };
        for (;;) {
            TakeWhile([](QChar c) { return IESVGIsBlank(c) || c == u'/'; });
            if (Peek() == u'>')
                break;
            const QStringView attribute = TakeName();
            TakeWhile(IESVGIsBlank);
            if (Take(u"="))
                node.Attributes.push_back({ attribute, Decoded(TakeValue()).trimmed() });
        }
        TakeUpTo(u">");
        node.Text = node.StartTag = FromStart();
        node.IsClosed = node.StartTag.endsWith(u"/>");
        if (fOpen.size() > DeepestNesting)
            Fail("Elements are nested too deeply at ");
        if (TIESVGNode& added = Add(std::move(node)); !added.IsClosed)
            fOpen.push_back(&added);
    }

    QStringView TakeValue()
    {
        TakeWhile(IESVGIsBlank);
        if (Take(u"\"") || Take(u"'"))
            return TakeUpTo(fText.sliced(fAt - 1, 1));
        return TakeWhile([&](QChar c) { return !IESVGIsBlank(c) && !fText.sliced(fAt).startsWith(u"/>"); });
    }

    void Close(QStringView name)
    {
        if (name.isEmpty())
            Fail("Invalid tag at ");
        for (size_t depth = fOpen.size() - 1; depth > 0; --depth) {
            if (TIESVGNode& node = *fOpen[depth]; node.Name == name) {
                node.IsClosed = true;
                node.Text = QStringView(node.StartTag.begin(), fText.begin() + fAt);
                fOpen.resize(depth);
                return;
            }
        }
        if ((fOpen.size() == 1 || IESVGIsContainer(fOpen.back()->Type)) && !IESVGIsContainer(TagTypeOf(name)))
            Fail("Unexpected tag closure at ");
    }

    TIESVGDocument& fDocument;
    const QStringView fText;
    std::vector<TIESVGNode*> fOpen; // only the last one gets children, so none of them moves
    qsizetype fAt = 0;
    qsizetype fStart = 0; // of the tag being read
};

QStringView TIESVGNode::Attribute(QStringView name) const
{
    const auto found = std::ranges::find(Attributes, name, &TIESVGAttribute::Name);
    return found == Attributes.end() ? QStringView() : found->Value;
}

QStringView TIESVGNode::Reference() const
{
    const QStringView plain = Attribute(u"href");
    return plain.isEmpty() ? Attribute(u"xlink:href") : plain;
}

const TIESVGNode* TIESVGNode::Child(TIESVGTagType type) const
{
    const auto found = std::ranges::find(Children, type, &TIESVGNode::Type);
    return found == Children.end() ? nullptr : &*found;
}

QString TIESVGNode::InnerText() const
{
    QString text;
    for (const TIESVGNode& child : Children)
        if (child.Name.isEmpty())
            text += child.Text;
    return text;
}

TIESVGDocument::TIESVGDocument(QString text)
    : fText(std::move(text))
{
    try {
        TIESVGTreeBuilder(*this).Build();
    } catch (const EIEException& error) {
        fError = QString::fromUtf8(error.what());
    }
    Index(fTop);
}

void TIESVGDocument::Index(TIESVGNode& node)
{
    if (node.Type == iestSVG && !fRoot)
        fRoot = &node;
    if (node.Type == iestStyle)
        fStyles.push_back(&node);
    if (const QStringView id = node.Attribute(u"id"); !id.isEmpty() && !fById.contains(id))
        fById.insert(id, &node);
    for (TIESVGNode& child : node.Children) {
        child.Parent = &node;
        Index(child);
    }
}

const TIESVGNode* TIESVGDocument::FindById(QStringView id) const
{
    return fById.value(id.startsWith(u'#') ? id.sliced(1) : id);
}

QString IESVGLoadText(QByteArrayView content)
{
    return IEDecodeText(content);
}

QString IESVGDecodeText(QStringView text)
{
    QString decoded;
    decoded.reserve(text.size());
    for (qsizetype at = 0; at < text.size(); ++at) {
        const qsizetype length = text[at] == u'&' ? text.mid(at, LongestReference).indexOf(u';') : -1;
        if (const char32_t character = length > 1 ? CharacterNamed(text.sliced(at + 1, length - 1)) : 0) {
            decoded += QStringView(QChar::fromUcs4(character));
            at += length;
        } else {
            decoded += text[at];
        }
    }
    return decoded;
}
