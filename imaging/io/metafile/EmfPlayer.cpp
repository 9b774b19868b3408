// The header, and the records that set the state and manage objects.
#include "imaging/io/metafile/PlusPlayer.h"

namespace {

struct TEmfHeader
{
    explicit TEmfHeader(QByteArrayView file)
    {
        constexpr uint32_t Signature = 0x464D4520; // " EMF"
        TIEEMFReader reader { TByteReader(file) };
        const bool isHeader = TIEEMFRecord(reader.Word()) == TIEEMFRecord::Header;
        reader.Skip(4);
        Bounds = reader.Corners();
        Frame = reader.Corners().normalized();
        IsSigned = reader.Word() == Signature;
        reader.Seek(72);
        const QSizeF units = reader.Extent(), millimeters = reader.Extent();
        IsValid = isHeader && IsSigned && !reader.Failed();
        if (!units.isEmpty() && !millimeters.isEmpty())
            UnitsPerMillimeter = { units.width() / millimeters.width(), units.height() / millimeters.height() };
    }

    bool IsSigned = false, IsValid = false;
    QRectF Bounds; // of what is drawn, in units of the device, inclusive
    QRectF Frame; // in hundredths of a millimetre
    QSizeF UnitsPerMillimeter = { 96 / 25.4, 96 / 25.4 };
};

// [MS-EMF] 2.1.31
TIEMetaObject StockObject(uint32_t index)
{
    constexpr TIEColorRef Grays[] = { 0xFFFFFF, 0xC0C0C0, 0x808080, 0x404040, 0 };
    switch (index) {
    case 0:
    case 1:
    case 2:
    case 3:
    case 4:
        return TIEMetaBrush { .Color = Grays[index] };
    case 5:
        return TIEMetaBrush { TIEMetaBrush::Null };
    case 6:
        return TIEMetaPen { .Brush = {} };
    case 7:
    case 19:
        return TIEMetaPen();
    case 8:
        return TIEMetaPen { TIEMetaPen::Null };
    case 10:
    case 11:
    case 16:
        return TIEMetaFont { .PitchAndFamily = 1 };
    case 12:
    case 13:
    case 14:
    case 17:
        return TIEMetaFont();
    case 15:
        return TIEMetaPalette();
    case 18:
        return TIEMetaBrush();
    }
    return {};
}

TIEMetaPen ReadExtendedPen(TIEEMFReader& record, const TIEMetaDevice& device)
{
    constexpr uint32_t Geometric = 0x10000, MostDashes = 16;
    TIEEMFReader pattern = record;
    record.Skip(16);
    TIEMetaPen pen = { record.Word(), std::abs(record.Int()), { record.Word(), record.Word(), record.Word() } };
    if (pen.Brush.Style >= TIEMetaBrush::Pattern) // its colour tells the usage of the bitmap's table
        pen.Brush = { .Color = 0, .Picture = IEReadEMFPattern(pattern, pen.Brush.Color & 0xFFFF, device) };
    if (!(pen.Style & Geometric))
        pen.Width = 0;
    if (pen.Kind() == TIEMetaPen::UserStyle)
        for (uint32_t left = std::min(record.Word(), MostDashes); left > 0; --left)
            pen.Dashes << record.Word();
    return pen;
}

TIEMetaObject ReadObject(TIEEMFReader& record, const TIEMetaDevice& device)
{
    using enum TIEEMFRecord;
    switch (record.Type) {
    case CreatePen:
        return TIEMetaPen { record.Word(), std::abs(record.Point().x()), { .Color = record.Word() } };
    case ExtCreatePen:
        return ReadExtendedPen(record, device);
    case CreateBrushIndirect:
        return TIEMetaBrush { record.Word(), record.Word(), record.Word() };
    case CreatePalette: {
        TIEMetaPalette palette;
        record.Skip(2);
        IEReadMetaPalette(record, 0, record.LE<uint16_t>(), palette);
        return palette;
    }
    case ExtCreateFontIndirectW: {
        constexpr size_t LongestName = 32;
        TIEMetaFont font = IEReadMetaFont<int32_t>(record);
        font.Face = IEReadEMFString(record, std::min(record.Left() / 2, LongestName)).section(QChar(0), 0, 0);
        return font;
    }
    default:
        return TIEMetaBrush { .Picture = IEReadEMFPattern(record, record.Word(), device) };
    }
}

bool ManageObjects(TIEEMFReader& record, TIEMetaDevice& device)
{
    using enum TIEEMFRecord;
    switch (record.Type) {
    case SelectObject:
    case SelectPalette:
        IESelectEMFObject(record.Word(), device);
        break;
    case DeleteObject:
        device.Objects.erase(record.Word());
        break;
    case SetPaletteEntries:
        if (auto* const palette = device.Find<TIEMetaPalette>(record.Word())) {
            const size_t first = record.Word();
            IEReadMetaPalette(record, first, record.Word(), *palette);
        }
        break;
    case CreatePen:
    case ExtCreatePen:
    case CreateBrushIndirect:
    case CreateMonoBrush:
    case CreateDIBPatternBrush:
    case CreatePalette:
    case ExtCreateFontIndirectW: {
        const uint32_t index = record.Word();
        device.Objects[index] = ReadObject(record, device);
        break;
    }
    default:
        return false;
    }
    return true;
}

void ScaleExtent(TIEEMFReader& record, const TIEMetaMapping& mapping, QSizeF& extent)
{
    const QPointF x = record.Point(), y = record.Point(); // numerator and denominator
    if (x.y() != 0 && y.y() != 0)
        mapping.SetExtent(extent, { extent.width() * x.x() / x.y(), extent.height() * y.x() / y.y() });
}

void ModifyWorld(TIEEMFReader& record, QTransform& world)
{
    using enum TIEEMFRecord;
    enum : uint32_t { Identity = 1, LeftMultiply, RightMultiply, Set };
    const QTransform given = record.Transform();
    const uint32_t mode = record.Type == SetWorldTransform ? uint32_t(Set) : record.Word();
    const QTransform result = mode == Identity ? QTransform()
        : mode == LeftMultiply                 ? given * world
        : mode == RightMultiply                ? world * given
                                               : given;
    const double magnitude = std::abs(result.m11()) + std::abs(result.m12()) + std::abs(result.m21())
        + std::abs(result.m22()) + std::abs(result.dx()) + std::abs(result.dy());
    if (magnitude < 1e15 && result.determinant() != 0)
        world = result;
}

bool SetMapping(TIEEMFReader& record, TIEMetaMapping& mapping)
{
    using enum TIEEMFRecord;
    switch (record.Type) {
    case SetMapMode:
        mapping.SetMode(record.Word());
        break;
    case SetWindowOrg:
        mapping.WindowOrigin = record.Point();
        break;
    case SetViewportOrg:
        mapping.ViewportOrigin = record.Point();
        break;
    case SetWindowExt:
        mapping.SetExtent(mapping.WindowExtent, record.Extent());
        break;
    case SetViewportExt:
        mapping.SetExtent(mapping.ViewportExtent, record.Extent());
        break;
    case ScaleWindowExt:
        ScaleExtent(record, mapping, mapping.WindowExtent);
        break;
    case ScaleViewportExt:
        ScaleExtent(record, mapping, mapping.ViewportExtent);
        break;
    case SetWorldTransform:
    case ModifyWorldTransform:
        ModifyWorld(record, mapping.World);
        break;
    default:
        return false;
    }
    return true;
}

bool SetState(TIEEMFReader& record, TIEMetaState& state)
{
    using enum TIEEMFRecord;
    switch (record.Type) {
    case SetBkColor:
        state.BackColor = record.Word();
        break;
    case SetTextColor:
        state.TextColor = record.Word();
        break;
    case SetBrushOrg:
        state.BrushOrigin = record.Point();
        break;
    case SetBkMode:
        state.SetBackMode(record.Word());
        break;
    case SetRop2:
        state.SetRop2(record.Word());
        break;
    case SetPolyFillMode:
        state.SetFillMode(record.Word());
        break;
    case SetTextAlign:
        state.TextAlign = record.Word();
        break;
    case SetArcDirection:
        state.IsClockwise = record.Word() == 2;
        break;
    case SetMiterLimit: { // written as a whole number or as a real one
        const uint32_t limit = record.Word();
        state.MiterLimit = limit > 0xFFFF && limit < 0x7F800000 ? double(std::bit_cast<float>(limit)) : double(limit);
        break;
    }
    case SetTextJustification: {
        const double extra = record.Int(), breaks = record.Int();
        state.BreakExtra = breaks > 0 ? extra / breaks : 0;
        break;
    }
    default:
        return SetMapping(record, state.Mapping);
    }
    return true;
}

bool Clip(TIEEMFReader& record, TIEMetaDevice& device)
{
    using enum TIEEMFRecord;
    switch (record.Type) {
    case SaveDC:
        device.Save();
        break;
    case RestoreDC:
        device.Restore(record.LE<int32_t>());
        break;
    case IntersectClipRect:
        device.ClipRect(record.Corners(), iecmAnd);
        break;
    case ExcludeClipRect:
        device.ClipRect(record.Corners(), iecmDiff);
        break;
    case OffsetClipRgn:
        device.OffsetClip(record.Point());
        break;
    case SetMetaRgn:
        device.FixClip();
        break;
    case SelectClipPath:
        device.Clip(device.TakePath(), record.Word());
        break;
    case ExtSelectClipRgn: {
        const uint32_t size = record.Word(), mode = record.Word();
        if (size > 0)
            device.Clip(device.DeviceToPixels.map(IEReadEMFRegion(record.Next(size))), mode);
        else if (mode == iecmCopy)
            device.State.Clip.reset();
        break;
    }
    default:
        return false;
    }
    return true;
}

} // namespace

void IESelectEMFObject(uint32_t index, TIEMetaDevice& device)
{
    constexpr uint32_t Stock = 0x80000000;
    if (index & Stock)
        device.Select(StockObject(index & ~Stock));
    else
        device.Select(index);
}

std::optional<TIEMetaFrame> IEReadEMFFrame(QByteArrayView file, const TProgressRec& progress)
{
    const TEmfHeader header(file);
    if (!header.IsValid) {
        progress.AbortDamaged(QStringLiteral("its header is cut off"));
        return std::nullopt;
    }
    const QSizeF scale = header.UnitsPerMillimeter / 100;
    const QRectF frame = header.Frame.isEmpty()
        ? header.Bounds.adjusted(0, 0, 1, 1)
        : QTransform::fromScale(scale.width(), scale.height()).mapRect(header.Frame);
    // In whole units, so that at its own size one of them is exactly a pixel.
    const QRectF whole(
        std::round(frame.x()), std::round(frame.y()), std::round(frame.width()), std::round(frame.height()));
    return TIEMetaFrame { whole, whole.size() };
}

bool IEIsEnhancedMetafile(QByteArrayView file)
{
    return TEmfHeader(file).IsSigned;
}

// That is told by the record after the header.
bool IEIsPlusOnly(QByteArrayView file)
{
    TIEEMFReader reader { TByteReader(file) };
    reader.Skip(4);
    reader.Seek(reader.Word());
    reader.Type = TIEEMFRecord(reader.Word());
    reader.Skip(4);
    return IEIsEnhancedMetafile(file) && TIEPlusPlayer::AnnouncesPlusOnly(reader);
}

void IEPlayEMF(QByteArrayView file, TIEMetaDevice& device, TProgressRec& progress)
{
    using enum TIEEMFRecord;
    constexpr size_t HeadSize = 8;
    device.State.Mapping.UnitsPerMillimeter = TEmfHeader(file).UnitsPerMillimeter;
    const auto plus = IEIsPlusOnly(file) ? std::make_unique<TIEPlusPlayer>(device) : nullptr;
    for (TByteReader records(file); !records.AtEnd() && !progress.Aborted();) {
        TByteReader head = records;
        const auto type = TIEEMFRecord(head.LE<uint32_t>());
        if (type == EndOfFile)
            break;
        TIEEMFReader record = { records.Next(head.LE<uint32_t>()), type };
        if (!record.Skip(HeadSize)) {
            progress.AbortDamaged(QStringLiteral("its records are cut off"));
            return;
        }
        if (plus) // EMF records between its own belong to the picture too
            plus->Play(TIEPlusPlayer::RecordsOf(record));
        if (!SetState(record, device.State) && !ManageObjects(record, device) && !Clip(record, device)
            && !IEPlayEMFShape(record, device) && !IEPlayEMFText(record, device))
            IEPlayEMFBitmap(record, device);
        progress.Val = int(records.Position() * 100 / records.Size());
        progress.Report(progress.Val);
    }
}
