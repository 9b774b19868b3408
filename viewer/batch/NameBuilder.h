// New names of files from a mask. Works on any thread.
#pragma once

#include <QString>

#include <optional>

struct TNameMask
{
    QString Mask; // "#" is the counter, "\" and "/" lead into a folder
    std::optional<int> StartNumber = {}; // without one "#" stays
    int Digits = 1;
};

// With folder and extension. Empty where nothing but the tags would tell the file from others, and all of them are
// empty.
QString BuildNewFileName(const QString& path, qsizetype row, const TNameMask& mask);
