// The colour engine behind TIEICC: opened profiles, and transforms of whole rows between the row formats.
#pragma once

#include "imaging/bitmap/Pixels.h"

#include <QByteArray>
#include <QPointF>

#include <array>
#include <memory>
#include <vector>

constexpr int IERowPixelSize(TIECMSColorSpace space) // in bytes
{
    constexpr int Sizes[] = { 3, 3, 4, 6, 3, 1, 2, 6, 6, 3 };
    return Sizes[space];
}

class TIEColorProfile
{
public:
    explicit TIEColorProfile(const QByteArray& data);
    bool IsOpen() const { return fHandle != nullptr; }

private:
    friend class TIEColorTransform;
    std::shared_ptr<void> fHandle;
};

class TIEColorTransform
{
public:
    TIEColorTransform(
        const TIEColorProfile& from, TIECMSColorSpace input, const TIEColorProfile& to, TIECMSColorSpace output);
    bool IsReady() const { return fHandle != nullptr; }
    TIECMSColorSpace Input() const { return fInput; }
    TIECMSColorSpace Output() const { return fOutput; }

    // From any thread. Input and output may be the same memory when a pixel of the output isn't larger.
    void Convert(const void* input, void* output, int width) const;

private:
    std::shared_ptr<void> fHandle;
    TIECMSColorSpace fInput;
    TIECMSColorSpace fOutput;
};

// Profiles that are made when they are needed.
const QByteArray& IEsRGBProfileData();
const QByteArray& IEAdobeRGBProfileData();
const QByteArray& IECMYKProfileData(); // of the system; empty where there is none

struct TIEMeasuredColors
{
    double Gamma = 2.2; // from levels to light
    // White, red, green, blue
    std::array<QPointF, 4> Points = { { { 0.3127, 0.3290 }, { 0.64, 0.33 }, { 0.30, 0.60 }, { 0.15, 0.06 } } };
};
QByteArray IEMakeProfile(const TIEMeasuredColors& colors, bool isGray); // empty for impossible ones
// With the same meaning, and a header and a table of contents as the standard wants them. Empty for a damaged one.
QByteArray IECleanProfile(const QByteArray& data);
