// What nearly every source of this layer includes; compiled once.
#pragma once

#include "platform/Precompiled.h"

#include <QColor>
#include <QImage>
#include <QRect>

#include <array>
#include <cmath>
#include <cstring>
#include <span>
#include <stdexcept>
