// The colour profile of an image: its bytes for writers, its texts, and the conversion of rows to another profile.
#pragma once

#include "imaging/bitmap/Pixels.h"

#include <QByteArray>
#include <QString>

#include <memory>

class QIODevice;
class TIEBitmap;
class TIEColorProfile;
class TIEColorTransform;

class TIEICC
{
public:
    TIEICC();
    TIEICC(const TIEICC& source);
    TIEICC& operator=(const TIEICC& source);
    ~TIEICC();

    void LoadFromBuffer(const QByteArray& profile);
    // The standard form is exactly the profile, the other one has its length as a 32-bit number before it.
    bool LoadFromStream(QIODevice& stream, bool standardICC);
    bool SaveToStream(QIODevice& stream, bool standardICC) const;
    bool LoadFromFile(const QString& fileName);
    bool SaveToFile(const QString& fileName) const;
    void Assign(const TIEICC& source) { *this = source; } // the profile, without its transform
    void Clear();

    void Assign_sRGBProfile();
    void Assign_AdobeRGB1998();
    void Assign_CMYKProfile(); // of coated paper; empty where the system has none
    // Profiles that exist only inside an engine can't be embedded or kept: these leave none.
    void Assign_LabProfile(double /*whitePointX*/, double /*whitePointY*/, double /*luminance*/) { Clear(); }
    void Assign_LabProfileFromTemp(int /*kelvin*/) { Clear(); }
    void Assign_LabProfileD50() { Clear(); }
    void Assign_XYZProfile() { Clear(); }

    const QByteArray& Raw() const { return fRaw; }
    int RawLength() const { return int(fRaw.size()); }
    const QString& Copyright() const { return fCopyright; }
    const QString& Description() const { return fDescription; }
    const QByteArray& InputColorSpace() const { return fInputColorSpace; } // "RGB ", "CMYK"
    const QByteArray& OutputColorSpace() const { return fOutputColorSpace; } // "XYZ ", "Lab "

    bool IsValid() const; // the colour engine can use it
    bool IsApplied() const { return fApplied; } // the pixels have been converted with it
    void SetApplied() { fApplied = true; }
    bool CheckTransform(TIECMSColorSpace inputFormat) const; // rows of this format fit the profile

    // The transform stays in place for the rows that follow, until another format or FreeTransform. A caller that
    // changes the destination frees it first.
    bool InitTransform(const TIEICC& destination, TIECMSColorSpace inputFormat, TIECMSColorSpace outputFormat);
    bool IsTransforming() const { return fTransform != nullptr; }
    void FreeTransform(); // marks the profile as applied
    bool Transform(const TIEICC& destination, TIECMSColorSpace inputFormat, TIECMSColorSpace outputFormat,
        const void* input, void* output, int width);

    // For whoever converts on several threads. Not ready where it can't be made.
    TIEColorTransform TransformTo(
        const TIEICC& destination, TIECMSColorSpace inputFormat, TIECMSColorSpace outputFormat) const;

    // A whole image: into another one of the same size, or in place.
    bool Apply(const TIEBitmap& source, TIECMSColorSpace sourceFormat, TIEBitmap& destination,
        TIECMSColorSpace destinationFormat, const TIEICC& destinationProfile);
    bool Apply2(TIEBitmap& bitmap, TIECMSColorSpace sourceFormat, TIECMSColorSpace destinationFormat,
        const TIEICC& destinationProfile);
    // Into another pixel format by way of the profiles.
    bool ConvertBitmap(TIEBitmap& bitmap, TIEPixelFormat destPixelFormat, const TIEICC& destProfile);

private:
    struct TOpening; // on first need, from whichever thread
    const TIEColorProfile& Opened() const;
    void ParseTexts();

    QByteArray fRaw;
    QString fCopyright;
    QString fDescription;
    QByteArray fInputColorSpace;
    QByteArray fOutputColorSpace;
    bool fApplied = false;
    std::unique_ptr<TOpening> fOpening;
    std::unique_ptr<TIEColorTransform> fTransform;
};
