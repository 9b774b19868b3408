#include "imaging/codecs/jpeg/JpegQuality.h"

#include "imaging/io/libjpeg/JpegEngine.h"
#include "platform/ByteReader.h"
#include "platform/Failure.h"
#include "platform/SeekableFile.h"

#include <QFile>

#include <cmath>
#include <numeric>

namespace {

constexpr size_t MostTables = 15;
constexpr int TableSize = 64;

// ITU-T T.81, tables K.1 and K.2, in the zigzag order of a file.
constexpr int ReferenceTables[][TableSize] = {
    { 16, 11, 12, 14, 12, 10, 16, 14, 13, 14, 18, 17, 16, 19, 24, 40, 26, 24, 22, 22, 24, 49, 35, 37, 29, 40, 58, 51,
        61, 60, 57, 51, 56, 55, 64, 72, 92, 78, 64, 68, 87, 69, 55, 56, 80, 109, 81, 87, 95, 98, 103, 104, 103, 62, 77,
        113, 121, 112, 100, 120, 92, 101, 103, 99 },
    { 17, 18, 18, 24, 21, 24, 47, 26, 26, 47, 99, 66, 56, 66, 99, 99, 99, 99, 99, 99, 99, 99, 99, 99, 99, 99, 99, 99,
        99, 99, 99, 99, 99, 99, 99, 99, 99, 99, 99, 99, 99, 99, 99, 99, 99, 99, 99, 99, 99, 99, 99, 99, 99, 99, 99, 99,
        99, 99, 99, 99, 99, 99, 99, 99 },
};

int NextByte(QIODevice& stream) // -1 at the end
{
    char byte = 0;
    return stream.getChar(&byte) ? uint8_t(byte) : -1;
}

int ReadDataLength(QIODevice& stream)
{
    const QByteArray length = stream.read(2);
    return std::max(0, TByteReader(length).BE<uint16_t>() - 2);
}

void SkipJpegSegment(QIODevice& stream)
{
    stream.skip(ReadDataLength(stream));
}

bool HasSegment(int marker)
{
    return (marker >= 0xC0 && marker <= 0xCF) || (marker >= iejmSOS && marker <= iejmCOM);
}

// The usual rule that scales the reference by a quality, backwards.
int QualityOfTable(TByteReader entries, bool isWide, const int (&reference)[TableSize])
{
    double sum = 0;
    bool allOnes = true;
    for (const int usual : reference) {
        const int entry = isWide ? entries.BE<uint16_t>() : entries.Byte();
        sum += entry * 100.0 / usual;
        allOnes &= entry == 1;
    }
    const double percent = sum / TableSize;
    return allOnes ? 100 : int(std::lrint(percent <= 100 ? (200 - percent) / 2 : 5000 / percent));
}

std::vector<int> QualitiesOfSegment(const QByteArray& data)
{
    std::vector<int> qualities;
    for (TByteReader segment(data); !segment.AtEnd() && qualities.size() < MostTables;) {
        const uint8_t kind = segment.Byte();
        const bool isWide = kind >> 4 != 0;
        const TByteReader entries = segment.Next(isWide ? 2 * TableSize : TableSize);
        if (const size_t identifier = kind & 15; identifier < std::size(ReferenceTables) && !segment.Failed())
            qualities.push_back(QualityOfTable(entries, isWide, ReferenceTables[identifier]));
    }
    return qualities;
}

} // namespace

std::vector<int> ReadJpegTableQualities(QIODevice& stream)
{
    for (int byte = NextByte(stream); byte >= 0; byte = NextByte(stream)) {
        if (byte != 0xFF)
            continue;
        const int marker = NextByte(stream);
        if (marker == iejmEOI)
            break;
        if (marker == iejmDQT)
            return QualitiesOfSegment(stream.read(ReadDataLength(stream)));
        if (HasSegment(marker))
            SkipJpegSegment(stream);
    }
    return {};
}

int EstimateJpegQualityOfStream(QIODevice& stream)
{
    const std::vector<int> qualities = ReadJpegTableQualities(stream);
    const int sum = std::reduce(qualities.begin(), qualities.end());
    return sum == 0 ? -1 : sum / int(qualities.size());
}

int EstimateJpegQualityOfFile(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly) || !IEMakeSeekable(file))
        Fail(path + ": " + file.errorString());
    return EstimateJpegQualityOfStream(file);
}
