// What the JPEG codec asks of a JPEG library. Another library takes part by implementing this class.
#pragma once

#include <QByteArrayView>
#include <QSize>

#include <atomic>
#include <cstdint>
#include <memory>
#include <stdexcept>
#include <vector>

#include "imaging/bitmap/Progress.h"

class QIODevice;

// Content that the library can't make sense of. The caller's abort flag is set before it is thrown.
class EIEJpegException : public std::runtime_error
{
public:
    using std::runtime_error::runtime_error;
};

enum TIEJpegColors : int {
    iejcUnknown,
    iejcGray,
    iejcRGB, // rows of pixels go in and come out as bytes blue, green, red
    iejcYCbCr,
    iejcCMYK,
    iejcYCCK
};

enum TIEJpegMarkerCode : uint8_t {
    iejmSOI = 0xD8,
    iejmEOI = 0xD9,
    iejmSOS = 0xDA,
    iejmDQT = 0xDB,
    iejmAPP0 = 0xE0,
    iejmAPP1 = 0xE1,
    iejmAPP2 = 0xE2,
    iejmAPP13 = 0xED,
    iejmAPP14 = 0xEE,
    iejmAPP15 = 0xEF,
    iejmCOM = 0xFE
};

struct TIEJpegMarker
{
    uint8_t Id;
    QByteArrayView Data; // without marker and length; lives as long as the decompressor's image
};

enum TIEJpegTransform : uint8_t {
    iejtNone,
    iejtCut, // to a rectangle
    iejtFlipHorz,
    iejtFlipVert,
    iejtTranspose, // across the axis from the upper left
    iejtTransverse, // across the axis from the upper right
    iejtRotate90, // clockwise
    iejtRotate180,
    iejtRotate270
};

enum TIEJpegCopyMarkers : uint8_t { jcCopyNone, jcCopyComments, jcCopyAll };

class TIEGenericJPEG
{
public:
    virtual ~TIEGenericJPEG() = default; // lets go of everything that is still open

    // ---- Errors. Failures set the flag; a flag that someone else sets ends the work in hand.
    virtual void CreateErrorManager(const TProgressRec& work) = 0;
    void CreateErrorManager(std::atomic<bool>* aborting) { CreateErrorManager(TProgressRec(*aborting)); }
    virtual void DisableAbortings() = 0;
    virtual int GetNumWarnings() const = 0; // since the header was read
    virtual int GetErrMsgCode() const = 0; // of the last warning or error

    // ---- Reading
    virtual void Decomp_CreateDecompress() = 0;
    virtual void Decomp_DestroyDecompress() = 0;
    virtual void Decomp_SetupReadStream(QIODevice& stream) = 0; // again for the next part of an image in parts
    virtual void Decomp_SaveMarkers(int markerCode, unsigned lengthLimit) = 0;
    virtual void Decomp_ReadHeader(bool requireImage) = 0; // false: a stream of tables only
    virtual std::vector<TIEJpegMarker> Decomp_GetMarkerList() const = 0;
    virtual TIEJpegColors Decomp_GetJpegColorSpace() const = 0;
    virtual bool Decomp_GetProgressiveMode() const = 0;
    virtual QSize Decomp_GetColorBlock() const = 0; // of pixels that share their colour, not their brightness
    virtual int Decomp_GetImageWidth() const = 0;
    virtual int Decomp_GetImageHeight() const = 0;
    virtual int Decomp_GetDensityUnit() const = 0; // 0 aspect ratio only, 1 per inch, 2 per centimetre
    virtual int Decomp_GetXDensity() const = 0;
    virtual int Decomp_GetYDensity() const = 0;

    virtual void Decomp_SetOutColorSpace(TIEJpegColors colors) = 0;
    virtual TIEJpegColors Decomp_GetOutColorSpace() const = 0;
    virtual void Decomp_SetDCTMethod(int method) = 0; // 0 integer, 1 fast integer, 2 floating point
    virtual void Decomp_SetScale(int numerator, int denominator) = 0;
    virtual void Decomp_StartDecompress() = 0;
    // After the start. Only these columns come out, and as many more as whole blocks take; rows are passed over.
    virtual void Decomp_CropScanline(int& first, int& count) = 0;
    virtual void Decomp_SkipScanlines(int count) = 0;
    virtual int Decomp_GetOutputWidth() const = 0;
    virtual int Decomp_GetOutputHeight() const = 0;
    virtual int Decomp_GetOutputScanline() const = 0; // the next row
    virtual int Decomp_ReadScanlines(uint8_t** rows, int count) = 0; // the number of rows read, at least one
    virtual void Decomp_FinishDecompress() = 0; // also before all rows were read

    // ---- Writing
    virtual void Comp_CreateCompress() = 0;
    virtual void Comp_DestroyCompress() = 0;
    virtual void Comp_SetupWriteStream(QIODevice& stream) = 0;
    virtual void Comp_SetImageSize(int width, int height) = 0;
    virtual void Comp_SetInColorSpace(TIEJpegColors colors) = 0;
    virtual void Comp_SetDefaults() = 0; // for the input described so far
    virtual void Comp_SetColorSpace(TIEJpegColors colors) = 0;
    virtual void Comp_SetDensity(int unit, int x, int y) = 0;
    virtual void Comp_SetDCTMethod(int method) = 0;
    virtual void Comp_SetOptimizeCoding(bool optimize) = 0;
    virtual void Comp_SetSmoothingFactor(int factor) = 0;
    virtual void Comp_SetQuality(int quality, bool baseline) = 0;
    virtual void Comp_SetSampleFactor(int component, int horizontal, int vertical) = 0;
    virtual void Comp_SetWriteJFIFHeader(bool write) = 0;
    virtual void Comp_SimpleProgression() = 0;
    virtual void Comp_StartCompress(bool writeAllTables) = 0;
    virtual void Comp_WriteMarker(int markerCode, QByteArrayView data) = 0;
    virtual int Comp_GetNextScanlineIndex() const = 0;
    virtual int Comp_WriteScanlines(const uint8_t* const* rows, int count) = 0;
    virtual void Comp_FinishCompress() = 0;

    // ---- Transforming without recompression, in this order between the header and both finishes. What can't be moved
    // (the incomplete blocks of an edge that would end up on the left or at the top) is cut off with `trim`, and
    // otherwise stays on its side.
    virtual void JCopyMarkersSetup(TIEJpegCopyMarkers option) = 0; // before the header is read
    virtual void CreateTransformOption(
        TIEJpegTransform transform, bool trim, bool forceGrayscale, int x, int y, int width, int height) = 0;
    virtual void JTransformRequestWorkspace() = 0;
    virtual void ReadCoefficients() = 0;
    virtual void CopyCriticalParameters() = 0;
    virtual void JTransformAdjustParameters() = 0;
    virtual void WriteCoefficients() = 0;
    virtual void JCopyMarkersExecute() = 0;
    virtual void JTransformExecuteTransformation() = 0;
    virtual QSize JTransformTrimmed() const = 0; // what was cut off the picture's width and height
};

// The engine in force; none when the settings switch JPEG off.
std::unique_ptr<TIEGenericJPEG> IECreateJpegEngine();
bool IENativeJpegAvailable();
