// The record of a description: version, tag, the fields in the order of their table, end marker.
#include "imaging/processing/effects/EffectFields.h"
#include "imaging/processing/effects/EffectRecords.h"

#include <QIODevice>

#include <cmath>

namespace {

constexpr char EffectTag[] = "IEPREVS";
constexpr int FirstEffectVersion = 10000, TwoSidedResizeVersion = 10004, TaggedVersion = 11300,
              TransparencyVersion = 13100;

// Of the enumerations only the shape is kept in one byte.
template <typename T> constexpr bool IsWideOrdinal = std::is_enum_v<T> && !std::is_same_v<T, TIEShape>;

struct TWriteField
{
    TIEEffectsWriter& Out;

    template <typename T> void operator()(T* value) const
    {
        Out.Number(std::conditional_t < IsWideOrdinal<T> || sizeof(T) == 4, int32_t, uint8_t > (*value));
    }
    void operator()(double* real) const { Out.Number(*real); }
    void operator()(TRGB* color) const { Out.Bytes({ reinterpret_cast<const char*>(color), sizeof(TRGB) }); }
    void operator()(TIEColorPlace color) const { Out.Number(*color); }
    void operator()(QByteArray* text) const { Out.Text(*text); }
};

struct TReadField
{
    TIEEffectsReader& In;
    int Version;
    TIEImageEffect& Effect;

    template <typename T>
    requires std::is_enum_v<T>
    void operator()(T* value) const
    {
        const bool wide = IsWideOrdinal<T> && (Version >= TaggedVersion || !std::is_same_v<T, TResampleFilter>);
        unsigned ordinal = uint8_t(In.Bytes(wide ? 4 : 1).front());
        if (std::is_same_v<T, TPreviewEffect> && Version < TransparencyVersion && ordinal >= peTransparency
            && ordinal < peOtherEffects)
            ++ordinal;
        if (ordinal > IELastOrdinal(T()))
            IERaiseCorruptEffects();
        *value = T(ordinal);
    }

    void operator()(double* real) const
    {
        const bool narrow = Version < TaggedVersion && (real == &Effect.Resize_Width || real == &Effect.Resize_Height);
        if (narrow)
            In.Bytes(4); // of no known meaning
        else if (const auto value = In.Number<double>(); std::isfinite(value))
            *real = value;
        else
            IERaiseCorruptEffects();
    }

    void operator()(QByteArray* bytes) const
    {
        if (bytes != &Effect.FFT_Selection) {
            *bytes = In.Text();
            return;
        }
        const qint64 size = In.Left() >= 4 ? In.Number() : 0; // the oldest records end before it
        *bytes = In.Bytes(std::clamp<qint64>(size, 0, In.Left()));
    }

    void operator()(int* number) const { *number = In.Number(); }
    void operator()(uint8_t* byte) const { *byte = In.Number<uint8_t>(); }
    void operator()(bool* flag) const { *flag = In.Number<uint8_t>() != 0; }
    void operator()(TRGB* color) const
    {
        *color = { In.Number<uint8_t>(), In.Number<uint8_t>(), In.Number<uint8_t>() };
    }
    void operator()(TIEColorPlace color) const { *color = In.Number(); }
};

} // namespace

void TIEImageEffect::SaveToStream(QIODevice& stream) const
{
    TIEEffectsWriter out(stream);
    const TIEEffectFields fields = Fields();
    int32_t version = TIEEffectField::LastCommonVersion;
    for (const TIEEffectField& field : fields)
        if (field.Effect == Operation && field.Since != TIEEffectField::NeverStored)
            version = std::max(version, field.Since);
    out.Number(version);
    out.Text(EffectTag);
    for (const TIEEffectField& field : fields)
        if (field.Since <= version)
            std::visit(TWriteField { out }, field.Place);
    out.Number(IEEffectsEndMarker);
}

void TIEImageEffect::LoadFromStream(QIODevice& stream)
{
    TIEEffectsReader in(stream);
    const qint64 start = stream.pos();
    const int version = std::clamp(in.Number(), TIEEffectField::Always, TIEEffectField::NeverStored - 1);
    if (version < FirstEffectVersion) // the number was the first field
        stream.seek(start);
    if (version >= TaggedVersion)
        in.ExpectTag(EffectTag, "Invalid TIEImageEffect stream");
    else
        Operation = peColorCurve;
    for (const TIEEffectField& field : Fields())
        if (field.Since <= version)
            std::visit(TReadField { in, version, *this }, field.Place);
    if (version < TwoSidedResizeVersion) {
        Resize_Height = Resize_Width;
        Resize_MaintainAR = Resize_ByPercent = true;
    }
    if (version >= TaggedVersion)
        in.ExpectEnd();
}

void TIEImageEffect::SaveToFile(const QString& fileName) const
{
    IEWriteEffectsFile(fileName, [this](QIODevice& stream) { SaveToStream(stream); });
}

void TIEImageEffect::LoadFromFile(const QString& fileName)
{
    IEReadEffectsFile(fileName, [this](QIODevice& stream) { LoadFromStream(stream); });
}
