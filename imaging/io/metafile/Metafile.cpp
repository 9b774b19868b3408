#include "imaging/io/metafile/Metafile.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/io/metafile/Players.h"

#include <QIODevice>

TIEMetafile::TIEMetafile(QIODevice& stream, const TProgressRec& progress)
    : fFile(stream.readAll())
    , fIsEnhanced(IEIsEnhancedMetafile(fFile))
{
    const std::optional<TIEMetaFrame> frame = (fIsEnhanced ? IEReadEMFFrame : IEReadWMFFrame)(fFile, progress);
    if (!frame || frame->Device.isEmpty() || frame->Size.isEmpty())
        return;
    fFrame = frame->Device;
    fSize = QSize(IERound(frame->Size.width()), IERound(frame->Size.height())).expandedTo({ 1, 1 });
}

bool TIEMetafile::IsPlusOnly() const
{
    return IEIsPlusOnly(fFile);
}

bool TIEMetafile::CheckNotEmpty(const TProgressRec& progress) const
{
    return !IsEmpty() || progress.AbortDamaged(QStringLiteral("its drawing is empty"));
}

void TIEMetafile::Draw(QImage& image, const QRectF& place, bool smooth, TProgressRec& progress) const
{
    if (IsEmpty())
        return;
    QTransform toPixels = QTransform::fromTranslate(place.x(), place.y());
    toPixels.scale(place.width() / fFrame.width(), place.height() / fFrame.height())
        .translate(-fFrame.x(), -fFrame.y());
    TIEMetaSurface surface(image, smooth, progress);
    TIEMetaDevice device(surface, toPixels);
    (fIsEnhanced ? IEPlayEMF : IEPlayWMF)(fFile, device, progress);
}
