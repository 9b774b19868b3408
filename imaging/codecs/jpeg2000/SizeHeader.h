// What a JPEG 2000 file says of its size (the SIZ segment, ITU-T T.800 A.5.1), read before the library sees it: that
// takes memory for every tile and component as soon as it has the header.
#pragma once

#include <optional>

class QIODevice;

struct TJpeg2000Demand
{
    double HeaderBytes; // to open it
    double SampleBytes; // to decode it
};

// Of a JP2 file or a bare code stream at the stream's position, which isn't kept.
std::optional<TJpeg2000Demand> IEReadJpeg2000Demand(QIODevice& stream);

// What the library takes besides for the blocks and packets into which the samples are divided; also what all headers
// of tiles say of them is read. From the stream's position, which isn't kept.
double IEReadPartitionDemand(QIODevice& stream);

// The greatest length that a tile part claims (A.4.2), from the stream's position on, which isn't kept. Told to read
// what there is of a damaged file, the library takes that much memory.
double IELongestTilePart(QIODevice& stream);
