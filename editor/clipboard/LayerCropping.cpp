#include "editor/clipboard/LayerCropping.h"

#include "controls/imageview/ImageView.h"
#include "imaging/layers/ImageLayer.h"
#include "imaging/processing/engine/Proc.h"

#include <cmath>

namespace {

QRect PixelsOf(TIEImageLayer& layer)
{
    return { 0, 0, layer.Bitmap()->Width(), layer.Bitmap()->Height() };
}

// Where the layer lies when only `box` of its pixels is left, so that they stay in their place.
QRectF PlaceOfPart(TIEImageLayer& layer, const QRect& box)
{
    const QRect all = PixelsOf(layer);
    const QSizeF size(
        box.width() * layer.Rect().width() / all.width(), box.height() * layer.Rect().height() / all.height());
    const QPoint corner = (layer.BitmapTransform().map(QRectF(box).center()) - QRectF({}, size).center()).toPoint();
    return { corner, size == box.size() ? QSizeF(0, 0) : size };
}

// How far inwards a layer's edge shows.
int EdgeOf(const TIELayer& layer)
{
    constexpr double BlurInRadii = 3;
    double edge = layer.BorderWidth + layer.AlphaEdgeFeathering;
    for (const TIEVSoftShadow& blurred : { layer.SoftShadow, layer.InnerGlow })
        if (blurred.Enabled)
            edge += blurred.Radius * BlurInRadii + std::max(std::abs(blurred.OffsetX), std::abs(blurred.OffsetY));
    return int(std::ceil(edge));
}

// Of its pixels those that are seen on `area` of the page. Of a layer beside it the first stays.
QRect PixelsOn(TIEImageLayer& layer, const QRect& area)
{
    const int edge = EdgeOf(layer);
    const QRectF seen = area.adjusted(-edge, -edge, edge, edge);
    const QRect on = layer.BitmapTransform().inverted().mapRect(seen).toAlignedRect() & PixelsOf(layer);
    return on.isEmpty() ? QRect(0, 0, 1, 1) : on;
}

} // namespace

void CropWithLayers(TZidarUdView& view, const QString& caption, const QRect& box, const std::function<void()>& crop)
{
    std::vector<int> concerned;
    for (int i = 1; i < view.LayersCount() && !box.contains({ {}, view.PageSize() }); ++i)
        if (auto* const layer = dynamic_cast<TIEImageLayer*>(&view.Layer(i));
            layer && !layer->Bitmap()->IsEmpty() && PixelsOn(*layer, box) != PixelsOf(*layer))
            concerned.push_back(i);
    if (concerned.empty())
        return crop();
    concerned.push_back(0);
    auto before = view.RememberLayers(concerned);
    concerned.pop_back();
    view.Proc().ChangeAtOnce(caption, ieopUnknown, std::move(before), [&] {
        crop();
        for (const int i : concerned) {
            auto& layer = dynamic_cast<TIEImageLayer&>(view.Layer(i));
            const QRect kept = PixelsOn(layer, QRect({}, view.PageSize()));
            const QRectF place = PlaceOfPart(layer, kept);
            if (layer.Bitmap()->Crop(kept.left(), kept.top(), kept.right(), kept.bottom()))
                layer.SetRect(place);
        }
    });
    view.LayersChanged();
}

void CropAmongLayers(TZidarUdView& view, const QRect& box, const std::function<void()>& crop)
{
    auto* const cropped = dynamic_cast<TIEImageLayer*>(&view.CurrentLayer());
    if (&view.CurrentBitmap() == &view.BackgroundBitmap() || !cropped) // the layers follow the picture
        return CropWithLayers(view, QObject::tr("Crop"), box, crop);
    const QRectF place = PlaceOfPart(*cropped, box);
    auto before = view.RememberLayers({ view.LayerIndexOf(cropped->Id()) });
    view.Proc().ChangeAtOnce(QObject::tr("Crop"), ieopUnknown, std::move(before), [&] {
        crop();
        cropped->SetRect(place);
    });
    view.LayersChanged();
}
