// Thumbnails look the same everywhere: framed, so that a white picture can be seen.
#pragma once

#include <QRect>

class QImage;
class QPainter;
class QPalette;

// The image counts pixels of the screen, and is shrunk where it doesn't fit. In a row of thumbnails `standing` is
// AlignBottom. Answers where the picture stands.
QRect PaintThumbnail(
    QPainter& painter, const QImage& image, const QRect& area, Qt::Alignment standing, const QPalette& palette);
