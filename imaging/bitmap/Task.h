#pragma once

#include "imaging/bitmap/Progress.h"

#include <cstdint>

// What a hub, an engine or a view is busy with.
enum TIETask : uint8_t {
    ietUnknown,
    ietLoading,
    ietSaving,
    ietOtherIO,
    ietAcquisition,
    ietPrinting,
    ietFilling,
    ietProcessing,
    ietAnalysis,
    ietResampling,
    ietRotating,
    ietLayers,
    ietSearching
};
