#include "imaging/processing/transitions/Transition.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/resample/Resample.h"
#include "imaging/processing/transitions/TransitionEffects.h"

#include <QPainter>
#include <QRandomGenerator>

#include <cmath>

namespace {

QImage FrameOf(const TIEBitmap& bitmap)
{
    QImage frame = bitmap.PixelsAsQImage().convertToFormat(QImage::Format_RGB32);
    IECheckMemory(!frame.isNull());
    return frame;
}

// From 0 to 1, as `time` is.
double ShareAt(double time, TIETransitionTiming timing)
{
    if (timing == iettExponential)
        return (std::pow(10, time) - 1) / 9;
    return timing == iettLogarithmic ? std::log10(1 + 9 * time) : time;
}

} // namespace

TIETransitionEffects::TIETransitionEffects(TIETransitionType transition)
    : fTransition(transition)
    , fSeed(QRandomGenerator::global()->generate())
{
    const bool isStyle = transition >= 1 && transition <= TransitionStyleCount;
    if (!isStyle && transition != iettCrossDissolve && transition != iettPanZoom)
        throw EIEException("Unknown transition effect " + std::to_string(transition));
}

void TIETransitionEffects::PrepareBitmap(const TIEBitmap& source, const TIEBitmap& target)
{
    fSource = FrameOf(source);
    fTarget = &target == &source ? fSource : FrameOf(target);
    fLastFrame = {};
}

QImage TIETransitionEffects::CreateBitmap(double progress)
{
    const double share = ShareAt(progress > 0 ? std::min(progress / 100, 1.0) : 0, Params.Timing);
    if (fTransition == iettPanZoom)
        return PanZoomFrame(share);
    QImage frame(fSource.size(), QImage::Format_RGB32);
    IECheckMemory(!frame.isNull());
    const int style = fTransition == iettCrossDissolve ? FadeStyle : fTransition;
    DrawTransitionFrame(frame, fSource, fTarget, style, IERound(100 * share), fSeed);
    return frame;
}

QImage TIETransitionEffects::PanZoomFrame(double share)
{
    const QRect whole(0, 0, FullImage.Width(), FullImage.Height());
    const QRect from = StartRect.isEmpty() ? whole : StartRect, to = EndRect.isEmpty() ? whole : EndRect;
    const auto between = [share](int a, int b) { return IERound(std::lerp(double(a), double(b), share)); };
    TIEBitmap view;
    IECheckMemory(
        view.Allocate(between(from.width(), to.width()), between(from.height(), to.height()), ie24RGB, Background));
    FullImage.CopyRectTo(
        view, 0, 0, -between(from.x(), to.x()), -between(from.y(), to.y()), whole.width(), whole.height(), false);
    IEResampleBitmapInPlace(view, Params.PanZoomFilter, fSource.width(), fSource.height());

    if (fLastFrame.isNull() || Params.PanZoomSmoothing >= 255) {
        fLastFrame = FrameOf(view);
    } else {
        QPainter painter(&fLastFrame);
        painter.setOpacity(Params.PanZoomSmoothing / 255.0);
        painter.drawImage(0, 0, FrameOf(view));
    }
    return fLastFrame;
}
