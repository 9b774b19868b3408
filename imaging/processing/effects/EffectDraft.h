// A quick look at what an effect will do: the effect on a reduced copy of the image, or of the part that is in sight.
#pragma once

#include "imaging/processing/effects/EffectSubject.h"

struct TIEEffectDraft
{
    TIEBitmap Picture;
    QSize ResultSize; // of the real result; estimated where the effect changes it
    QRect Place; // what the picture shows of that
};

// Keeps the reduced copy from one draft to the next. For one thread at a time.
class TIEEffectDrafter
{
public:
    // `visible` is the part of the source that is shown, at `scale`, in a view of `viewSize` pixels. None where a
    // draft would mislead, or be no quicker than the result.
    std::optional<TIEEffectDraft> Draft(const TIEEffectSubject& subject, const TIEImageEffect& effect,
        const QRect& visible, double scale, QSize viewSize);

private:
    const TIEBitmap& Reduced(const QRect& rect, double scale);
    bool Apply(TIEBitmap& picture, const TIEImageEffect& effect);

    std::shared_ptr<const TIEBitmap> fSource;
    std::optional<TRGB> fAverage; // of the source
    QRect fReducedRect;
    TIEBitmap fReduced;
};

// The square on which the user marks frequencies of an ie24RGB image.
[[nodiscard]] TIEBitmap IESpectrumPicture(const TIEBitmap& source, bool grayScale);
