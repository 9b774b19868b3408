// One layer of an image: what all kinds of layers have in common, and the kind that holds pixels.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Blend.h"
#include "imaging/bitmap/GlobalSettings.h"

#include <QString>

#include <memory>
#include <vector>

// The ordinals are stored in files.
enum TIELayerKind : uint8_t { ielkImage, ielkShape, ielkLine, ielkPolyline, ielkText, ielkAngle };

class TIELayer
{
public:
    virtual ~TIELayer() = default;
    TIELayer(const TIELayer&) = delete;
    TIELayer& operator=(const TIELayer&) = delete;

    TIELayerKind Kind() const { return fKind; }
    uint64_t Id() const { return fId; } // no other layer of the process ever has it
    virtual TIEBitmap* Bitmap() { return nullptr; } // of kinds that hold pixels
    virtual int Width() const = 0; // as it is shown
    virtual int Height() const = 0;

    QString Name;
    double PosX = 0; // of the top left corner on layer 0
    double PosY = 0;
    double Opacity = 1; // 0 to 1
    TIERenderOperation Operation = ielNormal;
    bool Visible = true;
    bool Locked = false;
    bool Cropped = true; // nothing of it shows outside of what lies below
    // A mask limits what is visible of the layer before it: 0 hides, 255 shows.
    bool IsMask = false;

protected:
    explicit TIELayer(TIELayerKind kind);

private:
    TIELayerKind fKind;
    uint64_t fId;
};

class TIEImageLayer : public TIELayer
{
public:
    TIEImageLayer()
        : TIELayer(ielkImage)
    { }
    explicit TIEImageLayer(TIEBitmap bitmap)
        : TIELayer(ielkImage)
        , fBitmap(std::move(bitmap))
    { }

    TIEBitmap* Bitmap() override { return &fBitmap; }
    int Width() const override { return ResizedWidth > 0 ? ResizedWidth : fBitmap.Width(); }
    int Height() const override { return ResizedHeight > 0 ? ResizedHeight : fBitmap.Height(); }

    int ResizedWidth = 0; // 0: the bitmap's own
    int ResizedHeight = 0;
    bool UseResampleFilter = false;
    TResampleFilter ResampleFilter = rfNone;

    // Of a mask
    bool MaskEnabled = true;
    uint8_t MaskOutside = 0; // its value beyond the bitmap

private:
    TIEBitmap fBitmap;
};

using TIELayerList = std::vector<std::unique_ptr<TIELayer>>; // the lowest one first

// Draws the visible layers over the bitmap's content, the mask of each applied.
void IEDrawLayers(const TIELayerList& layers, TIEBitmap& destination);
// The layer's pixels in the size in which it is shown; `copy` is used where they have to be made.
const TIEBitmap& IELayerPixels(TIELayer& layer, TIEBitmap& copy);
