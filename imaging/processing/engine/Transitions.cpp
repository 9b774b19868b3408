// Single frames of a transition between two pictures.
#include "imaging/processing/engine/Proc.h"

#include "imaging/bitmap/BitmapLinks.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/resample/Resample.h"
#include "imaging/processing/resample/ResampleSize.h"
#include "imaging/processing/transitions/Transition.h"

namespace {

QSize SizeOf(const TIEBitmap& bitmap)
{
    return { bitmap.Width(), bitmap.Height() };
}

// Grown about its centre to the proportions of `frame`.
QRect Widened(const QRect& wanted, QSize picture, QSize frame)
{
    const QRect whole(QPoint(), picture), rect = whole.intersects(wanted) ? whole & wanted : whole;
    const double ratio = double(frame.width()) / frame.height();
    const QSize size = rect.size().expandedTo({ IERound(rect.height() * ratio), IERound(rect.width() / ratio) });
    return { rect.topLeft() - QPoint((size.width() - rect.width()) / 2, (size.height() - rect.height()) / 2), size };
}

void FitToFrame(TIEBitmap& picture, QSize frame, bool shrinkOnly, TColor background, TResampleFilter filter)
{
    int width = frame.width(), height = frame.height();
    IEResolveResampleSize(width, height, picture.Width(), picture.Height(), true);
    const bool fits = SizeOf(picture).boundedTo(frame) == SizeOf(picture);
    if (QSize(width, height) != SizeOf(picture) && !(shrinkOnly && fits))
        IEResampleBitmapInPlace(picture, filter, width, height);
    // First, since a palette or gray levels may not have the background's colour.
    IECheckMemory(picture.SetPixelFormat(ie24RGB));
    IECheckMemory(picture.Resize(frame.width(), frame.height(), background, 255, iehCenter, ievCenter));
}

} // namespace

void TZidarUdProc::PrepareTransitionBitmaps(TIEBitmap& start, TIEBitmap* end, TIETransitionType effect,
    const QRect& startRect, const QRect& endRect, bool rectMaintainAspectRatio, int width, int height,
    bool stretchSmall, TColor background, TResampleFilter filter, const TIETransitionParams* params)
{
    TIEBitmap* const target = effect == iettPanZoom ? &start : end;
    if (start.IsEmpty())
        throw EIEException("Invalid Source");
    if (!target || target->IsEmpty())
        throw EIEException("Invalid Destination");
    const QSize size = width < 0 || height < 0 ? SizeOf(start).expandedTo(SizeOf(*target)) : QSize(width, height);
    if (size.isEmpty())
        throw EIEException("Invalid Size");

    auto transition = std::make_shared<TIETransitionEffects>(effect);
    transition->Background = OrBackground(background);
    if (params || fTransition)
        transition->Params = params ? *params : fTransition->Params;
    if (effect == iettPanZoom) {
        transition->FullImage = start;
        transition->StartRect = rectMaintainAspectRatio ? Widened(startRect, SizeOf(start), size) : startRect;
        transition->EndRect = rectMaintainAspectRatio ? Widened(endRect, SizeOf(start), size) : endRect;
    }
    for (TIEBitmap* picture : { &start, target })
        FitToFrame(*picture, size, stretchSmall, transition->Background, filter);
    transition->PrepareBitmap(start, *target);
    fTransition = std::move(transition);
}

void TZidarUdProc::PrepareTransitionBitmaps(TIEBitmap& start, TIEBitmap* end, TIETransitionType effect,
    const QRect& startRect, const QRect& endRect, bool rectMaintainAspectRatio, int width, int height,
    bool stretchSmall, TColor background, TResampleFilter filter, int smoothing, TIETransitionTiming timing)
{
    const TIETransitionParams params = { timing, smoothing, filter };
    PrepareTransitionBitmaps(start, end, effect, startRect, endRect, rectMaintainAspectRatio, width, height,
        stretchSmall, background, filter, &params);
}

void TZidarUdProc::PrepareTransitionBitmaps(TIEBitmap& start, TIEBitmap* end, TIETransitionType effect, int width,
    int height, TColor background, TResampleFilter filter, const TIETransitionParams* params)
{
    PrepareTransitionBitmaps(start, end, effect, {}, {}, true, width, height, false, background, filter, params);
}

void TZidarUdProc::PrepareTransitionBitmapsEx(const QImage& start, const QImage& end, TIETransitionType effect,
    const QRect& startRect, const QRect& endRect, bool rectMaintainAspectRatio, int width, int height,
    bool stretchSmall, TColor background, TResampleFilter filter, int smoothing, TIETransitionTiming timing)
{
    TIEBitmap startBitmap(start), endBitmap(end);
    PrepareTransitionBitmaps(startBitmap, &endBitmap, effect, startRect, endRect, rectMaintainAspectRatio, width,
        height, stretchSmall, background, filter, smoothing, timing);
}

void TZidarUdProc::PrepareTransitionBitmaps(const QImage& start, const QImage& end, TIETransitionType effect, int width,
    int height, TColor background, TResampleFilter filter)
{
    PrepareTransitionBitmapsEx(
        start, end, effect, {}, {}, true, width, height, false, background, filter, 255, iettLinear);
}

void TZidarUdProc::CreateTransitionBitmap(float progress, QImage& dest)
{
    if (!fTransition)
        throw EIEException("Transition has not been prepared");
    dest = fTransition->CreateBitmap(progress);
}

void TZidarUdProc::CreateTransitionBitmap(float progress, TIEBitmap& dest)
{
    QImage frame;
    CreateTransitionBitmap(progress, frame);
    dest.FromQImage(frame);
    if (const auto owner = dest.Owner.lock())
        owner->Update();
}
