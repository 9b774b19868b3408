// The image resources that the APP13 segments of a file hold one after the other: IPTC records, resolution, paths.
#pragma once

#include <QByteArray>
#include <QString>

#include <functional>
#include <vector>

class TIEIPTCInfoList;
class TIEMarkerList;

inline constexpr QByteArrayView IEPhotoshopHeader("Photoshop 3.0\0", 14);
bool IEIsPhotoshopData(QByteArrayView segment);

// Those resources that `keeps` accepts, in a block of them or in the segments of an image. What is no resource goes.
// Other programs number theirs in their own way: they have the id 0.
using TIEResourceTest = std::function<bool(uint16_t id, QByteArrayView data)>;
QByteArray IEKeepResources(QByteArrayView resources, const TIEResourceTest& keeps);
std::vector<QByteArray> IEKeepResources(const std::vector<QByteArray>& segments, const TIEResourceTest& keeps);
void IEKeepResources(TIEMarkerList& markers, const TIEResourceTest& keeps);

// The first IPTC records of an image's segments. False when there are none.
bool IEReadIPTCRecords(const std::vector<QByteArray>& segments, TIEIPTCInfoList& info);

// The segments of an image with these IPTC records in place of the first; all else is kept, and so is their
// checksum, by which other programs know that they are newer than the XMP data. False, and no
// change, when the records are more than a segment holds.
bool IEReplaceIPTCRecords(std::vector<QByteArray>& segments, const TIEIPTCInfoList& info);

// In a block of resources, where it has any. What isn't edited stays as it is.
QByteArray IEEditIPTCRecords(const QByteArray& resources, const std::function<void(TIEIPTCInfoList& info)>& edit);

// As the texts "Raw profile type ..." of PNG files hold a block: the kind, the length and the bytes in hexadecimal
// digits, on lines of their own. Empty when nothing is left.
QString IEEditRawProfile(const QString& text, const std::function<QByteArray(const QByteArray& block)>& edit);

// Where the segment has a resolution of its own.
void IEUpdatePhotoshopResolution(QByteArray& segment, int dpiX, int dpiY);
