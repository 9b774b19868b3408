// Numbers in memory of either byte order, and a reader that never leaves the block it was given.
#pragma once

#include <QByteArray>

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <type_traits>

template <typename T>
concept TIENumber = std::is_arithmetic_v<T>;

template <TIENumber T> constexpr T IESwapBytes(T value)
{
    using Bits = std::conditional_t<sizeof(T) == 1, uint8_t,
        std::conditional_t<sizeof(T) == 2, uint16_t, std::conditional_t<sizeof(T) == 4, uint32_t, uint64_t>>>;
    static_assert(sizeof(T) == sizeof(Bits));
    const Bits bits = std::bit_cast<Bits>(value);
    if constexpr (sizeof(T) == 2)
        return std::bit_cast<T>(Bits(__builtin_bswap16(bits)));
    else if constexpr (sizeof(T) == 4)
        return std::bit_cast<T>(Bits(__builtin_bswap32(bits)));
    else if constexpr (sizeof(T) == 8)
        return std::bit_cast<T>(Bits(__builtin_bswap64(bits)));
    else
        return value;
}

// At any address.
template <TIENumber T> T IELoad(const void* from, std::endian order)
{
    T value;
    std::memcpy(&value, from, sizeof(T));
    return order == std::endian::native ? value : IESwapBytes(value);
}

template <TIENumber T> void IEStore(void* to, T value, std::endian order)
{
    if (order != std::endian::native)
        value = IESwapBytes(value);
    std::memcpy(to, &value, sizeof(T));
}

template <TIENumber T> void IEAppend(QByteArray& bytes, T value, std::endian order)
{
    char stored[sizeof(T)];
    IEStore(stored, value, order);
    bytes.append(stored, sizeof(T));
}
template <TIENumber T> void IEAppendBE(QByteArray& bytes, T value)
{
    IEAppend(bytes, value, std::endian::big);
}

inline uint16_t IELoadLE16(const void* from)
{
    return IELoad<uint16_t>(from, std::endian::little);
}
inline uint32_t IELoadLE32(const void* from)
{
    return IELoad<uint32_t>(from, std::endian::little);
}
inline uint64_t IELoadLE64(const void* from)
{
    return IELoad<uint64_t>(from, std::endian::little);
}
inline uint16_t IELoadBE16(const void* from)
{
    return IELoad<uint16_t>(from, std::endian::big);
}
inline uint32_t IELoadBE32(const void* from)
{
    return IELoad<uint32_t>(from, std::endian::big);
}
inline uint64_t IELoadBE64(const void* from)
{
    return IELoad<uint64_t>(from, std::endian::big);
}
inline void IEStoreLE16(void* to, uint16_t value)
{
    IEStore(to, value, std::endian::little);
}
inline void IEStoreLE32(void* to, uint32_t value)
{
    IEStore(to, value, std::endian::little);
}
inline void IEStoreLE64(void* to, uint64_t value)
{
    IEStore(to, value, std::endian::little);
}
inline void IEStoreBE16(void* to, uint16_t value)
{
    IEStore(to, value, std::endian::big);
}
inline void IEStoreBE32(void* to, uint32_t value)
{
    IEStore(to, value, std::endian::big);
}

// Reads a block that may be damaged. What lies outside it reads as 0, is remembered, and leaves the reader at the end:
// a parser reads on and asks Failed() where it matters, at the latest before it uses a count or keeps a result.
//
//     TByteReader reader(block);
//     const auto width = reader.LE<uint16_t>();
//     const auto scale = reader.BE<float>();
class TByteReader
{
public:
    TByteReader() = default;
    TByteReader(const void* data, size_t size, std::endian order = std::endian::little)
        : Order(order)
        , fData(static_cast<const uint8_t*>(data))
        , fSize(size)
    { }
    explicit TByteReader(QByteArrayView block, std::endian order = std::endian::little)
        : TByteReader(block.data(), size_t(block.size()), order)
    { }

    std::endian Order = std::endian::little; // for Number()

    size_t Size() const { return fSize; }
    size_t Position() const { return fPosition; }
    size_t Left() const { return fSize - fPosition; }
    bool AtEnd() const { return fPosition == fSize; }
    bool Failed() const { return fFailed; }
    const uint8_t* Data() const { return fData; } // the block's first byte

    bool Seek(size_t position) { return position <= fSize ? (fPosition = position, true) : Fail(); }
    bool Skip(size_t count) { return count <= Left() ? (fPosition += count, true) : Fail(); }

    uint8_t Byte() { return Number<uint8_t>(); }
    template <TIENumber T> T LE() { return Next<T>(std::endian::little); }
    template <TIENumber T> T BE() { return Next<T>(std::endian::big); }
    template <TIENumber T> T Number() { return Next<T>(Order); }

    // All or, when fewer are left, nothing. The view looks into the block.
    QByteArrayView Bytes(size_t count)
    {
        if (count > Left()) {
            Fail();
            return {};
        }
        fPosition += count;
        return QByteArrayView(fData + fPosition - count, qsizetype(count));
    }
    bool Bytes(void* to, size_t count)
    {
        if (count > Left())
            return Fail();
        if (count)
            std::memcpy(to, fData + fPosition, count);
        fPosition += count;
        return true;
    }

    // A reader of its own over a part of the block, for structures that give an offset and a length. A part that
    // isn't all there gives an empty reader that has failed; this one is not changed.
    TByteReader Range(size_t offset, size_t size) const
    {
        if (offset <= fSize && size <= fSize - offset)
            return TByteReader(fData + offset, size, Order);
        TByteReader none(fData, 0, Order);
        none.fFailed = true;
        return none;
    }
    // The same over the next bytes, which this reader skips.
    TByteReader Next(size_t size)
    {
        TByteReader part = Range(fPosition, size);
        Skip(size);
        return part;
    }

private:
    bool Fail()
    {
        fFailed = true;
        fPosition = fSize;
        return false;
    }
    template <TIENumber T> T Next(std::endian order)
    {
        if (sizeof(T) > Left()) {
            Fail();
            return T(0);
        }
        fPosition += sizeof(T);
        return IELoad<T>(fData + fPosition - sizeof(T), order);
    }

    const uint8_t* fData = nullptr;
    size_t fSize = 0;
    size_t fPosition = 0;
    bool fFailed = false;
};
