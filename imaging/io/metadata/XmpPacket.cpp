#include "imaging/io/metadata/XmpPacket.h"

#include "platform/XmlTags.h"

#include <QRegularExpression>
#include <QStringConverter>
#include <QXmlStreamReader>

#include <set>

namespace {

constexpr int MostLevels = 100;
constexpr TXmpSpace Xml = { "http://www.w3.org/XML/1998/namespace", "xml" };

constexpr QByteArrayView NewPacket = "<x:xmpmeta xmlns:x=\"adobe:ns:meta/\">"
                                     "<rdf:RDF xmlns:rdf=\"http://www.w3.org/1999/02/22-rdf-syntax-ns#\"></rdf:RDF>"
                                     "</x:xmpmeta>";

// A tag ends at `end`. No tag holds another "<".
qsizetype StartOfTag(const QString& text, qsizetype end)
{
    return text.lastIndexOf(u'<', end - 1);
}

void AddAttributes(TXmpNode& element, const QString& text, qsizetype end, const QXmlStreamAttributes& attributes)
{
    static const QRegularExpression attribute(QStringLiteral("\\s+([^\\s=]+)\\s*=\\s*(?:\"([^\"]*)\"|'([^']*)')"));
    const qsizetype start = element.From;
    auto matches = attribute.globalMatch(text.mid(start, end - start));
    while (matches.hasNext()) {
        const QRegularExpressionMatch match = matches.next();
        const auto found = std::ranges::find(attributes, match.capturedView(1), &QXmlStreamAttribute::qualifiedName);
        if (found == attributes.end()) // it declares a namespace
            continue;
        const int value = match.capturedStart(2) >= 0 ? 2 : 3;
        element.Children.push_back({ found->namespaceUri().toString(), found->name().toString(),
            found->value().toString(), {}, start + match.capturedStart(), start + match.capturedEnd(),
            start + match.capturedStart(value), start + match.capturedEnd(value), true });
    }
}

// What follows a start tag, up to the end tag.
bool ReadContent(QXmlStreamReader& xml, const QString& text, TXmpNode& node, int level)
{
    while (!xml.atEnd()) {
        switch (xml.readNext()) {
        case QXmlStreamReader::StartElement: {
            const qsizetype end = xml.characterOffset();
            TXmpNode child;
            child.Space = xml.namespaceUri().toString();
            child.Name = xml.name().toString();
            child.From = StartOfTag(text, end);
            child.TextFrom = end;
            AddAttributes(child, text, end, xml.attributes());
            if (level == MostLevels || !ReadContent(xml, text, child, level + 1))
                return false;
            if (child.Is({ Xmp::Rdf, "value" })) // others tell more about it
                node.Text = child.Text;
            node.Children.push_back(std::move(child));
            break;
        }
        case QXmlStreamReader::Characters:
            node.Text += xml.text();
            break;
        case QXmlStreamReader::EndElement:
            node.To = xml.characterOffset();
            node.TextTo = node.To == node.TextFrom ? node.To : StartOfTag(text, node.To);
            return true;
        default:;
        }
    }
    return !xml.hasError();
}

// Prefix and name as the packet writes them.
QString WrittenName(const QString& text, const TXmpNode& node)
{
    qsizetype end = node.From + 1;
    while (end < node.To && !text[end].isSpace() && text[end] != u'>' && text[end] != u'/')
        ++end;
    return text.mid(node.From + 1, end - node.From - 1);
}

// By XML.
bool IsForbidden(QChar character)
{
    return (character < u' ' && character != u'\t' && character != u'\n' && character != u'\r')
        || character >= QChar(0xFFFE);
}

// Without forbidden characters. An attribute may stand between apostrophes, and would lose line ends.
QString Escaped(QString text)
{
    text.removeIf([](QChar character) { return IsForbidden(character) || character == u'\r'; });
    return text.toHtmlEscaped().replace(u'\'', "&#39;").replace(u'\n', "&#10;");
}

QString ContentOf(TXmpKind kind, const QStringList& texts, const QString& rdf)
{
    if (kind == TXmpKind::Text)
        return Escaped(texts.join("; "));
    constexpr const char* Lists[] = { nullptr, "Bag", "Seq", "Alt" };
    const QString list = rdf + QLatin1String(Lists[size_t(kind)]);
    const QString item = kind == TXmpKind::Alt ? QStringLiteral("li xml:lang=\"x-default\"") : QStringLiteral("li");
    QString content;
    for (const QString& text : kind == TXmpKind::Alt ? texts.first(1) : texts)
        content += u'<' + rdf + item + u'>' + Escaped(text) + "</" + rdf + "li>";
    return u'<' + list + u'>' + content + "</" + list + u'>';
}

using TDeclarations = QHash<QString, QString>; // of namespaces, as they are written, by their prefixes

TDeclarations DeclarationsIn(const QString& tags)
{
    static const QRegularExpression declaration(QStringLiteral("\\sxmlns:([^\\s=]+)\\s*=\\s*(?:\"[^\"]*\"|'[^']*')"));
    TDeclarations declarations;
    for (const QRegularExpressionMatch& match : declaration.globalMatch(tags))
        declarations[match.captured(1)] = match.captured();
    return declarations;
}

// And other words before a colon.
std::set<QString> PrefixesIn(const QString& text)
{
    const auto isInName = [](QChar c) { return c.isLetterOrNumber() || c == u'_' || c == u'-' || c == u'.'; };
    std::set<QString> prefixes;
    for (qsizetype colon = 0; (colon = text.indexOf(u':', colon)) >= 0; ++colon) {
        qsizetype start = colon;
        while (start > 0 && isInName(text[start - 1]))
            --start;
        prefixes.insert(text.mid(start, colon - start));
    }
    return prefixes;
}

// As a structure or an address. A text in its place would make the packet unreadable for other programs.
bool SaysHowItIsWritten(const TXmpNode& node)
{
    return std::ranges::any_of(node.Children, [](const TXmpNode& child) {
        return child.IsAttribute ? child.Space == QLatin1String(Xmp::Rdf.Uri) : SaysHowItIsWritten(child);
    });
}

const TXmpNode& DefaultItem(const std::vector<const TXmpNode*>& items)
{
    const auto isDefault = [](const TXmpNode* item) {
        const TXmpNode* const language = item->Find({ Xml, "lang" });
        return language && language->Text == u"x-default";
    };
    const auto found = std::ranges::find_if(items, isDefault);
    return found == items.end() ? *items.front() : **found;
}

QByteArray Latin1Xml(const QString& text)
{
    QByteArray bytes;
    for (const uint character : text.toUcs4())
        if (character < 256)
            bytes += char(character);
        else
            bytes += "&#" + QByteArray::number(character) + ';';
    return bytes;
}

} // namespace

// Some programs leave out the slash at the end of a namespace.
bool TXmpNode::Is(TXmpName name) const
{
    const QLatin1String uri(name.Space.Uri);
    return Name == QLatin1String(name.Name)
        && (Space == uri || (uri.startsWith(Space) && Space.size() + 1 == uri.size()));
}

const TXmpNode* TXmpNode::Find(TXmpName name) const
{
    const std::vector<const TXmpNode*> all = All(name);
    return all.empty() ? nullptr : all.front();
}

std::vector<const TXmpNode*> TXmpNode::All(TXmpName name) const
{
    std::vector<const TXmpNode*> found;
    const auto collect = [&](const auto& self, const TXmpNode& node) -> void {
        for (const TXmpNode& child : node.Children)
            if (child.Is(name))
                found.push_back(&child);
            else
                self(self, child);
    };
    collect(collect, *this);
    return found;
}

QStringList TXmpNode::Texts() const
{
    QStringList texts = { Text.trimmed() };
    for (const TXmpNode* item : All(Xmp::Item))
        texts += item->Text.trimmed();
    texts.removeAll(QString());
    return texts;
}

TXmpPacket::TXmpPacket(const QByteArray& packet)
    : fPacket(packet)
{
    const QByteArray bytes = packet.isEmpty() ? NewPacket.toByteArray() : packet;
    fEncoding = QStringConverter::encodingForData(bytes, u'<').value_or(QStringConverter::Utf8);
    QStringDecoder decoder(fEncoding, QStringConverter::Flag::ConvertInitialBom);
    fText = decoder(bytes);
    if (decoder.hasError()) { // each byte is a character then, and stays what it is
        fEncoding = QStringConverter::Latin1;
        fText = QString::fromLatin1(bytes);
    }
    if (fText.startsWith(QChar::ByteOrderMark)) { // places are counted without it
        fByteOrderMark = fText.first(1);
        fText.remove(0, 1);
    }
    QString lawful = fText; // other programs write characters that XML doesn't allow, and read them
    std::ranges::replace_if(lawful, IsForbidden, u' ');
    QXmlStreamReader xml(lawful);
    TXmpNode document;
    if (!HasEndlessTag(fText))
        ReadContent(xml, fText, document, 0); // what follows the packet may be padding of zeros
    const TXmpNode* const rdf = document.Find({ Xmp::Rdf, "RDF" });
    fIsReadable = rdf != nullptr;
    if (rdf)
        fRdf = *rdf;
}

std::vector<const TXmpNode*> TXmpPacket::Properties() const
{
    std::vector<const TXmpNode*> found;
    for (const TXmpNode& description : fRdf.Children)
        for (const TXmpNode& property : description.Children)
            if (property.Space != QLatin1String(Xmp::Rdf.Uri))
                found.push_back(&property);
    return found;
}

std::vector<const TXmpNode*> TXmpPacket::Properties(TXmpName name) const
{
    std::vector<const TXmpNode*> found = Properties();
    std::erase_if(found, [&](const TXmpNode* property) { return !property->Is(name); });
    return found;
}

QStringList TXmpPacket::Texts(TXmpName name) const
{
    QStringList texts;
    for (const TXmpNode* property : Properties(name))
        texts += property->Texts();
    return texts;
}

void TXmpPacket::Set(TXmpName name, TXmpKind kind, const QStringList& texts)
{
    std::vector<const TXmpNode*> old = Properties(name);
    if (!fIsReadable || texts.isEmpty())
        return Remove(name);
    if (std::ranges::any_of(old, [](const TXmpNode* property) { return SaysHowItIsWritten(*property); })) {
        Remove(name);
        old.clear();
    }
    if (old.empty()) {
        const QString written = QLatin1String(name.Space.Prefix) + u':' + QLatin1String(name.Name);
        fAdded += u'<' + written + " xmlns:" + QLatin1String(name.Space.Prefix) + "=\"" + QLatin1String(name.Space.Uri)
            + "\">" + ContentOf(kind, texts, RdfPrefix()) + "</" + written + u'>';
        return;
    }
    for (size_t i = 1; i < old.size(); ++i)
        Remove(*old[i]);

    const TXmpNode& property = *old.front();
    const std::vector<const TXmpNode*> items = property.All(Xmp::Item);
    if (kind == TXmpKind::Alt && !items.empty()) { // what other languages say stays, unless it was the same
        const QString before = DefaultItem(items).Text;
        for (const TXmpNode* item : items)
            if (item->Text == before)
                SetText(*item, texts.first());
    } else if (property.IsAttribute || (kind == TXmpKind::Text && items.empty())) {
        SetText(property, texts.join("; "));
    } else {
        Replace(property, ContentOf(kind, texts, RdfPrefix()));
    }
}

void TXmpPacket::Remove(TXmpName name)
{
    for (const TXmpNode* property : Properties(name))
        Remove(*property);
}

void TXmpPacket::Remove(const TXmpNode& node)
{
    qsizetype from = node.From;
    while (from > 0 && fText[from - 1].isSpace())
        --from;
    fEdits.push_back({ from, node.To, {} });
}

void TXmpPacket::RemoveItems(const TXmpNode& list, const std::function<bool(const TXmpNode& item)>& isGone)
{
    const std::vector<const TXmpNode*> items = list.All(Xmp::Item);
    std::vector<const TXmpNode*> gone;
    std::ranges::copy_if(items, std::back_inserter(gone), [&](const TXmpNode* item) { return isGone(*item); });
    if (gone.size() == items.size())
        Remove(list);
    else
        for (const TXmpNode* item : gone)
            Remove(*item);
}

void TXmpPacket::SetText(const TXmpNode& node, const QString& text)
{
    const auto value = std::ranges::find_if(node.Children, [](const TXmpNode& child) {
        return !child.IsAttribute && child.Is({ Xmp::Rdf, "value" });
    });
    if (value != node.Children.end())
        SetText(*value, text);
    else if (node.Text != text)
        Replace(node, Escaped(text));
}

void TXmpPacket::Add(const TXmpPacket& other, const std::vector<const TXmpNode*>& properties)
{
    const TDeclarations outer = DeclarationsIn(other.fText.first(other.fRdf.TextFrom));
    auto next = properties.begin();
    for (const TXmpNode& description : other.fRdf.Children) {
        if (next == properties.end() || (*next)->From >= description.To)
            continue;
        const TDeclarations inner =
            DeclarationsIn(other.fText.mid(description.From, description.TextFrom - description.From));
        for (; next != properties.end() && (*next)->From < description.To; ++next)
            fAdded += other.Standalone(**next, [&](const QString& prefix) {
                const auto declared = inner.find(prefix);
                return declared != inner.end() ? *declared : outer.value(prefix);
            });
    }
}

// As an element that declares the namespaces which the tags around it did.
QString TXmpPacket::Standalone(
    const TXmpNode& property, const std::function<QString(const QString& prefix)>& declarationOf) const
{
    QString text = fText.mid(property.From, property.To - property.From), name = WrittenName(fText, property);
    TDeclarations own;
    if (property.IsAttribute) {
        name = text.first(text.indexOf(u'=')).trimmed();
        text =
            u'<' + name + u'>' + fText.mid(property.TextFrom, property.TextTo - property.TextFrom) + "</" + name + u'>';
    } else {
        own = DeclarationsIn(text.first(property.TextFrom - property.From));
    }
    QString declarations;
    for (const QString& prefix : PrefixesIn(text))
        if (!own.contains(prefix))
            declarations += declarationOf(prefix);
    return text.insert(1 + name.size(), declarations);
}

void TXmpPacket::Replace(const TXmpNode& node, const QString& content)
{
    fEdits.push_back(Replacement(node, content));
}

TXmpPacket::TEdit TXmpPacket::Replacement(const TXmpNode& node, const QString& content) const
{
    if (node.IsAttribute || node.TextFrom < node.To)
        return { node.TextFrom, node.TextTo, content };
    return { fText.lastIndexOf(u'/', node.To - 1), node.To, // "<name/>"
        u'>' + content + "</" + WrittenName(fText, node) + u'>' };
}

QString TXmpPacket::RdfPrefix() const
{
    return WrittenName(fText, fRdf).chopped(3);
}

QByteArray TXmpPacket::Result() const
{
    std::vector<TEdit> edits(fEdits.rbegin(), fEdits.rend()); // of two for one place the later one counts
    if (!fAdded.isEmpty()) {
        const QString name = RdfPrefix() + "Description", about = RdfPrefix() + "about";
        const TXmpNode* const of = fRdf.Find({ Xmp::Rdf, "about" });
        const QString description = u'<' + name + u' ' + about + "=\"" + (of ? Escaped(of->Text) : QString()) + "\">"
            + fAdded + "</" + name + u'>';
        edits.push_back(Replacement(fRdf, description));
        if (fRdf.TextFrom < fRdf.To)
            edits.back().From = edits.back().To; // behind what is there
    }
    if (edits.empty())
        return fPacket;
    std::ranges::stable_sort(
        edits, [](const TEdit& a, const TEdit& b) { return a.From != b.From ? a.From < b.From : a.To > b.To; });
    QString text = fByteOrderMark;
    qsizetype done = 0;
    for (const TEdit& edit : edits) {
        if (edit.From < done) // it lies within another one
            continue;
        text += QStringView(fText).sliced(done, edit.From - done);
        text += edit.Text;
        done = edit.To;
    }
    text += QStringView(fText).sliced(done);
    return fEncoding == QStringConverter::Latin1 ? Latin1Xml(text) : QByteArray(QStringEncoder(fEncoding)(text));
}
