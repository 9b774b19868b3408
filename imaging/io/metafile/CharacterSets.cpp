#include "imaging/io/metafile/CharacterSets.h"

#include <iconv.h>

namespace {

constexpr uint8_t SymbolSet = 2, ShiftJisSet = 128;

constexpr std::pair<uint8_t, const char*> CodePages[] = { { 77, "MACINTOSH" }, { ShiftJisSet, "CP932" },
    { 129, "CP949" }, { 130, "JOHAB" }, { 134, "CP936" }, { 136, "CP950" }, { 161, "CP1253" }, { 162, "CP1254" },
    { 163, "CP1258" }, { 177, "CP1255" }, { 178, "CP1256" }, { 186, "CP1257" }, { 204, "CP1251" }, { 222, "CP874" },
    { 238, "CP1250" }, { 255, "CP437" } };

// The encoding of the font Symbol, from 0x20 and from 0xA0.
constexpr QStringView LowSymbols = u" !∀#∃%&∋()∗+,−./0123456789:;<=>?≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_"
                                   u"‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼ ";
constexpr QStringView HighSymbols = u"€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓"
                                    u"◊⟨®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪ ⟩∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭ ";
static_assert(LowSymbols.size() == 96 && HighSymbols.size() == 96);

// The bullets, arrows and ticks of Wingdings, and the signs of equations in MT Extra: each code, then its character.
constexpr QStringView Dingbats = u"J☺L☹l●m❍n■o□p◻q❑r❒s⬧t⧫u◆v❖w⬥x⌧\u009F•¡○§▪¨◻«★Ø➢ß←à→á↑â↓ç←è➔é↑ê↓ï⇦ð⇨û✗ü✓ý☒þ☑";
constexpr QStringView EquationSigns = u"K…L⋯M⋮N⋰O⋱Q∵I∩U∪hℏlℓm∓o∘f≻p≺a↦";

QChar Paired(QStringView pairs, char16_t code, QChar otherwise)
{
    for (qsizetype i = 0; i + 1 < pairs.size(); i += 2)
        if (pairs[i] == code)
            return pairs[i + 1];
    return otherwise;
}

bool IsNamed(const TIEMetaFont& font, QStringView word)
{
    return font.Face.contains(word, Qt::CaseInsensitive);
}

bool IsLeadByte(uint8_t byte, uint8_t charSet)
{
    if (charSet == ShiftJisSet)
        return (byte > 0x80 && byte < 0xA0) || byte >= 0xE0;
    return charSet > ShiftJisSet && charSet <= 136 && byte > 0x80;
}

class TCodePage
{
public:
    explicit TCodePage(uint8_t charSet)
        : fCharSet(charSet)
    { }
    ~TCodePage()
    {
        if (fConverter && fConverter != iconv_t(-1))
            iconv_close(fConverter);
    }

    QChar Decode(QByteArrayView character)
    {
        const QChar latin = QChar::fromLatin1(character[0]);
        if (latin.unicode() < 0x80 || !IsOpen())
            return latin;
        char16_t result[4] = { u'?' };
        char *from = const_cast<char*>(character.data()), *to = reinterpret_cast<char*>(result);
        size_t left = size_t(character.size()), room = sizeof result;
        iconv(fConverter, &from, &left, &to, &room);
        iconv(fConverter, nullptr, nullptr, &to, &room); // some hold a letter back for an accent that might follow
        return result[0];
    }

private:
    bool IsOpen()
    {
        if (!fConverter) {
            const auto page = std::ranges::find(CodePages, fCharSet, &std::pair<uint8_t, const char*>::first);
            fConverter = iconv_open(QSysInfo::ByteOrder == QSysInfo::LittleEndian ? "UTF-16LE" : "UTF-16BE",
                page != std::end(CodePages) ? page->second : "CP1252");
        }
        return fConverter != iconv_t(-1);
    }

    const uint8_t fCharSet;
    iconv_t fConverter = nullptr; // until it is needed
};

} // namespace

bool IEIsSymbolFont(const TIEMetaFont& font)
{
    const bool isSymbol =
        font.Face.endsWith(u"Symbol", Qt::CaseInsensitive) && !IsNamed(font, u"Segoe") && !IsNamed(font, u"Open");
    return isSymbol || IsNamed(font, u"dings") || IsNamed(font, u"MT Extra")
        || (font.CharSet == SymbolSet && font.Face.isEmpty());
}

void IEDecodeMetaText(QByteArrayView bytes, const TIEMetaFont& font, TIEMetaText& text)
{
    if (IEIsSymbolFont(font)) {
        text.Text = QString::fromLatin1(bytes);
        return;
    }
    TCodePage page(font.CharSet);
    const QList<QPointF> ofBytes = std::exchange(text.Advances, {});
    for (qsizetype i = 0, length; i < bytes.size(); i += length) {
        length = IsLeadByte(uint8_t(bytes[i]), font.CharSet) && i + 1 < bytes.size() ? 2 : 1;
        text.Text += page.Decode(bytes.sliced(i, length));
        if (!ofBytes.isEmpty())
            text.Advances << ofBytes.value(i) + (length == 2 ? ofBytes.value(i + 1) : QPointF());
    }
}

QString IEFromSymbolFont(QString text, const TIEMetaFont& font)
{
    if (!IEIsSymbolFont(font))
        return text;
    for (QChar& character : text) {
        constexpr uint8_t PrivateRow = 0xF0;
        const uint8_t code = character.cell();
        if ((character.row() != 0 && character.row() != PrivateRow) || code <= ' ')
            character = character.row() == PrivateRow ? QChar(u' ') : character;
        else if (IsNamed(font, u"dings"))
            character = Paired(Dingbats, code, u'▪');
        else if (IsNamed(font, u"MT Extra"))
            character = Paired(EquationSigns, code, u' ');
        else
            character = code < 0x80 ? LowSymbols[code - 0x20] : code >= 0xA0 ? HighSymbols[code - 0xA0] : QChar(u' ');
    }
    return text;
}

QString IEFromGlyphIndices(QString glyphs)
{
    constexpr int Space = 3, FirstAccented = 98;
    constexpr QStringView Accented = u"ÄÅÇÉÑÖÜáàâäãåçéèêëíìîïñóòôöõúùûü†°¢£§•¶ß®©™´¨≠ÆØ∞±≤≥¥µ∂∑∏π∫ªºΩæø¿¡¬√ƒ≈∆«»…";
    for (QChar& glyph : glyphs) {
        const int index = glyph.unicode();
        if (index >= Space && index < FirstAccented)
            glyph = QChar(index - Space + ' ');
        else
            glyph = index >= FirstAccented && index - FirstAccented < Accented.size() ? Accented[index - FirstAccented]
                                                                                      : QChar(u' ');
    }
    return glyphs;
}
