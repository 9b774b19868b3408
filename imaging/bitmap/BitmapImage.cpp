// The bitmap as the window system's image, and the other way round.
#include "imaging/bitmap/Bitmap.h"

#include <cstring>
#include <vector>

namespace {

struct FormatPair
{
    TIEPixelFormat Format;
    QImage::Format Image;
};

// Formats with the same bytes on both sides.
constexpr FormatPair SameBytes[] = { { ie24RGB, QImage::Format_BGR888 }, { ie32RGB, QImage::Format_ARGB32 },
    { ie8g, QImage::Format_Grayscale8 }, { ie16g, QImage::Format_Grayscale16 }, { ie8p, QImage::Format_Indexed8 },
    { ie1g, QImage::Format_Mono } };

TIEPixelFormat FormatOf(const QImage& image)
{
    for (const FormatPair& pair : SameBytes)
        if (pair.Image == image.format())
            return pair.Format;
    return image.format() == QImage::Format_RGB32 ? ie32RGB : ieNull;
}

QList<QRgb> BlackAndWhite()
{
    return { qRgb(0, 0, 0), qRgb(255, 255, 255) };
}

// With bytes and colours that a bitmap can hold: the image itself, or the nearest format.
QImage InKnownFormat(QImage image)
{
    if (image.format() == QImage::Format_Mono && image.colorTable() != BlackAndWhite()) {
        if (image.colorTable() != QList<QRgb> { qRgb(255, 255, 255), qRgb(0, 0, 0) })
            return InKnownFormat(image.convertToFormat(QImage::Format_Indexed8));
        image.invertPixels();
        image.setColorTable(BlackAndWhite());
    }
    const bool transparentPalette = image.format() == QImage::Format_Indexed8 && image.hasAlphaChannel();
    if (FormatOf(image) != ieNull && !transparentPalette)
        return image;
    return image.convertToFormat(image.hasAlphaChannel() ? QImage::Format_ARGB32 : QImage::Format_BGR888);
}

} // namespace

TIEBitmap::TIEBitmap(const QImage& image)
{
    FromQImage(image);
}

QImage TIEBitmap::PixelsAsQImage() const
{
    for (const FormatPair& pair : SameBytes) {
        if (pair.Format != fFormat || IsEmpty())
            continue;
        QImage image(fBits, fWidth, fHeight, qsizetype(fRowLen), pair.Image);
        if (fFormat == ie1g)
            image.setColorTable(BlackAndWhite());
        if (fFormat == ie8p) {
            QList<QRgb> colors;
            for (int i = 0; i < 256; ++i)
                colors.append(qRgb(fPalette[size_t(i)].r, fPalette[size_t(i)].g, fPalette[size_t(i)].b));
            image.setColorTable(colors);
        }
        return image;
    }
    return {};
}

QImage TIEBitmap::ToQImage() const
{
    if (IsEmpty())
        return {};
    const bool alpha = HasAlphaChannel(true);
    const bool levels = BlackValue != WhiteValue;
    if (!alpha && !levels) {
        const QImage image = PixelsAsQImage();
        if (!image.isNull())
            return image;
    }
    if (fFormat == ie32RGB)
        return PixelsAsQImage();
    TIEBitmap converted;
    converted.fFormat = alpha ? ie32RGB : ie24RGB;
    return converted.CopyAndConvertFormat(*this) ? converted.PixelsAsQImage().copy() : QImage();
}

void TIEBitmap::FromQImage(const QImage& source)
{
    if (source.isNull()) {
        FreeImage();
        return;
    }
    const QImage image = InKnownFormat(source);
    const TIEPixelFormat format = FormatOf(image);
    FreeImage(); // the alpha plane and the levels of an image of the same size too
    if (!Allocate(image.width(), image.height(), format))
        return;
    const size_t bytes = std::min(fRowLen, size_t(image.bytesPerLine()));
    for (int y = 0; y < fHeight; ++y)
        std::memcpy(Scanline(y), image.constScanLine(y), bytes);
    if (format == ie8p) {
        std::vector<TRGB> colors;
        for (const QRgb c : image.colorTable())
            colors.push_back({ uint8_t(qBlue(c)), uint8_t(qGreen(c)), uint8_t(qRed(c)) });
        SetPalette(colors);
    }
    if (image.format() == QImage::Format_RGB32)
        AlphaFillRect(0, 0, fWidth - 1, fHeight - 1, 255);
}

void TIEBitmap::EncapsulateQImage(QImage* image)
{
    FreeImage();
    if (!image || image->isNull())
        return;
    *image = InKnownFormat(std::move(*image));
    fFormat = FormatOf(*image);
    fImage = image;
    fBits = image->bits();
    fRowLen = size_t(image->bytesPerLine());
    fWidth = image->width();
    fHeight = image->height();
    if (fFormat == ie8p) {
        const QList<QRgb> colors = image->colorTable();
        fPaletteUsed = int(std::min<qsizetype>(colors.size(), 256));
        for (int i = 0; i < fPaletteUsed; ++i)
            fPalette[size_t(i)] = { uint8_t(qBlue(colors[i])), uint8_t(qGreen(colors[i])), uint8_t(qRed(colors[i])) };
    }
}
