// The quality with which a JPEG file was made, as far as its quantization tables tell. Nothing is decoded.
#pragma once

#include <QString>

#include <vector>

class QIODevice;

// From the stream's position: of the first 15 luminance and chrominance tables in the first segment that has tables.
std::vector<int> ReadJpegTableQualities(QIODevice& stream);

// Their mean, up to 100; -1 without one.
int EstimateJpegQualityOfStream(QIODevice& stream);
int EstimateJpegQualityOfFile(const QString& path); // throws when it can't be opened
