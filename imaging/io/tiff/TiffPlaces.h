// Finding a page of a TIFF file means walking over all before it: a note of where they are.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

class TIETIFFPlaces
{
public:
    using TPlaces = std::vector<uint64_t>; // of the directories of a chain

    // Those of the chain that begins at `first` behind `base`; `find` walks over it the first time. From any thread.
    std::shared_ptr<const TPlaces> Get(int64_t base, uint64_t first, const std::function<TPlaces()>& find);

private:
    std::mutex fMutex;
    std::optional<std::pair<int64_t, uint64_t>> fStart;
    std::shared_ptr<const TPlaces> fPlaces;
};
