#include "imaging/processing/effects/EffectDraft.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/analysis/Averages.h"
#include "imaging/processing/effects/ApplyEffect.h"
#include "imaging/processing/effects/EffectKind.h"
#include "imaging/processing/fourier/FtImage.h"
#include "imaging/processing/resample/Resample.h"
#include "imaging/processing/tone/Levels.h"

namespace {

std::optional<int> ReachOf(const TIEImageEffect& effect)
{
    const std::optional<double> reach = IEKindOf(effect.Operation).Reach(effect);
    return reach ? std::optional(IETrunc(std::clamp(*reach, 0.0, 1000.0))) : std::nullopt;
}

// The effect that does to an image of `size` reduced by `scale` what this one does to the image itself. None where it
// works on details that the reduced image lacks.
std::optional<TIEImageEffect> ScaledEffect(TIEImageEffect effect, double scale, QSize size)
{
    const bool faithful = IEKindOf(effect.Operation).Reduce(effect, { scale, size });
    return faithful || scale == 1 ? std::optional(effect) : std::nullopt;
}

QSize SizeOf(const TIEBitmap& bitmap)
{
    return { bitmap.Width(), bitmap.Height() };
}

} // namespace

const TIEBitmap& TIEEffectDrafter::Reduced(const QRect& rect, double scale)
{
    const QSize size = (rect.size() * scale).expandedTo({ 1, 1 });
    if (rect == fReducedRect && size == SizeOf(fReduced))
        return fReduced;
    fReducedRect = {};
    TIEBitmap part;
    if (rect.size() != SizeOf(*fSource) || size == rect.size())
        part = IECopyOfArea(*fSource, { rect.left(), rect.top(), rect.right() + 1, rect.bottom() + 1 }, true);
    if (size == rect.size()) {
        fReduced = std::move(part);
    } else {
        fReduced = IEWorkBitmap(size.width(), size.height(), ie24RGB);
        IEResampleBitmapInto(part.IsEmpty() ? *fSource : part, fReduced, rfFastLinear);
    }
    fReducedRect = rect;
    return fReduced;
}

// Contrast turns around the average of the whole source, whichever part is drafted.
bool TIEEffectDrafter::Apply(TIEBitmap& picture, const TIEImageEffect& effect)
{
    if (effect.Operation != peContrast)
        return IEApplyEffect(picture, effect);
    if (!fAverage)
        fAverage = IECalcAverageRGBAll(*fSource);
    IEContrast(picture, TIEArea::Of(picture), effect.Contrast_Contrast, *fAverage);
    TIEImageEffect brightness = effect;
    brightness.Contrast_Contrast = 0;
    return IEApplyEffect(picture, brightness);
}

std::optional<TIEEffectDraft> TIEEffectDrafter::Draft(
    const TIEEffectSubject& subject, const TIEImageEffect& effect, const QRect& visible, double scale, QSize viewSize)
{
    if (auto source = subject.SourceFor(effect); source != fSource) {
        *this = {};
        fSource = std::move(source);
    }
    const QRect all(QPoint(), SizeOf(*fSource));
    const std::optional<int> reach = ReachOf(effect);
    const QRect rect = reach ? visible.adjusted(-*reach, -*reach, *reach, *reach) & all : all;
    if (!reach) // all of it, and no finer than a few views full
        scale = std::min(scale, 2.0 * all.size().scaled(viewSize, Qt::KeepAspectRatio).width() / all.width());
    scale = std::min(scale, 1.0);
    if (rect.isEmpty() || !(scale > 0) || (rect == all && scale == 1))
        return std::nullopt;
    const std::optional<TIEImageEffect> scaled = ScaledEffect(effect, scale, rect.size() * scale);
    if (!scaled)
        return std::nullopt;

    const TIEBitmap& reduced = Reduced(rect, scale);
    TIEEffectDraft draft = { reduced, all.size(), rect };
    if (Apply(draft.Picture, *scaled))
        subject.KeepUnselected(effect, rect, reduced, draft.Picture);
    if (SizeOf(draft.Picture) != SizeOf(reduced)) {
        draft.ResultSize = SizeOf(draft.Picture) / scale;
        draft.Place = { QPoint(), draft.ResultSize };
    }
    return draft;
}

// Of the image's middle, not of a reduced copy: that would lack the high frequencies, and show the others elsewhere.
TIEBitmap IESpectrumPicture(const TIEBitmap& source, bool grayScale)
{
    const QSize size = TIEFtImage::CalcSuitableSourceSize(source.Width(), source.Height());
    const int side = TIEFtImage::CalcFFTImageSize(size.width(), size.height());
    const int left = (source.Width() - side) / 2, top = (source.Height() - side) / 2;
    TIEFtImage transform;
    transform.BuildFT(IECopyOfArea(source, TIEArea { left, top, left + side, top + side }.ClippedTo(source)),
        grayScale ? ieitGrayscale : ieitRGB);
    TIEBitmap spectrum;
    transform.GetFTImage(spectrum);
    if (spectrum.Width() != side)
        IEResampleBitmapInPlace(spectrum, rfFastLinear, side, side);
    return spectrum;
}
