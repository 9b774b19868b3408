// One layer of an image: what all kinds of layers have in common, and the kind that holds pixels.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Blend.h"
#include "imaging/bitmap/ResampleFilter.h"

#include <QString>

#include <memory>
#include <vector>

// The ordinals are stored in files.
enum TIELayerKind : uint8_t { ielkImage, ielkShape, ielkLine, ielkPolyline, ielkText, ielkAngle };

struct TIELayerProperties
{
    QString Name;
    double PosX = 0; // of the top left corner on layer 0
    double PosY = 0;
    int ResizedWidth = 0; // of an image layer 0: as wide as its bitmap
    int ResizedHeight = 0;
    double Opacity = 1; // 0 to 1
    TIERenderOperation Operation = ielNormal;
    bool Visible = true;
    bool Locked = false;
    bool Cropped = true; // nothing of it shows outside of what lies below

    bool IsMask = false; // limits what is visible of the layer before it: 0 hides, 255 shows
    bool MaskEnabled = true;
    uint8_t MaskOutside = 0; // its value beyond its bitmap
};

class TIELayer : public TIELayerProperties
{
public:
    virtual ~TIELayer() = default;
    TIELayer(const TIELayer&) = delete;
    TIELayer& operator=(const TIELayer&) = delete;

    TIELayerKind Kind() const { return fKind; }
    uint64_t Id() const { return fId; } // no other layer of the process ever has it
    virtual TIEBitmap* Bitmap() { return nullptr; } // of kinds that hold pixels
    virtual int Width() const { return ResizedWidth; } // as it is shown
    virtual int Height() const { return ResizedHeight; }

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

    bool UseResampleFilter = false;
    TResampleFilter ResampleFilter = rfNone;

private:
    TIEBitmap fBitmap;
};

using TIELayerList = std::vector<std::unique_ptr<TIELayer>>; // the lowest one first

// Draws the visible layers over the bitmap's content, the mask of each applied.
void IEDrawLayers(const TIELayerList& layers, TIEBitmap& destination);
// A picture of this size with all that is visible. It has an alpha plane only where something shines through.
TIEBitmap IEMergeLayers(const TIELayerList& layers, int width, int height, TIEPixelFormat format = ie24RGB);
// As large as the lowest layer, in the format that all have or in ie24RGB.
TIEBitmap IEMergeLayers(const TIELayerList& layers);
// The layer's pixels in the size in which it is shown; `copy` is used where they have to be made.
const TIEBitmap& IELayerPixels(TIELayer& layer, TIEBitmap& copy);
