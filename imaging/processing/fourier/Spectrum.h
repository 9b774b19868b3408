// The Fourier transform of one channel of an image that lies in the middle of a black square frame. Frequency zero
// lies in the middle of the spectrum.
#pragma once

#include "imaging/processing/pixels/Plane.h"

#include <QPoint>

enum class TIESpectrumOf : uint8_t { Blue, Green, Red, Gray }; // colours by their place in a pixel

class TIESpectrum
{
public:
    // The side is a power of two. Raises "Not enough memory for the image" unless the machine can hold `count` such.
    explicit TIESpectrum(int side, size_t count = 1);

    int Side() const { return fValues.Height(); }
    float* Reals(int row) { return fValues[row]; }
    float* Imaginaries(int row) { return fValues[row] + Side(); }
    const float* Reals(int row) const { return fValues[row]; }
    const float* Imaginaries(int row) const { return fValues[row] + Side(); }
    QPoint OriginOf(const TIEBitmap& image) const;

    // Bitmaps are ie24RGB. Levels count from 0 to 1.
    void Transform(const TIEBitmap& image, TIESpectrumOf channel, const TIEProgressEvent& onProgress);

    // Both write one channel; the magnitudes are stretched to 0..255. `scratch` has the same side, and may be this one.
    void TransformBack(
        TIEBitmap& image, TIESpectrumOf channel, TIESpectrum& scratch, const TIEProgressEvent& onProgress) const;
    void DrawMagnitudes(TIEBitmap& picture, TIESpectrumOf channel, TIESpectrum& scratch) const;

    // Where `isChosen(x, y)` in the part of `zone` that lies in the frame.
    template <typename IsChosen> void Set(const TIEArea& zone, float real, float imaginary, IsChosen isChosen)
    {
        const TIEArea part = { std::max(zone.x1, 0), std::max(zone.y1, 0), std::min(zone.x2, Side()),
            std::min(zone.y2, Side()) };
        IEForRows(part, {}, [&](int y) {
            for (int x = part.x1; x < part.x2; ++x) {
                if (isChosen(x, y)) {
                    Reals(y)[x] = real;
                    Imaginaries(y)[x] = imaginary;
                }
            }
        });
    }

private:
    TIEPlane<float> fValues;
};
