// Wang imaging annotations: the marks that document software keeps in TIFF tag 32932.
#pragma once

#include "imaging/bitmap/Bitmap.h"

#include <QByteArray>
#include <QPoint>

#include <vector>

class TIEView;
class TIOParams;

enum TIEImagingMark : int32_t {
    iemkPicture = 1,
    iemkLine = 3,
    iemkFreehandLine,
    iemkHollowRectangle,
    iemkFilledRectangle,
    iemkTypedText,
    iemkTextFromFile,
    iemkTextStamp,
    iemkNote
};

constexpr int IEImagingTextScaling = 7500; // font heights are stored in thousandths of it

// As it stands in the block.
struct OIAN_MARK_ATTRIBUTES
{
    struct TBounds
    {
        int32_t left, top, right, bottom;
    };
    struct TQuad
    {
        TRGB Color;
        uint8_t Zero;
    };
    struct TLogFont
    {
        int32_t lfHeight, lfWidth, lfEscapement, lfOrientation, lfWeight;
        uint8_t lfItalic, lfUnderline, lfStrikeOut, lfCharSet;
        uint8_t lfOutPrecision, lfClipPrecision, lfQuality, lfPitchAndFamily;
        char lfFaceName[32];
    };

    int32_t uType; // TIEImagingMark, or another that is only kept
    TBounds lrBounds;
    TQuad rgbColor1, rgbColor2;
    int32_t bHighlighting, bTransparent;
    int32_t uLineSize;
    int32_t uReserved1, uReserved2;
    TLogFont lfFont;
    int32_t bReserved3, Time, bVisible, dwReserved4;
    int32_t lReserved[10];
};

struct TIEImagingObject
{
    OIAN_MARK_ATTRIBUTES attrib = {};
    std::vector<QPoint> points; // from the top left corner of the bounds
    QByteArray text;
    TIEBitmap image;

    bool IsLine() const { return attrib.uType == iemkLine || attrib.uType == iemkFreehandLine; }
    bool IsText() const { return attrib.uType >= iemkTypedText && attrib.uType <= iemkNote; }
};

class TIEImagingAnnot
{
public:
    std::vector<TIEImagingObject> Objects;
    bool UserChanged = false;
    TIOParams* Parent = nullptr;

    int ObjectsCount() const { return int(Objects.size()); }
    void Clear() { Objects.clear(); }
    void Assign(const TIEImagingAnnot& source) { Objects = source.Objects; }

    void LoadFromStandardBuffer(QByteArrayView buffer); // appends what comes before the first fault
    QByteArray SaveToStandardBuffer() const; // empty without objects

    // ---- As layers; in imaging/view/Annotations.cpp. nullptr: the view of the parent's hub.
    void CopyToTZidarUdView(TIEView* dest = nullptr) const;
    void CopyFromTZidarUdView(TIEView* source = nullptr);
    void DrawToBitmap(TIEBitmap& dest, bool antialias) const;
};
