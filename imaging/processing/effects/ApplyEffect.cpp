#include "imaging/processing/effects/ApplyEffect.h"

#include "imaging/processing/effects/EffectKind.h"

bool IEApplyEffect(TIEBitmap& bitmap, const TIEImageEffect& effect, const TIEProgressEvent& onProgress)
{
    if (bitmap.IsEmpty())
        return false;
    TZidarUdProc proc(bitmap);
    proc.OnProgress = onProgress;
    return IEKindOf(effect.Operation).Apply(proc, effect);
}
