#include "imaging/documents/svg/SvgText.h"

#include "imaging/drawing/TextBlock.h"
#include "imaging/io/streams/DecodingBudget.h"

#include <QFontMetricsF>

namespace {

// Fonts have whole sizes: texts are set in this one and scaled.
constexpr double SettingSize = 256;
constexpr qsizetype LongestPiece = 5000; // characters that a line in that size holds

QFont SettingFont(const TIESVGStyle& style)
{
    return IESVGFontStyle(style, SettingSize).ToQFont();
}

double DropToBaseline(const TIESVGStyle& style)
{
    const QStringView kind = style[iespBaseline];
    if (kind.isEmpty())
        return 0;
    const QFontMetricsF metrics(SettingFont(style));
    const double drop = kind == u"text-before-edge" || kind == u"hanging" ? metrics.ascent()
        : kind == u"middle"                                               ? metrics.xHeight() / 2
        : kind == u"central"                                              ? (metrics.ascent() - metrics.descent()) / 2
                                                                          : 0;
    return drop * style.FontSize / SettingSize;
}

class TTextFlow
{
public:
    explicit TTextFlow(const TIESVGElement& text)
        : fText(text)
    { }

    std::vector<TIESVGTextPiece> Pieces()
    {
        AddSpan(fText.Node, fText.Style, false);
        AlignChunk();
        return std::move(fPieces);
    }

private:
    static std::optional<double> FirstLength(
        const TIESVGNode& node, QStringView attribute, double hundredPercent, double em)
    {
        TIESVGScanner scanner(node.Attribute(attribute));
        const std::optional<double> number = scanner.Number();
        if (number && scanner.Rest().startsWith(u"em"))
            return *number * em;
        return number ? IESVGReadLength(node.Attribute(attribute), hundredPercent, *number) : number;
    }

    void AddSpan(const TIESVGNode& span, const TIESVGStyle& style, bool keepsBlanks)
    {
        if (style[iespDisplay] == u"none")
            return;
        const auto across = [&](QStringView name) {
            return FirstLength(span, name, fText.Reference.width(), style.FontSize);
        };
        const auto down = [&](QStringView name) {
            return FirstLength(span, name, fText.Reference.height(), style.FontSize);
        };
        if (across(u"x")) {
            AlignChunk();
            fIsBlankDue = false;
        }
        fPen = { across(u"x").value_or(fPen.x()) + across(u"dx").value_or(0),
            down(u"y").value_or(fPen.y()) + down(u"dy").value_or(0) };
        keepsBlanks |= span.Attribute(u"xml:space") == u"preserve";
        for (const TIESVGNode& child : span.Children) {
            if (child.Name.isEmpty())
                AddCharacters(child.Text, style, keepsBlanks);
            else if (child.Name == u"tspan" || child.Name == u"textPath" || child.Type == iestLink)
                AddSpan(child, fText.Context.Sheet.StyleOf(child, style), keepsBlanks);
        }
    }

    void AddCharacters(QStringView characters, const TIESVGStyle& style, bool keepsBlanks)
    {
        QString text;
        for (const QChar c : characters.left(LongestPiece)) {
            const bool isBlank = IESVGIsBlank(c);
            if (isBlank && !keepsBlanks) {
                fIsBlankDue = !text.isEmpty() || fPieces.size() > fChunk;
                continue;
            }
            if (std::exchange(fIsBlankDue, false))
                text += u' ';
            text += isBlank ? QChar(u' ') : c;
        }
        constexpr double CostOfLetter = 2000;
        if (text.isEmpty() || style.FontSize <= 0
            || !IEClaimWork(double(text.size()) * CostOfLetter, fText.Context.Progress))
            return;
        const double width = TIETextBlock(text, SettingFont(style)).Size().width() * style.FontSize / SettingSize;
        fPieces.push_back({ text, fPen + QPointF(0, DropToBaseline(style)), width, style });
        fPen.rx() += width;
    }

    // The pieces since the last x of their own stand at their anchor together.
    void AlignChunk()
    {
        if (fChunk == fPieces.size())
            return;
        const QStringView anchor = fPieces[fChunk].Style[iespTextAnchor];
        const double shift = (fPen.x() - fPieces[fChunk].Start.x())
            * (anchor == u"end"           ? 1
                    : anchor == u"middle" ? 0.5
                                          : 0);
        for (; fChunk < fPieces.size(); ++fChunk)
            fPieces[fChunk].Start.rx() -= shift;
    }

    const TIESVGElement& fText;
    std::vector<TIESVGTextPiece> fPieces;
    size_t fChunk = 0; // its first piece
    QPointF fPen;
    bool fIsBlankDue = false;
};

} // namespace

std::vector<TIESVGTextPiece> IESVGSplitTextPieces(const TIESVGElement& text)
{
    return TTextFlow(text).Pieces();
}

QPainterPath IESVGTextOutline(const TIESVGTextPiece& piece)
{
    const TIETextBlock block(piece.Text, SettingFont(piece.Style));
    const double scale = piece.Style.FontSize / SettingSize,
                 top = piece.Start.y() - block.Lines().front().Start.y() * scale;
    return QTransform(scale, 0, 0, scale, piece.Start.x(), top).map(block.Outline());
}
