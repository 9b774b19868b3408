// The two formats of records, [MS-WMF] and [MS-EMF].
#pragma once

#include "imaging/io/metafile/Device.h"
#include "platform/ByteReader.h"

struct TIEMetaFrame
{
    QRectF Device; // the picture, in the units of the device that the records are played on
    QSizeF Size; // its own, in pixels
};

bool IEIsEnhancedMetafile(QByteArrayView file);
bool IEIsPlusOnly(QByteArrayView file); // its picture is in EMF+ records, and in no others

// Nothing, and the load aborted, for a header that can't be read.
std::optional<TIEMetaFrame> IEReadWMFFrame(QByteArrayView file, const TProgressRec& progress);
std::optional<TIEMetaFrame> IEReadEMFFrame(QByteArrayView file, const TProgressRec& progress);

// Records that aren't known are passed over. A file that is cut off is played up to there, and aborts.
void IEPlayWMF(QByteArrayView file, TIEMetaDevice& device, TProgressRec& progress);
void IEPlayEMF(QByteArrayView file, TIEMetaDevice& device, TProgressRec& progress);

// ---- What both formats store alike, in numbers of 16 or of 32 bits

template <typename Number> QPointF IEReadMetaPoint(TByteReader& record)
{
    return QPointF { double(record.LE<Number>()), double(record.LE<Number>()) };
}

template <typename Number> QRectF IEReadMetaRect(TByteReader& record)
{
    return QRectF { IEReadMetaPoint<Number>(record), IEReadMetaPoint<Number>(record) };
}

// As many of them as are there.
template <typename Number> QPolygonF IEReadMetaPoints(TByteReader& record, size_t count)
{
    QPolygonF points(qsizetype(std::min(count, record.Left() / (2 * sizeof(Number)))));
    for (QPointF& point : points)
        point = IEReadMetaPoint<Number>(record);
    return points;
}

// The counts of points of several figures, then all points.
template <typename Count, typename Number>
QPainterPath IEReadMetaFigures(TByteReader& record, size_t figures, bool close)
{
    QPainterPath path;
    for (TByteReader counts = record.Next(figures * sizeof(Count)); !counts.AtEnd();) {
        path.addPolygon(IEReadMetaPoints<Number>(record, counts.LE<Count>()));
        if (close)
            path.closeSubpath();
    }
    return path;
}

// None unless there is one for each character.
template <typename Number> QList<QPointF> IEReadMetaAdvances(TByteReader& record, size_t count, uint32_t options)
{
    const bool withDy = options & TIEMetaText::WithDy;
    if (count > record.Left() / (sizeof(Number) * (withDy ? 2 : 1)))
        return {};
    QList<QPointF> advances(qsizetype(count), QPointF {});
    for (QPointF& advance : advances)
        advance = withDy ? IEReadMetaPoint<Number>(record) : QPointF(record.LE<Number>(), 0);
    return advances;
}

// Up to the name of its face.
template <typename Number> TIEMetaFont IEReadMetaFont(TByteReader& record)
{
    TIEMetaFont font;
    font.Height = record.LE<Number>();
    font.Width = record.LE<Number>();
    font.Escapement = record.LE<Number>();
    record.Skip(sizeof(Number));
    font.Weight = record.LE<Number>();
    font.Italic = record.Byte();
    font.Underline = record.Byte();
    font.StrikeOut = record.Byte();
    font.CharSet = record.Byte();
    record.Skip(3);
    font.PitchAndFamily = record.Byte();
    return font;
}

inline void IEReadMetaPalette(TByteReader& record, size_t first, size_t count, TIEMetaPalette& palette)
{
    constexpr size_t MostEntries = 1024;
    for (size_t i = first; i < std::min(first + count, MostEntries) && !record.AtEnd(); ++i) {
        const uint32_t entry = record.LE<uint32_t>();
        palette.resize(std::max(palette.size(), qsizetype(i) + 1));
        palette[qsizetype(i)] = qRgb(entry & 0xFF, entry >> 8 & 0xFF, entry >> 16 & 0xFF);
    }
}

inline uint8_t IEReadMetaRop(TByteReader& record)
{
    return uint8_t(record.LE<uint32_t>() >> 16);
}
