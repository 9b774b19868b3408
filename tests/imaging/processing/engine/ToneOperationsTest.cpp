#include "tests/imaging/processing/engine/EveryOperation.h"

namespace {

using enum TReach;

const TEveryOperation Operations = {
    { "Negative", Selection, [](auto& proc) { proc.Negative(); } },
    { "Blur", Selection, [](auto& proc) { proc.Blur(1.5); } },
};

} // namespace
