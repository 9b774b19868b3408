// Finding a page of a TIFF file means walking over all before it. Where the pages of one file are read one by one, and
// the file doesn't change meanwhile, this keeps their places.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

class QIODevice;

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

// While this lives, whoever reads directories from the stream goes by these places.
class TIETIFFPlacesScope
{
public:
    explicit TIETIFFPlacesScope(
        QIODevice& stream, const std::shared_ptr<TIETIFFPlaces>& places = std::make_shared<TIETIFFPlaces>());
    ~TIETIFFPlacesScope();
    TIETIFFPlacesScope(const TIETIFFPlacesScope&) = delete;
    TIETIFFPlacesScope& operator=(const TIETIFFPlacesScope&) = delete;

    static std::shared_ptr<TIETIFFPlaces> PlacesOf(const QIODevice* stream); // or nullptr

private:
    QIODevice& fStream;
};
