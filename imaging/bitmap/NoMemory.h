#pragma once

#include "imaging/bitmap/Exception.h"

// Raised where memory for an image is needed that can't be had; the image then stays as it was.
class EIENoMemory : public EIEException
{
public:
    EIENoMemory()
        : EIEException("Not enough memory for the image")
    { }
};
