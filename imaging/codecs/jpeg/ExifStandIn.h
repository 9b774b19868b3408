// Takes the place of the EXIF and XMP functions for the few minutes until they are on main.
#pragma once

#include "imaging/io/params/IOParams.h"

inline bool IELoadEXIFFromBuffer(const QByteArray&, TIOParams&, bool)
{
    return false;
}
inline bool IEReadXMPFromBuffer(const QByteArray&, TIOParams&)
{
    return false;
}
inline void IEApplyEXIFOrientation(TIEBitmap&, int) { }
inline QByteArray BuildExifBlock(TIOParams&, bool)
{
    return {};
}
inline QByteArray IEBuildXMPBlock(TIOParams&)
{
    return {};
}
inline bool IEIsExifData(QByteArrayView)
{
    return false;
}
inline bool IEIsXMPData(QByteArrayView)
{
    return false;
}
