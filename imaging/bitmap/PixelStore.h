// The memory behind a bitmap's pixels: plain memory, or an unlinked temporary file mapped into memory.
#pragma once

#include <cstddef>
#include <cstdint>

enum TIELocation : uint8_t { ieMemory, ieFile, ieTBitmap };

class TIEPixelStore
{
public:
    TIEPixelStore() = default;
    ~TIEPixelStore() { Free(); }
    TIEPixelStore(TIEPixelStore&& other) noexcept { Swap(other); }
    TIEPixelStore& operator=(TIEPixelStore&& other) noexcept
    {
        Swap(other);
        return *this;
    }

    // All bytes are 0 afterwards. False, and empty, when the memory can't be had.
    bool Allocate(size_t size, TIELocation location);
    void Free();
    void Swap(TIEPixelStore& other) noexcept;

    uint8_t* Data() { return fData; }
    const uint8_t* Data() const { return fData; }
    size_t Size() const { return fSize; }
    TIELocation Location() const { return fLocation; }

private:
    uint8_t* fData = nullptr;
    size_t fSize = 0;
    bool fMapped = false;
    TIELocation fLocation = ieMemory;
};
