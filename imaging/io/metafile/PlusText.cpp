// The text of EMF+ records, painted as outlines. Follows [MS-EMFPLUS] 2.3.4.6 and 2.3.4.14.
#include "imaging/io/metafile/CharacterSets.h"
#include "imaging/io/metafile/Outlines.h"
#include "imaging/io/metafile/PlusPlayer.h"

#include <QGuiApplication>

namespace {

constexpr double CostOfPlusCharacter = 8192;

// In ems, from its start on the baseline.
struct TPlusLine
{
    QPainterPath Outline;
    double Width = 0;

    void Add(const TIEMetaGlyph& glyph, double at)
    {
        Outline.addPath(glyph.Outline.translated(at, 0));
        Width = at + glyph.Advance;
    }
};

bool CanDraw(size_t length, const TIEMetaSurface& surface)
{
    const bool hasFonts = qobject_cast<QGuiApplication*>(QCoreApplication::instance());
    return hasFonts && surface.Claim(double(length) * CostOfPlusCharacter);
}

std::vector<TPlusLine> LinesOf(QString text, TIEMetaFace& face, double widest)
{
    const double space = face.Glyph(QStringLiteral(" ")).Advance;
    std::vector<TPlusLine> lines;
    for (const QString& paragraph :
        text.remove(u'\r').remove(QChar(0)).replace(u'\t', QStringLiteral("    ")).split(u'\n')) {
        lines.emplace_back();
        double gap = 0;
        for (const QString& word : paragraph.split(u' ')) {
            if (!word.isEmpty()) {
                const TIEMetaGlyph& glyph = face.Glyph(word);
                if (lines.back().Width > 0 && lines.back().Width + gap + glyph.Advance > widest)
                    lines.emplace_back().Add(glyph, 0);
                else
                    lines.back().Add(glyph, lines.back().Width + gap);
                gap = 0;
            }
            gap += space;
        }
    }
    return lines;
}

} // namespace

void TIEPlusPlayer::DrawString(TIEPlusReader& record)
{
    const QBrush brush = ReadBrush(record);
    const auto* const given = Find<TIEPlusFormat>(record.Word());
    const TIEPlusFormat format = given ? *given : TIEPlusFormat();
    const size_t length = record.Word();
    const QRectF box = record.RealRect();
    const QString text = IEReadEMFString(record, length);
    const auto* const font = Find<TIEPlusFont>(record.Id());
    if (!font || !(font->Font.Height > 0) || !CanDraw(size_t(text.size()), fSurface))
        return;

    // A side of 0 leaves the room open: the text is then aligned to the box's corner.
    const double em = InWorld(font->Font.Height, font->Unit);
    const QSizeF room = (format.IsVertical ? box.size().transposed() : box.size()) / em;
    const double widest = room.width() - 2 * format.Margin;
    TIEMetaFace& face = fFonts.FaceOf(font->Font);
    constexpr double Leeway = 1.03; // for a substitute that is a little wider
    const std::vector<TPlusLine> lines = LinesOf(
        IEFromSymbolFont(text, font->Font), face, format.Wraps && room.width() > 0 ? widest * Leeway : INFINITY);
    const double spacing = face.Ascent + face.Descent;
    double top = (room.height() - spacing * double(lines.size())) * format.Down;

    QTransform toPixels = ToPixels();
    toPixels.translate(box.x(), box.y()).scale(em, em);
    if (format.IsVertical) {
        toPixels.rotate(90);
        top = -top - spacing * double(lines.size());
    }
    for (const TPlusLine& line : lines) {
        const QTransform place =
            QTransform(toPixels).translate(format.Margin + (widest - line.Width) * format.Across, top + face.Ascent);
        QPainterPath letters = place.map(line.Outline);
        letters.setFillRule(Qt::WindingFill);
        Clipped().Fill(letters, brush);
        fSurface.FillSharp(place.map(IETextRules(font->Font, line.Width)), brush, IEMixCopy);
        top += spacing;
    }
}

// Each stands where the record says.
void TIEPlusPlayer::DrawGlyphs(TIEPlusReader& record)
{
    constexpr uint32_t AreCharacters = 1, OnlyFirstIsPlaced = 4;
    const QBrush brush = ReadBrush(record);
    const uint32_t options = record.Word(), hasTransform = record.Word(), count = record.Word();
    const QString units = IEReadEMFString(record, count);
    const auto* const font = Find<TIEPlusFont>(record.Id());
    if (!font || !CanDraw(size_t(units.size()), fSurface))
        return;
    TIEPlusReader places = record.Part(record.Left() - std::min<size_t>(hasTransform ? 24 : 0, record.Left()));
    const QTransform shape = hasTransform ? record.Transform() : QTransform();
    const QString text = IEFromSymbolFont(options & AreCharacters ? units : IEFromGlyphIndices(units), font->Font);
    const double em = InWorld(font->Font.Height, font->Unit);
    TIEMetaFace& face = fFonts.FaceOf(font->Font);

    QPainterPath letters;
    letters.setFillRule(Qt::WindingFill);
    QPointF place;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (i == 0 || !(options & OnlyFirstIsPlaced))
            place = places.RealPoint();
        if (text[i].isLowSurrogate() || text[i].category() == QChar::Other_Control)
            continue;
        const TIEMetaGlyph& glyph = face.Glyph(text.mid(i, text[i].isHighSurrogate() ? 2 : 1));
        letters.addPath(QTransform(em, 0, 0, em, place.x(), place.y()).map(glyph.Outline));
        place.rx() += glyph.Advance * em;
    }
    Clipped().Fill((shape * ToPixels()).map(letters), brush);
}
