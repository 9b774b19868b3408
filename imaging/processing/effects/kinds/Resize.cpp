#include "imaging/processing/effects/kinds/Words.h"

#include "imaging/processing/resample/ResampleSize.h"

QSize IEResizedSize(const TIEImageEffect& effect, QSize image)
{
    const auto side = [&](double wanted, int present) {
        const double pixels = effect.Resize_ByPercent ? present * wanted / 100 : wanted;
        return IERound(effect.Resize_ByPercent && wanted > 0 ? std::max(pixels, 1.0) : pixels);
    };
    int width = side(effect.Resize_Width, image.width()), height = side(effect.Resize_Height, image.height());
    IEResolveResampleSize(width, height, image.width(), image.height(), effect.Resize_MaintainAR);
    return { width, height };
}

namespace {

void SettleResize(E& e, const E& before, QSize image)
{
    const QSizeF whole = e.Resize_ByPercent ? QSizeF(100, 100) : QSizeF(image);
    if (e.Resize_ByPercent != before.Resize_ByPercent) {
        const QSizeF wholeBefore = e.Resize_ByPercent ? QSizeF(image) : QSizeF(100, 100);
        e.Resize_Width *= whole.width() / wholeBefore.width();
        e.Resize_Height *= whole.height() / wholeBefore.height();
    } else if (e.Resize_MaintainAR && e.Resize_Height != before.Resize_Height) {
        e.Resize_Width = e.Resize_Height * whole.width() / whole.height();
    } else if (e.Resize_MaintainAR && (e.Resize_Width != before.Resize_Width || !before.Resize_MaintainAR)) {
        e.Resize_Height = e.Resize_Width * whole.height() / whole.width();
    }
    // Rounded down, the side that follows would make the fitted image smaller than the one that was set.
    if (e.Resize_MaintainAR && !e.Resize_ByPercent) {
        e.Resize_Width = std::ceil(e.Resize_Width - 1e-6);
        e.Resize_Height = std::ceil(e.Resize_Height - 1e-6);
    }
    e.Resize_Width = std::max(e.Resize_Width, 1.0);
    e.Resize_Height = std::max(e.Resize_Height, 1.0);
}

QString ResizeText(const E& e)
{
    const int width = IERound(e.Resize_Width), height = IERound(e.Resize_Height);
    if (!e.Resize_ByPercent)
        return QString::asprintf("Resize - %dx%d", width, height);
    return e.Resize_MaintainAR || e.Resize_Width == e.Resize_Height
        ? QString::asprintf("Resize - %d%%", width)
        : QString::asprintf("Resize - %d%% / %d%%", width, height);
}

} // namespace

const TIEEffectKind TResizeEffect::Kind = {
    .Operation = peResize,
    .Code = "SIZ",
    .Name = "Resize",
    .Fields = [](E& e) -> TIEEffectFields {
        return {
            { "Resize_Width", &e.Resize_Width, 10001, 50 },
            { "Resize_Height", &e.Resize_Height, 10004, 50 },
            { "Resize_MaintainAR", &e.Resize_MaintainAR, 10004 },
            { "Resize_ByPercent", &e.Resize_ByPercent, 10004 },
            { "Resize_QualityFilter", &e.Resize_QualityFilter, 10008, 1 },
        };
    },
    .Apply =
        [](TZidarUdProc& proc, const E& e) {
            const QSize size = IEResizedSize(e, SizeOf(proc));
            proc.Resample(size.width(), size.height(), e.Resize_QualityFilter);
            return true;
        },
    .Page = []() -> TEffectControls {
        const TEffectCondition percent = Is(&E::Resize_ByPercent, true), pixels = Is(&E::Resize_ByPercent, false);
        return { Choice("Unit", &E::Resize_ByPercent, { "Pixels", "Percent" }),
            When(percent, Slider("Width", &E::Resize_Width, 1, 400, " %", 1)),
            When(percent, Slider("Height", &E::Resize_Height, 1, 400, " %", 1)),
            When(pixels, Pixels("Width", &E::Resize_Width, C::ImageWidths, 0, 4)),
            When(pixels, Pixels("Height", &E::Resize_Height, C::ImageHeights, 0, 4)),
            Check("Keep proportions", &E::Resize_MaintainAR),
            Choice("Filter", &E::Resize_QualityFilter,
                { "None", "Triangle", "Hermite", "Bell", "B-Spline", "Lanczos 3", "Mitchell", "Nearest", "Linear",
                    "Fast linear", "Bilinear", "Bicubic" }) };
    },
    .Offer = TIEEffectKind::Effects,
    .UserText = ResizeText,
    .LineKeys = "Resize_Width Resize_Height Resize_MaintainAR Resize_QualityFilter Resize_ByPercent",
    .ChangesOutline = [](const E&) { return true; },
    .NeedsAllChannels = true,
    .PictureMove =
        [](const E&, QSize before, QSize after) {
            return QTransform::fromScale(
                double(after.width()) / before.width(), double(after.height()) / before.height());
        },
    .Reduce = [](E&, const TIEReduction&) { return false; },
    .Settle = SettleResize,
};
