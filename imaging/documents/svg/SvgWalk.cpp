#include "imaging/documents/svg/SvgWalk.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/documents/svg/SvgParams.h"
#include "imaging/documents/svg/SvgRendering.h"
#include "imaging/documents/svg/SvgText.h"
#include "imaging/io/streams/DecodingBudget.h"

#include <algorithm>

namespace {

constexpr size_t DeepestWalk = 300;

// What a use repeats counts as work.
constexpr double CostOfElement = 2048;
constexpr double CostOfCharacter = 24;

bool PassesLanguageTest(const TIESVGNode& node)
{
    const QStringView language = node.Attribute(u"systemLanguage");
    return language.isEmpty() || language == u"en" || language == u"en-us";
}

bool DecidesSwitch(TIESVGTagType type)
{
    return IESVGIsDrawable(type) || (IESVGIsContainer(type) && type != iestDefine) || type == iestUse;
}

} // namespace

TIESVGWalk::TIESVGWalk(const TIESVGContext& context, bool convertTags, TOutput output, TIESVGCanvas* canvas)
    : fContext(context)
    , fConvertTags(convertTags)
    , fOutput(std::move(output))
    , fCanvas(canvas)
{ }

void TIESVGWalk::Run(const TIESVGSurroundings& top)
{
    const TIESVGElement root = { top, fContext, *fContext.Document.Root() };
    fRootSizes[0] = IESVGReadBox(root).size();
    fRootSizes[1] = top.Reference;
    VisitChildren(fContext.Document.Top(), top);
}

void TIESVGWalk::VisitChildren(const TIESVGNode& parent, const TIESVGSurroundings& around)
{
    bool isDecided = false;
    for (const TIESVGNode& child : parent.Children) {
        if (!Advance(child))
            return;
        if (parent.Type == iestSwitch && child.Type != iestComment && child.Type != iestTitle) {
            if (isDecided || !PassesLanguageTest(child))
                continue;
            isDecided = DecidesSwitch(child.Type);
        }
        if (parent.Type == iestDefine && child.Type != iestComment)
            Define(child);
        else
            Visit(child, around);
    }
}

bool TIESVGWalk::Advance(const TIESVGNode& node)
{
    if (fUseDepth > 0) {
        const auto characters = double((IESVGIsContainer(node.Type) ? node.StartTag : node.Text).size());
        return fContext.Progress.Report(fContext.Progress.Val)
            && IEClaimWork(CostOfElement + characters * CostOfCharacter, fContext.Progress);
    }
    const QString& text = fContext.Document.Text();
    if (!node.Name.isEmpty())
        fContext.Progress.Val = IERound(100.0 * double(node.StartTag.data() - text.data()) / double(text.size()));
    return fContext.Progress.Report(fContext.Progress.Val);
}

void TIESVGWalk::Visit(const TIESVGNode& node, const TIESVGSurroundings& around, bool isUsed)
{
    if (node.Name.isEmpty() || (!node.IsClosed && !IESVGIsContainer(node.Type)) || fOpen.size() >= DeepestWalk)
        return;
    TIESVGElement element = { around, fContext, node };
    element.Style = fContext.Sheet.StyleOf(node, around.Style);
    if (element.Style[iespDisplay] == u"none" && node.Type != iestSymbol && node.Type != iestDefine)
        return;
    if (const QStringView transforms = node.Attribute(u"transform"); !transforms.isEmpty())
        element.Transform = IESVGReadTransforms(transforms) * around.Transform;
    fOpen.push_back(&node);
    const double opacity = IESVGReadOpacity(element.Style[iespOpacity], 1);
    const bool fadesAsOne = fCanvas && opacity < 1 && fCanvas->OpenSheet(element);
    if (fadesAsOne)
        element.Style.Opacity = around.Style.Opacity;
    Enter(element, around, isUsed);
    if (fadesAsOne)
        fCanvas->CloseSheet(opacity, fContext.Progress);
    fOpen.pop_back();
}

void TIESVGWalk::Enter(TIESVGElement& element, const TIESVGSurroundings& around, bool isUsed)
{
    const TIESVGNode& node = element.Node;
    switch (node.Type) {
    case iestTitle:
        if (fUseDepth == 0 && node.Text != node.StartTag)
            Title = node.InnerText();
        return;
    case iestLink:
        element.Link = node.Reference();
        [[fallthrough]];
    case iestGroup:
    case iestSwitch:
    case iestDefine:
        return VisitChildren(node, element);
    case iestSVG:
    case iestSymbol:
        fOutput(element, around);
        if (&node == fContext.Document.Root())
            VisitChildren(node, element);
        else if (node.Type == iestSVG || isUsed)
            VisitViewport(element);
        return;
    case iestStyle:
    case iestLinearGradient:
    case iestRadialGradient:
        return fContext.Sheet.UsesDefinitions() ? Define(node) : fOutput(element, around);
    case iestUse:
        return fConvertTags ? ResolveUse(element) : fOutput(element, around);
    case iestText:
        return fConvertTags ? VisitText(element, around) : fOutput(element, around);
    default:
        fOutput(element, around);
    }
}

void TIESVGWalk::VisitViewport(TIESVGElement& element)
{
    const QSizeF forced = std::exchange(element.ForcedSize, { 0, 0 });
    const QRectF viewport(element.Horizontal(u"x"), element.Vertical(u"y"),
        forced.width() > 0 ? forced.width() : element.Horizontal(u"width", element.Reference.width()),
        forced.height() > 0 ? forced.height() : element.Vertical(u"height", element.Reference.height()));
    if (viewport.isEmpty())
        return;
    const QRectF viewBox = IESVGReadViewBox(element.Node.Attribute(u"viewBox")).value_or(QRectF({}, viewport.size()));
    element.Transform =
        IESVGFitViewBox(viewBox, viewport, element.Node.Attribute(u"preserveAspectRatio")) * element.Transform;
    element.Reference = viewBox.size();
    VisitChildren(element.Node, element);
}

void TIESVGWalk::VisitText(TIESVGElement& element, const TIESVGSurroundings& around)
{
    for (const TIESVGTextPiece& piece : IESVGSplitTextPieces(element)) {
        if (fContext.Progress.Aborted())
            return;
        element.Style = piece.Style;
        element.Piece = &piece;
        fOutput(element, around);
    }
}

void TIESVGWalk::ResolveUse(TIESVGElement& element)
{
    const TIESVGNode* const target = fContext.Document.FindById(element.Node.Reference());
    if (!target || std::ranges::find(fOpen, target) != fOpen.end())
        return;
    const QRectF box = IESVGReadBox(element);
    element.Transform.translate(box.x(), box.y());
    // Editors give every use the size of the page, and don't mean to stretch anything by that.
    const bool isViewport = target->Type == iestSVG || target->Type == iestSymbol;
    const bool hasPageSize =
        box.size() == fRootSizes[0] || box.size() == fRootSizes[1] || box.size() == element.Reference;
    element.ForcedSize = hasPageSize && !isViewport ? QSizeF(0, 0) : box.size();
    ++fUseDepth;
    if (Advance(*target))
        Visit(*target, element, true);
    --fUseDepth;
}

void TIESVGWalk::Define(const TIESVGNode& node)
{
    if (node.Type == iestGroup || node.Type == iestDefine) {
        for (const TIESVGNode& child : node.Children)
            if (Advance(child))
                Define(child);
        return;
    }
    const bool isWanted = node.Type == iestStyle ? fContext.Sheet.UsesDefinitions() : !node.Attribute(u"id").isEmpty();
    if (isWanted && fUseDepth == 0 && Definitions.size() < IESVGParams().MaxTagCount)
        Definitions += node.Text.toString();
}
