// A drawing recorded as WMF, EMF or EMF+, to be played in any size. Of a dual file the EMF records are played.
#pragma once

#include "imaging/bitmap/Progress.h"

#include <QByteArray>
#include <QRectF>

class QImage;

class TIEMetafile
{
public:
    // Takes the rest of the stream. What is no metafile aborts, and gives an empty drawing.
    explicit TIEMetafile(QIODevice& stream, const TProgressRec& progress = {});

    bool IsEnhanced() const { return fIsEnhanced; }
    bool IsPlusOnly() const; // made of EMF+ records, which know translucent paint
    int Width() const { return fSize.width(); } // its own size, in pixels
    int Height() const { return fSize.height(); }
    bool IsEmpty() const { return fSize.isEmpty(); }
    [[nodiscard]] bool CheckNotEmpty(const TProgressRec& progress) const; // aborts otherwise
    qint64 FileSize() const { return fFile.size(); }

    // Over what the image, of Format_RGB32 or Format_ARGB32_Premultiplied, holds.
    void Draw(QImage& image, const QRectF& place, bool smooth, TProgressRec& progress) const;

private:
    QByteArray fFile;
    bool fIsEnhanced = false;
    QSize fSize = { 0, 0 };
    QRectF fFrame;
};

// One that is imported without smoothing.
class TMetafile : public TIEMetafile
{
public:
    using TIEMetafile::TIEMetafile;
};
