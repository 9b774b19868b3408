#include "suite/metadata/PlaceInFilm.h"

#include "imaging/io/metadata/Twins.h"
#include "platform/ByteReader.h"

#include <QRegularExpression>

namespace {

// Boxes begin with their length and their type (ISO/IEC 14496-12). A reader passes over free ones.
constexpr qsizetype HeadSize = 8;
constexpr QByteArrayView Free = "free";

void FreeBoxes(QByteArray& bytes, qsizetype from, QByteArrayView type)
{
    constexpr uint32_t Longest = 1024; // of such a box; else it is a part of something
    for (qsizetype at = from; (at = bytes.indexOf(type, at)) >= 0; at += type.size()) {
        const qsizetype begin = at - 4;
        const uint32_t length = begin >= from ? IELoadBE32(bytes.constData() + begin) : 0;
        if (length < HeadSize || length > Longest || begin + length > bytes.size())
            continue;
        std::ranges::copy(Free, bytes.begin() + at);
        std::fill(bytes.begin() + begin + HeadSize, bytes.begin() + begin + length, '\0');
    }
}

void BlankPlaceInXmp(QByteArray& bytes, qsizetype from)
{
    constexpr QByteArrayView Start = "<x:xmpmeta", End = "</x:xmpmeta>";
    for (qsizetype at = from; (at = bytes.indexOf(Start, at)) >= 0;) {
        const qsizetype end = bytes.indexOf(End, at) + End.size();
        if (end < at)
            return;
        const QByteArray packet = bytes.sliced(at, end - at);
        std::ranges::copy(IEWithoutPlace(packet).leftJustified(packet.size(), ' ', true), bytes.begin() + at);
        at = end;
    }
}

} // namespace

void BlankPlaceInFilm(QByteArray& bytes, qsizetype from)
{
    if (bytes.indexOf("ftyp", from) < 0)
        return;
    for (const QByteArrayView type : { "\xA9xyz", "loci" })
        FreeBoxes(bytes, from, type);
    BlankPlaceInXmp(bytes, from);
    // Others write it among texts of any kind (ISO 6709): "+48.1372+011.5755+519/".
    static const QRegularExpression place(
        QStringLiteral("[+-]\\d{2,6}(?:\\.\\d+)?[+-]\\d{3,7}(?:\\.\\d+)?(?:[+-]\\d+(?:\\.\\d+)?)?(?:CRS[^/]{1,20})?/"));
    for (const QRegularExpressionMatch& match : place.globalMatch(QString::fromLatin1(bytes.sliced(from))))
        std::fill_n(bytes.begin() + from + match.capturedStart(), match.capturedLength(), ' ');
}
