// A filter of 3 x 3 whole numbers, and its file: the bytes 1, 3, 3, then the ten numbers in 32 bits, little-endian.
#pragma once

#include <QString>

#include <array>
#include <cstdint>

struct TGraphFilter
{
    std::array<std::array<int32_t, 3>, 3> Values; // row by row from the top
    int32_t Divisor; // 0 counts as 1
};

[[nodiscard]] bool IELoadUserFilter(const QString& fileName, TGraphFilter& filter); // false: the filter is as it was
[[nodiscard]] bool IESaveUserFilter(const QString& fileName, const TGraphFilter& filter, QString* error = nullptr);
