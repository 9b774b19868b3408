#include "imaging/documents/pdf/PdfFonts.h"

#include "platform/TextFile.h"

#include <numeric>

namespace {

// Each family plain, bold, italic, and both.
constexpr const char* StandardFonts[] = { "Times-Roman", "Times-Bold", "Times-Italic", "Times-BoldItalic", "Helvetica",
    "Helvetica-Bold", "Helvetica-Oblique", "Helvetica-BoldOblique", "Courier", "Courier-Bold", "Courier-Oblique",
    "Courier-BoldOblique", "Symbol", "ZapfDingbats" };
constexpr int Times = 0, Helvetica = 4, Courier = 8;

QString FindStandardFont(const QString& name, Qt::CaseSensitivity sensitivity)
{
    const auto found = std::ranges::find_if(
        StandardFonts, [&](const char* font) { return name.compare(QLatin1String(font), sensitivity) == 0; });
    return found == std::end(StandardFonts) ? QString() : QString::fromLatin1(*found);
}

} // namespace

bool IEIsPDFStandardFont(const QString& name)
{
    return !FindStandardFont(name, Qt::CaseSensitive).isEmpty();
}

QString IEPDFStandardFontName(const QString& name, TFontStyles style, bool fallback)
{
    if (const QString own = FindStandardFont(name, Qt::CaseInsensitive); style == 0 && !own.isEmpty())
        return own;
    if (name == u"ZapfDingbats" || (fallback && name == u"Symbol"))
        return name;
    const auto inStyle = [=](int family) {
        return QString::fromLatin1(StandardFonts[family + (style & (fsBold | fsItalic))]);
    };
    if (name.startsWith(u"TIMES", Qt::CaseInsensitive))
        return inStyle(Times);
    if (name.contains(u"COURIER", Qt::CaseInsensitive))
        return inStyle(Courier);
    return fallback || name == u"Helvetica" || name == u"Arial" ? inStyle(Helvetica) : QString();
}

QByteArray IEToWinAnsi(const QString& text)
{
    static const QString characters = [] {
        QByteArray all(256, '\0');
        std::iota(all.begin(), all.end(), 0);
        return IEDecode8Bit(all);
    }();
    QByteArray bytes;
    for (const QChar c : text)
        if (const qsizetype code = characters.indexOf(c); !c.isLowSurrogate())
            bytes += code < 0 ? '?' : char(code);
    return bytes;
}

bool IEIsWinAnsi(const QString& text)
{
    return IEToWinAnsi(text).count('?') == text.count(u'?');
}
