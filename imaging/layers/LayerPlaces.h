// Layers that keep their places on a picture while it is turned, mirrored, scaled or moved.
#pragma once

class QTransform;
class TIELayer;

// `moved` says where the picture's points are now. What a layer's style measures in pixels follows its size.
void IEFollowPicture(TIELayer& layer, const QTransform& moved);
