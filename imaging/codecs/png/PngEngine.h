// What the PNG codec needs of the library that does the pixel work. One object reads or writes one image, from
// `..._create` on; it owns what it opens and releases it when it ends. Errors of the library are thrown as
// EIEPngException.
#pragma once

#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/Pixels.h"

#include <QByteArray>

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <vector>

class QIODevice;
struct TProgressRec;

class EIEPngException : public EIEException
{
public:
    using EIEException::EIEException;
};

// As PNG numbers them.
enum TIEPNGColorType : uint8_t { iepngGray = 0, iepngRGB = 2, iepngPalette = 3, iepngGrayAlpha = 4, iepngRGBA = 6 };

struct TIEPNGHeader
{
    int Width = 0;
    int Height = 0;
    int BitDepth = 8;
    TIEPNGColorType ColorType = iepngRGB;
    bool Interlaced = false;
};

struct TIEPNGText
{
    QByteArray Key;
    QByteArray Text;
    bool International = false; // UTF-8 instead of Latin-1
};

// What a row may be made in. Each thread has its own.
struct TIEPNGRowMemory
{
    std::vector<uint8_t> Row, Alpha;
};

// A row as it is stored, from any thread. It stays valid until the next one is made in the same memory.
using TIEPNGRows = std::function<const uint8_t*(int y, TIEPNGRowMemory& memory)>;

class TIEGenericPngR
{
public:
    virtual ~TIEGenericPngR() = default;

    virtual bool Decomp_create(QIODevice& stream) = 0; // the stream outlives this object

    virtual void Decomp_readInfo() = 0; // everything before the pixels
    virtual TIEPNGHeader Decomp_getIHDR() = 0;
    virtual TRGB Decomp_getBackground(TRGB defaultValue) = 0;
    virtual int Decomp_getXPixelsPerMeter() = 0; // 0: not known
    virtual int Decomp_getYPixelsPerMeter() = 0;
    virtual int Decomp_getPalette(std::span<TRGB, 256> colors) = 0; // the number of entries
    virtual std::span<const uint8_t> Decomp_getTRNS() = 0; // alpha of the first palette entries
    virtual int Decomp_getTransparentGray() = 0; // the sample value that means transparent, or -1

    virtual void Decomp_inflate() = 0; // all pixels at once, where that is faster

    // Transformations, in the order in which the codec asks for them
    virtual void Decomp_setExpand() = 0; // palette and low depths to 8 bits
    virtual void Decomp_setStrip16() = 0;
    virtual void Decomp_setPacking() = 0;
    virtual void Decomp_setGrayToRGB() = 0;
    virtual void Decomp_setBGR() = 0;
    virtual void Decomp_setSwap() = 0; // 16-bit samples in this machine's order
    virtual void Decomp_setTRNStoAlpha() = 0;
    virtual int Decomp_setInterlaceHandling() = 0; // the number of passes
    virtual void Decomp_readUpdateInfo() = 0;
    virtual int Decomp_getChannels() = 0; // after the transformations

    virtual void Decomp_readRow(uint8_t* row) = 0; // in a later pass the row must still hold what the earlier ones gave
    virtual void Decomp_readEnd() = 0;
};

class TIEGenericPngW
{
public:
    virtual ~TIEGenericPngW() = default;

    virtual bool Comp_create(QIODevice& stream) = 0;

    virtual void setIHDR(const TIEPNGHeader& header) = 0; // first: the others depend on it
    virtual void setPalette(std::span<const TRGB> colors) = 0;
    virtual void setTRNS(std::span<const uint8_t> alpha) = 0;
    virtual void setPHYS(uint32_t xPixelsPerMeter, uint32_t yPixelsPerMeter) = 0;
    virtual void setFilter(int filters) = 0; // the library's flags
    virtual void setBackground(TRGB colorValue, uint8_t colorIndex) = 0;
    virtual void setCompressionLevel(int level) = 0;
    virtual void setText(std::span<const TIEPNGText> texts) = 0;
    virtual bool setICC(const QByteArray& profile) = 0; // false: it doesn't fit the colour type
    virtual void setExif(const QByteArray& block) = 0; // from the byte order mark on
    virtual void Comp_writeInfo() = 0;
    // And the end of the file. Where it was stopped, or the stream takes no more, the work is aborted.
    virtual void Comp_writePixels(const TIEPNGRows& rows, TProgressRec& progress) = 0;
};

std::unique_ptr<TIEGenericPngR> IECreateNativePngR();
std::unique_ptr<TIEGenericPngW> IECreateNativePngW();
