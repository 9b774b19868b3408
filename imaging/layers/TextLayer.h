// A text in a shape. Border and fill are those of the shape.
#pragma once

#include "imaging/drawing/Canvas.h"
#include "imaging/layers/Layer.h"

struct TIETextLayerContent
{
    QString Text;
    TFont Font;
    QString RichText; // only kept: Text is what is drawn
    bool EnableFormatting = false;
    TIEShape BorderShape = iesRectangle;
    double BorderRotate = 0; // the shape's own angle; the layer's turns the text
    TIEAlignment Alignment = iejLeft;
    TIELayout Layout = ielTop;
    bool WordWrap = true;
    TIETextOverflow TextOverflow = ietoTruncate;
    double HorzMargin = 0; // pixels
    double VertMargin = 0;
    double TextOffsetX = 0;
    double TextOffsetY = 0;
    bool AutoSize = false; // the layer follows the size of its text
    int MaxWidth = 0; // up to this, unless 0
    bool ReadOnly = false;
    bool operator==(const TIETextLayerContent&) const = default;
};

class TIETextLayer : public TIELayerWith<TIETextLayer, TIETextLayerContent>
{
public:
    TIETextLayer();

    QString ShownText() const; // the text, or what the ruler reads
    TIETextFrame Frame(double zoom = 1) const;
    TIETextFrame InnerFrame(double zoom = 1) const; // for the text alone: the border only takes its room
    QTransform BorderTransform(double zoom = 1) const;
    void SizeToText();

    void Update() override;
    void SetRotation(double degrees) override;
    QRectF ContentBounds(double zoom = 1) const override;
    double PreferredAspectRatio() const override;

protected:
    void DrawContent(TIECanvas& canvas, const TIELayerScene& scene) const override;

private:
    QSize SizeOfText(double width, double zoom = 1) const; // with its frame; a width of 0 is what it needs
};
