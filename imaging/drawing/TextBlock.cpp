#include "imaging/drawing/TextBlock.h"

#include <QFontMetricsF>
#include <QGlyphRun>
#include <QRawFont>

namespace {

constexpr double Endless = 1e6; // the layout counts in 26 bits

QString WithLineSeparators(QString text)
{
    return text.replace(QStringLiteral("\r\n"), QStringLiteral("\n"))
        .replace(u'\r', u'\n')
        .replace(u'\n', QChar::LineSeparator);
}

} // namespace

TIETextBlock::TIETextBlock(const QString& text, const QFont& font, TIEAlignment alignment, double wrapWidth)
    : fLayout(WithLineSeparators(text), font)
{
    constexpr Qt::AlignmentFlag Flags[] = { Qt::AlignLeft, Qt::AlignRight, Qt::AlignHCenter, Qt::AlignJustify };
    const bool wrap = wrapWidth > 0;
    fLayout.setCacheEnabled(true);
    BreakLines(wrap ? std::min(wrapWidth, Endless) : Endless, wrap, Qt::AlignLeft);
    if (alignment != iejLeft && fLayout.lineCount() > 1)
        BreakLines(fSize.width() + 0.1, wrap, Flags[alignment]);
}

void TIETextBlock::BreakLines(double width, bool wrap, Qt::Alignment alignment)
{
    QTextOption option(alignment | Qt::AlignAbsolute);
    option.setWrapMode(wrap ? QTextOption::WrapAtWordBoundaryOrAnywhere : QTextOption::ManualWrap);
    option.setUseDesignMetrics(true);
    if (!wrap)
        option.setFlags(QTextOption::IncludeTrailingSpaces);
    fLayout.setTextOption(option);
    fSize = { 0, 0 };
    fLayout.beginLayout();
    for (QTextLine line; fSize.height() < Endless && (line = fLayout.createLine()).isValid();) {
        line.setLineWidth(width);
        line.setPosition({ 0, fSize.height() });
        fSize = { std::max(fSize.width(), line.naturalTextWidth()), fSize.height() + line.height() };
    }
    fLayout.endLayout();
}

std::vector<TIETextBlock::TLine> TIETextBlock::Lines() const
{
    std::vector<TLine> lines;
    for (int i = 0; i < fLayout.lineCount(); ++i) {
        const QTextLine line = fLayout.lineAt(i);
        lines.push_back({ fLayout.text().mid(line.textStart(), line.textLength()).remove(QChar::LineSeparator),
            { line.naturalTextRect().x(), line.y() + line.ascent() }, line.naturalTextWidth() });
    }
    return lines;
}

bool TIETextBlock::BreaksWords() const
{
    const QString text = fLayout.text();
    const auto isLetter = [&](int at) { // of a script that has blanks between its words
        return at < text.size() && text[at].isLetterOrNumber() && text[at].script() <= QChar::Script_Arabic;
    };
    for (int i = 1; i < fLayout.lineCount(); ++i)
        if (const int start = fLayout.lineAt(i).textStart(); start > 0 && isLetter(start - 1) && isLetter(start))
            return true;
    return false;
}

QRectF TIETextBlock::InkBounds() const
{
    const double overhang = fLayout.font().pixelSize() / 2.0;
    return QRectF({}, fSize).adjusted(-overhang, -overhang, overhang, overhang);
}

QPainterPath TIETextBlock::Outline() const
{
    QPainterPath path;
    path.setFillRule(Qt::WindingFill);
    for (const QGlyphRun& run : fLayout.glyphRuns()) {
        const QList<quint32> glyphs = run.glyphIndexes();
        const QList<QPointF> positions = run.positions();
        for (qsizetype i = 0; i < glyphs.size(); ++i)
            path.addPath(run.rawFont().pathForGlyph(glyphs[i]).translated(positions[i]));
    }
    const QFontMetricsF metrics(fLayout.font());
    for (int i = 0; i < fLayout.lineCount(); ++i) {
        const QTextLine line = fLayout.lineAt(i);
        const QRectF rule(
            line.naturalTextRect().x(), line.y() + line.ascent(), line.naturalTextWidth(), metrics.lineWidth());
        if (fLayout.font().underline())
            path.addRect(rule.translated(0, metrics.underlinePos()));
        if (fLayout.font().strikeOut())
            path.addRect(rule.translated(0, -metrics.strikeOutPos()));
    }
    return path;
}

void TIETextBlock::Draw(QPainter& painter) const
{
    fLayout.draw(&painter, {});
}
