#pragma once

#include <optional>
#include <vector>

// Entries of an archive: one index, -1 for all, or a list.
struct TIEEntryChoice
{
    TIEEntryChoice(int index)
        : Indexes(index < 0 ? std::nullopt : std::optional(std::vector { index }))
    { }
    TIEEntryChoice(std::vector<int> indexes)
        : Indexes(std::move(indexes))
    { }
    TIEEntryChoice(bool) = delete;

    std::optional<std::vector<int>> Indexes; // none: all
};
