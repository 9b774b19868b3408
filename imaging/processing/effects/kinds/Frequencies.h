#pragma once

#include "imaging/bitmap/Mask.h"
#include "imaging/processing/effects/PreviewEffect.h"

class TIEImageEffect;

constexpr TPreviewEffect peFFT { 11 };

struct TFrequenciesEffect
{
    static const TIEEffectKind Kind;

    // The frequencies to remove: a saved selection, else the rectangle. Setting one of its sides drops the selection.
    bool FFT_GrayScale = true;
    QByteArray FFT_Selection;
    int FFT_Left() const { return fFFT[0]; }
    int FFT_Top() const { return fFFT[1]; }
    int FFT_Right() const { return fFFT[2]; }
    int FFT_Bottom() const { return fFFT[3]; }
    void SetFFT_Left(int value) { SetFFTSide(0, value); }
    void SetFFT_Top(int value) { SetFFTSide(1, value); }
    void SetFFT_Right(int value) { SetFFTSide(2, value); }
    void SetFFT_Bottom(int value) { SetFFTSide(3, value); }

private:
    void SetFFTSide(size_t side, int value)
    {
        fFFT[side] = value;
        FFT_Selection.clear();
    }

    std::array<int, 4> fFFT = { -1, -1, -1, -1 };
};

TIEMask IEFrequencyZone(const TIEImageEffect& effect, QSize image); // on the square of the preview's spectrum
