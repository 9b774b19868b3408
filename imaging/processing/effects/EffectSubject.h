// An image with its selection, as the previews dialog tries effects on it. It holds copies that never change, so that
// any thread may use it.
#pragma once

#include "imaging/bitmap/Mask.h"
#include "imaging/processing/effects/ImageEffect.h"

class TIEEffectSubject
{
public:
    // `selection` is the box of what is selected, or the whole image; an absent or empty mask selects all of it.
    TIEEffectSubject(const TIEBitmap& image, const QRect& selection, const TIEMask* mask);

    bool KeepsToSelection(const TIEImageEffect& effect) const; // not those that change size or outline
    // In ie24RGB: the selection's box, or the whole image.
    std::shared_ptr<const TIEBitmap> SourceFor(const TIEImageEffect& effect) const;
    // The source with the effect, as far as it is selected; none where nothing was applied.
    std::shared_ptr<TIEBitmap> Result(const TIEImageEffect& effect, const TIEProgressEvent& onProgress = {}) const;
    // Takes `changed`, which shows `rect` of the source at any scale, back to `original` where it isn't selected.
    void KeepUnselected(
        const TIEImageEffect& effect, const QRect& rect, const TIEBitmap& original, TIEBitmap& changed) const;
    // Puts a result into the image that this was made of, in that image's format. It may take the result's pixels.
    void PutResult(const TIEImageEffect& effect, TIEBitmap& result, TIEBitmap& image) const;

    // The subject for further effects on top of this one. A new size or outline ends the selection.
    std::shared_ptr<const TIEEffectSubject> After(const TIEImageEffect& effect, const TIEBitmap& result) const;
    void PutInto(TIEBitmap& image) const; // makes the image that the first subject was made of look like this one

private:
    std::shared_ptr<const TIEBitmap> fWhole, fPart; // without a selection the same
    QRect fSelection;
    TIEBitmap fCoverage; // ie8g, over the box: how strongly each pixel is selected; empty: all are
};
