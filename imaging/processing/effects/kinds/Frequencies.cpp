#include "imaging/processing/effects/kinds/Words.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/SavedSelection.h"
#include "imaging/processing/fourier/FtImage.h"
#include "imaging/processing/resample/ResampleMask.h"
#include "platform/Streams.h"

#include <QPainter>

namespace {

// Without a zone there is nothing to remove, and the picture stays as it is, colours too.
void RemoveFrequencies(TZidarUdProc& proc, const E& e)
{
    TIEMask zone = IEFrequencyZone(e, SizeOf(proc));
    if (zone.IsEmpty())
        return;
    const std::unique_ptr<TIEFtImage> transform = proc.FTCreateImage(e.FFT_GrayScale ? ieitGrayscale : ieitRGB);
    IEResampleMask(zone, transform->ComplexWidth(), transform->ComplexHeight());
    transform->ClearZone(zone);
    proc.FTConvertFrom(*transform);
}

void DragZone(E& e, QSize image, const TEffectDrag& drag)
{
    TIESavedSelection zones = { true, {}, IEFrequencyZone(e, image) };
    const bool adds = drag.Adds && !zones.Mask.IsEmpty();
    const QRect rect = drag.From == drag.To ? QRect(-1, -1, 1, 1) : QRect::span(drag.From, drag.To);
    e.SetFFT_Left(rect.left());
    e.SetFFT_Top(rect.top());
    e.SetFFT_Right(rect.right());
    e.SetFFT_Bottom(rect.bottom());
    if (!adds)
        return;
    zones.Mask.DrawRectangle(rect, zones.Mask.BitsPerPixel() == 1 ? 1 : 255);
    TIEMemoryStream stream;
    zones.SaveToStream(stream);
    e.FFT_Selection = stream.data();
}

void PaintZone(QPainter& painter, const TIEMask& zone)
{
    if (zone.IsEmpty())
        return;
    const bool bits = zone.BitsPerPixel() == 1;
    QImage image(zone.Scanline(0), zone.Width(), zone.Height(), qsizetype(zone.RowLen()),
        bits ? QImage::Format_Mono : QImage::Format_Indexed8);
    QList<QRgb> colors(bits ? 2 : 256, qRgba(255, 60, 40, 150));
    colors[0] = 0;
    image.setColorTable(colors);
    painter.drawImage(zone.Bounds().topLeft(), image.copy(zone.Bounds()));
}

} // namespace

TIEMask IEFrequencyZone(const TIEImageEffect& effect, QSize image)
{
    const QSize preview = TIEFtImage::CalcSuitableSourceSize(image.width(), image.height());
    const int side = TIEFtImage::CalcFFTImageSize(preview.width(), preview.height());
    TIEBlockStream stream(effect.FFT_Selection);
    if (TIESavedSelection saved; saved.LoadFromStream(stream, { side, side }, true) && !saved.Mask.IsEmpty())
        return std::move(saved.Mask);
    TIEMask zone;
    IECheckMemory(zone.AllocateBits(side, side, 1));
    const auto within = [side](int place) { return std::clamp(place, -1, side); };
    const QRect rect(QPoint(within(effect.FFT_Left()), within(effect.FFT_Top())),
        QPoint(within(effect.FFT_Right()), within(effect.FFT_Bottom())));
    if (effect.FFT_Selection.isEmpty() && effect.FFT_Left() >= 0 && rect.isValid())
        zone.DrawRectangle(rect, 1);
    return zone;
}

const TIEEffectKind TFrequenciesEffect::Kind = {
    .Operation = peFFT,
    .Code = "FFT",
    .Name = "FFT",
    .Fields = [](E& e) -> TIEEffectFields {
        return {
            { "FFT_Left", &e.fFFT[0] },
            { "FFT_Top", &e.fFFT[1] },
            { "FFT_Right", &e.fFFT[2] },
            { "FFT_Bottom", &e.fFFT[3] },
            { "FFT_GrayScale", &e.FFT_GrayScale },
            { "", &e.FFT_Selection },
        };
    },
    .Apply = [](TZidarUdProc& proc, const E& e) { return RemoveFrequencies(proc, e), true; },
    .Page = []() -> TEffectControls { return { Check("Gray scale", &E::FFT_GrayScale) }; },
    .Offer = TIEEffectKind::Adjustments,
    .LogText = [](const E& e) -> QString { return e.FFT_GrayScale ? "FFT  GRAYSCALE " : "FFT  RGB "; },
    .Reduce = [](E&, const TIEReduction&) { return false; },
    .Hint =
        [](const E&) { return "Drag over the frequencies to remove. Shift adds another zone, a click clears them."; },
    .HasTool = [](const E&) { return true; },
    .Drag = [](E& e, const TIEBitmap& source, const TEffectDrag& drag) { DragZone(e, SizeOf(source), drag); },
    .PaintMarks = [](QPainter& painter, const E& e, QSize image) { PaintZone(painter, IEFrequencyZone(e, image)); },
};
