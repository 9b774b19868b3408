#include "imaging/io/metadata/StoredImage.h"

#include "imaging/io/tiff/TiffPage.h"
#include "platform/SafeFile.h"
#include "platform/SeekableFile.h"

#include <QCryptographicHash>
#include <QFile>
#include <QtEndian>

namespace {

constexpr qint64 FirstPart = 64 << 10, FurtherPart = 4 << 10;
constexpr int FurtherParts = 15; // spread evenly over the rest
constexpr size_t MostPieces = 1 << 16; // of files with more everything counts

struct TPiece
{
    qint64 Begin, Length;
};

struct TStoredImage
{
    std::vector<TPiece> Pieces; // none: everything counts
    QByteArray Form; // what tells how to decode them, where they don't
};

// The metadata stand in segments before the first scan (ITU-T T.81, annex B).
TStoredImage FindInJpeg(QIODevice& file)
{
    constexpr uint8_t StartOfScan = 0xDA;
    uint8_t head[4];
    const auto read = [&](int size) { return file.read(reinterpret_cast<char*>(head), size) == size; };
    if (!file.seek(0) || !read(2) || head[0] != 0xFF || head[1] != 0xD8)
        return {};
    size_t segments = 0;
    for (qint64 at = 2; ++segments < MostPieces && file.seek(at) && read(4) && head[0] == 0xFF;) {
        if (head[1] == StartOfScan)
            return { { { at, file.size() - at } }, {} };
        at += head[1] == 0xFF ? 1 : 2 + qFromBigEndian<quint16>(head + 2); // fill bytes may stand before a marker
    }
    return {};
}

TStoredImage FindInPng(QIODevice& file)
{
    constexpr QByteArrayView Signature("\x89PNG\r\n\x1a\n");
    constexpr qint64 AroundData = 12; // length, type and check sum
    if (!file.seek(0) || file.read(Signature.size()) != Signature)
        return {};
    TStoredImage image;
    for (qint64 at = Signature.size(); file.seek(at) && image.Pieces.size() < MostPieces;) {
        const QByteArray head = file.read(8), type = head.mid(4);
        if (type.size() < 4)
            break;
        const qint64 length = AroundData + qFromBigEndian<quint32>(head.constData());
        if (!QByteArrayList({ "tEXt", "zTXt", "iTXt", "eXIf", "tIME" }).contains(type))
            image.Pieces.push_back({ at, length });
        if (type == "IEND")
            return image;
        at += length;
    }
    return {};
}

TStoredImage FindInTiff(QIODevice& file)
{
    constexpr int SubIFDs = 330;
    TIETIFFIFDReader page(file);
    uint64_t first = 0, next = 0;
    if (!page.ReadHeader(first) || !page.ReadSingleIFD(first, next) || next != 0 || page.Has(SubIFDs))
        return {};
    TStoredImage image;
    for (const auto& [offsetsTag, lengthsTag] : IETIFFImageData) {
        const std::vector<int64_t> offsets = page.ReadArrayIntegers(offsetsTag),
                                   lengths = page.ReadArrayIntegers(lengthsTag);
        if (offsets.size() != lengths.size() || offsets.size() > MostPieces)
            return {};
        for (size_t i = 0; i < offsets.size(); ++i) {
            if (offsets[i] < 0 || lengths[i] < 0 || lengths[i] > file.size())
                return {};
            image.Pieces.push_back({ offsets[i], lengths[i] });
        }
    }
    for (const int tag : { 256, 257, 258, 259, 262, 277, 317, 320 }) // size, samples, compression, colours
        image.Form += page.ReadRawData(tag) + ';';
    return image;
}

QByteArray ImageDataOf(QIODevice& file, qint64 most = std::numeric_limits<qint64>::max())
{
    TStoredImage image;
    for (const auto find : { FindInJpeg, FindInPng, FindInTiff })
        if (image.Pieces.empty())
            image = find(file);
    if (image.Pieces.empty())
        image = { { { 0, file.size() } }, {} };

    qint64 length = 0;
    for (const TPiece& piece : image.Pieces)
        length += piece.Length;
    length = std::min(length, most);
    QCryptographicHash digest(QCryptographicHash::Sha1);
    digest.addData(image.Form);
    const auto add = [&](qint64 at, qint64 size) {
        for (const auto& [begin, pieceLength] : image.Pieces) {
            if (const qint64 part = std::min(size, pieceLength - at); part > 0 && file.seek(begin + at)) {
                digest.addData(file.read(part));
                size -= part;
            }
            at = std::max<qint64>(0, at - pieceLength);
        }
    };
    add(0, FirstPart);
    for (int i = 1; i <= FurtherParts && length > FirstPart; ++i)
        add(std::max(FirstPart, length * i / FurtherParts - FurtherPart), FurtherPart);
    return QByteArray::number(length) + ' ' + digest.result();
}

} // namespace

static bool OpenToFind(QFile& file)
{
    return file.isOpen() || (file.open(QIODevice::ReadOnly | QIODevice::Unbuffered) && IEMakeSeekable(file));
}

QByteArray StoredImageOf(QFile& file)
{
    return OpenToFind(file) ? ImageDataOf(file) : QByteArray();
}

bool IEContinuesImage(QFile& file, const QByteArray& begun)
{
    const qint64 length = begun.first(std::max<qsizetype>(0, begun.indexOf(' '))).toLongLong();
    return length >= FirstPart + FurtherPart && OpenToFind(file) && ImageDataOf(file, length) == begun;
}

bool IECommit(TSafeFile& file, TIESavedFile& saved)
{
    const QByteArray image = file.Error().isEmpty() ? ImageDataOf(file.Device()) : QByteArray();
    if (!file.Commit())
        return false;
    saved = { file.Written(), image };
    return true;
}
