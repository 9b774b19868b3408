#include "imaging/io/tiff/TiffPlaces.h"

#include <QIODevice>
#include <QVariant>

namespace {

constexpr char Property[] = "TiffPlaces";

} // namespace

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

TIETIFFPlacesScope::TIETIFFPlacesScope(QIODevice& stream, const std::shared_ptr<TIETIFFPlaces>& places)
    : fStream(stream)
{
    fStream.setProperty(Property, QVariant::fromValue(places));
}

TIETIFFPlacesScope::~TIETIFFPlacesScope()
{
    fStream.setProperty(Property, {});
}

std::shared_ptr<TIETIFFPlaces> TIETIFFPlacesScope::PlacesOf(const QIODevice* stream)
{
    return stream ? stream->property(Property).value<std::shared_ptr<TIETIFFPlaces>>() : nullptr;
}
