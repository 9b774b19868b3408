#include "imaging/processing/effects/EffectSubject.h"

#include "imaging/processing/effects/ApplyEffect.h"
#include "imaging/processing/effects/EffectKind.h"
#include "imaging/processing/resample/Resample.h"

namespace {

TIEArea AreaOf(const QRect& rect)
{
    return { rect.left(), rect.top(), rect.right() + 1, rect.bottom() + 1 };
}

TIEBitmap CoverageOf(const TIEMask& mask, const QRect& box)
{
    TIEBitmap coverage = IEWorkBitmap(box.width(), box.height(), ie8g);
    const int factor = mask.BitsPerPixel() == 1 ? 255 : 1;
    IEForRows(TIEArea::Of(coverage), {}, [&](int y) {
        uint8_t* row = coverage.Scanline(y);
        for (int x = 0; x < box.width(); ++x)
            row[x] = uint8_t(mask.GetPixel(box.x() + x, box.y() + y) * factor);
    });
    return coverage;
}

} // namespace

TIEEffectSubject::TIEEffectSubject(const TIEBitmap& image, const QRect& selection, const TIEMask* mask)
    : fSelection(selection)
{
    auto whole = std::make_shared<TIEBitmap>(image);
    IECheckMemory(whole->SetPixelFormat(ie24RGB));
    fWhole = fPart = whole;
    if (selection.isEmpty())
        return;
    const bool masked = mask && !mask->IsEmpty();
    if (masked || selection.size() != QSize(image.Width(), image.Height()))
        fPart = std::make_shared<TIEBitmap>(IECopyOfArea(*whole, AreaOf(selection), true));
    if (masked)
        fCoverage = CoverageOf(*mask, selection);
}

bool TIEEffectSubject::KeepsToSelection(const TIEImageEffect& effect) const
{
    return fPart != fWhole && !IEKindOf(effect.Operation).ChangesOutline(effect);
}

std::shared_ptr<const TIEBitmap> TIEEffectSubject::SourceFor(const TIEImageEffect& effect) const
{
    return KeepsToSelection(effect) ? fPart : fWhole;
}

std::shared_ptr<TIEBitmap> TIEEffectSubject::Result(
    const TIEImageEffect& effect, const TIEProgressEvent& onProgress) const
{
    const TIEBitmap& source = *SourceFor(effect);
    auto result = std::make_shared<TIEBitmap>(source);
    if (!IEApplyEffect(*result, effect, onProgress))
        return nullptr;
    KeepUnselected(effect, { QPoint(), fSelection.size() }, source, *result);
    return result;
}

void TIEEffectSubject::KeepUnselected(
    const TIEImageEffect& effect, const QRect& rect, const TIEBitmap& original, TIEBitmap& changed) const
{
    if (fCoverage.IsEmpty() || !KeepsToSelection(effect))
        return;
    TIEBitmap coverage = IEWorkBitmap(changed.Width(), changed.Height(), ie8g);
    if (rect.size() == fSelection.size())
        IEBmpStretchTo(fCoverage, coverage);
    else
        IEBmpStretchTo(IECopyOfArea(fCoverage, AreaOf(rect)), coverage);
    IECheckMemory(changed.SetPixelFormat(ie24RGB));
    TIEMask selected;
    selected.CopyFromAlpha(coverage);
    TIEBitmap mixed = original;
    if (!selected.IsEmpty())
        selected.CopyIEBitmap(mixed, changed, false, false, true);
    changed.SwitchTo(mixed);
}

void TIEEffectSubject::PutResult(const TIEImageEffect& effect, TIEBitmap& result, TIEBitmap& image) const
{
    if (KeepsToSelection(effect)) {
        result.CopyRectTo(image, 0, 0, fSelection.x(), fSelection.y(), result.Width(), result.Height());
    } else {
        IECheckMemory(result.SetPixelFormat(image.PixelFormat()));
        image.SwitchTo(result);
        image.Change = result.Change;
    }
}

std::shared_ptr<const TIEEffectSubject> TIEEffectSubject::After(
    const TIEImageEffect& effect, const TIEBitmap& result) const
{
    if (!KeepsToSelection(effect))
        return std::make_shared<TIEEffectSubject>(result, QRect(), nullptr);
    const auto whole = std::make_shared<TIEBitmap>(*fWhole);
    result.CopyRectTo(*whole, 0, 0, fSelection.x(), fSelection.y(), result.Width(), result.Height());
    const auto next = std::make_shared<TIEEffectSubject>(*this);
    next->fWhole = whole;
    next->fPart = std::make_shared<TIEBitmap>(IECopyOfArea(*whole, AreaOf(fSelection), true));
    return next;
}

void TIEEffectSubject::PutInto(TIEBitmap& image) const
{
    TIEBitmap part = *fPart;
    PutResult(peAll, part, image);
}
