// The way through a document, into groups, links, switches and what use elements refer to: SVG 1.1, chapter 5.
#pragma once

#include "imaging/documents/svg/SvgElements.h"

#include <functional>

class TIESVGCanvas;

class TIESVGWalk
{
public:
    // `around` is what the element inherits.
    using TOutput = std::function<void(const TIESVGElement& element, const TIESVGSurroundings& around)>;

    // With `convertTags` uses are resolved and texts are split into their pieces. On a canvas groups fade as one, else
    // each element takes its part.
    TIESVGWalk(const TIESVGContext& context, bool convertTags, TOutput output, TIESVGCanvas* canvas = nullptr);

    // `top` holds the root's viewBox as a transform and a reference. Ends early when the progress record says so.
    void Run(const TIESVGSurroundings& top);

    QString Title; // the last one outside of drawable elements
    QStringList Definitions;

private:
    void Visit(const TIESVGNode& node, const TIESVGSurroundings& around, bool isUsed = false);
    void VisitChildren(const TIESVGNode& parent, const TIESVGSurroundings& around);
    void Enter(TIESVGElement& element, const TIESVGSurroundings& around, bool isUsed);
    void VisitViewport(TIESVGElement& element);
    void VisitText(TIESVGElement& element, const TIESVGSurroundings& around);
    void ResolveUse(TIESVGElement& element);
    void Define(const TIESVGNode& node);
    bool Advance(const TIESVGNode& node);

    const TIESVGContext& fContext;
    const bool fConvertTags;
    const TOutput fOutput;
    TIESVGCanvas* const fCanvas;
    std::vector<const TIESVGNode*> fOpen; // from the top to here, through the uses
    int fUseDepth = 0;
    QSizeF fRootSizes[2]; // its own, and that of its viewBox
};
