// How often an animation is repeated: 0 is for ever, -1 never. It stands among the record's general values.
#pragma once

#include "imaging/io/params/Dictionary.h"
#include "imaging/io/params/IOParams.h"

inline constexpr char16_t IEAnimationLoopsKey[] = u"Animation:Loops";

inline int IEAnimationLoops(TIOParams& params)
{
    return params.Dict().GetString(QString::fromUtf16(IEAnimationLoopsKey)).toInt();
}

inline void IESetAnimationLoops(TIOParams& params, int count)
{
    const QString key = QString::fromUtf16(IEAnimationLoopsKey);
    params.Dict().Remove(key);
    if (count != 0)
        params.Dict().Insert(key, QString::number(count));
}
