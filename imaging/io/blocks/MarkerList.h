// The application and comment markers of a JPEG file, kept as they are so that the file can be written with them again.
#pragma once

#include <QByteArray>

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

class QIODevice;

class TIEMarkerList
{
public:
    // A JPEG segment counts its own two length bytes.
    static constexpr qsizetype MaxLength = 65533;

    int Count() const { return int(fMarkers.size()); }
    uint8_t MarkerType(int idx) const { return fMarkers[size_t(idx)].Type; } // 0xE0 to 0xEF, or 0xFE
    int MarkerLength(int idx) const { return int(MarkerData(idx).size()); }
    const QByteArray& MarkerData(int idx) const { return fMarkers[size_t(idx)].Data; } // what follows the length bytes
    int IndexOf(uint8_t marker) const; // the first of that type, or -1

    // Data longer than MaxLength is refused: nothing changes, and the result is -1 or false.
    int AddMarker(uint8_t marker, const QByteArray& data);
    bool InsertMarker(int idx, uint8_t marker, const QByteArray& data);
    bool SetMarker(int idx, uint8_t marker, const QByteArray& data);

    void DeleteMarker(int idx) { fMarkers.erase(fMarkers.begin() + idx); }
    using TTest = std::function<bool(uint8_t type, const QByteArray& data)>;
    void DeleteMarkers(const TTest& isGone);
    void DeleteMarkerInstances(uint8_t markerType);
    void Clear() { fMarkers.clear(); }
    void ClearExcept(std::span<const uint8_t> types);
    void Assign(const TIEMarkerList& source) { fMarkers = source.fMarkers; }

    // By type; the parts of a colour profile by their number, the EXIF block before other markers of its type.
    void Sort();

    bool SaveToStream(QIODevice& stream) const;
    bool LoadFromStream(QIODevice& stream);

private:
    struct TMarker
    {
        uint8_t Type;
        QByteArray Data;
    };
    std::vector<TMarker> fMarkers;
};
