#include "imaging/processing/retouch/Retouch.h"

#include "imaging/processing/artistic/Pixelize.h"
#include "imaging/processing/artistic/SymmetricNearest.h"
#include "imaging/processing/filters/GaussianBlur.h"
#include "imaging/processing/filters/Sharpen.h"
#include "imaging/processing/pixels/Bilinear.h"
#include "imaging/processing/pixels/HiddenColors.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/retouch/RevealingStroke.h"
#include "imaging/processing/retouch/SmudgeStroke.h"

#include <cmath>
#include <numbers>

namespace {

// What a mode does to a patch whose corner lies at `at` in the image. Neighbouring patches must fit together.
struct TEffect
{
    std::function<void(TIEBitmap& colors, QPoint at)> Apply;
    int Margin = 0; // how far it looks
    bool MovesPixels = false; // and so their alpha
};

struct TSetting : TIERetouch
{
    double Strength; // 0 to 1
    int Size;

    double Signed() const { return Reverse ? -Strength : Strength; }
    double Extent(double shareOfSize, double least, double most) const // larger brushes work more coarsely
    {
        return Strength * std::clamp(Size * shareOfSize, least, most);
    }
};

// Each pixel comes from the place that `source` answers for it.
template <typename Source> TIEBitmap Displaced(const TIEBitmap& colors, const Source& source)
{
    const int width = colors.Width(), height = colors.Height();
    return IESampleImage(colors, width, height, {}, [&](int y, TIEPlace* places) {
        for (int x = 0; x < width; ++x) {
            const QPointF from = source(x, y);
            const double across = std::clamp(from.x(), 0.0, width - 1.0),
                         down = std::clamp(from.y(), 0.0, height - 1.0);
            places[x] = { int(across), int(down), across - int(across), down - int(down) };
        }
    });
}

TEffect Blur(const TSetting& setting)
{
    const double radius = 0.5 + setting.Extent(0.06, 3, 12);
    return { [=](TIEBitmap& colors, QPoint) { IEGaussianBlur(colors, radius); }, int(3 * radius) + 2, true };
}

TEffect Sharpen(const TSetting& setting)
{
    const int tenths = 1 + int(setting.Strength * 20);
    return { [=](TIEBitmap& colors, QPoint) { IESharpen(colors, TIEArea::Of(colors), tenths, 4); }, 4 };
}

TEffect UnsharpMask(double radius, double amount, double threshold)
{
    return { [=](TIEBitmap& colors, QPoint) { IEUnsharpMask(colors, TIEArea::Of(colors), radius, amount, threshold); },
        int(3 * radius) + 2 };
}

TEffect AutoSharpen(const TSetting& setting)
{
    return UnsharpMask(1.5, 3 * setting.Strength, 0.04);
}

TEffect Unsharpen(const TSetting& setting)
{
    return UnsharpMask(4, 2 * setting.Strength, 0);
}

TEffect Smooth(const TSetting& setting)
{
    const int radius = 1 + int(setting.Strength * 4);
    return { [=](TIEBitmap& colors, QPoint) { IESymmetricNearestNeighbour(colors, radius); }, radius };
}

// Most in the middle tones; black and white stay.
TEffect Brightness(const TSetting& setting)
{
    const TIELevelTable table = IEMakeLevelTable(
        [gamma = std::exp2(-setting.Signed())](int level) { return qRound(255 * std::pow(level / 255.0, gamma)); });
    return { [=](TIEBitmap& colors, QPoint) { IEMapLevels(colors, TIEArea::Of(colors), table, {}); } };
}

TEffect Saturation(const TSetting& setting)
{
    const auto map = [factor = qRound(256 * (1 + setting.Signed())), grayOf = TIEGrayWeights()](TRGB color) {
        const int gray = grayOf(color);
        const auto moved = [=](int level) { return IELimit255(gray + (level - gray) * factor / 256); };
        return TRGB { moved(color.b), moved(color.g), moved(color.r) };
    };
    return { [=](TIEBitmap& colors, QPoint) { IEMapColors(colors, TIEArea::Of(colors), {}, map); } };
}

// The blocks are counted from the corner of the image.
TEffect Pixelize(const TSetting& setting)
{
    const int block = 2 + int(setting.Extent(0.3, 12, 62));
    const auto apply = [=](TIEBitmap& colors, QPoint at) {
        const auto first = [=](int place) { return (block - place % block) % block; };
        IEPixelize(colors, nullptr, block, { first(at.x()), first(at.y()), colors.Width(), colors.Height() });
    };
    return { apply, block, true };
}

// The mean along a line through each pixel, whose length is doubled pass by pass.
TEffect MotionBlur(const TSetting& setting)
{
    const double half = 1 + setting.Extent(0.2, 12, 40);
    const QPointF direction = QLineF::fromPolar(1, setting.Angle).p2();
    const auto apply = [=](TIEBitmap& colors, QPoint) {
        const int width = colors.Width(), height = colors.Height();
        for (double reach = half / 2; reach > 0.5; reach /= 2) {
            const QPoint by = (direction * reach).toPoint();
            const TIEBitmap source = colors;
            for (int y = 0; y < height; ++y) {
                const TRGB* const before = source.Scanline<TRGB>(std::clamp(y - by.y(), 0, height - 1));
                const TRGB* const after = source.Scanline<TRGB>(std::clamp(y + by.y(), 0, height - 1));
                TRGB* const row = colors.Scanline<TRGB>(y);
                const auto mean = [up = y & 1](int a, int b) { return uint8_t((a + b + up) / 2); };
                for (int x = 0; x < width; ++x) {
                    const TRGB a = before[std::clamp(x - by.x(), 0, width - 1)],
                               b = after[std::clamp(x + by.x(), 0, width - 1)];
                    row[x] = { mean(a.b, b.b), mean(a.g, b.g), mean(a.r, b.r) };
                }
            }
        }
    };
    return { apply, int(half) + 4, true };
}

TEffect Wave(const TSetting& setting)
{
    const double height = 0.5 + setting.Extent(0.08, 4, 24);
    const double perPixel = 2 * std::numbers::pi / std::clamp(setting.Size / 2, 20, 160);
    const auto apply = [=](TIEBitmap& colors, QPoint at) {
        const auto ripples = [=](int first, int count) {
            std::vector<double> shifts;
            for (int i = 0; i < count; ++i)
                shifts.push_back(height * std::sin((first + i) * perPixel));
            return shifts;
        };
        const auto ofRow = ripples(at.y(), colors.Height()), ofColumn = ripples(at.x(), colors.Width());
        colors =
            Displaced(colors, [&](int x, int y) { return QPointF(x + ofRow[size_t(y)], y + ofColumn[size_t(x)]); });
    };
    return { apply, int(height) + 2, true };
}

constexpr std::pair<const char*, TEffect (*)(const TSetting&)> Modes[IERetouchModeCount] = { { "Smudge", nullptr },
    { "Blur", Blur }, { "Sharpen", Sharpen }, { "Auto-Sharpen", AutoSharpen }, { "UnSharpen", Unsharpen },
    { "Smooth", Smooth }, { "Brightness", Brightness }, { "Saturation", Saturation }, { "Pixelize", Pixelize },
    { "Motion Blur", MotionBlur }, { "Wave", Wave } };

template <typename Scale> void ScaleByAlpha(TIEBitmap& colors, const TIEBitmap& alpha, const Scale& scale)
{
    for (int y = 0; y < colors.Height(); ++y)
        for (int i = 0; i < 3 * colors.Width(); ++i)
            colors.Scanline(y)[i] = IELimit255(scale(colors.Scanline(y)[i], alpha.Scanline(y)[i / 3]));
}

void ApplyTo(TIEBitmap& patch, QPoint at, const TEffect& effect)
{
    if (!patch.HasAlphaChannel()) {
        effect.Apply(patch, at);
        return;
    }
    TIEHiddenColors hidden(patch, effect.Margin > 0 && !effect.MovesPixels ? iehpFaintToo : iehpInStep);
    TIEBitmap alpha = patch.AlphaChannel();
    const bool moves = effect.MovesPixels && patch.HasAlphaChannel(true);
    patch.RemoveAlphaChannel();
    if (moves) // so that colours that can't be seen don't spread
        ScaleByAlpha(patch, alpha, [](int level, int cover) { return (level * cover + 127) / 255; });
    effect.Apply(patch, at);
    if (moves) {
        IECheckMemory(alpha.SetPixelFormat(ie24RGB));
        effect.Apply(alpha, at);
        IECheckMemory(alpha.SetPixelFormat(ie8g));
        ScaleByAlpha(patch, alpha, [](int level, int cover) { return cover ? (level * 255 + cover / 2) / cover : 0; });
    }
    patch.AlphaChannel().SwitchTo(alpha);
    patch.AlphaChannel().SetFull(false);
    hidden.PutBack();
}

class TEffectStroke : public TIERevealingStroke
{
public:
    TEffectStroke(TIEBitmap& bitmap, const TIEMask& selection, TIEBrushTip tip, TEffect effect)
        : TIERevealingStroke(bitmap, selection, tip)
        , fEffect(std::move(effect))
    { }

private:
    TIEBitmap Revealed(const QRect& tile) const override
    {
        const int margin = fEffect.Margin;
        const QRect area = tile.adjusted(-margin, -margin, margin, margin) & ImageRect();
        TIEBitmap patch = Original(area);
        ApplyTo(patch, area.topLeft(), fEffect);
        const QPoint at = tile.topLeft() - area.topLeft();
        return IECopyOfArea(patch, { at.x(), at.y(), at.x() + tile.width(), at.y() + tile.height() }, true);
    }

    TEffect fEffect;
};

} // namespace

QString IERetouchModeToStr(TIERetouchMode mode)
{
    return QString::fromLatin1(Modes[mode].first);
}

std::unique_ptr<TIEBrushStroke> IEMakeRetouchStroke(
    TIEBitmap& bitmap, const TIEMask& selection, TIEBrushTip tip, TIERetouch retouch)
{
    if (retouch.Mode == iermSmudge)
        return std::make_unique<TIESmudgeStroke>(bitmap, selection, tip);
    const TEffect effect = Modes[retouch.Mode].second({ retouch, tip.Strength / 100.0, tip.Size });
    return std::make_unique<TEffectStroke>(bitmap, selection, tip, effect);
}
