// Between the ink of printed paper and the screen, by colour profiles.
#pragma once

#include "imaging/bitmap/Pixels.h"

#include <memory>

class TIEColorTransform;

// The colours of a CMYK profile in sRGB, from a table that is several times faster than the colour engine.
class TIEPressToScreen
{
public:
    explicit TIEPressToScreen(const TIEColorTransform& transform); // from iecmsCMYK to iecmsRGB48
    void Convert(const TCMYK* input, TRGB* output, int count) const;

private:
    struct TNode // of 15 bits, so that products with a weight fit in 32 bits
    {
        uint16_t b, g, r, unused;
    };
    std::unique_ptr<TNode[]> fNodes;
};
