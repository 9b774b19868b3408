// What the module "scanner" asks of the process that drives a device for it. A page comes in pieces, each after a
// false, and then its facts after a true.
#pragma once

#include "imaging/io/acquire/Scanner.h"
#include "modules/process/Messages.h"

enum TScannerRequest : uint8_t { ListDevices, OpenDevice, BeginPage, StopPage, CloseDevice }; // all but StopPage answer

inline QDataStream& operator<<(QDataStream& stream, const TIEScanSettings& value)
{
    return stream << value.Feed << value.Mode << value.Depth << value.Resolution << value.Area;
}
inline QDataStream& operator>>(QDataStream& stream, TIEScanSettings& value)
{
    return stream >> value.Feed >> value.Mode >> value.Depth >> value.Resolution >> value.Area;
}

inline QDataStream& operator<<(QDataStream& stream, const TIEScannerState& value)
{
    return stream << value.Settings << value.Feeds << value.Modes << value.Depths << value.Resolutions << value.Bed
                  << value.UsesFeeder;
}
inline QDataStream& operator>>(QDataStream& stream, TIEScannerState& value)
{
    return stream >> value.Settings >> value.Feeds >> value.Modes >> value.Depths >> value.Resolutions >> value.Bed
        >> value.UsesFeeder;
}
