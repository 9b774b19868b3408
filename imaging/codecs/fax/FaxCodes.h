// The code tables of T.4.
#pragma once

#include <cstdint>
#include <span>

struct TIECCITTCode
{
    uint16_t Bits;
    uint8_t Length;
};

constexpr int IECCITTLongestRun = 2560; // with a code of its own

// Runs of 0 to 63 pixels, then those of 64, 128 ... 2560.
std::span<const TIECCITTCode> IECCITTRunCodes(bool black);

// The difference between a change and the one above it, -3 (to the left) to 3.
constexpr TIECCITTCode IECCITTVerticalCodes[7] = { { 0b0000010, 7 }, { 0b000010, 6 }, { 0b010, 3 }, { 0b1, 1 },
    { 0b011, 3 }, { 0b000011, 6 }, { 0b0000011, 7 } };
constexpr TIECCITTCode IECCITTPassCode = { 0b0001, 4 };
constexpr TIECCITTCode IECCITTHorizontalCode = { 0b001, 3 };
constexpr TIECCITTCode IECCITTExtensionCode = { 0b0000001, 7 }; // three bits with the kind of extension follow
