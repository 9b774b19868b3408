// The metadata of a PNG file, read from the chunks themselves: several programs keep theirs in places of their own.
#include "imaging/codecs/png/PngEngine.h"
#include "imaging/codecs/png/PngMetadata.h"
#include "imaging/io/icc/ColorEngine.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/io/metadata/XmpBlock.h"
#include "imaging/io/metadata/XmpPacket.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/BufferedReadStream.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "platform/TextFile.h"

#include <QSet>

#include <optional>

namespace {

constexpr uint64_t PngSignature = 0x89504E470D0A1A0A;

constexpr uint32_t ChunkType(const char (&name)[5])
{
    return uint32_t(name[0]) << 24 | uint32_t(name[1]) << 16 | uint32_t(name[2]) << 8 | uint32_t(name[3]);
}

// Inflates for one file no more than this: small chunks can expand to gigabytes.
class TInflater
{
public:
    QByteArray Inflate(QByteArrayView data)
    {
        QByteArray result = IEZDecompress(data, fLeft);
        fLeft -= result.size();
        return result;
    }

private:
    int64_t fLeft = 16 << 20;
};

// Takes what stands before the next zero byte.
QByteArrayView TakeText(QByteArrayView& data)
{
    qsizetype end = data.indexOf('\0');
    if (end < 0)
        end = data.size();
    const QByteArrayView text = data.first(end);
    data = data.sliced(std::min(end + 1, data.size()));
    return text;
}

struct TTextChunk
{
    QByteArray Key;
    QByteArray Text;
};

TTextChunk ParseTextChunk(uint32_t type, QByteArrayView data, TInflater& inflater)
{
    TTextChunk chunk;
    chunk.Key = TakeText(data).toByteArray();
    bool compressed = type == ChunkType("zTXt");
    if (type == ChunkType("iTXt") && data.size() >= 2) {
        compressed = data[0] != 0;
        data = data.sliced(1);
    }
    if (type != ChunkType("tEXt"))
        data = data.sliced(std::min<qsizetype>(1, data.size())); // compression method
    if (type == ChunkType("iTXt")) {
        TakeText(data); // language
        TakeText(data); // translated keyword
    }
    chunk.Text = compressed ? inflater.Inflate(data) : data.toByteArray();
    return chunk;
}

// "\nexif\n  1234\n45786966...\n": an empty line, the kind, the length, lines of hexadecimal digits.
std::optional<QByteArray> DecodeRawProfile(const QByteArray& text)
{
    QByteArray unified = text;
    unified.replace("\r\n", "\n").replace("\n\r", "\n").replace('\r', '\n');
    const QList<QByteArray> lines = unified.split('\n');
    if (lines.size() < 3)
        return {};
    QByteArray digits;
    for (qsizetype i = 3; i < lines.size() && !lines[i].isEmpty(); i++)
        digits += lines[i];
    return QByteArray::fromHex(digits);
}

void LoadExif(const QByteArray& data, TIOParams& params)
{
    IELoadEXIFFromBuffer(data, params, data.startsWith("Exif"));
}

void TakeTextChunk(const TTextChunk& chunk, TIOParams& params)
{
    params.PNG_TextKeys += IEDecode8Bit(chunk.Key);
    params.PNG_TextValues += IEDecode8Bit(chunk.Text);
    if (const QString& key = params.PNG_TextKeys.constLast(); IEIsPNGRawMetadata(key)) {
        if (const std::optional<QByteArray> profile = DecodeRawProfile(chunk.Text)) {
            if (key.contains(QLatin1String("xmp")))
                params.SetXMP_Info(*profile);
            else if (!IEReadXMPFromBuffer(*profile, params))
                LoadExif(*profile, params);
        }
    } else if (chunk.Key == "XML:com.adobe.xmp") {
        QByteArrayView packet = chunk.Text;
        params.SetXMP_Info(TakeText(packet).toByteArray());
    } else if (!chunk.Key.isEmpty() && !chunk.Text.isEmpty()) {
        params.PNG_Chunks += params.PNG_TextKeys.constLast() + u'=' + params.PNG_TextValues.constLast();
    }
}

// Some programs repeat what XMP tells, as in "photoshop:City" or "xmp:GPSLatitude". It would outlast any change of it.
void DropRepeatedXMP(TIOParams& params)
{
    QSet<QString> told;
    for (const TXmpPacket packet(params.XMP_Info); const TXmpNode* property : packet.Properties())
        told += property->Name;
    for (qsizetype i = params.PNG_TextKeys.size(); i-- > 0;)
        if (const QString& key = params.PNG_TextKeys[i];
            !key.startsWith("exif:") && told.contains(key.section(':', 1))) {
            params.PNG_TextKeys.remove(i);
            params.PNG_TextValues.remove(i);
        }
}

void TakeChunk(uint32_t type, QByteArrayView data, TInflater& inflater, TIOParams& params)
{
    if (type == ChunkType("eXIf")) {
        LoadExif(data.toByteArray(), params);
    } else if (type == ChunkType("iCCP")) {
        TakeText(data); // the profile's name
        data = data.sliced(std::min<qsizetype>(1, data.size()));
        if (const QByteArray profile = inflater.Inflate(data); !profile.isEmpty())
            params.InputICCProfile().LoadFromBuffer(profile);
    } else {
        TakeTextChunk(ParseTextChunk(type, data, inflater), params);
    }
}

bool HoldsMetadata(uint32_t type)
{
    return type == ChunkType("eXIf") || type == ChunkType("tEXt") || type == ChunkType("zTXt")
        || type == ChunkType("iTXt") || type == ChunkType("iCCP");
}

// Files without a profile can tell of their colours in numbers. Those of common screens, which is what most of them
// say, are left alone.
class TColorChunks
{
public:
    void Take(uint32_t type, QByteArrayView data)
    {
        TByteReader reader(data);
        const auto number = [&] { return reader.BE<uint32_t>() / 100'000.0; };
        if (type == ChunkType("IHDR")) {
            fIsGray = data.size() > ColorType && !(data[ColorType] & iepngRGB);
        } else if (type == ChunkType("gAMA")) {
            fGamma = number();
        } else if (type == ChunkType("cHRM")) {
            for (QPointF& point : fColors.Points) {
                point.rx() = number();
                point.ry() = number();
            }
        } else {
            fIsToldOtherwise = true;
        }
    }

    static bool Tells(uint32_t type)
    {
        return type == ChunkType("IHDR") || type == ChunkType("gAMA") || type == ChunkType("cHRM")
            || type == ChunkType("sRGB") || type == ChunkType("cICP") || type == ChunkType("iCCP");
    }

    QByteArray Profile()
    {
        constexpr double UsualGamma = 1 / 2.2, GammaNobodySees = 0.05, DistanceNobodySees = 0.01;
        constexpr double LeastGamma = 0.05, GreatestGamma = 20;
        const TIEMeasuredColors usual;
        const auto isUsual = [&](const QPointF& point, const QPointF& other) {
            return (point - other).manhattanLength() < DistanceNobodySees;
        };
        const auto isPossible = [](const QPointF& point) { return point.y() > 0 && point.x() + point.y() <= 1; };
        if (!std::ranges::all_of(fColors.Points, isPossible))
            fColors.Points = usual.Points;
        const bool areUsual = fIsGray || std::ranges::equal(fColors.Points, usual.Points, isUsual);
        if (fIsToldOtherwise || fGamma < LeastGamma || fGamma > GreatestGamma
            || (areUsual && std::abs(fGamma / UsualGamma - 1) < GammaNobodySees))
            return {};
        fColors.Gamma = 1 / fGamma;
        return IEMakeProfile(fColors, fIsGray);
    }

private:
    static constexpr qsizetype ColorType = 9; // its place in the header

    TIEMeasuredColors fColors;
    double fGamma = 0;
    bool fIsGray = false;
    bool fIsToldOtherwise = false; // by what counts more
};

constexpr int HeadSize = 8, CrcSize = 4;

// Pixels come in thousands of chunks of one size, of which few need be read: where such a head stands again so many
// sizes on, all chunks between are alike. Answers where the last one of them begins.
int64_t LastChunkAlike(TIEBufferedReadStream& input, int64_t chunk, uint32_t size)
{
    const int64_t whole = HeadSize + int64_t(size) + CrcSize;
    const auto isAlike = [&](int64_t place) {
        input.Seek(place);
        return input.BE<uint32_t>() == size && input.BE<uint32_t>() == ChunkType("IDAT");
    };
    int64_t step = whole;
    for (; isAlike(chunk + step); step *= 2)
        chunk += step;
    while ((step /= 2) >= whole)
        if (isAlike(chunk + step))
            chunk += step;
    return chunk;
}

void ScanChunks(TIEBufferedReadStream& input, TIOParams& params)
{
    TInflater inflater;
    TColorChunks colors;
    while (input.Left() >= HeadSize) {
        int64_t chunk = input.Position();
        const uint32_t size = input.BE<uint32_t>();
        const uint32_t type = input.BE<uint32_t>();
        if (type == ChunkType("IEND") || size > input.Left())
            break;
        if (type == ChunkType("IDAT"))
            chunk = LastChunkAlike(input, chunk, size);
        const QByteArray data = HoldsMetadata(type) || TColorChunks::Tells(type) ? input.Bytes(size) : QByteArray();
        if (TColorChunks::Tells(type))
            colors.Take(type, data);
        if (HoldsMetadata(type)) {
            try {
                TakeChunk(type, data, inflater, params);
            } catch (const std::exception&) {
                // The others can still be sound.
            }
        }
        input.Seek(chunk + HeadSize + size + CrcSize);
    }
    if (const QByteArray profile = colors.Profile(); !profile.isEmpty())
        params.InputICCProfile().LoadFromBuffer(profile);
}

} // namespace

bool IEIsPNGRawMetadata(const QString& key)
{
    constexpr QLatin1String Keys[] = { QLatin1String("Raw profile type exif"), QLatin1String("Raw profile type xmp"),
        QLatin1String("Raw profile type APP1") }; // as a marker of a JPEG file: either of both
    return std::ranges::any_of(Keys, [&](QLatin1String start) { return key.startsWith(start); });
}

void IEReadPNGMetaChunks(QIODevice& stream, TIOParams& params)
{
    params.PNG_TextKeys.clear();
    params.PNG_TextValues.clear();
    params.PNG_Chunks.clear();
    const qint64 start = stream.pos();
    {
        constexpr int SeveralChunks = 65536; // pixels come in thousands of small ones
        TIEBufferedReadStream input(stream, SeveralChunks);
        if (input.BE<uint64_t>() == PngSignature)
            ScanChunks(input, params);
    }
    if (!params.XMP_Info.isEmpty())
        DropRepeatedXMP(params);
    stream.seek(start);
}
