#include "controls/imageview/Photo.h"

#include "imaging/bitmap/Bitmap.h"

#include <cmath>

namespace {

QRect Zoomed(const QRect& rect, double scale) // the whole pixels inside
{
    const QPoint corner(int(std::ceil(rect.left() * scale)), int(std::ceil(rect.top() * scale)));
    const QPoint end(int(std::floor((rect.right() + 1) * scale)), int(std::floor((rect.bottom() + 1) * scale)));
    return { corner, end - QPoint(1, 1) };
}

} // namespace

TIEPhoto::TIEPhoto(const TIEBitmap& image)
    : fCopy(image)
{
    const auto isEnough = [](const QString&) {}; // the copy has to do
    fPart.OnFailure = fAll.OnFailure = isEnough;
}

void TIEPhoto::SetImage(const TIEBitmap& image)
{
    fPart.Abandon();
    fAll.Abandon();
    fSharp.reset();
    fPixels.reset();
    fIsComplete = false;
    std::tie(fFile, fReduction) = std::pair(std::move(fExpected.File), fExpected.Reduction);
    fExpected = {};
    fCopy.SetImage(image);
}

QSize TIEPhoto::SizeOf(const TIEBitmap& image) const
{
    const QSize size(image.Width(), image.Height());
    return fFile && fFile->PlaceOfCopy(fReduction).size() == size * fReduction ? fFile->Size() : size;
}

QTransform TIEPhoto::CopyToPhoto() const
{
    const QPoint corner = fFile ? fFile->PlaceOfCopy(fReduction).topLeft() : QPoint();
    return QTransform(fReduction, 0, 0, fReduction, corner.x(), corner.y());
}

void TIEPhoto::Refresh(const QRect& rect)
{
    fCopy.Refresh(rect);
    fPart.Abandon();
    fAll.Abandon();
    fSharp.reset();
    fPixels.reset();
    fIsComplete = true; // the file doesn't have these pixels
}

// Beyond the photo's own edges nothing is missing.
QRect TIEPhoto::KnownRect(const TPhotoFile::TPixels& pixels) const
{
    constexpr int Reach = 4;
    const QRect rect = pixels.Rect();
    const QSize all = fFile->Size();
    const auto inside = [](bool isEdge) { return isEdge ? -Reach : Reach; };
    return rect.adjusted(inside(rect.left() == 0), inside(rect.top() == 0), -inside(rect.right() + 1 == all.width()),
        -inside(rect.bottom() + 1 == all.height()));
}

void TIEPhoto::Take(TPhotoFile::TPixelsPtr pixels)
{
    if (pixels == fPixels || IsAllKnown())
        return;
    fPixels = std::move(pixels);
    fSharp = std::make_unique<TIEDisplayPicture>(fPixels->Bitmap, fPixels->Place, fFile->Size());
}

void TIEPhoto::LookAt(const QRect& part, double scale)
{
    // More than rounding makes of a fitted copy. To develop a camera's raw file takes seconds: not for a little more.
    constexpr double Enlarged = 1.01, MuchEnlarged = 1.25;
    if (!fFile || fIsComplete || scale * fReduction < (fFile->GivesParts() ? Enlarged : MuchEnlarged))
        return;
    if (TPhotoFile::TPixelsPtr known = fFile->Known(); known && known != fPixels && KnownRect(*known).contains(part)) {
        Take(std::move(known)); // another view has asked for it, or it was read ahead
        OnSharper();
    }
    fIsComplete = IsAllKnown();
    if (fIsComplete)
        return;
    const QSize all = fFile->Size();
    const bool isSmall = int64_t(part.width()) * part.height() * 2 < int64_t(all.width()) * all.height();
    if (scale < 1 || !isSmall || !fFile->GivesParts() || (fPixels && KnownRect(*fPixels).contains(part))) {
        ReadAll();
        return;
    }
    if (fPart.Running())
        return;
    fPart.Start([file = fFile, part](TWorker& worker) { return file->ReadPart(part, worker.StopFlag()); },
        [this](TPhotoFile::TPixelsPtr pixels) {
            if (pixels)
                Take(std::move(pixels));
            ReadAll();
            OnSharper();
        });
}

void TIEPhoto::ReadAll()
{
    if (fAll.Running() || fIsComplete)
        return;
    fAll.Start([file = fFile](TWorker& worker) { return file->ReadAll(worker.StopFlag()); },
        [this](TPhotoFile::TPixelsPtr pixels) {
            fIsComplete = true;
            if (!pixels)
                return;
            Take(std::move(pixels));
            OnSharper();
        });
}

void TIEPhoto::Draw(QImage& target, QPoint place, const QRect& area, double scale, TResampleFilter filter, bool fast)
{
    const QRect sharp = fSharp && scale * fReduction > 1 && (scale >= 1 || IsAllKnown())
        ? Zoomed(KnownRect(*fPixels), scale) & area
        : QRect();
    if (sharp != area) {
        const QPointF hidden = fFile ? -QPointF(fFile->PlaceOfCopy(fReduction).topLeft()) * scale : QPointF();
        fCopy.Draw(target, place, area.translated(hidden.toPoint()), scale * fReduction, filter, fast);
    }
    if (!sharp.isEmpty())
        fSharp->Draw(target, place + sharp.topLeft() - area.topLeft(), sharp, scale, filter, fast);
}
