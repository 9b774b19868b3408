#pragma once

#include <stdexcept>

// Raised where someone's wish ends work in its midst: nothing has failed, so no message follows.
class TStopped : public std::runtime_error
{
public:
    TStopped()
        : std::runtime_error("It was stopped.")
    { }
};
