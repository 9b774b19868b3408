// The layer that holds pixels, or shows enlarged what lies below it.
#pragma once

#include "imaging/bitmap/ResampleFilter.h"
#include "imaging/layers/Layer.h"

enum TIEMagnifyStyle : uint8_t { iemRectangle, iemEllipse };
enum TIEMagnifySource : uint8_t { iemBackgroundLayer, iemCanvas };
enum TIEOriginLock : uint8_t { ieolNever, ieolAutoInactive, ieolAutoActive, ieolAlways };

struct TIELayerMagnification
{
    bool Enabled = false;
    double Rate = 2;
    TIEMagnifyStyle Style = iemRectangle;
    TIEMagnifySource Source = iemBackgroundLayer;
    TIEOriginLock OriginLock = ieolAutoInactive; // from ieolAutoActive on it shows the origin, wherever it lies itself
    int OriginX = 0;
    int OriginY = 0;
    bool operator==(const TIELayerMagnification&) const = default;
};

struct TIEImageLayerContent
{
    TIELayerMagnification Magnify;
    bool UseResampleFilter = false;
    TResampleFilter ResampleFilter = rfNone;
    bool operator==(const TIEImageLayerContent&) const = default;
};

class TIEImageLayer : public TIELayerWith<TIEImageLayer, TIEImageLayerContent>
{
public:
    explicit TIEImageLayer(TIEBitmap bitmap = {});

    using TIELayer::Bitmap;
    TIEBitmap* Bitmap() override { return &fBitmap; }
    std::unique_ptr<TIELayer> Clone(bool withPixels = true) const override;
    void TakeOver(TIEImageLayer& other); // all but the Guid; the other loses its pixels

    QRectF Rect() const override; // on whole pixels
    double PreferredAspectRatio() const override;
    QTransform BitmapTransform() const; // from its bitmap to the page
    bool IsUpright() const; // and undecorated: its look is its bitmap, maybe in another size
    bool IsPlain() const; // upright and pixel for pixel

protected:
    void DrawContent(TIECanvas& canvas, const TIELayerScene& scene) const override;

private:
    void DrawPixels(QPainter& painter) const;
    void DrawMagnified(QPainter& painter, TIELayerSpan below) const;

    TIEBitmap fBitmap;
};

inline const TIEImageLayer* IEAsImageLayer(const TIELayer& layer)
{
    return dynamic_cast<const TIEImageLayer*>(&layer);
}
