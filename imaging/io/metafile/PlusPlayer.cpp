// The state: objects, transforms and clipping.
#include "imaging/io/metafile/PlusPlayer.h"

#include "imaging/io/metafile/Outlines.h"

namespace {

constexpr size_t HeadSize = 12;

TIEPlusReader NextRecord(TByteReader& records)
{
    TByteReader head = records;
    const auto kind = TIEPlusRecord(head.LE<uint16_t>());
    const auto flags = head.LE<uint16_t>();
    const size_t size = head.LE<uint32_t>();
    TIEPlusReader record = { { records.Next(std::max(size, HeadSize)) }, kind, flags };
    record.Skip(HeadSize);
    return record;
}

bool IsUsable(const QTransform& transform)
{
    return IEIsWithinReach(transform.map(IERectPath({ 0, 0, 1e-3, 1e-3 })));
}

} // namespace

TByteReader TIEPlusPlayer::RecordsOf(TIEEMFReader record)
{
    constexpr uint32_t Signature = 0x2B464D45; // "EMF+"
    const bool isPlus = record.Type == TIEEMFRecord::Comment && record.Skip(4) && record.Word() == Signature;
    return isPlus ? record.Next(record.Left()) : TByteReader();
}

// [MS-EMFPLUS] 2.3.3.3: a dual file holds its picture as EMF records too.
bool TIEPlusPlayer::AnnouncesPlusOnly(TIEEMFReader record)
{
    constexpr uint16_t Dual = 1;
    TByteReader records = RecordsOf(record);
    return TIEPlusRecord(records.LE<uint16_t>()) == TIEPlusRecord::Header && !(records.LE<uint16_t>() & Dual);
}

TIEPlusPlayer::TIEPlusPlayer(const TIEMetaDevice& device)
    : fDevice(device)
    , fSurface(device.Surface)
{
    fState.Clip = fSurface.Rect();
    fState.ContainerClip = device.State.OuterClip;
}

void TIEPlusPlayer::Play(TByteReader records)
{
    while (records.Left() >= HeadSize && !fSurface.Progress().Aborted()) {
        TIEPlusReader record = NextRecord(records);
        if (record.Failed())
            fSurface.Progress().AbortDamaged(QStringLiteral("its records are cut off"));
        else if (!SetState(record) && !SetTransform(record) && !SetClip(record))
            Draw(record);
    }
}

double TIEPlusPlayer::LengthOf(uint32_t unit) const
{
    constexpr double InAnInch[] = { 0, 100, 0, 72, 1, 300, 25.4 };
    const bool isPixel = unit >= std::size(InAnInch) || InAnInch[unit] == 0 || (unit == ieunDisplay && fIsForScreen);
    return isPixel ? 1 : fDpi / InAnInch[unit];
}

double TIEPlusPlayer::InWorld(double length, uint32_t unit) const
{
    return unit == ieunWorld ? length : length * LengthOf(unit) / LengthOf(fState.PageUnit);
}

QTransform TIEPlusPlayer::ToDevice() const
{
    const double scale = LengthOf(fState.PageUnit) * fState.PageScale;
    return fState.World * QTransform::fromScale(scale, scale) * fState.Container;
}

bool TIEPlusPlayer::SetState(TIEPlusReader& record)
{
    using enum TIEPlusRecord;
    switch (record.Kind) {
    case Header:
        record.Skip(4);
        fIsForScreen = record.Word() & 1;
        if (const uint32_t dpi = record.Word())
            fDpi = dpi;
        break;
    case Object:
        AddObject(record);
        break;
    case Save:
    case BeginContainer:
    case BeginContainerNoParams:
        this->Save(record);
        break;
    case Restore:
    case EndContainer:
        this->Restore(record.Word());
        break;
    case SetPageTransform:
        fState.PageUnit = record.Id();
        fState.PageScale = record.Float();
        break;
    default:
        return false;
    }
    return true;
}

// A large one comes in several records, each with the size of the whole.
void TIEPlusPlayer::AddObject(TIEPlusReader& record)
{
    constexpr uint32_t IsPart = 0x8000;
    const qsizetype size = record.Flags & IsPart ? record.Word() : 0;
    fUnfinishedObject += record.Bytes(record.Left());
    if (fUnfinishedObject.size() < size)
        return;
    const QByteArray data = std::exchange(fUnfinishedObject, {});
    if (record.Id() < fObjects.size())
        fObjects[record.Id()] =
            IEReadPlusObject(record.Flags >> 8 & 0x7F, { { TByteReader(data) } }, fSurface.Progress());
}

// A container begins anew within the transform and the clip of its surroundings.
void TIEPlusPlayer::Save(TIEPlusReader& record)
{
    using enum TIEPlusRecord;
    QTransform placed;
    if (record.Kind == BeginContainer) {
        const QRectF to = record.RealRect(), from = record.RealRect();
        const double unit = LengthOf(record.Id());
        if (from.width() != 0 && from.height() != 0)
            placed.translate(to.x(), to.y())
                .scale(to.width() / from.width() / unit, to.height() / from.height() / unit)
                .translate(-from.x() * unit, -from.y() * unit);
    }
    if (!fSurface.ClaimSaved(fSaved.size()))
        return;
    fSaved.emplace_back(record.Word(), fState);
    if (record.Kind != TIEPlusRecord::Save && IsUsable(placed * ToDevice()))
        fState = { .World = {},
            .Container = placed * ToDevice(),
            .Clip = fSurface.Rect(),
            .ContainerClip = IECombinePlusRegions(fState.ContainerClip, fState.Clip, iepcIntersect, fSurface) };
}

void TIEPlusPlayer::Restore(uint32_t id)
{
    for (size_t i = fSaved.size(); i-- > 0 && fSurface.Claim(1);)
        if (fSaved[i].first == id) {
            fState = fSaved[i].second;
            return fSaved.resize(i);
        }
}

bool TIEPlusPlayer::SetTransform(TIEPlusReader& record)
{
    using enum TIEPlusRecord;
    QTransform given, before = fState.World;
    switch (record.Kind) {
    case SetWorldTransform:
        given = record.Transform();
        [[fallthrough]];
    case ResetWorldTransform:
        before = {};
        break;
    case MultiplyWorldTransform:
        given = record.Transform();
        break;
    case TranslateWorldTransform:
        given = QTransform { 1, 0, 0, 1, record.Float(), record.Float() };
        break;
    case ScaleWorldTransform:
        given = QTransform { record.Float(), 0, 0, record.Float(), 0, 0 };
        break;
    case RotateWorldTransform:
        given.rotate(std::fmod(record.Float(), 360));
        break;
    default:
        return false;
    }
    if (const QTransform world = record.Flags & record.Variant ? before * given : given * before; IsUsable(world))
        fState.World = world;
    return true;
}

bool TIEPlusPlayer::SetClip(TIEPlusReader& record)
{
    using enum TIEPlusRecord;
    const auto combine = [&](const QRegion& pixels) {
        fState.Clip = IECombinePlusRegions(fState.Clip, pixels, record.Flags >> 8 & 0xF, fSurface);
    };
    switch (record.Kind) {
    case ResetClip:
        fState.Clip = fSurface.Rect();
        break;
    case SetClipRect:
        combine(fSurface.RegionOf(ToPixels().map(IERectPath(record.RealRect()))));
        break;
    case SetClipPath:
        if (const auto* path = Find<QPainterPath>(record.Id()))
            combine(fSurface.RegionOf(ToPixels().map(*path)));
        break;
    case SetClipRegion:
        if (const auto* region = Find<TIEPlusRegion>(record.Id()))
            combine(IEPlusRegionPixels(*region, ToPixels(), fSurface));
        break;
    case OffsetClip: {
        constexpr double Beyond = 1e6;
        const QPointF step = ToPixels().map(record.RealPoint()) - ToPixels().map(QPointF());
        if (step.manhattanLength() < Beyond && fState.Clip != fSurface.Rect())
            fState.Clip =
                IECombinePlusRegions(fState.Clip.translated(step.toPoint()), fSurface.Rect(), iepcIntersect, fSurface);
        break;
    }
    default:
        return false;
    }
    return true;
}

TIEMetaSurface& TIEPlusPlayer::Clipped() const
{
    const bool isContained = fState.ContainerClip != fSurface.Rect();
    fSurface.SetClip(
        isContained ? IECombinePlusRegions(fState.Clip, fState.ContainerClip, iepcIntersect, fSurface) : fState.Clip);
    return fSurface;
}
