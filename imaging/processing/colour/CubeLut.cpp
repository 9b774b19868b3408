#include "imaging/processing/colour/CubeLut.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/NearLevel.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "platform/TextFile.h"

#include <cmath>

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

TRGB Rounded(const TChannels& channels)
{
    using TWhole = int __attribute__((vector_size(16)));
    TWhole levels = __builtin_convertvector(channels + 0x1.8p52 - 0x1.8p52, TWhole);
    levels = levels < 0 ? 0 : levels;
    levels = levels > 255 ? 255 : levels;
    return { uint8_t(levels[0]), uint8_t(levels[1]), uint8_t(levels[2]) };
}

// Where a level lies along one side of the cube.
struct TPlace
{
    int Below, Above, Nearest;
    double Fraction;
};

std::array<TPlace, 256> PlacesIn(int size)
{
    std::array<TPlace, 256> places;
    for (size_t level = 0; level < places.size(); ++level) {
        const double place = std::min<double>(double(level) * ((size - 1) / 255.0), size - 1);
        places[level] = { int(place), int(std::ceil(place)), IERound(place), place - int(place) };
    }
    return places;
}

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
    std::vector<TEntry> levels;
    for (const TRGBDouble& color : lut.Colors)
        levels.push_back({ TChannels {
            IEBoundedFactor(255 * color.B), IEBoundedFactor(255 * color.G), IEBoundedFactor(255 * color.R), 0 } });
    const std::array<TPlace, 256> places = PlacesIn(lut.Size);
    const auto at = [entries = levels.data(), size = lut.Size](int red, int green, int blue) -> const TChannels& {
        return entries[(blue * size + green) * size + red].Levels;
    };
    const auto nearest = [&places, at](TRGB color) {
        return Rounded(at(places[color.r].Nearest, places[color.g].Nearest, places[color.b].Nearest));
    };
    const auto between = [&places, at](TRGB color) {
        const TPlace &r = places[color.r], &g = places[color.g], &b = places[color.b];
        const TChannels &low = at(r.Below, g.Below, b.Below), &high = at(r.Above, g.Above, b.Above);
        return Rounded(low + TChannels { b.Fraction, g.Fraction, r.Fraction, 0 } * (high - low));
    };
    if (interpolate)
        IEMapColors(bitmap, area, onProgress, between);
    else
        IEMapColors(bitmap, area, onProgress, nearest);
}
