// Pointers that tell the tool: a cross with its sign, visible on every colour.
#pragma once

#include <QCursor>

enum TIEToolCursor : uint8_t { iecRectangle, iecEllipse, iecPolygon, iecLasso, iecMagicWand, iecZoom };

QCursor IEToolCursor(TIEToolCursor tool, bool adds = false); // `adds`: with a plus
