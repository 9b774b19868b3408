// An image as the screen wants it: four bytes a pixel, colours multiplied with alpha, scaled from a reduced copy where
// it is shown small. Only what is asked for is computed.
#pragma once

#include "imaging/bitmap/ResampleFilter.h"

#include <QImage>
#include <QRect>

#include <memory>
#include <vector>

class TIEBitmap;

class TIEDisplayPicture
{
public:
    explicit TIEDisplayPicture(const TIEBitmap& image);
    // Of a larger picture only the part that begins at `corner`: nothing else is drawn, and nothing reduced.
    TIEDisplayPicture(const TIEBitmap& part, QPoint corner, QSize whole);
    ~TIEDisplayPicture();

    void Forget(); // the image has changed
    void Refresh(const QRect& rect); // only this part of it, which lies inside
    void SetImage(const TIEBitmap& image); // and forgets
    bool Shows(const TIEBitmap& image) const { return fImage == &image; }
    bool HasAlpha() const;

    // Draws `area` of the image at `scale` to `place` of `target`, whose format is ARGB32_Premultiplied. What of it
    // lies beyond the target is left out, and beyond the image its edge goes on. With `fast`, the filter works on a
    // copy that is hardly larger than what is shown.
    void Draw(QImage& target, QPoint place, const QRect& area, double scale, TResampleFilter filter, bool fast);

private:
    struct TLevel;

    QSize LevelSize(int level) const;
    int MakeLevel(int level); // answers the one to use: a finer one where the memory can't be had
    void Reduce(int level, const QRect& rect); // anew from the finer ones; in pixels of that level
    int FinerLevel(int level) const; // the nearest one there is; 0 is the image
    const uint32_t* Row(int level, int y, int first, int end, uint32_t* buffer) const;
    void ReadRow(int y, int first, int end, uint32_t* dest) const;
    void DrawProjection(QImage& target, QPoint place, const QRect& area, double scale, TResampleFilter filter);

    class TReducer;
    class TRowScaler;

    const TIEBitmap* fImage;
    QPoint fCorner;
    QSize fWhole; // empty: the image is all
    std::vector<std::unique_ptr<TLevel>> fLevels; // level n halves the image n times
    mutable int fHasAlpha = -1; // not known yet
    std::unique_ptr<TIEBitmap> fProjection;
    double fProjectionScale = 0;
};
