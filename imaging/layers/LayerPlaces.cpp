#include "imaging/layers/LayerPlaces.h"

#include "imaging/layers/AngleLayer.h"
#include "imaging/layers/ImageLayer.h"
#include "imaging/layers/LineLayer.h"
#include "imaging/layers/TextLayer.h"

#include <cmath>

namespace {

constexpr double Unnoticeable = 1e-6;

// What is there doesn't vanish. It is never rounded up: a text that is a little too large loses its last line.
void Scale(std::initializer_list<int*> lengths, double factor)
{
    for (int* length : lengths)
        if (*length != 0)
            *length =
                std::abs(*length * factor) < 1 ? (*length > 0 ? 1 : -1) : int(*length * factor * (1 + Unnoticeable));
}

void Scale(std::initializer_list<double*> lengths, double factor)
{
    for (double* length : lengths)
        *length *= factor;
}

void ScaleStyle(TIELayer& layer, double factor)
{
    Scale({ &layer.BorderWidth, &layer.AlphaEdgeFeathering, &layer.TextStyling.BorderWidth }, factor);
    for (TIEVSoftShadow* shadow : { &layer.SoftShadow, &layer.InnerGlow })
        Scale({ &shadow->Radius, &shadow->OffsetX, &shadow->OffsetY }, factor);
    if (auto* text = dynamic_cast<TIETextLayer*>(&layer)) {
        Scale({ &text->Font.Height, &text->MaxWidth }, factor);
        Scale({ &text->HorzMargin, &text->VertMargin, &text->TextOffsetX, &text->TextOffsetY }, factor);
    } else if (auto* line = dynamic_cast<TIELineLayer*>(&layer)) {
        Scale({ &line->Font.Height, &line->LineWidth, &line->ShapeSize }, factor);
        Scale({ &line->LabelHorzMargin, &line->LabelVertMargin }, factor);
    } else if (auto* angle = dynamic_cast<TIEAngleLayer*>(&layer)) {
        Scale({ &angle->Font.Height }, factor);
    }
}

} // namespace

void IEFollowPicture(TIELayer& layer, const QTransform& moved)
{
    const QRectF rect = layer.Rect();
    const auto pivotOf = [&layer](QSizeF size) {
        return QPointF(size.width() * layer.RotateCenterX, size.height() * layer.RotateCenterY);
    };
    const QPointF pivot = moved.map(rect.topLeft() + pivotOf(rect.size()));
    const QTransform own = layer.Transform();
    const QLineF across = own.map(QLineF(0, 0, 1, 0)), down = own.map(QLineF(0, 0, 0, 1));
    const QLineF newAcross = moved.map(across), newDown = moved.map(down);
    double turn = across.angleTo(newAcross);
    if (moved.determinant() < 0) {
        const bool wasUpsideDown = layer.Flip == fdVertical;
        double& center = wasUpsideDown ? layer.RotateCenterY : layer.RotateCenterX;
        center = 1 - center;
        turn += wasUpsideDown ? 0 : 180;
        layer.Flip = layer.Flip == fdNone ? fdHorizontal : fdNone;
    }
    const QSizeF size(rect.width() * newAcross.length(), rect.height() * newDown.length());
    if (turn = std::remainder(turn, 360); std::abs(turn) > Unnoticeable)
        layer.SetRotation(std::remainder(layer.Rotate + turn, 360));
    const QPointF corner = pivot - pivotOf(size);
    const bool onWholePixels = layer.Rotate == 0 && dynamic_cast<TIEImageLayer*>(&layer);
    layer.SetRect({ onWholePixels ? QPointF(corner.toPoint()) : corner, size });
    if (const double factor = std::sqrt(std::abs(moved.determinant())); std::abs(factor - 1) > Unnoticeable)
        ScaleStyle(layer, factor);
}
