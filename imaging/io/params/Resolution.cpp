#include "imaging/io/params/Resolution.h"

#include "imaging/bitmap/PictureChange.h"
#include "imaging/io/params/IOParams.h"

namespace {

double HeightInWidths(const TIOParams& params) // of a pixel
{
    constexpr double Most = 10;
    const auto [lowest, highest] = std::minmax(params.DpiX, params.DpiY);
    const bool isStated = params.EXIF_AssumedResolution[0] == 0 && params.EXIF_AssumedResolution[1] == 0;
    return isStated && lowest > 0 && highest <= Most * lowest ? double(params.DpiX) / params.DpiY : 1;
}

} // namespace

bool IEHasOblongPixels(const TIOParams& params)
{
    constexpr double Least = 1.1;
    const double ratio = HeightInWidths(params);
    return std::max(ratio, 1 / ratio) >= Least;
}

QSize IESizeInSquarePixels(QSize size, const TIOParams& params)
{
    const double ratio = HeightInWidths(params);
    return ratio > 1 ? QSize(size.width(), qRound(size.height() * ratio))
                     : QSize(qRound(size.width() / ratio), size.height());
}

void IETurnResolution(TIOParams& params)
{
    std::swap(params.DpiX, params.DpiY);
    std::swap(params.EXIF_XResolution, params.EXIF_YResolution);
    std::swap(params.EXIF_AssumedResolution[0], params.EXIF_AssumedResolution[1]);
}

bool IELiesOnItsSide(const TIEPictureChange& change)
{
    return std::abs(change.Turns.m12()) > std::abs(change.Turns.m11());
}

QSize IEResolutionAfter(const TIEPictureChange& change, const TIOParams& params)
{
    const QSize resolution(params.DpiX, params.DpiY);
    return IELiesOnItsSide(change) ? resolution.transposed() : resolution;
}
