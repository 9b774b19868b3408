// One number for each pixel, for what an operation has to remember between its passes.
#pragma once

#include "imaging/processing/pixels/PixelMaps.h"

template <typename Value> class TIEPlane
{
public:
    TIEPlane() = default;
    // All values are 0. Raises "Not enough memory for the image".
    TIEPlane(int width, int height)
        : fWidth(width)
        , fHeight(height)
    {
        if (width <= 0 || height <= 0 || !fStore.Allocate(size_t(width) * size_t(height) * sizeof(Value), ieMemory))
            IERaiseNoMemory();
    }

    int Width() const { return fWidth; }
    int Height() const { return fHeight; }
    TIEArea Area() const { return { 0, 0, fWidth, fHeight }; }
    bool IsEmpty() const { return !fStore.Data(); }

    Value* operator[](int row) { return reinterpret_cast<Value*>(fStore.Data()) + size_t(row) * size_t(fWidth); }
    const Value* operator[](int row) const
    {
        return reinterpret_cast<const Value*>(fStore.Data()) + size_t(row) * size_t(fWidth);
    }

private:
    TIEPixelStore fStore;
    int fWidth = 0, fHeight = 0;
};
