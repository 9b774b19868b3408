// How an element is painted: SVG 1.1, chapters 6, 10 and 11. A gradient stands for the colour of its first stop.
#pragma once

#include "imaging/documents/svg/SvgSelector.h"
#include "imaging/documents/svg/SvgValues.h"
#include "imaging/drawing/Styles.h"

#include <array>

// clang-format off
enum TIESVGProperty : uint8_t {
    // Inherited
    iespStrokeWidth, iespStroke, iespFill, iespFontFamily, iespFontSize, iespFontStyle, iespFontWeight, iespColor,
    iespFillOpacity, iespFillRule, iespStrokeOpacity, iespLineCap, iespLineJoin, iespMiterLimit, iespDashArray,
    iespDashOffset, iespVisibility, iespTextAnchor, iespBaseline, iespDecoration,
    // An element's own
    iespOpacity, iespDisplay, iespStopColor, iespStopOpacity, iespBackground,
    iespCount
};
// clang-format on

// It looks at the texts of its document and its style sheet.
struct TIESVGStyle
{
    std::array<QStringView, iespCount> Texts = {}; // empty: not set
    double Opacity = 1; // with that of all around it
    double FontSize = 16; // pixels

    QStringView operator[](TIESVGProperty property) const { return Texts[property]; }
    bool IsVisible() const { return Texts[iespVisibility] != u"hidden" && Texts[iespVisibility] != u"collapse"; }
};

struct TIESVGPaint
{
    TIESVGColor Fill, Stroke; // without the element's opacity
};

class TIESVGStyleSheet
{
public:
    // Without `useDefinitions` neither style elements nor gradients count.
    TIESVGStyleSheet(const TIESVGDocument& document, bool useDefinitions);

    // Over what is inherited come its attributes, then the rules, then its style attribute.
    TIESVGStyle StyleOf(const TIESVGNode& node, const TIESVGStyle& parent = {}) const;
    TIESVGPaint PaintOf(const TIESVGStyle& style) const;
    bool UsesDefinitions() const { return fUseDefinitions; }

private:
    struct TDeclaration
    {
        TIESVGProperty Property;
        QStringView Value;
        std::pair<int, int> Rank; // specificity, order
    };
    struct TRule
    {
        TIESVGSelector Selector;
        std::vector<TDeclaration> Declarations; // each property once
    };
    void AddRules(QStringView sheet);
    void AddRule(QStringView selector, const TIESVGStyle& declared);
    void ApplyRules(const TIESVGNode& node, TIESVGStyle& style) const;
    TIESVGColor ColorOf(QStringView paint, const TIESVGStyle& style, TColor fallback) const;
    std::optional<TIESVGColor> GradientColor(const TIESVGNode* gradient) const;
    std::optional<TIESVGColor> ColorOfStops(const TIESVGNode& gradient) const;

    const TIESVGDocument& fDocument;
    const bool fUseDefinitions;
    std::deque<QString> fSheets;
    std::deque<TRule> fRules;
    QHash<QString, TRule*> fRulesByText; // of the selector
    QHash<QString, std::vector<const TRule*>> fRulesByKey;
    int fDeclarationCount = 0;
    mutable int64_t fComparisonsLeft = 50'000'000;
    mutable QHash<const TIESVGNode*, std::optional<TIESVGColor>> fGradientColors;
};

TFont IESVGFontStyle(const TIESVGStyle& style, double pixels); // in this size, and without its colour
QString IESVGStylesAsAttributes(const TIESVGStyle& style); // those that children inherit: ` fill="red" …`
