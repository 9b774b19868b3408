#include "imaging/codecs/jpeg2000/Jp2Boxes.h"

#include "imaging/io/metadata/MetadataBlocks.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/BufferedReadStream.h"

#include <QIODevice>

#include <cmath>

namespace {

constexpr double InchesPerMetre = 1 / 0.0254;
constexpr int IdSize = 16;
constexpr QByteArrayView ExifId("JpgTiffExif->JP2", IdSize);
constexpr QByteArrayView XmpId("\xBE\x7A\xCF\xCB\x97\xA9\x42\xE8\x9C\x71\x99\x94\x91\xE3\xAF\xAC", IdSize);

template <TIENumber T> QByteArray BigEndian(T value)
{
    QByteArray bytes(sizeof(T), Qt::Uninitialized);
    IEStore(bytes.data(), value, std::endian::big);
    return bytes;
}

QByteArray Box(const char* type, const QByteArray& content)
{
    return BigEndian(uint32_t(8 + content.size())) + type + content;
}

QByteArray UuidBox(QByteArrayView id, const QByteArray& block)
{
    return block.isEmpty() ? QByteArray() : Box("uuid", id.toByteArray() + block);
}

QByteArray ColorBox(const QByteArray& profile, int components)
{
    constexpr uint32_t Gray = 17, SRGB = 16;
    constexpr char Enumerated[] = "\1\0\0", Profile[] = "\2\0\0"; // method, precedence, approximation
    return Box("colr",
        profile.isEmpty() ? QByteArray(Enumerated, 3) + BigEndian(components == 1 ? Gray : SRGB)
                          : QByteArray(Profile, 3) + profile);
}

// Points per metre as fractions with a power of ten: 10000 / 254 for each point per inch.
QByteArray ResolutionBox(const TIOParams& params)
{
    constexpr uint16_t Denominator = 254;
    constexpr uint8_t Exponent = 4;
    QByteArray content;
    for (const int dpi : { params.DpiY, params.DpiX })
        content += BigEndian(uint16_t(std::clamp(dpi, 1, 0xFFFF))) + BigEndian(Denominator);
    return Box("res ", Box("resd", content + BigEndian(Exponent) + BigEndian(Exponent)));
}

void ReadResolution(TIEBufferedReadStream& input, TIOParams& params)
{
    std::array<double, 2> resolutions;
    for (double& resolution : resolutions) {
        const double numerator = input.BE<uint16_t>();
        resolution = numerator / std::max<int>(input.BE<uint16_t>(), 1) / InchesPerMetre;
    }
    for (double& resolution : resolutions)
        resolution *= std::pow(10, input.BE<int8_t>());
    params.UpdateDpi(std::round(resolutions[1]), std::round(resolutions[0]));
}

} // namespace

bool TJp2Boxes::Next()
{
    constexpr int HeadSize = 8;
    const qint64 start = fNext;
    fInput.Seek(start);
    if (fInput.Left() < HeadSize)
        return false;
    uint64_t length = fInput.BE<uint32_t>();
    Type = fInput.Bytes(4);
    if (length == 1)
        length = fInput.BE<uint64_t>();
    const qint64 content = fInput.Position(), rest = fInput.Size() - start;
    End = start + (length == 0 ? rest : qint64(std::min(length, uint64_t(rest))));
    fNext = Type == "jp2h" || Type == "res " ? content : End;
    return End >= content;
}

void IEReadJp2Metadata(QIODevice& stream, TIOParams& params)
{
    constexpr qint64 LargestBlock = 1 << 26;
    constexpr int Enumerated = 1; // colours, instead of a profile
    TIEBufferedReadStream input(stream, 1024, true);
    TIEMetadataBlocks blocks;
    for (TJp2Boxes boxes(input); boxes.Next();) {
        if (boxes.Type == "resc" || boxes.Type == "resd") // as captured, and for showing: the latter comes last
            ReadResolution(input, params);
        if (boxes.End - input.Position() > LargestBlock)
            continue;
        if (boxes.Type == "colr" && blocks.ICC.isEmpty() && input.Byte() > Enumerated) {
            input.Skip(2); // precedence, approximation
            blocks.ICC = input.Bytes(boxes.End - input.Position());
        } else if (boxes.Type == "uuid") {
            const QByteArray id = input.Bytes(IdSize);
            if (id == ExifId || id == XmpId)
                (id == ExifId ? blocks.EXIF : blocks.XMP) = input.Bytes(boxes.End - input.Position());
        }
    }
    IETakeMetadata(blocks, params);
}

namespace {

// Other programs don't turn such files, so the pixels that are written are upright.
TIEMetadataBlocks MetadataOfUpright(const TIOParams& params, QSize size, int components)
{
    TIOParams upright;
    upright.Assign(params);
    if (params.TIFF_Orientation > 1)
        upright.SetOrientation(1);
    if (params.EXIF_ExifImageWidth > 0) {
        upright.EXIF_ExifImageWidth = size.width();
        upright.EXIF_ExifImageHeight = size.height();
    }
    return IEMetadataToWrite(upright, components == 1 ? "GRAY" : "RGB ");
}

} // namespace

TJp2Writer::TJp2Writer(
    QIODevice& stream, QSize size, int components, const TIOParams& params, const TProgressRec& progress)
    : fStream(stream)
    , fProgress(progress)
{
    constexpr char Jpeg2000[] = "\7\0\0"; // the only compression; colours are known, no rights are told
    const TIEMetadataBlocks metadata = MetadataOfUpright(params, size, components);
    fBehind = UuidBox(ExifId, metadata.EXIF) + UuidBox(XmpId, metadata.XMP);
    const QByteArray header = BigEndian(uint32_t(size.height())) + BigEndian(uint32_t(size.width()))
        + BigEndian(uint16_t(components)) + char(params.BitsPerSample - 1) + QByteArray(Jpeg2000, 3);
    const QByteArray boxes = Box("jP  ", "\r\n\x87\n") + Box("ftyp", "jp2 " + BigEndian(uint32_t(0)) + "jp2 ")
        + Box("jp2h", Box("ihdr", header) + ColorBox(metadata.ICC, components) + ResolutionBox(params));
    fCodeStream = stream.pos() + boxes.size();
    fIsLong = int64_t(size.width()) * size.height() * components * 2 > std::numeric_limits<uint32_t>::max();
    const QByteArray begun = boxes + BigEndian(uint32_t(fIsLong)) + "jp2c" + QByteArray(fIsLong ? 8 : 0, '\0');
    IECheckedWrite(stream, begun.constData(), begun.size(), progress);
}

void TJp2Writer::Finish()
{
    const qint64 end = fStream.pos(), length = end - fCodeStream;
    const QByteArray number = fIsLong ? BigEndian(uint64_t(length)) : BigEndian(uint32_t(length));
    fStream.seek(fCodeStream + (fIsLong ? 8 : 0));
    IECheckedWrite(fStream, number.constData(), number.size(), fProgress);
    fStream.seek(end);
    IECheckedWrite(fStream, fBehind.constData(), fBehind.size(), fProgress);
}
