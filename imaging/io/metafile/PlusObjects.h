// What an EMF+ drawing creates and draws with. Follows [MS-EMFPLUS] 2.2.
#pragma once

#include "imaging/io/metafile/PlusRecords.h"

#include <QPen>

enum TIEPlusUnit : uint32_t { ieunWorld, ieunDisplay, ieunPixel, ieunPoint, ieunInch, ieunDocument, ieunMillimeter };
enum TIEPlusCombine : uint32_t { iepcReplace, iepcIntersect, iepcUnion, iepcXor, iepcExclude, iepcComplement };

struct TIEPlusBrush
{
    QBrush Brush; // in world coordinates
    bool IsOfPixels = false; // but for a hatching
};

struct TIEPlusPen
{
    QPen Pen; // without its brush and width
    TIEPlusBrush Brush;
    double Width = 1;
    uint32_t Unit = ieunWorld;
    // Arrow heads and the like, in widths of the line, which ends in the origin and points towards +y.
    QPainterPath StartCap, EndCap;
};

struct TIEPlusRegion
{
    QByteArray Nodes; // they become pixels under the transform in force where the region is used
};

struct TIEPlusImage
{
    QImage Picture;
    QByteArray Metafile;
};

struct TIEPlusFont
{
    TIEMetaFont Font; // its height is the em, in this unit
    uint32_t Unit = ieunWorld;
};

struct TIEPlusFormat
{
    double Across = 0, Down = 0; // the share of the spare room that lies before the text
    double Margin = 1.0 / 6; // in ems
    bool Wraps = true, IsVertical = false;
};

using TIEPlusObject = std::variant<std::monostate, TIEPlusBrush, TIEPlusPen, QPainterPath, TIEPlusRegion, TIEPlusImage,
    TIEPlusFont, TIEPlusFormat>;

TIEPlusObject IEReadPlusObject(int objectType, TIEPlusReader data, const TProgressRec& progress);
QRegion IEPlusRegionPixels(const TIEPlusRegion& region, const QTransform& toPixels, const TIEMetaSurface& surface);
QRegion IECombinePlusRegions(const QRegion& first, const QRegion& second, uint32_t mode, const TIEMetaSurface& surface);
