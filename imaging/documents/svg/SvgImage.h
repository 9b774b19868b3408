// Image elements: SVG 1.1, section 5.7, with data addresses after RFC 2397.
#pragma once

#include "imaging/documents/svg/SvgElements.h"

struct TIESVGImage
{
    TIEBitmap Picture;
    QRectF Box; // that of the element
    QRectF Place; // of the picture: inside the box, or covering it
    double Opacity = 1; // its own fill-opacity; an inherited one is for shapes
};

// Nothing when the picture can't be read. One that isn't embedded is opened only with AllowWebDownload.
std::optional<TIESVGImage> IESVGReadImage(const TIESVGElement& element);
