// What the elements of a data set say about its pixel data: DICOM PS3.3, C.7.6.3 and C.11.
#pragma once

#include "imaging/io/dicom/DicomTags.h"

#include <array>
#include <climits>

constexpr double DicomNotGiven = 10'000'000;

struct TDicomColorTable
{
    int FirstMapped = 0; // the sample that has the first entry
    std::vector<uint16_t> Entries; // 0 to 65535
};

struct TDicomImage
{
    int SamplesPerPixel = 1;
    QByteArray PhotometricInterpretation;
    int PlanarConfiguration = 0;
    int FrameCount = 1;
    int PixelRepresentation = 0;
    int Width = 0;
    int Height = 0;
    int BitsAllocated = 0;
    int BitsStored = 0;
    int HighBit = -1;
    std::array<TDicomColorTable, 3> Palette; // red, green, blue
    double WindowCenter = DicomNotGiven;
    double WindowWidth = DicomNotGiven;
    bool HasSigmoidWindow = false; // as mammograms: soft at both ends
    double RescaleIntercept = 0;
    double RescaleSlope = 1;
    int SmallestImagePixelValue = INT_MAX; // not given
    int LargestImagePixelValue = INT_MAX;

    void TakeTags(const TIEDicomTags& tags);
    void TakeSoftcopyWindow(const TIEDicomTags& tags);
    void TakeFrame(const TIEDicomTags& tags, int index); // frames may have a window and a rescale of their own

    bool IsSigned() const { return PixelRepresentation == 1; }
    bool IsPalette() const { return SamplesPerPixel == 1 && PhotometricInterpretation == "PALETTE COLOR"; }
    bool IsInverted() const { return PhotometricInterpretation == "MONOCHROME1"; }
    bool IsYCbCr() const { return SamplesPerPixel == 3 && PhotometricInterpretation.startsWith("YBR_FULL"); }
    // The window that our writer gives samples of 32 bits.
    bool ShowsAll32Bits() const { return !IsSigned() && WindowCenter == 0x1p31 && WindowWidth == 0x1p32; }
    // A sample of BitsStored bits as the number it stands for.
    int64_t ValueOf(int64_t sample) const
    {
        const int64_t sign = IsSigned() ? int64_t(1) << (BitsStored - 1) : 0;
        return ((sample & ((int64_t(1) << BitsStored) - 1)) ^ sign) - sign;
    }

private:
    void TakeElements(const TIEDicomTags& tags, bool withItems);
    void TakeFirstLevels(const TIEDicomItems& items);
};
