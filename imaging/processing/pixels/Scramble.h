// Scrambles the bytes of an image's rows and of its alpha under a key, and restores them. The format is fixed by the
// images that were stored this way. It is no protection: the cipher is a variant of TEA that nobody has examined, each
// block stands alone, and the last bytes of a row show the key.
#pragma once

#include "imaging/bitmap/Progress.h"

#include <QByteArrayView>

#include <array>
#include <span>

class TIEBitmap;

enum TIEEncryptionAlgorithm : uint8_t {
    ieeaTEA, // one key for all blocks
    ieeaTEA2 // a key for each block, from a generator that starts at the given one
};

[[nodiscard]] std::array<uint8_t, 16> IEScrambleKeyOf(QByteArrayView text);

// The first 16 bytes of the key count; both raise with fewer.
void IEScramble(TIEBitmap& bitmap, std::span<const uint8_t> key, TIEEncryptionAlgorithm algorithm,
    const TIEProgressEvent& onProgress = {});
void IEUnscramble(TIEBitmap& bitmap, std::span<const uint8_t> key, TIEEncryptionAlgorithm algorithm,
    const TIEProgressEvent& onProgress = {});
