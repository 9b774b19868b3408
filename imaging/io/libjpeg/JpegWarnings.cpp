#include "imaging/io/libjpeg/JpegWarnings.h"

#include <jconfig.h>
#include <jerror.h>

bool IEJpegPixelsAreMissing(int warningCode)
{
    return warningCode == JWRN_HIT_MARKER || warningCode == JWRN_MUST_RESYNC;
}
