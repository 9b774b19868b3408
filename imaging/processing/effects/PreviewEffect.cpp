#include "imaging/processing/effects/EffectKind.h"

TPreviewEffects TPreviewEffects::Without(TPreviewEffects others) const
{
    return IEEffectsWhere(
        [&](const TIEEffectKind& kind) { return Covers(kind.Operation) && !others.Contains(kind.Operation); });
}

QString IEPreviewEffectToStr(TPreviewEffect effect, bool shortCode)
{
    const TIEEffectKind& kind = IEKindOf(effect);
    return shortCode ? kind.Code : kind.Name;
}

bool IEStrToPreviewEffect(const QString& text, TPreviewEffect& effect)
{
    bool isNumber = false;
    const uint number = text.toUInt(&isNumber);
    for (uint i = 0; i <= IELastOrdinal(TPreviewEffect()); ++i) {
        effect = TPreviewEffect(i);
        if (isNumber ? number == i : text.compare(QLatin1StringView(IEKindOf(effect).Code), Qt::CaseInsensitive) == 0)
            return true;
    }
    effect = peColorCurve;
    return false;
}
