#pragma once

#include "imaging/io/registry/ParamTypes.h"

#include <span>

struct TIEBuiltInFormat
{
    int FileType;
    const char* FullName;
};

// In the order in which lookups meet them.
std::span<const TIEBuiltInFormat> IEBuiltInFormats();
