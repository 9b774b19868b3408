#pragma once

#include <stdexcept>
#include <string>

// The image library's error: raised for caller errors and missing prerequisites, never for bad content.
class EIEException : public std::runtime_error
{
public:
    explicit EIEException(const std::string& text)
        : std::runtime_error(text)
    { }
};
