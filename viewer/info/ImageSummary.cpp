#include "viewer/info/ImageSummary.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/params/IOParams.h"

#include <QLocale>

QStringList ImageSummary(const QString& name, const QString& size, TIOParams& params)
{
    const bool known = params.Width > 0 && params.Height > 0;
    const auto number = [known](double value) { return known ? QString::number(value) : QString(); };
    QStringList lines { "Name: " + name, "Size: " + size, "Pixel X Dimension: " + number(params.Width),
        "Pixel Y Dimension: " + number(params.Height) };
    if (params.EXIF_Bitmap && !params.EXIF_Bitmap->IsEmpty()) {
        lines += "Pixel X Dimension (EXIF): " + QString::number(params.EXIF_Bitmap->Width());
        lines += "Pixel Y Dimension (EXIF): " + QString::number(params.EXIF_Bitmap->Height());
    }
    if (known) {
        lines += "Megapixels: " + QLocale().toString(double(params.Width) * params.Height / 1e6, 'f', 2);
        lines += "Aspect Ratio: " + QLocale().toString(double(params.Width) / params.Height, 'f', 2);
    }
    return lines
        + QStringList { "Bits Per Sample: " + number(params.BitsPerSample),
              "Samples Per Pixel: " + number(params.SamplesPerPixel), "DPI X: " + number(params.DpiX),
              "DPI Y: " + number(params.DpiY), "DPI: " + number(params.DpiX) };
}
