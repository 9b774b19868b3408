// What the module "archive" asks of the process that reads a CHM file for it, each in a byte. The answer begins with a
// count of bytes; behind the length of a path stands the size of its entry.
#pragma once

#include <cstddef>
#include <cstdint>

enum TRequest : char { NextEntry, ReadEntry };

constexpr int64_t Damaged = -1, End = 0; // as a count of bytes
constexpr size_t BlockSize = 65536;
constexpr int64_t LongestPath = 512;
