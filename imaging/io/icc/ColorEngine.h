// The colour engine behind TIEICC: opened profiles, and transforms of whole rows between the row formats.
#pragma once

#include "imaging/bitmap/Pixels.h"

#include <QByteArray>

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
