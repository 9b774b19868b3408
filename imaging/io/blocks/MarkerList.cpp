#include "imaging/io/blocks/MarkerList.h"

#include "platform/ByteReader.h"

#include <QIODevice>

#include <algorithm>

namespace {

constexpr uint8_t App1 = 0xE1;
constexpr uint8_t App2 = 0xE2;

bool IsExifMarker(uint8_t type, QByteArrayView data)
{
    return type == App1 && data.startsWith(QByteArrayView("Exif\0", 5));
}

// A profile split over several markers numbers its parts after the signature.
int ProfilePart(uint8_t type, const QByteArray& data)
{
    constexpr QByteArrayView Signature("ICC_PROFILE\0", 12);
    return type == App2 && data.size() > 13 && data.startsWith(Signature) ? uint8_t(data[12]) : 0;
}

} // namespace

int TIEMarkerList::IndexOf(uint8_t marker) const
{
    const auto found = std::ranges::find(fMarkers, marker, &TMarker::Type);
    return found == fMarkers.end() ? -1 : int(found - fMarkers.begin());
}

int TIEMarkerList::AddMarker(uint8_t marker, const QByteArray& data)
{
    return InsertMarker(Count(), marker, data) ? Count() - 1 : -1;
}

bool TIEMarkerList::InsertMarker(int idx, uint8_t marker, const QByteArray& data)
{
    if (data.size() > MaxLength)
        return false;
    fMarkers.insert(fMarkers.begin() + idx, { marker, data });
    return true;
}

bool TIEMarkerList::SetMarker(int idx, uint8_t marker, const QByteArray& data)
{
    if (data.size() > MaxLength)
        return false;
    fMarkers[size_t(idx)] = { marker, data };
    return true;
}

void TIEMarkerList::DeleteMarkers(const TTest& isGone)
{
    std::erase_if(fMarkers, [&](const TMarker& marker) { return isGone(marker.Type, marker.Data); });
}

void TIEMarkerList::DeleteMarkerInstances(uint8_t markerType)
{
    std::erase_if(fMarkers, [=](const TMarker& marker) { return marker.Type == markerType; });
}

void TIEMarkerList::ClearExcept(std::span<const uint8_t> types)
{
    std::erase_if(
        fMarkers, [=](const TMarker& marker) { return std::ranges::find(types, marker.Type) == types.end(); });
}

void TIEMarkerList::Sort()
{
    const auto rank = [](const TMarker& marker) {
        return std::tuple(marker.Type, !IsExifMarker(marker.Type, marker.Data), ProfilePart(marker.Type, marker.Data));
    };
    std::ranges::stable_sort(fMarkers, {}, rank);
}

bool TIEMarkerList::SaveToStream(QIODevice& stream) const
{
    QByteArray form(5, '\0'); // a version byte and the count
    IEStoreLE32(form.data() + 1, uint32_t(Count()));
    for (const TMarker& marker : fMarkers) {
        char head[5] = { char(marker.Type) };
        IEStoreLE32(head + 1, uint32_t(marker.Data.size()));
        form.append(head, sizeof(head)).append(marker.Data);
    }
    return stream.write(form) == form.size();
}

bool TIEMarkerList::LoadFromStream(QIODevice& stream)
{
    Clear();
    const QByteArray start = stream.read(5);
    if (start.size() < 5)
        return false;
    for (uint32_t left = IELoadLE32(start.data() + 1); left; --left) {
        const QByteArray head = stream.read(5);
        const uint32_t length = head.size() == 5 ? IELoadLE32(head.data() + 1) : UINT32_MAX;
        if (length > MaxLength)
            return false;
        const QByteArray data = stream.read(length);
        if (data.size() != qsizetype(length))
            return false;
        AddMarker(uint8_t(head[0]), data);
    }
    return true;
}
