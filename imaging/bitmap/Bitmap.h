// The container of one image: pixels, palette and alpha plane.
#pragma once

#include "imaging/bitmap/PictureChange.h"
#include "imaging/bitmap/PixelStore.h"
#include "imaging/bitmap/Pixels.h"

#include <QImage>

#include <array>
#include <functional>
#include <memory>
#include <span>

class QIODevice;
class TIEChainLink;
class TIEICC;
class TIEImageEffectsList;
class TIEMask;
class TIOParams;
struct TIEBitmapOwner;
enum TIERenderOperation : uint8_t;

enum TIEAlphaLocation : uint8_t {
    iaAlphaChannel, // a separate 8-bit plane, when there is one
    iaRGBA // the fourth byte of ie32RGB
};
enum TIEDitherMethod : uint8_t { ieOrdered, ieThreshold, ieDithering };
enum TIEHAlign : uint8_t { iehLeft, iehCenter, iehRight };
enum TIEVAlign : uint8_t { ievTop, ievCenter, ievBottom };

class TIEBitmap
{
public:
    TIEBitmap() = default;
    TIEBitmap(int width, int height, TIEPixelFormat format = ie24RGB);
    explicit TIEBitmap(const QImage& image);
    TIEBitmap(const TIEBitmap& source);
    TIEBitmap(TIEBitmap&& source) noexcept;
    TIEBitmap& operator=(const TIEBitmap& source);
    TIEBitmap& operator=(TIEBitmap&& source) noexcept;
    ~TIEBitmap();

    // ---- Size and format

    // New pixels are 0, or `fill` where it is given; the same size and format keeps the content. An alpha value gives
    // the image an alpha plane of that value, NoAlpha leaves it without. False, and the bitmap empty, when the size is
    // impossible or the memory can't be had.
    static constexpr TColor NoFill = -1;
    static constexpr int NoAlpha = -1;
    [[nodiscard]] bool Allocate(
        int width, int height, TIEPixelFormat format = ie24RGB, TColor fill = NoFill, int alpha = NoAlpha);
    void FreeImage();

    int Width() const { return fWidth; }
    int Height() const { return fHeight; }
    TIEPixelFormat PixelFormat() const { return fFormat; }
    bool SetWidth(int width); // keeps the pixels that remain
    bool SetHeight(int height);
    bool SetPixelFormat(TIEPixelFormat format); // converts the image
    int BitCount() const { return IEBitsPerPixel(fFormat); }
    int ChannelCount() const { return IEChannelCount(fFormat); }
    bool IsEmpty() const { return fWidth == 0 || fHeight == 0; }

    // True when the image ends up in an accepted format; with `convert` it is converted to the nearest one.
    bool CheckFormat(TIEPixelFormats allowed, bool convert);
    // As above without converting; for a worker that can't go on. May raise "Pixel format not supported for operation".
    bool CheckFormat_Exception(TIEPixelFormats allowed, int procedureId = 0, bool force = false) const;

    // ---- Rows. Row 0 is the top row; every row starts on a 4-byte border, `RowLen` bytes after the one before.
    size_t RowLen() const { return fRowLen; }
    template <typename Pixel = uint8_t> Pixel* Scanline(int row)
    {
        return reinterpret_cast<Pixel*>(fBits + size_t(row) * fRowLen);
    }
    template <typename Pixel = uint8_t> const Pixel* Scanline(int row) const
    {
        return reinterpret_cast<const Pixel*>(fBits + size_t(row) * fRowLen);
    }

    TRGB GetPixels(int x, int y) const; // any pixel, whatever the format
    void CopyColorRow(int row, TRGB* destination) const; // many pixels: a whole row at once
    void SetPixels(int x, int y, TRGB color);

    // ---- Palette of ie8p
    std::span<const TRGB> Palette() const { return { fPalette.data(), size_t(256) }; }
    std::span<TRGB> Palette() { return { fPalette.data(), size_t(256) }; }
    int PaletteUsed() const { return fPaletteUsed; }
    void SetPaletteUsed(int count) { fPaletteUsed = std::clamp(count, 0, 256); }
    void SetPalette(std::span<const TRGB> colors); // and its used count
    void CopyPaletteTo(TIEBitmap& destination) const;

    // The levels of ie16g and ie32f that are shown as black and as white; both 0: the format's own range.
    double BlackValue = 0;
    double WhiteValue = 0;

    // ---- Alpha: 0 transparent, 255 opaque; absent means opaque
    bool HasAlphaChannel(bool checkValues = false) const; // with checkValues: and not everything is opaque
    TIEBitmap& AlphaChannel(); // made opaque on first use (of ie32RGB: from the pixels)
    TIEBitmap* AlphaChannelOpt() { return fAlpha.get(); }
    const TIEBitmap* AlphaChannelOpt() const { return fAlpha.get(); }
    void RemoveAlphaChannel(bool merge = false, TColor background = clWhite);
    TIEAlphaLocation AlphaLocation() const { return fFormat == ie32RGB ? iaRGBA : iaAlphaChannel; }
    void SynchronizeRGBA(bool fromPixels); // ie32RGB: brings plane and pixels together
    // One row of alpha values wherever they live; 255 where there are none.
    void CopyAlphaRow(int row, uint8_t* destination) const;
    void SetAlphaRow(int row, const uint8_t* source);

    // Of an alpha plane: every value is known to be 255.
    bool Full() const { return fFull; }
    void SetFull(bool full) { fFull = full; }
    void SyncFull(); // finds out

    // ---- Copying
    void Assign(const TIEBitmap& source) { *this = source; }
    void AssignEx(const TIEBitmap& source); // the image only; location, params and notices stay this bitmap's own
    void SwitchTo(TIEBitmap& other) noexcept; // exchanges the images
    bool CopyAndConvertFormat(const TIEBitmap& source); // takes the image, keeps this bitmap's format
    // Pixels of another format are converted. Clips to both bitmaps.
    void CopyRectTo(TIEBitmap& destination, int sourceX, int sourceY, int destX, int destY, int width, int height,
        bool copyAlpha = true) const;

    // ---- Canvas (corners are inclusive)
    void Fill(TColor color, int alpha = NoAlpha);
    void FillRect(int x1, int y1, int x2, int y2, TColor color);
    void AlphaFillRect(int x1, int y1, int x2, int y2, int alpha);
    // In one of 16 directions: 0 from left to right, then in sixteenths of a turn, counter-clockwise.
    void GradientFillRect(int x1, int y1, int x2, int y2, TColor from, TColor to, int direction);
    bool Crop(int x1, int y1, int x2, int y2, TColor fillOutside = clBlack);
    bool Resize(int width, int height, TColor background, int fillAlpha = 255, TIEHAlign horizontal = iehLeft,
        TIEVAlign vertical = ievTop);
    bool Resize(int addLeft, int addTop, int addRight, int addBottom, TColor background, int fillAlpha = 255);
    // Draws `source` at (x, y) with its alpha; `transparency` 255 is opaque.
    void MergeWithAlpha(const TIEBitmap& source, int x, int y, int transparency, TIERenderOperation operation);
    // Cuts off the border of one colour (transparent where there is alpha). Answers the rectangle that stayed.
    QRect AutoCrop(int tolerance = 0, bool apply = true);

    // ---- Questions about the content
    bool IsBlank() const; // one colour only
    bool IsGrayScale() const; // every pixel has equal channels

    // ---- The window system's images. The bytes are shared, not copied, where the format allows it: the result lives
    // as long as this bitmap is neither changed nor freed.
    QImage ToQImage() const; // with alpha; a copy where a conversion is needed
    QImage PixelsAsQImage() const; // without alpha, never a copy; null for formats Qt doesn't know
    void FromQImage(const QImage& image);
    void EncapsulateQImage(QImage* image); // works on the image's own pixels from now on; nullptr ends it

    // ---- Storage
    TIELocation Location() const;
    void SetLocation(TIELocation location); // where the next allocation goes; moves the present image there
    int64_t MinFileSize() const; // bytes from which on a bitmap in memory goes to a file; the global setting unless set
    void SetMinFileSize(int64_t bytes) { fMinFileSize = bytes; }

    // ---- The raw form: the whole image with palette, alpha plane and levels. Layered files hold it too.
    qint64 CalcRawSize() const;
    bool SaveRaw(QIODevice& stream) const;
    bool LoadRaw(QIODevice& stream); // false, and the image as it was, when the stream holds something else
    void SaveState(); // one state; the next one replaces it
    void RestoreState();

    // ---- What belongs to the image besides its pixels
    TIEDitherMethod DitherMethod = ieOrdered; // how colours become 1 bit
    std::shared_ptr<TIEICC> ColorProfile; // in which its numbers stand for colours; none: sRGB
    TIEPictureChange Change; // since it was read
    void TakeMeaningOf(const TIEBitmap& source); // both, for pixels that came from there
    std::shared_ptr<TIOParams> Params; // a record of its own, which the I/O hub then uses
    bool Modified = false;
    std::function<void()> OnChange;
    // Marks the image modified, its pixels as others than were read, and tells the owner. Who knows better what became
    // of them sets Change afterwards.
    void Changed(QRect part = {}); // none: any
    std::weak_ptr<TIEBitmapOwner> Owner;

    // ---- Effects that the image shows without losing what it was: imaging/processing/effects/EffectsChain.cpp. They
    // are neither copied nor moved with it.
    TIEImageEffectsList& EffectsChain(); // made on first use
    bool EffectsChain_Enabled() const;
    void SetEffectsChain_Enabled(bool enabled);
    bool UpdateEffectsChain(); // true: the image is another one now
    void ResetEffectsChain(bool discard);

private:
    uint8_t PaletteIndexFor(TRGB color); // its own entry, a new one while there is room, else the nearest
    bool AllocateStore(int width, int height, TIEPixelFormat format);
    void CopyImageFrom(const TIEBitmap& source);

    TIEPixelStore fStore;
    uint8_t* fBits = nullptr; // the first row, in the store or in the encapsulated image
    size_t fRowLen = 0;
    int fWidth = 0;
    int fHeight = 0;
    TIEPixelFormat fFormat = ie24RGB;
    TIELocation fLocation = ieFile; // a file from MinFileSize on; ieMemory: never
    bool fFull = false;
    int fPaletteUsed = 0;
    int64_t fMinFileSize = -1;
    std::array<TRGB, 256> fPalette = {};
    std::unique_ptr<TIEBitmap> fAlpha;
    std::unique_ptr<TIEBitmap> fSavedState;
    std::shared_ptr<TIEChainLink> fEffectsChain;
    QImage* fImage = nullptr;
};
