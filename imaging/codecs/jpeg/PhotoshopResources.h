// The image resources that the APP13 segments of a file hold one after the other: IPTC records, resolution, paths.
#pragma once

#include <QByteArray>

#include <vector>

class TIEIPTCInfoList;

bool IEIsPhotoshopData(QByteArrayView segment);

// The segments of an image with these IPTC records in place of its own; its other resources are kept. False, and no
// change, when the records are more than a segment holds.
bool IEReplaceIPTCRecords(std::vector<QByteArray>& segments, const TIEIPTCInfoList& info);

// Where the segment has a resolution of its own.
void IEUpdatePhotoshopResolution(QByteArray& segment, int dpiX, int dpiY);
