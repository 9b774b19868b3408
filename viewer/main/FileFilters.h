// The kinds of files that the lists can be limited to. A setting keeps the entry's number.
#pragma once

struct TFileFilterEntry
{
    const char* Caption;
    const char* Patterns;
};

constexpr int FileFilterCount = 29;
extern const TFileFilterEntry FileFilterEntries[FileFilterCount];

enum { ffCustom, ffAllImages };
constexpr int FiltersBesideMore = 3; // the rest stands in a submenu
constexpr char DefaultCustomFilter[] = "*.JPG|*.PNG";
