#include "imaging/processing/effects/EffectKind.h"

#include <QRegularExpression>

TIEImageEffect::TIEImageEffect(TPreviewEffect operation)
    : Operation(operation)
{ }

void TIEImageEffect::SetDefaultParams()
{
    Assign(TIEImageEffect());
}

void TIEImageEffect::AssignEx(const TIEImageEffect& source, TPreviewEffects effects, bool resetsPages)
{
    const TIEEffectFields from = source.Fields(), to = Fields();
    for (size_t i = 0; i < to.size(); ++i)
        if (effects.Contains(peAll) || (effects.Contains(to[i].Effect) && (resetsPages || !to[i].OnlyWithAll)))
            std::visit([&](auto place) { *place = *std::get<decltype(place)>(from[i].Place); }, to[i].Place);
}

uint32_t TIEImageEffect::AsHash() const
{
    return uint32_t(qHashMulti(0, AsString(), Operation == peFFT ? FFT_Selection : QByteArray()));
}

QString TIEImageEffect::Description(bool loggingStr) const
{
    const TIEEffectKind& kind = IEKindOf(Operation);
    QStringList parts = (loggingStr ? kind.LogText(*this) : QString()).split(QRegularExpression("[{}]"));
    for (qsizetype i = 1; i < parts.size(); i += 2)
        parts[i] = GetProperty(parts[i]);
    const QString log = parts.join(QString()), user = kind.UserText(*this);
    return !log.isEmpty() ? log : !user.isEmpty() ? user : kind.Name;
}
