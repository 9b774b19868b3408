#include "tests/tools/imageprobe/ImageProbe.h"

#include "imaging/io/hub/IO.h"
#include "imaging/io/registry/FrameCount.h"

QString TImageProbe::Line() const
{
    QStringList fields = { Path, Ok ? "ok" : "failed", QString::number(FileType), QString::number(Width),
        QString::number(Height), QString::number(Frames), PixelFormat, Grid };
    if (!Error.isEmpty())
        fields += QString(Error).replace(u'\n', u' ').replace(u'\t', u' ');
    return fields.join(u'\t');
}

TImageProbe ProbeImage(const QString& path, bool paramsOnly)
{
    TImageProbe probe;
    probe.Path = path;
    try {
        TZidarUdIO io;
        probe.Ok = paramsOnly ? io.ParamsFromFile(path) : io.LoadFromFile(path);
        probe.Error = io.Error();
        probe.FileType = io.Params().FileType;
        const TIEBitmap& bitmap = *io.IEBitmap();
        probe.Width = paramsOnly ? io.Params().Width : bitmap.Width();
        probe.Height = paramsOnly ? io.Params().Height : bitmap.Height();
        if (probe.FileType == ioPDF) { // in points, whatever it is drawn with
            probe.Width = io.Params().PDF_PaperWidth;
            probe.Height = io.Params().PDF_PaperHeight;
        }
        if (!bitmap.IsEmpty()) {
            probe.PixelFormat = IEPixelFormatName(bitmap.PixelFormat());
            probe.Grid = MeanColorGrid(bitmap);
        }
        probe.Frames = IEGetFileFramesCount(path);
    } catch (const std::exception& error) {
        probe.Ok = false;
        probe.Error = error.what();
    }
    return probe;
}

QString MeanColorGrid(const TIEBitmap& bitmap)
{
    constexpr int Cells = 4;
    TIEBitmap image = bitmap;
    image.RemoveAlphaChannel(true, clWhite);
    image.SetPixelFormat(ie24RGB);
    QString grid;
    for (int row = 0; row < Cells; ++row)
        for (int column = 0; column < Cells; ++column) {
            const int top = int(int64_t(image.Height()) * row / Cells);
            const int bottom = int(int64_t(image.Height()) * (row + 1) / Cells);
            const int left = int(int64_t(image.Width()) * column / Cells);
            const int right = int(int64_t(image.Width()) * (column + 1) / Cells);
            uint64_t red = 0, green = 0, blue = 0;
            for (int y = top; y < bottom; ++y) {
                const TRGB* pixels = image.Scanline<TRGB>(y);
                for (int x = left; x < right; ++x) {
                    red += pixels[x].r;
                    green += pixels[x].g;
                    blue += pixels[x].b;
                }
            }
            const uint64_t count = std::max<uint64_t>(1, uint64_t(bottom - top) * uint64_t(right - left));
            for (const uint64_t sum : { red, green, blue })
                grid += QString::number((sum + count / 2) / count, 16).rightJustified(2, u'0');
        }
    return grid;
}
