#include "imaging/io/tiff/TiffPlaces.h"

std::shared_ptr<const TIETIFFPlaces::TPlaces> TIETIFFPlaces::Get(
    int64_t base, uint64_t first, const std::function<TPlaces()>& find)
{
    const std::lock_guard lock(fMutex);
    if (const std::pair start(base, first); fStart != start) {
        fPlaces = std::make_shared<const TPlaces>(find());
        fStart = start;
    }
    return fPlaces;
}
