// Cropping among layers: what was cut away isn't to stay in any of them, and what is left stays in its place.
#pragma once

#include <QRect>
#include <QString>

#include <functional>

class TZidarUdView;

// `crop` leaves `box` of the background, which may reach beyond it; the layers over it follow.
void CropWithLayers(TZidarUdView& view, const QString& caption, const QRect& box, const std::function<void()>& crop);
// `crop` leaves `box` of the view's bitmap, which may be that of a layer.
void CropAmongLayers(TZidarUdView& view, const QRect& box, const std::function<void()>& crop);
