#include "imaging/io/metafile/Bitmaps.h"
#include "imaging/io/metafile/CharacterSets.h"
#include "imaging/io/metafile/Players.h"
#include "imaging/io/metafile/WmfRecords.h"

#include <set>

namespace {

constexpr double PixelsPerInch = 96;

// How a file maps its coordinates when it begins to draw. Its window is the picture.
struct TLayout
{
    std::optional<QRectF> Box; // of the placeable header
    double UnitsPerInch = 0;
    uint32_t Mode = iemmText;
    QPointF WindowOrigin, ViewportOrigin;
    std::optional<QSizeF> WindowExtent, ViewportExtent;
};

bool Draws(TIEWMFRecord type)
{
    using enum TIEWMFRecord;
    constexpr TIEWMFRecord Drawing[] = { LineTo, Arc, Ellipse, Pie, Rectangle, RoundRect, PatBlt, TextOut, BitBlt,
        StretchBlt, Polygon, Polyline, Chord, ExtTextOut, SetDibToDev, PolyPolygon, DibBitBlt, DibStretchBlt,
        StretchDib };
    return std::ranges::find(Drawing, type) != std::end(Drawing);
}

TLayout LayoutOf(QByteArrayView file)
{
    using enum TIEWMFRecord;
    TLayout layout;
    TIEWMFRecords records(file);
    if (records.Placeable.Skip(6)) {
        layout.Box = IEReadMetaRect<int16_t>(records.Placeable);
        layout.UnitsPerInch = records.Placeable.LE<uint16_t>();
    }
    const auto readExtent = [&](std::optional<QSizeF>& extent) {
        if (const QSizeF size = records.Size(); size.width() != 0 && size.height() != 0)
            extent = size;
    };
    while (records.Next() && !(Draws(records.Type) && layout.WindowExtent)) {
        if (records.Type == SetMapMode)
            layout.Mode = records.Parameters.LE<uint16_t>();
        else if (records.Type == SetWindowOrg)
            layout.WindowOrigin = records.Point();
        else if (records.Type == SetViewportOrg)
            layout.ViewportOrigin = records.Point();
        else if (records.Type == SetWindowExt)
            readExtent(layout.WindowExtent);
        else if (records.Type == SetViewportExt)
            readExtent(layout.ViewportExtent);
    }
    return layout;
}

QSizeF Magnitude(QSizeF size)
{
    return { std::abs(size.width()), std::abs(size.height()) };
}

// Nothing where the file leaves it to what is drawn.
std::optional<QSizeF> StatedSize(const TLayout& layout)
{
    if (layout.Box)
        return Magnitude(layout.Box->size()) * (layout.UnitsPerInch > 0 ? PixelsPerInch / layout.UnitsPerInch : 1);
    return layout.WindowExtent ? std::optional(Magnitude(layout.ViewportExtent.value_or(*layout.WindowExtent)))
                               : std::nullopt;
}

class TPlayer
{
public:
    TPlayer(QByteArrayView file, TIEMetaDevice& device)
        : fRecords(file)
        , fDevice(device)
    { }

    TIEWMFRecords& Records() { return fRecords; }
    void Play()
    {
        if (!SetState() && !SetMapping() && !ManageObjects() && !Draw())
            DrawBitmap();
    }

private:
    // Each answers whether the record was its own.
    bool SetState();
    bool SetMapping();
    bool ManageObjects();
    bool Draw();
    void DrawBitmap();

    uint16_t Word() { return fIn.LE<uint16_t>(); }
    void Create(TIEMetaObject object);
    void ScaleExtent(QSizeF& extent);
    TIEMetaFont ReadFont();
    TIEMetaBrush ReadDibBrush();
    QPainterPath ReadRegion();
    void DrawArc(TIEArcKind kind);
    void DrawRegion();
    void DrawText();
    void DrawSpacedText();
    void Transfer(bool stretches, bool isDib);
    void DrawDib(const QRectF& to, const QRectF& from, uint32_t usage, uint8_t rop);

    TIEWMFRecords fRecords;
    TByteReader& fIn = fRecords.Parameters;
    TIEMetaDevice& fDevice;
    TIEMetaState& fState = fDevice.State;
    const TProgressRec& fProgress = fDevice.Surface.Progress();
    std::set<uint32_t> fFreed;
};

bool TPlayer::SetState()
{
    using enum TIEWMFRecord;
    switch (fRecords.Type) {
    case SetBkColor:
        fState.BackColor = fIn.LE<uint32_t>();
        break;
    case SetTextColor:
        fState.TextColor = fIn.LE<uint32_t>();
        break;
    case SetBkMode:
        fState.SetBackMode(Word());
        break;
    case SetRop2:
        fState.SetRop2(Word());
        break;
    case SetPolyFillMode:
        fState.SetFillMode(Word());
        break;
    case SetTextAlign:
        fState.TextAlign = Word();
        break;
    case SetTextCharExtra:
        fState.CharacterExtra = fRecords.Number();
        break;
    case SetTextJustification: {
        const double breaks = fRecords.Number();
        fState.BreakExtra = breaks > 0 ? fRecords.Number() / breaks : 0;
        break;
    }
    case SaveDC:
        fDevice.Save();
        break;
    case RestoreDC:
        fDevice.Restore(fIn.LE<int16_t>());
        break;
    case IntersectClipRect:
        fDevice.ClipRect(fRecords.Corners(), iecmAnd);
        break;
    case ExcludeClipRect:
        fDevice.ClipRect(fRecords.Corners(), iecmDiff);
        break;
    case OffsetClipRgn:
        fDevice.OffsetClip(fRecords.Point());
        break;
    case SelectClipRegion:
        fState.Clip.reset();
        if (const auto* region = fDevice.Find<QPainterPath>(Word()))
            fDevice.Select(*region);
        break;
    default:
        return false;
    }
    return true;
}

// The mode stays anisotropic, so that the window fills the picture.
bool TPlayer::SetMapping()
{
    using enum TIEWMFRecord;
    TIEMetaMapping& mapping = fState.Mapping;
    switch (fRecords.Type) {
    case SetWindowOrg:
        mapping.WindowOrigin = fRecords.Point();
        break;
    case OffsetWindowOrg:
        mapping.WindowOrigin += fRecords.Point();
        break;
    case SetViewportOrg:
        mapping.ViewportOrigin = fRecords.Point();
        break;
    case OffsetViewportOrg:
        mapping.ViewportOrigin += fRecords.Point();
        break;
    case SetWindowExt:
        mapping.SetExtent(mapping.WindowExtent, fRecords.Size());
        break;
    case SetViewportExt:
        mapping.SetExtent(mapping.ViewportExtent, fRecords.Size());
        break;
    case ScaleWindowExt:
        ScaleExtent(mapping.WindowExtent);
        break;
    case ScaleViewportExt:
        ScaleExtent(mapping.ViewportExtent);
        break;
    default:
        return false;
    }
    return true;
}

void TPlayer::ScaleExtent(QSizeF& extent)
{
    const QPointF y = fRecords.Point(), x = fRecords.Point(); // numerator and denominator
    if (x.y() != 0 && y.y() != 0)
        fState.Mapping.SetExtent(extent, { extent.width() * x.x() / x.y(), extent.height() * y.x() / y.y() });
}

// An object takes the lowest free place.
void TPlayer::Create(TIEMetaObject object)
{
    const uint32_t index = fFreed.empty() ? uint32_t(fDevice.Objects.size()) : fFreed.extract(fFreed.begin()).value();
    fDevice.Objects[index] = std::move(object);
}

bool TPlayer::ManageObjects()
{
    using enum TIEWMFRecord;
    switch (fRecords.Type) {
    case SelectObject:
    case SelectPalette:
        fDevice.Select(Word());
        break;
    case DeleteObject:
        if (const uint32_t index = Word(); fDevice.Objects.erase(index))
            fFreed.insert(index);
        break;
    case CreatePenIndirect:
        Create(TIEMetaPen { Word(), std::abs(IEReadMetaPoint<int16_t>(fIn).x()), { .Color = fIn.LE<uint32_t>() } });
        break;
    case CreateBrushIndirect:
        Create(TIEMetaBrush { Word(), fIn.LE<uint32_t>(), Word() });
        break;
    case DibCreatePatternBrush:
        Create(ReadDibBrush());
        break;
    case CreatePatternBrush:
        Create(TIEMetaBrush { .Picture = IEReadBitmap16(fIn, 22, fProgress) });
        break;
    case CreateFontIndirect:
        Create(ReadFont());
        break;
    case CreateRegion:
        Create(ReadRegion());
        break;
    case CreatePalette: {
        TIEMetaPalette palette;
        fIn.Skip(2);
        IEReadMetaPalette(fIn, 0, Word(), palette);
        Create(palette);
        break;
    }
    case SetPalEntries: {
        const size_t first = Word();
        IEReadMetaPalette(fIn, first, Word(), fState.Palette);
        break;
    }
    case CreateBrush:
    case CreateBitmap:
    case CreateBitmapIndirect:
        Create({});
        break;
    default:
        return false;
    }
    return true;
}

TIEMetaFont TPlayer::ReadFont()
{
    constexpr size_t LongestName = 32;
    TIEMetaFont font = IEReadMetaFont<int16_t>(fIn);
    font.Face = QString::fromLatin1(fIn.Bytes(std::min(fIn.Left(), LongestName))).section(QChar(0), 0, 0);
    return font;
}

TIEMetaBrush TPlayer::ReadDibBrush()
{
    const bool isOfDevice = Word() == TIEMetaBrush::Pattern;
    const uint32_t usage = Word();
    const auto dib = TIEMetaDib::Packed(fIn.Bytes(fIn.Left()), isOfDevice ? uint32_t(TIEMetaDib::Colors) : usage);
    const QImage bits = isOfDevice ? dib.ReadBits(fProgress) : QImage();
    return { .Picture = bits.isNull() ? dib.Read(fState.Palette, fProgress) : bits };
}

QPainterPath TPlayer::ReadRegion()
{
    fIn.Skip(10);
    int scans = Word();
    fIn.Skip(10);
    QPainterPath region;
    for (; scans > 0 && !fIn.AtEnd(); --scans) {
        const size_t edges = Word();
        const double top = fRecords.Number(), bottom = fRecords.Number();
        for (const QPointF run : IEReadMetaPoints<int16_t>(fIn, edges / 2))
            region.addRect(QRectF(QPointF(run.x(), top), QPointF(run.y(), bottom)));
        fIn.Skip(2);
    }
    return region;
}

bool TPlayer::Draw()
{
    using enum TIEWMFRecord;
    switch (fRecords.Type) {
    case MoveTo:
        fDevice.MoveTo(fRecords.Point());
        break;
    case LineTo:
        fDevice.LineTo(fRecords.Point());
        break;
    case Polyline:
        fDevice.Line(IEReadMetaFigures<uint16_t, int16_t>(fIn, 1, false));
        break;
    case Polygon:
        fDevice.Shape(IEReadMetaFigures<uint16_t, int16_t>(fIn, 1, true));
        break;
    case PolyPolygon:
        fDevice.Shape(IEReadMetaFigures<uint16_t, int16_t>(fIn, Word(), true));
        break;
    case Rectangle:
        fDevice.Rectangle(fRecords.Corners());
        break;
    case RoundRect: {
        const QSizeF corner = fRecords.Size();
        fDevice.Rectangle(fRecords.Corners(), corner);
        break;
    }
    case Ellipse:
        fDevice.Ellipse(fRecords.Corners());
        break;
    case Arc:
        DrawArc(ieakOpen);
        break;
    case Chord:
        DrawArc(ieakChord);
        break;
    case Pie:
        DrawArc(ieakPie);
        break;
    case SetPixel: {
        const TIEColorRef color = fIn.LE<uint32_t>();
        fDevice.SetPixel(fRecords.Point(), color);
        break;
    }
    case FloodFill:
    case ExtFloodFill: {
        const bool isSurface = fRecords.Type == ExtFloodFill && Word() == 1;
        const TIEColorRef color = fIn.LE<uint32_t>();
        fDevice.FloodFill(fRecords.Point(), color, isSurface);
        break;
    }
    case FillRegion:
    case FrameRegion:
    case InvertRegion:
    case PaintRegion:
        DrawRegion();
        break;
    case TextOut:
        DrawText();
        break;
    case ExtTextOut:
        DrawSpacedText();
        break;
    default:
        return false;
    }
    return true;
}

void TPlayer::DrawArc(TIEArcKind kind)
{
    const QPointF to = fRecords.Point(), from = fRecords.Point();
    fDevice.Arc(fRecords.Corners(), from, to, kind);
}

void TPlayer::DrawRegion()
{
    using enum TIEWMFRecord;
    const TIEWMFRecord type = fRecords.Type;
    const auto* const region = fDevice.Find<QPainterPath>(Word());
    const auto* const brush =
        type == FillRegion || type == FrameRegion ? fDevice.Find<TIEMetaBrush>(Word()) : &fState.Brush;
    if (!region || !brush)
        return;
    if (type == FrameRegion)
        fDevice.FrameRegion(*region, *brush, fRecords.Size());
    else if (type == InvertRegion)
        fDevice.FillRegion(*region, {}, IEMixInvert);
    else
        fDevice.FillRegion(*region, *brush, fState.Mix);
}

void TPlayer::DrawText()
{
    const size_t length = Word();
    TIEMetaText text;
    IEDecodeMetaText(fIn.Bytes(length), fState.Font, text);
    fIn.Skip(length % 2);
    text.Place = fRecords.Point();
    fDevice.Text(text);
}

void TPlayer::DrawSpacedText()
{
    TIEMetaText text = { fRecords.Point() };
    const size_t length = Word();
    text.Options = Word();
    if (text.Options & (TIEMetaText::Opaque | TIEMetaText::Clipped) && fIn.Left() >= length + 8)
        text.Box = IEReadMetaRect<int16_t>(fIn);
    const QByteArrayView bytes = fIn.Bytes(length);
    fIn.Skip(length % 2);
    text.Advances = IEReadMetaAdvances<int16_t>(fIn, length, text.Options);
    IEDecodeMetaText(bytes, fState.Font, text);
    fDevice.Text(text);
}

void TPlayer::DrawBitmap()
{
    using enum TIEWMFRecord;
    switch (fRecords.Type) {
    case PatBlt: {
        const uint8_t rop = IEReadMetaRop(fIn);
        return fDevice.Blit(fRecords.Area(), {}, {}, rop);
    }
    case BitBlt:
        return Transfer(false, false);
    case StretchBlt:
        return Transfer(true, false);
    case DibBitBlt:
        return Transfer(false, true);
    case DibStretchBlt:
        return Transfer(true, true);
    case StretchDib: {
        const uint8_t rop = IEReadMetaRop(fIn);
        const uint32_t usage = Word();
        const QRectF from = fRecords.Area();
        return DrawDib(fRecords.Area(), from, usage, rop);
    }
    case SetDibToDev: {
        const uint32_t usage = Word();
        fIn.Skip(4);
        const QPointF from = fRecords.Point();
        const QRectF to = fRecords.Area();
        return DrawDib(to, { from, to.size() }, usage, IERopCopy);
    }
    default:
        return;
    }
}

void TPlayer::Transfer(bool stretches, bool isDib)
{
    const bool hasBitmap = fIn.Size() != fRecords.FixedWords * 2;
    const uint8_t rop = IEReadMetaRop(fIn);
    QRectF from = stretches ? fRecords.Area() : QRectF(fRecords.Point(), QSizeF());
    fIn.Skip(hasBitmap ? 0 : 2);
    const QRectF to = fRecords.Area();
    if (!stretches)
        from.setSize(to.size());
    const QImage source = isDib ? TIEMetaDib::Packed(fIn.Bytes(fIn.Left()), TIEMetaDib::Colors).Read({}, fProgress)
                                : IEReadBitmap16(fIn, 0, fProgress).convertToFormat(QImage::Format_RGB32);
    fDevice.Blit(to, source, from, rop);
}

void TPlayer::DrawDib(const QRectF& to, const QRectF& from, uint32_t usage, uint8_t rop)
{
    const auto dib = TIEMetaDib::Packed(fIn.Bytes(fIn.Left()), usage);
    const QImage source = dib.Read(fState.Palette, fProgress);
    fDevice.Blit(to, source, IEFromFirstRow(from, dib, source), rop);
}

// Where the records of a file that states no size paint.
QRectF Measured(QByteArrayView file, const TProgressRec& progress)
{
    QImage none;
    TProgressRec silent = progress.Silent();
    TIEMetaSurface surface(none, false, silent);
    TIEMetaDevice device(surface, {});
    IEPlayWMF(file, device, silent);
    return surface.PaintedBounds();
}

} // namespace

std::optional<TIEMetaFrame> IEReadWMFFrame(QByteArrayView file, const TProgressRec& progress)
{
    if (!TIEWMFRecords(file).HasHeader) {
        progress.AbortDamaged(QStringLiteral("it has no metafile header"));
        return std::nullopt;
    }
    const TLayout layout = LayoutOf(file);
    const std::optional<QSizeF> stated = StatedSize(layout);
    TIEMetaFrame frame;
    frame.Device = stated ? QRectF(layout.ViewportOrigin, layout.ViewportExtent.value_or(*stated)).normalized()
                          : Measured(file, progress);
    frame.Size = stated.value_or(frame.Device.size());
    if (layout.Box)
        return frame;
    // Without a placeable header a unit is a pixel, unless the mode names its length or that would be out of all
    // measure.
    constexpr double LongestSide = 2000;
    if (const double unit = IEMillimetersPerUnit(layout.Mode); unit > 0)
        frame.Size *= unit * PixelsPerInch / 25.4;
    if (const double side = std::max(frame.Size.width(), frame.Size.height()); side > LongestSide)
        frame.Size *= LongestSide / side;
    return frame;
}

void IEPlayWMF(QByteArrayView file, TIEMetaDevice& device, TProgressRec& progress)
{
    const TLayout layout = LayoutOf(file);
    TIEMetaMapping& mapping = device.State.Mapping;
    mapping.SetMode(iemmAnisotropic);
    const bool growsUpwards = IEMillimetersPerUnit(layout.Mode) > 0 && !layout.WindowExtent;
    if (const std::optional<QSizeF> size = StatedSize(layout)) {
        QRectF window = layout.Box.value_or(QRectF(layout.WindowOrigin, layout.WindowExtent.value_or(*size)));
        if (growsUpwards && window.height() > 0)
            window = { window.bottomLeft(), window.topRight() };
        mapping.WindowOrigin = window.topLeft();
        mapping.SetExtent(mapping.WindowExtent, window.size());
        mapping.SetExtent(mapping.ViewportExtent, *size);
    } else if (growsUpwards) {
        mapping.ViewportExtent = { 1, -1 };
    }

    TPlayer player(file, device);
    TIEWMFRecords& records = player.Records();
    while (records.Next() && !progress.Aborted()) {
        progress.Val = int(records.Position() * 100 / size_t(file.size()));
        if (progress.Report(progress.Val))
            player.Play();
    }
    if (records.IsCutOff())
        progress.AbortDamaged(QStringLiteral("its records are cut off"));
}
