// Tone, colour, filters and statistics.
#include "benchmarks/support/Operations.h"

namespace {

const TTimedOperations Operations = {
    { "Negative", 3, [](auto& proc) { proc.Negative(); } },
    { "Blur/3", 10, [](auto& proc) { proc.Blur(3); } },
    { "Blur/12", 40, [](auto& proc) { proc.Blur(12); } },
    { "SaveUndo", 3, [](auto& proc) { proc.SaveUndo(); } },
};

} // namespace
