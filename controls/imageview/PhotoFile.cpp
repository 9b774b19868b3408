#include "controls/imageview/PhotoFile.h"

#include "controls/imageview/PictureLoader.h"
#include "controls/imageview/ViewGeometry.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/streams/MemoryTurn.h"
#include "imaging/processing/geometry/Orientation.h"
#include "imaging/processing/geometry/Rotate.h"

namespace {

QTransform PlacesOf(int orientation, int quarters, QSize stored)
{
    const QTransform upright = IEOrientedPlaces(orientation, stored);
    return upright * IETurnedPlaces(quarters, upright.mapRect(QRectF({}, stored)).size().toSize());
}

int ReductionOf(const TIOParams& params)
{
    constexpr int RawHalf = 2;
    if (params.FileType == ioRAW)
        return params.RAW_HalfSize ? RawHalf : 1;
    return params.FileType == ioJPEG ? params.JPEG_ScaleUsed : 1;
}

} // namespace

TPhotoFile::TCopy TPhotoFile::CopyOf(const TIOParams& params, const TPictureWish& wish)
{
    const int reduction = ReductionOf(params);
    if (reduction == 1)
        return {};
    const std::shared_ptr<TPhotoFile> file =
        Shared({ params.FileStamp, wish.Upright, wish.Quarters, params.EnableCMS }, params);
    file->MovedTo(wish.Path);
    return { file, reduction };
}

std::shared_ptr<TPhotoFile> TPhotoFile::Shared(const TKey& key, const TIOParams& params)
{
    static std::mutex lock;
    static std::vector<std::weak_ptr<TPhotoFile>> all;
    const std::lock_guard guard(lock);
    std::erase_if(all, [](const auto& file) { return file.expired(); });
    for (const auto& known : all)
        if (std::shared_ptr<TPhotoFile> file = known.lock(); file && file->fKey == key)
            return file;
    std::shared_ptr<TPhotoFile> file(new TPhotoFile(key, params));
    all.push_back(file);
    return file;
}

TPhotoFile::TPhotoFile(const TKey& key, const TIOParams& params)
    : fKey(key)
    , fStored(params.OriginalWidth, params.OriginalHeight)
    , fPlaces(PlacesOf(fKey.Upright ? params.EXIF_Orientation : 1, fKey.Quarters, fStored))
    , fGivesParts(params.FileType == ioJPEG && !params.JPEG_Progressive)
{ }

QRect TPhotoFile::PlaceOfCopy(int reduction) const
{
    const auto covered = [reduction](int side) { return (side + reduction - 1) / reduction * reduction; };
    return fPlaces.mapRect(QRectF(0, 0, covered(fStored.width()), covered(fStored.height()))).toRect();
}

void TPhotoFile::MovedTo(const QString& path)
{
    const std::lock_guard guard(fLock);
    fPath = path;
}

TPhotoFile::TPixelsPtr TPhotoFile::Known() const
{
    const std::lock_guard guard(fLock);
    return fKnown;
}

// Beyond the photo's own edges nothing is missing.
QRect TPhotoFile::SharpRect(const TPixels& pixels) const
{
    constexpr int Reach = 4;
    const QRect rect = pixels.Rect();
    const QSize all = Size();
    const auto inside = [](bool isEdge) { return isEdge ? -Reach : Reach; };
    return rect.adjusted(inside(rect.left() == 0), inside(rect.top() == 0), -inside(rect.right() + 1 == all.width()),
        -inside(rect.bottom() + 1 == all.height()));
}

TPhotoFile::TPixelsPtr TPhotoFile::ReadAll(const std::atomic<bool>& dropped)
{
    const std::lock_guard once(fReadingAll);
    if (TPixelsPtr known = Known(); known && known->Rect().size() == Size())
        return known;
    return dropped ? nullptr : Read({}, dropped);
}

TPhotoFile::TPixelsPtr TPhotoFile::ReadPart(const QRect& part, const std::atomic<bool>& dropped)
{
    constexpr int Margin = 8; // a part is less exact at its edges, and filters look beyond them
    const std::lock_guard once(fReadingPart);
    if (TPixelsPtr known = Known(); HasSharp(known, part))
        return known;
    if (dropped)
        return nullptr;
    const QRect wider = part.adjusted(-Margin, -Margin, Margin, Margin) & QRect(QPoint(), Size());
    return Read(fPlaces.inverted().mapRect(QRectF(wider)).toRect(), dropped);
}

void TPhotoFile::ReadFor(const TPhotoLook& look, const std::atomic<bool>& dropped)
{
    QRect part = look.Part;
    const auto most = [&](QSize page) { return QPoint(page.width() - part.width(), page.height() - part.height()); };
    part.moveTopLeft(IESamePlace(part.topLeft(), most(look.Page), most(Size())));
    if (GivesParts())
        ReadPart(part & QRect(QPoint(), Size()), dropped);
    else
        ReadAll(dropped);
}

TPhotoFile::TPixelsPtr TPhotoFile::Read(const QRect& stored, const std::atomic<bool>& dropped)
{
    const TIEMemoryTurn turn(dropped);
    const auto pixels = std::make_shared<TPixels>();
    TZidarUdIO io(pixels->Bitmap);
    io.OnProgress = [&](int) {
        if (dropped)
            io.Abort();
    };
    io.Params().JPEG_Part = stored;
    const QString path = [this] {
        const std::lock_guard guard(fLock);
        return fPath;
    }();
    io.LoadFromFile(path, true); // of a damaged file, what there is
    if (dropped || io.Params().FileStamp != fKey.Stamp || io.Params().EnableCMS != fKey.ManagesColors)
        return nullptr;
    if (fKey.Upright)
        IEApplyEXIFOrientation(pixels->Bitmap, io.Params().EXIF_Orientation);
    if (fKey.Quarters)
        IETurnBitmap(pixels->Bitmap, fKey.Quarters);
    const QRect read = stored.isNull() ? QRect(QPoint(), fStored) : io.Params().JPEG_Part;
    const QRect place = fPlaces.mapRect(QRectF(read)).toRect();
    pixels->Place = place.topLeft();
    if (pixels->Rect() != place)
        return nullptr;
    const std::lock_guard guard(fLock);
    if (!fKnown || fKnown->Rect().size() != Size())
        fKnown = pixels;
    return pixels;
}
