#include "imaging/processing/effects/ImageEffect.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/processing/effects/EffectFields.h"

TIEImageEffect::TIEImageEffect(TPreviewEffect operation)
    : Operation(operation)
    , Resize_QualityFilter(IEGlobalSettings().DefaultResampleFilter)
{ }

void TIEImageEffect::SetDefaultParams()
{
    Assign(TIEImageEffect());
}

void TIEImageEffect::AssignEx(const TIEImageEffect& source, TPreviewEffects effects)
{
    const std::vector<TIEEffectField> from = source.Fields(), to = Fields();
    for (size_t i = 0; i < to.size(); ++i)
        if (effects.Covers(to[i].Group))
            std::visit([&](auto place) { *place = *std::get<decltype(place)>(from[i].Place); }, to[i].Place);
}

void TIEImageEffect::SetFFTSide(size_t side, int value)
{
    fFFT[side] = value;
    FFT_Selection.clear();
}

uint32_t TIEImageEffect::AsHash() const
{
    return uint32_t(qHashMulti(0, AsString(), Operation == peFFT ? FFT_Selection : QByteArray()));
}
