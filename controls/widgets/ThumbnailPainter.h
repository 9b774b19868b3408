// Thumbnails look the same everywhere: framed, so that a white picture can be seen.
#pragma once

#include <QRect>

class QFontMetrics;
class QImage;
class QPainter;
class QPalette;

// The image counts pixels of the screen, and is shrunk where it doesn't fit. In a row of thumbnails `standing` is
// AlignBottom. Answers where the picture stands.
QRect PaintThumbnail(
    QPainter& painter, const QImage& image, const QRect& area, Qt::Alignment standing, const QPalette& palette);

// For lists of files: shortened in its middle, but where a number tells photos apart, as in "PXL_20260715_102233.jpg"
// and "DSC01003.jpg", at its beginning.
QString ShortName(const QFontMetrics& metrics, const QString& name, int width);
