#include "imaging/documents/svg/SvgStyle.h"

#include "imaging/bitmap/Rounding.h"

#include <algorithm>

namespace {

constexpr qsizetype LongestValue = 1000; // an inherited one is read again for every element
constexpr size_t LongestGradientChain = 32;

// By TIESVGProperty.
constexpr QStringView PropertyNames[iespCount] = { u"stroke-width", u"stroke", u"fill", u"font-family", u"font-size",
    u"font-style", u"font-weight", u"color", u"fill-opacity", u"fill-rule", u"stroke-opacity", u"stroke-linecap",
    u"stroke-linejoin", u"stroke-miterlimit", u"stroke-dasharray", u"stroke-dashoffset", u"visibility", u"text-anchor",
    u"dominant-baseline", u"text-decoration", u"opacity", u"display", u"stop-color", u"stop-opacity",
    u"background-color" };

bool Is(QStringView text, QStringView word)
{
    return text.size() == word.size() && text.compare(word, Qt::CaseInsensitive) == 0;
}

bool IsPaint(QStringView text)
{
    return text.startsWith(u"url(") || Is(text, u"currentColor") || IESVGReadColor(text);
}

TIESVGColor PlainColor(QStringView paint, const TIESVGStyle& style, TColor fallback)
{
    if (Is(paint, u"currentColor"))
        return IESVGReadColor(style[iespColor]).value_or(TIESVGColor { clBlack });
    return IESVGReadColor(paint).value_or(TIESVGColor { fallback });
}

void SetProperty(TIESVGStyle& style, QStringView name, QStringView value)
{
    const auto found = std::ranges::find_if(PropertyNames, [&](QStringView known) { return Is(name, known); });
    if (found == std::end(PropertyNames) || value.isEmpty() || value.size() > LongestValue)
        return;
    const auto property = size_t(found - PropertyNames);
    if (value == u"inherit" || (property == iespColor && Is(value, u"currentColor")))
        style.Texts[property] = {};
    else if ((property != iespFill && property != iespStroke && property != iespColor) || IsPaint(value))
        style.Texts[property] = value;
}

void ReadDeclarations(TIESVGStyle& style, QStringView text)
{
    for (QStringView declaration : text.tokenize(u';')) {
        declaration = declaration.left(declaration.indexOf(u'!')); // "!important"
        if (const qsizetype colon = declaration.indexOf(u':'); colon > 0)
            SetProperty(style, declaration.first(colon).trimmed(), declaration.sliced(colon + 1).trimmed());
    }
}

QString WithoutComments(QStringView sheet)
{
    QString text;
    for (qsizetype start; (start = sheet.indexOf(u"/*")) >= 0;) {
        text += sheet.first(start);
        const qsizetype end = sheet.indexOf(u"*/", start + 2);
        sheet = end < 0 ? QStringView() : sheet.sliced(end + 2);
    }
    return text += sheet;
}

qsizetype EndOfBlock(QStringView sheet, qsizetype at) // at its opening brace
{
    for (int depth = 0; at < sheet.size(); ++at)
        if ((depth += (sheet[at] == u'{') - (sheet[at] == u'}')) == 0)
            break;
    return at;
}

QStringView Unquoted(QStringView text)
{
    text = text.trimmed();
    return text.size() > 1 && (text[0] == u'\'' || text[0] == u'"') ? text.sliced(1).chopped(1) : text;
}

} // namespace

TIESVGStyleSheet::TIESVGStyleSheet(const TIESVGDocument& document, bool useDefinitions)
    : fDocument(document)
    , fUseDefinitions(useDefinitions)
{
    if (useDefinitions)
        for (const TIESVGNode* style : document.Styles())
            AddRules(fSheets.emplace_back(WithoutComments(style->InnerText())));
}

void TIESVGStyleSheet::AddRules(QStringView sheet)
{
    for (qsizetype open; (open = sheet.indexOf(u'{')) >= 0;) {
        const qsizetype close = EndOfBlock(sheet, open);
        const QStringView selectors =
            sheet.first(open).sliced(sheet.first(open).lastIndexOf(u';') + 1); // after @import
        TIESVGStyle declared;
        ReadDeclarations(declared, sheet.sliced(open + 1, close - open - 1));
        for (const QStringView selector : selectors.tokenize(u','))
            AddRule(selector.trimmed(), declared);
        sheet = sheet.mid(close + 1);
    }
}

void TIESVGStyleSheet::AddRule(QStringView selector, const TIESVGStyle& declared)
{
    TRule*& rule = fRulesByText[selector.toString()];
    if (!rule) {
        std::optional<TIESVGSelector> read = TIESVGSelector::Read(selector);
        if (!read)
            return;
        rule = &fRules.emplace_back(TRule { std::move(*read), {} });
        fRulesByKey[rule->Selector.Key()].push_back(rule);
    }
    for (uint8_t i = 0; i < iespCount; ++i) {
        if (declared.Texts[i].isEmpty())
            continue;
        std::erase_if(rule->Declarations, [&](const TDeclaration& earlier) { return earlier.Property == i; });
        rule->Declarations.push_back(
            { TIESVGProperty(i), declared.Texts[i], { rule->Selector.Specificity(), ++fDeclarationCount } });
    }
}

void TIESVGStyleSheet::ApplyRules(const TIESVGNode& node, TIESVGStyle& style) const
{
    std::array<std::pair<int, int>, iespCount> ranks = {};
    const auto apply = [&](const QString& key) {
        const auto rules = fRulesByKey.constFind(key);
        if (rules == fRulesByKey.cend())
            return;
        for (const TRule* const rule : *rules) {
            if (!rule->Selector.Matches(node, fComparisonsLeft))
                continue;
            for (const TDeclaration& declaration : rule->Declarations) {
                if (declaration.Rank > ranks[declaration.Property]) {
                    ranks[declaration.Property] = declaration.Rank;
                    style.Texts[declaration.Property] = declaration.Value;
                }
            }
        }
    };
    apply(QStringLiteral("*"));
    apply(node.Name.left(LongestValue).toString());
    for (const QStringView word : node.Attribute(u"class").tokenize(u' ', Qt::SkipEmptyParts))
        apply(u'.' + word.toString());
    apply(u'#' + node.Attribute(u"id").toString());
}

TIESVGStyle TIESVGStyleSheet::StyleOf(const TIESVGNode& node, const TIESVGStyle& parent) const
{
    TIESVGStyle style;
    QStringView declarations;
    for (const auto& [name, value] : node.Attributes) {
        if (Is(name, u"style"))
            declarations = value;
        else
            SetProperty(style, name, value);
    }
    if (!fRules.empty())
        ApplyRules(node, style);
    ReadDeclarations(style, declarations);

    style.Opacity = parent.Opacity * IESVGReadOpacity(style[iespOpacity], 1);
    style.FontSize = IESVGReadFontSize(style[iespFontSize], parent.FontSize);
    for (size_t i = 0; i < iespOpacity; ++i)
        if (style.Texts[i].isEmpty())
            style.Texts[i] = parent.Texts[i];
    return style;
}

TIESVGPaint TIESVGStyleSheet::PaintOf(const TIESVGStyle& style) const
{
    TIESVGPaint paint = { ColorOf(style[iespFill], style, clBlack), ColorOf(style[iespStroke], style, clNone) };
    paint.Fill.Opacity *= IESVGReadOpacity(style[iespFillOpacity], 1);
    paint.Stroke.Opacity *= IESVGReadOpacity(style[iespStrokeOpacity], 1);
    return paint;
}

TIESVGColor TIESVGStyleSheet::ColorOf(QStringView paint, const TIESVGStyle& style, TColor fallback) const
{
    if (paint.startsWith(u"url(")) { // and maybe a colour, for when that leads nowhere
        const qsizetype close = paint.contains(u')') ? paint.indexOf(u')') : paint.size();
        if (const auto color = GradientColor(fDocument.FindById(Unquoted(paint.first(close).sliced(4)))))
            return *color;
        paint = paint.mid(close + 1).trimmed();
    }
    return PlainColor(paint, style, fallback);
}

std::optional<TIESVGColor> TIESVGStyleSheet::GradientColor(const TIESVGNode* gradient) const
{
    std::vector<const TIESVGNode*> visited;
    std::optional<TIESVGColor> color;
    for (; fUseDefinitions && gradient && !color && visited.size() < LongestGradientChain;
         gradient = fDocument.FindById(gradient->Reference())) {
        if (fGradientColors.contains(gradient)) {
            color = fGradientColors[gradient];
            break;
        }
        fGradientColors.insert(visited.emplace_back(gradient), {}); // where a cycle ends
        color = ColorOfStops(*gradient);
    }
    for (const TIESVGNode* node : visited)
        fGradientColors[node] = color;
    return color;
}

// That of the first. Where the gradient fades in from nothing, it is as opaque as its stops are on average.
std::optional<TIESVGColor> TIESVGStyleSheet::ColorOfStops(const TIESVGNode& gradient) const
{
    const TIESVGStyle inherited = StyleOf(gradient);
    std::optional<TIESVGColor> first;
    double opacities = 0, count = 0;
    for (const TIESVGNode& stop : gradient.Children) {
        if (stop.Name != u"stop")
            continue;
        const TIESVGStyle style = StyleOf(stop, inherited);
        TIESVGColor color = PlainColor(style[iespStopColor], style, clBlack);
        color.Opacity *= IESVGReadOpacity(style[iespStopOpacity], 1);
        if (!first && color.Opacity > 0)
            return color;
        first = first.value_or(color);
        opacities += color.Opacity;
        first->Opacity = opacities / ++count;
    }
    return first;
}

TFont IESVGFontStyle(const TIESVGStyle& style, double pixels)
{
    constexpr int LightestBold = 600;
    const QStringView family = Unquoted(style[iespFontFamily].left(style[iespFontFamily].indexOf(u',')));
    const bool isBold = style[iespFontWeight].startsWith(u"bold") || style[iespFontWeight].toInt() >= LightestBold;
    const bool isItalic = style[iespFontStyle] == u"italic" || style[iespFontStyle] == u"oblique";
    return { .Name = family.isEmpty() ? QStringLiteral("Times New Roman") : family.toString(),
        .Height = -std::max(IERound(pixels), 1),
        .Style = TFontStyles((isBold ? fsBold : 0) | (isItalic ? fsItalic : 0)
            | (style[iespDecoration].contains(u"underline") ? fsUnderline : 0)
            | (style[iespDecoration].contains(u"line-through") ? fsStrikeOut : 0)) };
}

QString IESVGStylesAsAttributes(const TIESVGStyle& style)
{
    QString text;
    const auto add = [&](size_t property, QStringView value) {
        if (!value.isEmpty())
            text += QStringLiteral(" %1=\"%2\"").arg(PropertyNames[property], value.toString().toHtmlEscaped());
    };
    for (size_t i = 0; i < iespOpacity; ++i) {
        add(i, style.Texts[i]);
        if (i == iespFill && style.Opacity < 1)
            add(iespOpacity, QString::number(style.Opacity));
    }
    return text;
}
