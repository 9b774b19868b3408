// The state: mapping, objects and clipping.
#include "imaging/io/metafile/Device.h"

#include "imaging/io/metafile/Outlines.h"

namespace {

constexpr double CostOfClipRect = 32;

// In widths of the line.
QList<double> DashesOf(const TIEMetaPen& pen, double width, double scale)
{
    const bool isThin = width < 1.5;
    switch (pen.Kind()) {
    case TIEMetaPen::Dash:
        return isThin ? QList<double> { 18, 6 } : QList<double> { 3, 1 };
    case TIEMetaPen::Dot:
        return isThin ? QList<double> { 3, 3 } : QList<double> { 1, 1 };
    case TIEMetaPen::DashDot:
        return isThin ? QList<double> { 9, 6, 3, 6 } : QList<double> { 3, 1, 1, 1 };
    case TIEMetaPen::DashDotDot:
        return isThin ? QList<double> { 9, 3, 3, 3, 3, 3 } : QList<double> { 3, 1, 1, 1, 1, 1 };
    case TIEMetaPen::Alternate:
        return { 1, 1 };
    }
    QList<double> dashes = pen.Dashes.size() % 2 ? pen.Dashes + pen.Dashes : pen.Dashes;
    for (double& dash : dashes)
        dash = std::clamp(dash * (pen.Width > 0 ? scale : 1) / width, 0.01, 1e6);
    return dashes;
}

} // namespace

QImage IEHatchTile(uint32_t hatch, const QColor& line, const QColor& back)
{
    constexpr int Side = 8;
    enum { Level = 1, Upright = 2, Falling = 4, Rising = 8 };
    constexpr int LinesOfHatch[] = { Level, Upright, Falling, Rising, Level | Upright, Falling | Rising };
    const int lines = LinesOfHatch[hatch];
    QImage tile(Side, Side, QImage::Format_ARGB32_Premultiplied);
    for (int y = 0; y < Side; ++y)
        for (int x = 0; x < Side; ++x) {
            const int here = (y == 3) * Level | (x == 4) * Upright | (x == y) * Falling | (x + y == Side - 1) * Rising;
            tile.setPixelColor(x, y, here & lines ? line : back);
        }
    return tile;
}

double IEMillimetersPerUnit(uint32_t mapMode)
{
    constexpr double Units[] = { 0.1, 0.01, 0.254, 0.0254, 25.4 / 1440 };
    return mapMode >= iemmLoMetric && mapMode <= iemmTwips ? Units[mapMode - iemmLoMetric] : 0;
}

void TIEMetaMapping::SetMode(uint32_t mode)
{
    if (mode < iemmText || mode > iemmAnisotropic || mode == Mode)
        return;
    Mode = mode;
    if (mode == iemmAnisotropic)
        return;
    const double unit = IEMillimetersPerUnit(mode == iemmIsotropic ? iemmLoMetric : mode);
    WindowExtent = { 1, 1 };
    ViewportExtent = unit > 0 ? QSizeF(UnitsPerMillimeter.width(), -UnitsPerMillimeter.height()) * unit : WindowExtent;
}

void TIEMetaMapping::SetExtent(QSizeF& extent, QSizeF value) const
{
    const auto isUsable = [](double side) { return std::abs(side) > 1e-6 && std::abs(side) < 1e12; };
    if (Mode >= iemmIsotropic && isUsable(value.width()) && isUsable(value.height()))
        extent = value;
}

QTransform TIEMetaMapping::Page() const
{
    double x = ViewportExtent.width() / WindowExtent.width(), y = ViewportExtent.height() / WindowExtent.height();
    if (Mode == iemmIsotropic) {
        const double smaller = std::min(std::abs(x), std::abs(y));
        x = std::copysign(smaller, x);
        y = std::copysign(smaller, y);
    }
    return { x, 0, 0, y, ViewportOrigin.x() - WindowOrigin.x() * x, ViewportOrigin.y() - WindowOrigin.y() * y };
}

TIEMetaDevice::TIEMetaDevice(TIEMetaSurface& surface, const QTransform& deviceToPixels)
    : Surface(surface)
    , DeviceToPixels(deviceToPixels)
{
    State.OuterClip = surface.Rect();
}

void TIEMetaDevice::Save()
{
    if (Surface.ClaimSaved(fSaved.size()))
        fSaved.push_back(State);
}

void TIEMetaDevice::Restore(int level)
{
    const int64_t index = level < 0 ? std::ssize(fSaved) + level : level - 1;
    if (index < 0 || index >= std::ssize(fSaved))
        return;
    State = fSaved[size_t(index)];
    fSaved.resize(size_t(index));
}

void TIEMetaDevice::Select(const TIEMetaObject& object)
{
    if (const auto* pen = std::get_if<TIEMetaPen>(&object))
        State.Pen = *pen;
    else if (const auto* brush = std::get_if<TIEMetaBrush>(&object))
        State.Brush = *brush;
    else if (const auto* font = std::get_if<TIEMetaFont>(&object))
        State.Font = *font;
    else if (const auto* palette = std::get_if<TIEMetaPalette>(&object))
        State.Palette = *palette;
    else if (const auto* region = std::get_if<QPainterPath>(&object))
        Clip(ToPixels().map(*region), iecmCopy);
}

void TIEMetaDevice::Select(uint32_t index)
{
    if (const auto found = Objects.find(index); found != Objects.end())
        Select(found->second);
}

QColor TIEMetaDevice::ColorOf(TIEColorRef color) const
{
    if (color >> 24 == 1)
        return State.Palette.value(color & 0xFFFF, qRgb(0, 0, 0));
    return QColor(color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF);
}

QBrush TIEMetaDevice::BrushOf(const TIEMetaBrush& brush) const
{
    constexpr uint32_t Hatches = 6;
    if (brush.Style == TIEMetaBrush::Null)
        return Qt::NoBrush;
    QImage tile = brush.Style == TIEMetaBrush::Hatched && brush.Hatch < Hatches ? IEHatchTile(brush.Hatch,
                      ColorOf(brush.Color), State.IsBackOpaque ? ColorOf(State.BackColor) : Qt::transparent)
                                                                                : brush.Picture;
    if (tile.isNull())
        return ColorOf(brush.Color);
    if (tile.format() == QImage::Format_Mono && Surface.Claim(double(tile.width()) * tile.height())) {
        tile.setColorTable({ ColorOf(State.TextColor).rgb(), ColorOf(State.BackColor).rgb() });
        tile.convertTo(QImage::Format_RGB32);
    }
    const QPointF origin = DeviceToPixels.map(State.BrushOrigin);
    QBrush tiled(tile);
    tiled.setTransform(QTransform::fromTranslate(
        std::fmod(std::round(origin.x()), tile.width()), std::fmod(std::round(origin.y()), tile.height())));
    return tiled;
}

QPen TIEMetaDevice::Pen() const
{
    const TIEMetaPen& pen = State.Pen;
    if (pen.Kind() == TIEMetaPen::Null)
        return Qt::NoPen;
    constexpr Qt::PenCapStyle Caps[] = { Qt::RoundCap, Qt::SquareCap, Qt::FlatCap, Qt::RoundCap };
    constexpr Qt::PenJoinStyle Joins[] = { Qt::RoundJoin, Qt::BevelJoin, Qt::SvgMiterJoin, Qt::RoundJoin };
    const double scale = std::sqrt(std::abs(ToPixels().determinant()));
    const double width = std::min(std::max(1.0, pen.Width * scale), 3e4);
    QPen result(BrushOf(pen.Brush), width, Qt::SolidLine, Caps[pen.Style >> 8 & 3], Joins[pen.Style >> 12 & 3]);
    result.setMiterLimit(std::clamp(State.MiterLimit, 1.0, 100.0));
    if (width < 1.5) { // too small to be seen round, and quicker
        result.setCapStyle(Qt::SquareCap);
        result.setJoinStyle(Qt::MiterJoin);
        result.setMiterLimit(0.5);
    }
    if (const QList<double> dashes = DashesOf(pen, width, scale); !dashes.isEmpty()) {
        result.setDashPattern(dashes);
        if (pen.Dashes.isEmpty() || width < 1.5)
            result.setCapStyle(Qt::FlatCap);
    }
    return result;
}

TIEMetaSurface& TIEMetaDevice::Clipped()
{
    const bool hasOuterClip = State.OuterClip.rectCount() != 1 || State.OuterClip.boundingRect() != Surface.Rect();
    if (!State.Clip)
        Surface.SetClip(State.OuterClip);
    else
        Surface.SetClip(hasOuterClip ? *State.Clip & State.OuterClip : *State.Clip);
    return Surface;
}

void TIEMetaDevice::Clip(const QPainterPath& pixels, uint32_t mode)
{
    const QRegion region = Surface.RegionOf(pixels), before = State.Clip.value_or(Surface.Rect());
    if (!Surface.Claim((region.rectCount() + before.rectCount()) * CostOfClipRect))
        return;
    switch (mode) {
    case iecmAnd:
        State.Clip = before & region;
        break;
    case iecmOr:
        State.Clip = before | region;
        break;
    case iecmXor:
        State.Clip = before ^ region;
        break;
    case iecmDiff:
        State.Clip = before - region;
        break;
    case iecmCopy:
        State.Clip = region;
    }
}

void TIEMetaDevice::ClipRect(const QRectF& rect, TIEClipMode mode)
{
    Clip(ToPixels().map(IERectPath(rect)), mode);
}

void TIEMetaDevice::OffsetClip(QPointF offset)
{
    constexpr double Beyond = 1e6;
    const QPointF pixels = ToPixels().map(offset) - ToPixels().map(QPointF());
    if (State.Clip && pixels.manhattanLength() < Beyond && Surface.Claim(State.Clip->rectCount() * CostOfClipRect))
        State.Clip = State.Clip->translated(pixels.toPoint()) & Surface.Rect();
}

void TIEMetaDevice::FixClip()
{
    if (State.Clip)
        State.OuterClip &= *std::exchange(State.Clip, std::nullopt);
}
