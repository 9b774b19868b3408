#include "imaging/processing/pixels/Scramble.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/Vectorise.h"
#include "imaging/processing/pixels/Area.h"

#include <QtEndian>

#include <vector>

namespace {

using TKey = std::array<uint32_t, 4>;

constexpr uint32_t Delta = 0x9E3779B9, Cycles = 32;
constexpr size_t BlockSize = 8, BlocksAtOnce = 64;

// Blocks that go through the cipher side by side: their halves and their keys.
struct TBlocks
{
    using TWords = std::array<uint32_t, BlocksAtOnce>;
    TWords y, z;
    std::array<TWords, 4> Key;
};

uint32_t Mix(uint32_t half, uint32_t sum, uint32_t first, uint32_t second)
{
    return (((((half << 4) + first) ^ half) + sum) ^ (half >> 5)) + second;
}

IE_VECTORISED
void Encipher(TBlocks& b)
{
    for (uint32_t cycle = 1; cycle <= Cycles; ++cycle) {
        for (size_t i = 0; i < BlocksAtOnce; ++i) {
            b.y[i] += Mix(b.z[i], cycle * Delta, b.Key[0][i], b.Key[1][i]);
            b.z[i] += Mix(b.y[i], cycle * Delta, b.Key[2][i], b.Key[3][i]);
        }
    }
}

IE_VECTORISED
void Decipher(TBlocks& b)
{
    for (uint32_t cycle = Cycles; cycle >= 1; --cycle) {
        for (size_t i = 0; i < BlocksAtOnce; ++i) {
            b.z[i] -= Mix(b.y[i], cycle * Delta, b.Key[2][i], b.Key[3][i]);
            b.y[i] -= Mix(b.z[i], cycle * Delta, b.Key[0][i], b.Key[1][i]);
        }
    }
}

// Four draws of Marsaglia's xorshift128, which are also its next state.
TKey NextKey(TKey state)
{
    for (int draw = 0; draw < 4; ++draw) {
        const uint32_t t = state[0] ^ (state[0] << 11);
        state = { state[1], state[2], state[3], state[3] ^ (state[3] >> 19) ^ t ^ (t >> 8) };
    }
    return state;
}

struct TRowPass
{
    TKey Key;
    bool ChangesKeys;
    void (*Cipher)(TBlocks&);

    void OverBlocks(uint8_t* bytes, size_t count, TKey& key) const
    {
        TBlocks blocks = {};
        for (size_t i = 0; i < count; ++i) {
            key = ChangesKeys ? NextKey(key) : key;
            for (size_t word = 0; word < key.size(); ++word)
                blocks.Key[word][i] = key[word];
            blocks.y[i] = qFromLittleEndian<uint32_t>(bytes + i * BlockSize);
            blocks.z[i] = qFromLittleEndian<uint32_t>(bytes + i * BlockSize + 4);
        }
        Cipher(blocks);
        for (size_t i = 0; i < count; ++i) {
            qToLittleEndian(blocks.y[i], bytes + i * BlockSize);
            qToLittleEndian(blocks.z[i], bytes + i * BlockSize + 4);
        }
    }

    void OverRows(TIEBitmap& bitmap, const TIEProgressEvent& onProgress) const
    {
        const size_t length = (size_t(bitmap.Width()) * size_t(bitmap.BitCount()) + 7) / 8, blocks = length / BlockSize;
        IEForStripes(TIEArea::Of(bitmap), onProgress, [&](int first, int end, const TIERowDone& rowDone) {
            TKey key = Key;
            for (size_t above = ChangesKeys ? size_t(first) * blocks : 0; above > 0; --above)
                key = NextKey(key);
            for (int y = first; y < end; ++y) {
                uint8_t* row = bitmap.Scanline(y);
                for (size_t block = 0; block < blocks; block += BlocksAtOnce)
                    OverBlocks(row + block * BlockSize, std::min(BlocksAtOnce, blocks - block), key);
                for (size_t i = 0; i < length % BlockSize; ++i)
                    row[blocks * BlockSize + i] ^= uint8_t(Key[i / 4] >> (i % 4 * 8));
                rowDone(y);
            }
        });
    }

    void Over(TIEBitmap& bitmap, const TIEProgressEvent& onProgress) const
    {
        OverRows(bitmap, onProgress);
        TIEBitmap* alpha = bitmap.AlphaChannelOpt();
        if (!alpha)
            return;
        if (bitmap.AlphaLocation() == iaRGBA) // the plane only mirrors the fourth bytes
            bitmap.SynchronizeRGBA(true);
        else
            OverRows(*alpha, {});
        alpha->SyncFull();
    }
};

TKey WordsOf(std::span<const uint8_t> bytes)
{
    TKey key;
    if (bytes.size() < sizeof key)
        throw EIEException("The key needs at least 16 bytes");
    qFromLittleEndian<uint32_t>(bytes.data(), qsizetype(key.size()), key.data());
    return key;
}

} // namespace

std::array<uint8_t, 16> IEScrambleKeyOf(QByteArrayView text)
{
    constexpr int Shifts[4][2] = { { 6, 16 }, { 5, 17 }, { 7, 15 }, { 4, 18 } };
    std::array<uint8_t, 16> key;
    for (size_t i = 0; i < std::size(Shifts); ++i) {
        uint32_t word = 0;
        for (const char letter : text)
            word = uint8_t(letter) + (word << Shifts[i][0]) + (word << Shifts[i][1]) - word;
        qToLittleEndian(word, &key[4 * i]);
    }
    return key;
}

void IEScramble(TIEBitmap& bitmap, std::span<const uint8_t> key, TIEEncryptionAlgorithm algorithm,
    const TIEProgressEvent& onProgress)
{
    TRowPass { WordsOf(key), algorithm == ieeaTEA2, Encipher }.Over(bitmap, onProgress);
}

void IEUnscramble(TIEBitmap& bitmap, std::span<const uint8_t> key, TIEEncryptionAlgorithm algorithm,
    const TIEProgressEvent& onProgress)
{
    TRowPass { WordsOf(key), algorithm == ieeaTEA2, Decipher }.Over(bitmap, onProgress);
}
