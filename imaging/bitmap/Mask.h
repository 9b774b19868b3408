// A selection: which pixels of an image are chosen, and how strongly.
#pragma once

#include <QRect>

#include <cstddef>
#include <vector>

class QIODevice;
class TIEBitmap;

class TIEMask
{
public:
    // 1 or 8 bits for each pixel; `fill` 0 chooses nothing, 1 or 255 everything. False when the size is impossible.
    bool AllocateBits(int width, int height, int bitsPerPixel, int fill = 0);
    void Clear(); // back to a mask without size
    void Empty(); // nothing chosen, the size stays

    int Width() const { return fWidth; }
    int Height() const { return fHeight; }
    int BitsPerPixel() const { return fBitsPerPixel; }

    // The inclusive bounding box of what is chosen.
    int X1() const { return fX1; }
    int Y1() const { return fY1; }
    int X2() const { return fX2; }
    int Y2() const { return fY2; }
    QRect Bounds() const { return { QPoint(fX1, fY1), QPoint(fX2, fY2) }; }
    void SyncRect(); // finds the box anew after rows were written directly

    bool IsEmpty() const { return fX2 < fX1 || fY2 < fY1; } // means: everything is selected
    bool Full() const { return fFull; } // every value set so far was the highest
    void SetFull(bool full) { fFull = full; }

    int GetPixel(int x, int y) const; // 0 to 255, in a 1-bit mask 0 or 1
    // Of a whole row, 0 to 255. `spare` holds them where they have to be made.
    const uint8_t* Weights(int row, std::vector<uint8_t>& spare) const;
    void SetPixel(int x, int y, int value);
    bool IsPointInside(int x, int y) const; // an empty mask contains every point

    size_t RowLen() const { return fRowLen; }
    uint8_t* Scanline(int row) { return fBits.data() + size_t(row) * fRowLen; }
    const uint8_t* Scanline(int row) const { return fBits.data() + size_t(row) * fRowLen; }

    void DrawRectangle(const QRect& rectangle, int value);
    void DrawPolygon(const std::vector<QPoint>& points, int value);
    void DrawEllipse(const QRect& bounds, int value);
    void Negative();
    void Translate(int dx, int dy);

    // Copies between images of the same format through the mask, value / 255 of the source where it has 8 bits.
    // With `destinationOnlyMask` or `sourceOnlyMask` that image is as large as the bounding box and starts there.
    void CopyIEBitmap(TIEBitmap& destination, const TIEBitmap& source, bool destinationOnlyMask, bool sourceOnlyMask,
        bool useAlphaChannel) const;

    void CopyFromAlpha(const TIEBitmap& alpha); // an alpha plane becomes the selection
    void CopyToAlpha(TIEBitmap& alpha) const;
    void CombineWithAlpha(const TIEBitmap& alpha, int x, int y);

    void SaveToStream(QIODevice& stream) const;
    bool LoadFromStream(QIODevice& stream);

private:
    int fWidth = 0;
    int fHeight = 0;
    int fBitsPerPixel = 1;
    int fX1 = 0, fY1 = 0, fX2 = -1, fY2 = -1;
    bool fFull = false;
    size_t fRowLen = 0;
    std::vector<uint8_t> fBits;
};
