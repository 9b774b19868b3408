// An element as texts that can be read without its document.
#pragma once

#include "imaging/documents/svg/SvgElements.h"

struct TIESVGTag
{
    TIESVGTagType TagType = iestOther;
    QString Content; // the element without its title and description; of svg the start tag
    QString InheritedStyles; // as attributes
    QString ActiveTransforms; // act after its own
    QString Link;
    QString Title; // or its description; of a comment the text
    double ForceWidth = 0, ForceHeight = 0; // by a use element
};

TIESVGTag IESVGTagOf(const TIESVGElement& element, const TIESVGSurroundings& around);
