// The two-dimensional Fourier transform of an image. The image lies in the middle of a black square frame whose side is
// a power of two; frequency zero lies in the middle of the spectrum.
#pragma once

#include "imaging/processing/fourier/Spectrum.h"

#include <QPoint>
#include <QRect>

#include <vector>

class TIEMask;

enum TIEFtImageType : uint8_t { ieitUnknown, ieitRGB, ieitGrayscale };

// The parts of one frequency, for reading and writing; nullptr where there is no such spectrum.
struct TIEComplexColor
{
    float *real_Red = nullptr, *imag_Red = nullptr;
    float *real_Blue = nullptr, *imag_Blue = nullptr;
    float *real_Green = nullptr, *imag_Green = nullptr;
    float *imag_gray = nullptr, *real_gray = nullptr;
};

class TIEFtImage
{
public:
    static int CalcFFTImageSize(int imageWidth, int imageHeight); // the frame's side
    static QSize CalcSuitableSourceSize(int width, int height); // of a preview

    // Of an ie24RGB bitmap. Raises "Not enough memory for the image" for a frame that the machine can't hold.
    void BuildFT(const TIEBitmap& bitmap, TIEFtImageType imageType);
    void Assign(const TIEFtImage& source);

    // Both make `bitmap` ie24RGB, with each channel stretched to the full range; without spectra they leave it alone.
    void GetFTImage(TIEBitmap& bitmap) const; // the logarithms of the magnitudes
    void BuildBitmap(TIEBitmap& bitmap) const; // the inverse transform; the bitmap keeps its alpha

    TIEFtImageType Imagetype() const { return fImageType; }
    int ComplexWidth() const { return fSide; }
    int ComplexHeight() const { return fSide; }
    QPoint ImageOrigin() const { return fImage.topLeft(); } // within the frame

    // What lies outside the frame is left out.
    TIEComplexColor GetComplexImage(int x, int y);
    void HiPass(int radius); // clears up to this distance from the middle
    void LoPass(int radius); // clears beyond it
    void ClearZone(int x1, int y1, int x2, int y2, float real = 0, float imaginary = 0); // corners included
    void ClearZone(const TIEMask& mask, float real = 0, float imaginary = 0);

    TIEProgressEvent OnProgress;

private:
    int DistanceFromMiddle(int x, int y) const;

    std::vector<TIESpectrum> fSpectra; // red, green and blue, or gray
    TIEFtImageType fImageType = ieitUnknown;
    int fSide = 0;
    QRect fImage;
};

// Removes a rectangle of frequencies from an ie24RGB bitmap. Its corners, which are included, are places in the
// spectrum of the bitmap's preview.
void IEFTClearZone(
    TIEBitmap& bitmap, int x1, int y1, int x2, int y2, bool grayScale, const TIEProgressEvent& onProgress = {});
