#include "imaging/io/dicom/DicomCharacterSets.h"

#include "platform/TextFile.h"

#include <iconv.h>

namespace {

constexpr char Escape = '\x1B';

struct TCharacterSet
{
    const char* Term; // the last word of the defined term
    const char* Encoding;
    const char* Designation; // the escape sequence that makes it the set of the bytes from 128 on
};

constexpr TCharacterSet CharacterSets[] = { { "100", "CP1252", "-A" }, { "101", "ISO-8859-2", "-B" },
    { "109", "ISO-8859-3", "-C" }, { "110", "ISO-8859-4", "-D" }, { "144", "ISO-8859-5", "-L" },
    { "127", "ISO-8859-6", "-G" }, { "126", "ISO-8859-7", "-F" }, { "138", "ISO-8859-8", "-H" },
    { "148", "ISO-8859-9", "-M" }, { "203", "ISO-8859-15", "-b" }, { "166", "TIS-620", "-T" }, { "13", "CP932", ")I" },
    { "149", "EUC-KR", "$)C" }, { "58", "GB2312", "$)A" }, { "192", "UTF-8", nullptr },
    { "GB18030", "GB18030", nullptr }, { "GBK", "GBK", nullptr } };

const TCharacterSet* FirstSet(const QString& characterSet)
{
    const QString term = characterSet.section(u'\\', 0, 0).trimmed().section(u' ', -1);
    for (const TCharacterSet& set : CharacterSets)
        if (term == QLatin1String(set.Term))
            return &set;
    return nullptr;
}

std::optional<QByteArray> Convert(QByteArray text, const char* from, const char* to)
{
    const iconv_t converter = iconv_open(to, from);
    if (intptr_t(converter) == -1)
        return {};
    QByteArray result(text.size() * 4, 0);
    char *input = text.data(), *output = result.data();
    size_t inputLeft = size_t(text.size()), outputLeft = size_t(result.size());
    const bool isExact = iconv(converter, &input, &inputLeft, &output, &outputLeft) == 0;
    iconv_close(converter);
    result.chop(qsizetype(outputLeft));
    return isExact ? std::optional(result) : std::nullopt;
}

bool IsPlain(const QByteArray& bytes)
{
    return std::ranges::all_of(bytes, [](char byte) { return uint8_t(byte) < 128 && byte != Escape; });
}

QString Decode(const QByteArray& bytes, const char* encoding)
{
    const auto text = encoding ? Convert(bytes, encoding, "UTF-8") : std::nullopt;
    return text ? QString::fromUtf8(*text) : IEDecode8Bit(bytes);
}

// What stands between an escape character and the next one. `set` is the one in force.
QString DecodeEscaped(const QByteArray& part, const TCharacterSet*& set)
{
    if (part.startsWith("$B") || part.startsWith("$(D")) // kanji, in the bytes below 128
        return Decode(Escape + part, "ISO-2022-JP-2");
    qsizetype designation = part.startsWith("(B") || part.startsWith("(J") ? 2 : 0;
    for (const TCharacterSet& other : CharacterSets)
        if (other.Designation && part.startsWith(other.Designation)) {
            set = &other;
            designation = qsizetype(qstrlen(other.Designation));
        }
    return Decode(part.mid(designation), set ? set->Encoding : nullptr);
}

} // namespace

QString IEDicomDecodeText(const QByteArray& bytes, const QString& characterSet)
{
    if (IsPlain(bytes))
        return QString::fromLatin1(bytes);
    const TCharacterSet* set = FirstSet(characterSet);
    const QList<QByteArray> parts = bytes.split(Escape);
    QString text = Decode(parts[0], set ? set->Encoding : nullptr);
    for (qsizetype i = 1; i < parts.size(); ++i)
        text += DecodeEscaped(parts[i], set);
    return text;
}

std::optional<QByteArray> IEDicomEncodeText(const QString& text, const QString& characterSet)
{
    const QByteArray bytes = text.toUtf8();
    if (IsPlain(bytes))
        return bytes;
    const TCharacterSet* set = FirstSet(characterSet);
    if (!set)
        return {};
    const auto encoded = Convert(bytes, "UTF-8", set->Encoding);
    if (!encoded || !set->Designation)
        return encoded;
    // The sets of ISO 2022 have a byte from 160 on for each letter; the encodings that stand in for them have more.
    const bool fits = encoded->size() == text.size()
        && std::ranges::none_of(*encoded, [](char byte) { return uint8_t(byte) >= 128 && uint8_t(byte) < 160; });
    return fits ? encoded : std::nullopt;
}
