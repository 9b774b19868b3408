#pragma once

#include <cstddef>

// Bytes of the machine's memory that are left to everything else: large images that would take of them live in
// temporary files.
extern size_t IEMemoryLeftFree;
