#include "imaging/bitmap/Pixels.h"

const char* IEPixelFormatName(TIEPixelFormat format)
{
    static const char* const Names[IEPixelFormatCount] = { "ieNull", "ie1g", "ie8p", "ie8g", "ie16g", "ie24RGB",
        "ie32f", "ieCMYK", "ie48RGB", "ieCIELab", "ie32RGB" };
    return format < IEPixelFormatCount ? Names[format] : "?";
}
