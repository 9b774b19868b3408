#include "imaging/processing/colour/CubeLut.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/NearLevel.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "platform/TextFile.h"

#include <cmath>
#include <cstring>

namespace {

constexpr int SmallestSize = 2, LargestSize = 256;
constexpr QStringView NumberStart = u"0123456789.-", NumberPart = u"0123456789.-+eE";

struct THeader
{
    int Size = 0;
    qsizetype FirstDataLine = 0;
};

void CheckDomain(QStringView line, QStringView keyword, QStringView plain, QStringView withFraction)
{
    if (!line.contains(keyword))
        return;
    const QStringView values = line.mid(keyword.size()).trimmed();
    if (values != plain && values != withFraction)
        throw EIEException("Variable range Cube files are unsupported");
}

THeader ReadHeader(const QStringList& lines)
{
    constexpr QStringView SizeKeyword = u"LUT_3D_SIZE";
    constexpr qsizetype UsualLength = 20;
    THeader header;
    for (qsizetype i = 0; i < lines.size(); ++i) {
        const QStringView line = QStringView(lines[i]).trimmed();
        if (line.contains(SizeKeyword)) {
            header = { line.mid(SizeKeyword.size()).trimmed().toInt(), i + 1 };
        } else if (line.contains(u"LUT_1D_SIZE")) {
            throw EIEException("1D Cube files are unsupported");
        } else {
            CheckDomain(line, u"DOMAIN_MIN", u"0 0 0", u"0.0 0.0 0.0");
            CheckDomain(line, u"DOMAIN_MAX", u"1 1 1", u"1.0 1.0 1.0");
        }
        if (header.Size > 0 && i > UsualLength)
            break;
    }
    return header;
}

// Takes the number and the one character after it off the text.
double TakeNumber(QStringView& text)
{
    const auto length = std::ranges::find_if(text, [](QChar c) { return !NumberPart.contains(c); }) - text.begin();
    bool isNumber = false;
    const double number = text.left(length).toDouble(&isNumber);
    if (!isNumber)
        throw EIEException("Not a float");
    text = text.mid(length + 1);
    return number;
}

// Blue, green, red and one unused, in one vector.
using TChannels = double __attribute__((vector_size(32)));
struct alignas(32) TEntry
{
    TChannels Levels;
};

// The sum has no bits left for a fraction, and holds the rounded level in its lower half.
void StoreRounded(const TChannels& channels, void* pixel)
{
    using THalves = int __attribute__((vector_size(32)));
    using TBytes = uint8_t __attribute__((vector_size(16)));
    const auto halves = THalves(channels + 0x1.8p52);
    auto levels = __builtin_shufflevector(halves, halves, 0, 2, 4, 6);
    levels = levels < 0 ? 0 : levels;
    levels = levels > 255 ? 255 : levels;
    const TBytes bytes =
        __builtin_shufflevector(TBytes(levels), TBytes(levels), 0, 4, 8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0);
    const int word = decltype(levels)(bytes)[0];
    std::memcpy(pixel, &word, sizeof(TRGB));
}

// Where the levels of one channel lie in the cube. Those of a colour's three channels add up to its place.
struct TAxis
{
    std::array<TEntry, 256> Fraction = {};
    std::array<uint64_t, 256> Corners, Nearest; // the corner below in the lower half, that above in the upper

    TAxis(int size, int step, int channel)
    {
        for (size_t level = 0; level < 256; ++level) {
            const double place = std::min<double>(double(level) * ((size - 1) / 255.0), size - 1);
            Fraction[level].Levels[channel] = place - int(place);
            Corners[level] = uint64_t(int(place) * step) | uint64_t(int(std::ceil(place)) * step) << 32;
            Nearest[level] = uint64_t(IERound(place) * step);
        }
    }
};

struct TAxes
{
    TAxis Blue, Green, Red;

    uint64_t Sum(std::array<uint64_t, 256> TAxis::*part, TRGB color) const
    {
        return (Blue.*part)[color.b] + (Green.*part)[color.g] + (Red.*part)[color.r];
    }
};

} // namespace

TIE3DLutArray IEParseCubeLUT(const QStringList& lines)
{
    const auto [size, firstDataLine] = ReadHeader(lines);
    if (size < SmallestSize || size > LargestSize)
        throw EIEException("Invalid Cube File");
    TIE3DLutArray lut = { size, {} };
    const size_t count = size_t(size * size * size);
    for (qsizetype i = firstDataLine; i < lines.size() && lut.Colors.size() < count; ++i) {
        QStringView line = QStringView(lines[i]).trimmed();
        if (!line.isEmpty() && NumberStart.contains(line[0]))
            lut.Colors.push_back({ TakeNumber(line), TakeNumber(line), TakeNumber(line) });
    }
    if (lut.Colors.size() < count)
        throw EIEException("Invalid Cube File");
    return lut;
}

TIE3DLutArray IELoadCubeLUT(const QString& fileName)
{
    QStringList lines;
    if (!IEReadTextFile(fileName, lines))
        throw EIEException(QString("Cannot open file \"%1\"").arg(fileName).toStdString());
    return IEParseCubeLUT(lines);
}

void IEApplyCubeLUT(TIEBitmap& bitmap, const TIEArea& area, const TIE3DLutArray& lut, bool interpolate,
    const TIEProgressEvent& onProgress)
{
    if (lut.Size < 1 || lut.Size > LargestSize || lut.Colors.size() != size_t(lut.Size * lut.Size * lut.Size))
        return;
    std::vector<TEntry> entries;
    entries.reserve(lut.Colors.size());
    for (const TRGBDouble& color : lut.Colors)
        entries.push_back({ TChannels {
            IEBoundedFactor(255 * color.B), IEBoundedFactor(255 * color.G), IEBoundedFactor(255 * color.R), 0 } });
    const TAxes axes = { { lut.Size, lut.Size * lut.Size, 0 }, { lut.Size, lut.Size, 1 }, { lut.Size, 1, 2 } };
    if (!interpolate) {
        std::vector<TRGB> colors(entries.size());
        for (size_t i = 0; i < colors.size(); ++i)
            StoreRounded(entries[i].Levels, &colors[i]);
        IEMapColors(bitmap, area, onProgress,
            [&axes, cube = colors.data()](TRGB color) { return cube[axes.Sum(&TAxis::Nearest, color)]; });
        return;
    }
    IEForColorRows(bitmap, area, onProgress, [&](auto* pixels, int count, int) {
        IERunVectorised([&axes, cube = entries.data(), pixels, count] {
#pragma GCC unroll 2
            for (int x = 0; x < count; ++x) {
                const TRGB c = { pixels[x].b, pixels[x].g, pixels[x].r };
                const uint64_t corners = axes.Sum(&TAxis::Corners, c);
                const TChannels &low = cube[uint32_t(corners)].Levels, &high = cube[corners >> 32].Levels;
                const TChannels fractions =
                    axes.Blue.Fraction[c.b].Levels + axes.Green.Fraction[c.g].Levels + axes.Red.Fraction[c.r].Levels;
                StoreRounded(low + fractions * (high - low), pixels + x);
            }
        });
    });
}
