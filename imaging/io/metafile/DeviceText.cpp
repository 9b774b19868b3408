// Text, painted as outlines: each character stands where the file says, whatever font stands in.
#include "imaging/io/metafile/CharacterSets.h"
#include "imaging/io/metafile/Device.h"
#include "imaging/io/metafile/Outlines.h"

#include <QGuiApplication>

namespace {

enum TTextAlign : uint32_t { UpdatesPosition = 1, Right = 2, Center = 6, Bottom = 8, Baseline = 24 };

constexpr double DefaultHeight = 16; // units of the device
constexpr double CostOfCharacter = 2500;
constexpr double CostOfNewGlyph = 8192;

// A text in ems, from its start on the baseline.
struct TLine
{
    QPainterPath Outline;
    QPointF End;
};

struct TSpacing
{
    QList<QPointF> Advances;
    double CharacterExtra, BreakExtra;
    double Stretch;
};

// Its characters change with their neighbours, or run from right to left.
bool NeedsShaping(const QString& text)
{
    return std::ranges::any_of(
        text, [](QChar c) { return c.isMark() || (c.unicode() >= 0x590 && c.unicode() < 0x1100); });
}

QStringList PiecesOf(const QString& text)
{
    if (NeedsShaping(text))
        return { text };
    QStringList pieces;
    for (qsizetype i = 0; i < text.size(); i += pieces.last().size())
        pieces << text.mid(i, text[i].isHighSurrogate() ? 2 : 1);
    return pieces;
}

// A substitute that is somewhat wider than the room which the file gives is narrowed.
double Narrowing(TIEMetaFace& face, const QStringList& pieces, const TSpacing& spacing)
{
    // The advance of the last character is often arbitrary.
    const qsizetype counted = pieces.size() - (pieces.last().size() > 2 ? 0 : 1);
    double natural = 0, given = 0;
    for (qsizetype i = 0, unit = 0; i < counted; ++i) {
        natural += face.Glyph(pieces[i]).Advance * spacing.Stretch;
        for (const qsizetype end = unit + pieces[i].size(); unit < end; ++unit)
            given += spacing.Advances.value(unit).x();
    }
    return given < natural && given > natural * 0.6 ? given / natural : 1;
}

TLine LayOut(TIEMetaFace& face, const QString& text, const TSpacing& spacing, const TIEMetaSurface& surface)
{
    const QStringList pieces = PiecesOf(text);
    for (const QString& piece : pieces) {
        if (!surface.Claim(double(piece.size()) * (face.Glyphs.contains(piece) ? CostOfCharacter : CostOfNewGlyph)))
            return {};
        face.Glyph(piece);
    }
    if (pieces.isEmpty())
        return {};
    const double stretch = spacing.Stretch * Narrowing(face, pieces, spacing);
    TLine line;
    qsizetype unit = 0;
    for (const QString& piece : pieces) {
        const TIEMetaGlyph& glyph = face.Glyph(piece);
        if (piece[0].category() != QChar::Other_Control)
            line.Outline.addPath(QTransform(stretch, 0, 0, 1, line.End.x(), line.End.y()).map(glyph.Outline));
        if (spacing.Advances.isEmpty())
            line.End.rx() +=
                glyph.Advance * stretch + spacing.CharacterExtra + (piece == u" " ? spacing.BreakExtra : 0);
        for (const qsizetype end = unit + piece.size(); unit < end; ++unit)
            line.End += spacing.Advances.value(unit);
    }
    return line;
}

} // namespace

QPainterPath IETextRules(const TIEMetaFont& font, double length)
{
    constexpr double Thickness = 0.06;
    QPainterPath rules;
    if (font.Underline)
        rules.addRect(0, 0.1, length, Thickness);
    if (font.StrikeOut)
        rules.addRect(0, -0.3, length, Thickness);
    return rules;
}

void TIEMetaDevice::Text(const TIEMetaText& text)
{
    const QPainterPath box = ToPixels().map(IERectPath(text.Box));
    if (text.Options & TIEMetaText::Opaque && !fIsPathOpen)
        Clipped().FillSharp(box, ColorOf(State.BackColor), IEMixCopy);
    if (text.Text.isEmpty() || !qobject_cast<QGuiApplication*>(QCoreApplication::instance())) // it has the fonts
        return;

    // Neither the proportions nor the directions of the page change the shape of letters.
    const TIEMetaFont& font = State.Font;
    TIEMetaFace& face = fFonts.FaceOf(font);
    const QTransform page = State.Mapping.Page();
    const double cell = font.Height > 0 ? font.Height : DefaultHeight / std::abs(page.m22());
    const double em = font.Height < 0 ? -font.Height : cell / (face.Ascent + face.Descent);
    const double emWidth = em * std::abs(page.m22() / page.m11());
    const double right = std::copysign(1.0, page.m11()), down = ToPixels().determinant() < 0 ? -right : right;
    QTransform toLogical = QTransform::fromScale(right * emWidth, down * em);
    toLogical.rotate(std::fmod(font.Escapement / 10, 360) * (page.m11() * page.m22() < 0 ? 1 : -1));

    const double stretch =
        font.Width != 0 ? std::clamp(std::abs(font.Width) / (face.AverageWidth * emWidth), 0.1, 10.0) : 1;
    TSpacing spacing = { text.Advances, State.CharacterExtra / emWidth, State.BreakExtra / emWidth, stretch };
    for (QPointF& advance : spacing.Advances)
        advance = { advance.x() / emWidth, -advance.y() / em };
    TLine line = LayOut(face, IEFromSymbolFont(text.Text, font), spacing, Surface);

    const uint32_t across = State.TextAlign & Center, upright = State.TextAlign & Baseline;
    const QPointF shift(across == Center ? -line.End.x() / 2
            : across == Right            ? -line.End.x()
                                         : 0,
        upright == Baseline     ? 0
            : upright == Bottom ? -face.Descent
                                : face.Ascent);
    const QPointF start = State.TextAlign & UpdatesPosition ? State.Position : text.Place;
    if (State.TextAlign & UpdatesPosition && across != Center)
        State.Position += toLogical.map(across == Right ? -line.End : line.End);
    const QTransform toPixels = QTransform::fromTranslate(shift.x(), shift.y()) * toLogical
        * QTransform::fromTranslate(start.x(), start.y()) * ToPixels();

    line.Outline.setFillRule(Qt::WindingFill);
    const QPainterPath letters = toPixels.map(line.Outline);
    if (Record(letters))
        return;
    const std::optional<QRegion> clip = State.Clip;
    if (text.Options & TIEMetaText::Clipped && !text.Box.normalized().isEmpty())
        Clip(box, iecmAnd);
    if (State.IsBackOpaque) {
        const QRectF cells(0, -face.Ascent, line.End.x(), face.Ascent + face.Descent);
        Clipped().FillSharp(toPixels.map(IERectPath(cells)), ColorOf(State.BackColor), IEMixCopy);
    }
    Clipped().Fill(letters, ColorOf(State.TextColor));
    Surface.FillSharp(toPixels.map(IETextRules(font, line.End.x())), ColorOf(State.TextColor), IEMixCopy);
    State.Clip = clip;
}
