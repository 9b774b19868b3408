#include "controls/imageview/Photo.h"

#include "controls/imageview/ViewGeometry.h"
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
    fPart.OnFailure = [this](const QString&) { PartIsRead({}); };
    fAll.OnFailure = [this](const QString&) { fGivesAll = false; };
}

void TIEPhoto::SetImage(const TIEBitmap& image)
{
    fPart.Abandon();
    fAll.Abandon();
    fSharp.reset();
    fPixels.reset();
    std::tie(fFile, fReduction) = std::pair(std::move(fExpected.File), fExpected.Reduction);
    fExpected = {};
    if (!IsCopy(image)) { // some cameras' raw files can't be read smaller
        fFile.reset();
        fReduction = 1;
    }
    fGivesAll = bool(fFile);
    fGivesParts = fFile && fFile->GivesParts();
    fCopy.SetImage(image);
}

bool TIEPhoto::IsCopy(const TIEBitmap& image) const
{
    return fFile && fFile->PlaceOfCopy(fReduction).size() == QSize(image.Width(), image.Height()) * fReduction;
}

QSize TIEPhoto::SizeOf(const TIEBitmap& image) const
{
    return IsCopy(image) ? fFile->Size() : QSize(image.Width(), image.Height());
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
    fGivesParts = fGivesAll = false; // the file doesn't have these pixels
}

void TIEPhoto::Take(TPhotoFile::TPixelsPtr pixels)
{
    if (pixels == fPixels || IsAllKnown())
        return;
    fPixels = std::move(pixels);
    fSharp = std::make_unique<TIEDisplayPicture>(fPixels->Bitmap, fPixels->Place, fFile->Size());
}

bool TIEPhoto::IsCopyEnough(double scale) const
{
    // More than rounding makes of a fitted copy. To develop a camera's raw file takes seconds: not for a little more.
    constexpr double Enlarged = 1.01, MuchEnlarged = 1.25;
    return !fFile || scale * fReduction < (fFile->GivesParts() ? Enlarged : MuchEnlarged);
}

void TIEPhoto::LookAt(const QRect& part, double scale)
{
    if (IsCopyEnough(scale) || IsAllKnown() || !(fGivesParts || fGivesAll))
        return;
    if (TPhotoFile::TPixelsPtr known = fFile->Known(); known != fPixels && fFile->HasSharp(known, part)) {
        Take(std::move(known)); // another view has asked for it, or it was read ahead
        OnSharper();
    }
    const QSize all = fFile->Size();
    const bool isSmall = int64_t(part.width()) * part.height() * 2 < int64_t(all.width()) * all.height();
    if (scale < 1 || !isSmall || !fGivesParts || fFile->HasSharp(fPixels, part))
        ReadAll();
    else if (!fPart.Running())
        fPart.Start([file = fFile, part](TWorker& worker) { return file->ReadPart(part, worker.StopFlag()); },
            [this](TPhotoFile::TPixelsPtr pixels) { PartIsRead(std::move(pixels)); });
}

void TIEPhoto::PartIsRead(TPhotoFile::TPixelsPtr pixels)
{
    fGivesParts = bool(pixels);
    if (pixels)
        Take(std::move(pixels));
    ReadAll();
    OnSharper();
}

void TIEPhoto::ReadAll()
{
    if (fAll.Running() || !fGivesAll || IsAllKnown())
        return;
    fAll.Start([file = fFile](TWorker& worker) { return file->ReadAll(worker.StopFlag()); },
        [this](TPhotoFile::TPixelsPtr pixels) {
            fGivesAll = bool(pixels);
            if (!pixels)
                return;
            Take(std::move(pixels));
            OnSharper();
        });
}

// Where the photo begins in the zoomed copy, which may have a few pixels more on each side.
QPoint TIEPhoto::PlaceInCopy(double scale) const
{
    if (!fFile)
        return {};
    const QRect copy = fFile->PlaceOfCopy(fReduction);
    const QSize spare = IEShownSize(copy.size(), scale) - IEShownSize(fFile->Size(), scale);
    const QPoint place = (QPointF(-copy.topLeft()) * scale).toPoint();
    return { std::min(place.x(), spare.width()), std::min(place.y(), spare.height()) };
}

void TIEPhoto::Draw(QImage& target, QPoint place, const QRect& area, double scale, TResampleFilter filter, bool fast)
{
    const QRect sharp = fSharp && scale * fReduction > 1 && (scale >= 1 || IsAllKnown())
        ? Zoomed(fFile->SharpRect(*fPixels), scale) & area
        : QRect();
    if (sharp != area)
        fCopy.Draw(target, place, area.translated(PlaceInCopy(scale)), scale * fReduction, filter, fast);
    if (!sharp.isEmpty())
        fSharp->Draw(target, place + sharp.topLeft() - area.topLeft(), sharp, scale, filter, fast);
}
