// What all kinds of layers have in common. Places are in pixels of the page, whose corner is that of layer 0. The
// ordinals of the enumerations are stored in files.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Blend.h"
#include "imaging/drawing/Styles.h"
#include "imaging/processing/geometry/Flip.h"

#include <QUuid>

#include <memory>
#include <span>
#include <vector>

class QPainter;
class TIECanvas;
class TIELayer;

using TIELayerList = std::vector<std::unique_ptr<TIELayer>>; // the lowest one first
using TIELayerSpan = std::span<const std::unique_ptr<TIELayer>>;

enum TIELayerKind : uint8_t { ielkImage, ielkShape, ielkLine, ielkPolyline, ielkText, ielkAngle };

enum TIERulerMode : uint8_t {
    iermNone,
    iermLabel // a line shows its length in place of its label, a text layer its size
};
enum TIEUnits : uint8_t {
    ieuPixels,
    ieuInches,
    ieuKilometers,
    ieuMeters,
    ieuCentimeters,
    ieuMillimeters,
    ieuMicrons,
    ieuNanometers,
    ieuFeet,
    ieuYards,
    ieuMiles
};

// What keeps its size on the screen when the view zooms.
enum TIEScaleLock : uint8_t { ieslBorder = 1, ieslFont = 2, ieslSize = 4 };

// What becomes of a text that is too large for its box.
enum TIETextOverflow : uint8_t { ietoTruncate, ietoShrink, ietoOverflow };

struct TIEVSoftShadow
{
    bool Enabled = false;
    double Radius = 3; // of the Gaussian blur
    double OffsetX = 3;
    double OffsetY = 3;
    int Intensity = 100; // percent
    TRGB ShadowColor = {};
    bool operator==(const TIEVSoftShadow&) const = default;
};

struct TIELayerProperties
{
    // ---- Place
    double PosX = 0; // of the top left corner before it is turned
    double PosY = 0;
    double ResizedWidth = 0; // of an image layer 0: as wide as its bitmap
    double ResizedHeight = 0;
    double Rotate = 0; // degrees, counter-clockwise
    double RotateCenterX = 0.5; // in fractions of its size
    double RotateCenterY = 0.5;
    TFlipDir Flip = fdNone;
    bool Cropped = true; // nothing of it shows outside of layer 0

    // ---- How it lies on the others
    bool Visible = true;
    double Opacity = 1; // 0 to 1
    int Transparency = 255; // a second factor of the same kind, 0 to 255
    TIERenderOperation Operation = ielNormal;

    // A mask limits what is visible of the layer before it: by its gray levels, or by its cover if it has no bitmap.
    bool IsMask = false;
    bool MaskInverted = false;
    bool MaskEnabled = true;
    uint8_t MaskOutside = 0; // its value beyond its bitmap

    // ---- Style; clNone is none
    TColor BorderColor = clNone;
    int BorderWidth = 0;
    TColor FillColor = clNone;
    TColor FillColor2 = clNone;
    TIEGDIPlusGradient FillGradient = gpgNone;
    double FillOpacity = 1;
    bool AntiAlias = true;
    int AlphaEdgeFeathering = 0; // pixels over which its edge fades
    TIEVSoftShadow SoftShadow;
    TIEVSoftShadow InnerGlow = { .OffsetX = 0, .OffsetY = 0, .ShadowColor = { 255, 255, 255 } };
    TIECanvasTextStyling TextStyling;
    TIERulerMode RulerMode = iermNone;
    TIEUnits RulerUnits = ieuPixels;
    int RulerDpi = 96; // the view's, not stored
    uint8_t ScaleLocking = 0; // a set of TIEScaleLock

    // ---- For those who edit it
    bool Selected = false;
    bool Selectable = true;
    bool Locked = false;
    bool VisibleBox = true;
    bool DrawOuter = false;
    bool AspectRatioLocked = false;
    double OriginalAspectRatio = 0; // width by height; 0: not known
    int GroupIndex = 0; // layers with the same one, other than 0, are selected together

    // ---- Only kept
    QString Name, Hint, URL;
    int Tag = 0;
    QByteArray UserData;
    QRect ClientAreaBox;
    double ModifiedDate = 0; // days since 30 December 1899

    bool operator==(const TIELayerProperties&) const = default;
};

// What a layer's look depends on besides itself.
struct TIELayerScene
{
    double Zoom = 1; // for the scale locks; 1 wherever the result is kept
    QPointF Shift = {}; // it is drawn by so much beside its place
    TIELayerSpan Below = {}; // for a magnifier
};

class TIELayer : public TIELayerProperties
{
public:
    static std::unique_ptr<TIELayer> Make(TIELayerKind kind);
    virtual ~TIELayer() = default;
    TIELayer& operator=(const TIELayer&) = delete;

    TIELayerKind Kind() const { return fKind; }
    QUuid Guid = QUuid::createUuid(); // stays through undo and files; no two layers of a view have the same
    uint64_t Id() const; // the same in short, never 0

    virtual std::unique_ptr<TIELayer> Clone(bool withPixels = true) const = 0; // with the same Guid
    virtual bool HasSameContent(const TIELayer& other) const = 0; // the properties of its kind; pixels don't count
    virtual TIEBitmap* Bitmap() { return nullptr; } // of the kind that holds pixels
    const TIEBitmap* Bitmap() const { return const_cast<TIELayer*>(this)->Bitmap(); }

    // ---- Geometry
    virtual QRectF Rect() const { return { PosX, PosY, ResizedWidth, ResizedHeight }; } // before it is turned
    void SetRect(const QRectF& rect);
    int Width() const;
    int Height() const;
    QTransform Transform(double zoom = 1) const; // flips and turns Rect() on the page
    QRectF Bounds(double zoom = 1) const; // of all it draws, with its shadow
    virtual QRectF ContentBounds(double zoom = 1) const; // without the shadow
    virtual void SetRotation(double degrees) { Rotate = degrees; } // of all its parts
    virtual double PreferredAspectRatio() const { return OriginalAspectRatio; }
    void RestoreAspectRatio(); // shrinks one side, about its middle
    virtual void Update() { } // brings up to date what follows from other properties

    // ---- Drawing, at the painter's scale. Effects, mask, opacity and operation are left to LayerRendering.h.
    void Draw(QPainter& painter, const TIELayerScene& scene = {}) const;
    double TotalOpacity() const { return Opacity * Transparency / 255; }
    virtual TIEPen BorderPen(double zoom = 1) const;
    TIEBrush FillBrush() const;
    QString RulerText(double pixels) const; // "2.54 cm"

protected:
    explicit TIELayer(TIELayerKind kind)
        : fKind(kind)
    { }
    TIELayer(const TIELayer&) = default;

    // The canvas comes with the border's pen, the fill's brush and Transform().
    virtual void DrawContent(TIECanvas& canvas, const TIELayerScene& scene) const = 0;
    double ShownWidth(double lineWidth, double zoom) const;
    TFont ShownFont(TFont font, double zoom) const;

private:
    TIELayerKind fKind;
};

// A kind whose content is all in one comparable record.
template <typename Self, typename Content> class TIELayerWith : public TIELayer, public Content
{
public:
    std::unique_ptr<TIELayer> Clone(bool = true) const override
    {
        return std::make_unique<Self>(static_cast<const Self&>(*this));
    }
    bool HasSameContent(const TIELayer& other) const override
    {
        const auto* same = dynamic_cast<const Self*>(&other);
        return same && static_cast<const Content&>(*same) == static_cast<const Content&>(*this);
    }

protected:
    using TIELayer::TIELayer;
};
