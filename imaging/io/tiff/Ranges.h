// A set of places in a file, kept as ranges that neither overlap nor touch.
#pragma once

#include <algorithm>
#include <cstdint>
#include <map>

class TRanges
{
public:
    // Pairs of the first place and the one behind the last, in ascending order.
    auto begin() const { return fRanges.begin(); }
    auto end() const { return fRanges.end(); }

    void Add(uint64_t from, uint64_t to)
    {
        if (from >= to)
            return;
        for (auto range = FirstReaching(from); range != end() && range->first <= to; range = fRanges.erase(range)) {
            from = std::min(from, range->first);
            to = std::max(to, range->second);
        }
        fRanges[from] = to;
    }

    void Remove(uint64_t from, uint64_t to)
    {
        if (from >= to)
            return;
        Add(from, to);
        const auto [first, last] = *FirstReaching(from);
        fRanges.erase(first);
        Add(first, from);
        Add(to, last);
    }

    void Remove(const TRanges& others)
    {
        for (const auto& [from, to] : others)
            Remove(from, to);
    }

    bool Contains(uint64_t from, uint64_t to) const
    {
        const auto range = FirstReaching(from);
        return range != end() && range->first <= from && to <= range->second;
    }

    bool Overlaps(uint64_t from, uint64_t to) const
    {
        const auto range = FirstReaching(from + 1);
        return range != end() && range->first < to;
    }

private:
    using TMap = std::map<uint64_t, uint64_t>;

    // The first range that ends at the place or behind it.
    TMap::const_iterator FirstReaching(uint64_t place) const
    {
        const auto after = fRanges.upper_bound(place);
        return after != fRanges.begin() && std::prev(after)->second >= place ? std::prev(after) : after;
    }

    TMap fRanges;
};
