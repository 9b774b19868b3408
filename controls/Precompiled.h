// What nearly every source with a window includes; compiled once.
#pragma once

#include "imaging/Precompiled.h"

#include <QtWidgets>
