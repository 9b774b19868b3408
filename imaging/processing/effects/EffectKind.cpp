#include "imaging/processing/effects/EffectKind.h"

#include "imaging/bitmap/Exception.h"

namespace {

constexpr TIEEffectKind All = {
    .Operation = peAll,
    .Code = "ALL",
    .Name = "All",
    .Fields =
        [](TIEImageEffect& e) {
            return TIEEffectFields {
                { "Operation", &e.Operation, 11300, peColorCurve },
                { "Enabled", &e.Enabled, 11300, true },
                { "DialogWidth", &e.DialogWidth, 10001, -1 },
                { "DialogHeight", &e.DialogHeight, 10001, -1 },
                { "DialogLeft", &e.DialogLeft, 11000, -1 },
                { "DialogTop", &e.DialogTop, 11000, -1 },
            };
        },
    .Apply = [](TZidarUdProc&, const TIEImageEffect&) { return false; },
    .LineKeys = "",
};

// A number that is missing or used twice shows at the first use of any effect.
std::vector<const TIEEffectKind*> ByNumber()
{
    std::vector<const TIEEffectKind*> kinds(IEEffectKinds().size() + 1);
    kinds[peAll] = &All;
    for (const TIEEffectKind* kind : IEEffectKinds())
        if (kind->Operation >= kinds.size() || std::exchange(kinds[kind->Operation], kind))
            throw std::logic_error(std::string("The number of this effect is taken or leaves a gap: ") + kind->Name);
    return kinds;
}

const std::vector<const TIEEffectKind*>& KindsByNumber()
{
    static const std::vector<const TIEEffectKind*> kinds = ByNumber();
    return kinds;
}

} // namespace

std::span<const TIEEffectKind* const> IEEffectKinds()
{
    return TIEEffectParameters::Kinds;
}

const TIEEffectKind& IEKindOf(TPreviewEffect effect)
{
    if (effect >= KindsByNumber().size())
        throw EIEException("Unexpected Error (#11025)");
    return *KindsByNumber()[effect];
}

unsigned IELastOrdinal(TPreviewEffect)
{
    return unsigned(IEEffectKinds().size());
}

TPreviewEffects IEEffectsWhere(const std::function<bool(const TIEEffectKind&)>& condition)
{
    TPreviewEffects effects;
    for (const TIEEffectKind* kind : IEEffectKinds())
        if (condition(*kind))
            effects.Add(kind->Operation);
    return effects;
}
