// Changes TIFF structured data where it stands. Only changed directories and new values are written: in their old
// place, in room that is free, or at the end. Every other byte keeps its value and its place, and what is given up is
// wiped.
#pragma once

#include "imaging/io/tiff/TiffPage.h"

#include <optional>
#include <span>

struct TTIFFPatch
{
    std::vector<std::pair<uint64_t, QByteArray>> Pieces; // bytes for places; a later piece covers an earlier one
    uint64_t Size = 0; // behind it nothing is needed any more

    QByteArray AppliedTo(QByteArray block) const;
};

// `before` is the file's whole chain of directories, the empty ones too, and `after` what it has to become. Nothing
// when the result would be larger than `largestSize`, or when a link that has to change lies within other data.
std::optional<TTIFFPatch> IEPatchTIFF(const TTIFFSource& file, std::span<const TTIFFDirectory> before,
    std::span<const TTIFFDirectory> after, uint64_t largestSize);
