#include "controls/imageview/PictureLoader.h"

#include "controls/imageview/ImageView.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/codecs/jpeg/JpegCodec.h"
#include "imaging/io/hub/IO.h"
#include "imaging/processing/geometry/Orientation.h"
#include "imaging/processing/geometry/Rotate.h"
#include "imaging/view/View.h"

#include <QDateTime>
#include <QFileInfo>

#include <atomic>
#include <future>
#include <optional>

namespace {

constexpr size_t Threads = 2;
constexpr int64_t MemoryLimit = int64_t(80) << 20; // bytes of pictures that nobody has asked for yet

// Tells whether a file is still the one that was decoded.
struct TFileStamp
{
    explicit TFileStamp(const QString& path)
    {
        const QFileInfo file(path);
        Size = file.size();
        Modified = file.lastModified().toMSecsSinceEpoch();
    }
    bool operator==(const TFileStamp&) const = default;

    qint64 Size;
    qint64 Modified;
};

bool IsReduced(const TIOParams& params)
{
    return params.FileType == ioJPEG ? params.JPEG_ScaleUsed > 1 : params.FileType == ioRAW && params.RAW_HalfSize;
}

std::unique_ptr<TIEBitmap> ReadFullSize(const TPictureWish& wish, const std::atomic<bool>& dropped)
{
    auto bitmap = std::make_unique<TIEBitmap>();
    TZidarUdIO io(*bitmap);
    io.OnProgress = [&](int) {
        if (dropped)
            io.Abort();
    };
    if (!io.LoadFromFile(wish.Path, true))
        return nullptr;
    if (wish.Upright)
        IEApplyEXIFOrientation(*bitmap, io.Params().EXIF_Orientation);
    return bitmap;
}

} // namespace

struct TPictureLoader::TPicture
{
    enum TState : uint8_t { Waiting, Working, Done };

    explicit TPicture(const TPictureWish& wish)
        : Wish(wish)
    {
        IO.OnProgress = [this](int) {
            if (Dropped)
                IO.Abort();
        };
    }

    void Decode()
    {
        try {
            Stamp.emplace(Wish.Path);
            Complete = Read();
        } catch (const std::exception&) { // too little memory to turn it
            Complete = false;
        }
        Bytes = int64_t(IO.IEBitmap()->RowLen()) * IO.IEBitmap()->Height();
        fEnd.set_value();
    }
    // Until it is decoded; else why not.
    QString Wait(const TReasonToGiveUp& reasonToGiveUp)
    {
        while (fEnded.wait_for(std::chrono::seconds(1)) != std::future_status::ready)
            if (const QString reason = reasonToGiveUp ? reasonToGiveUp() : QString(); !reason.isEmpty()) {
                Dropped = true;
                return reason;
            }
        return {};
    }
    bool Read()
    {
        TIOParams& params = IO.Params();
        params.SetWidth(Wish.Size.width());
        params.SetHeight(Wish.Size.height());
        params.JPEG_Scale = Wish.JpegScale;
        params.RAW_HalfSize = true;
        const bool complete = IO.LoadFromFile(Wish.Path, true);
        if (Wish.Upright)
            IEApplyEXIFOrientation(*IO.IEBitmap(), params.EXIF_Orientation);
        return complete;
    }
    // The same picture decoded for another size often comes out the same.
    bool Serves(const TPictureWish& wish) const
    {
        const TIOParams& params = IO.Params();
        return Wish.Size == wish.Size || wish.JpegScale != ioJPEG_AUTOCALC || params.FileType != ioJPEG
            || params.JPEG_ScaleUsed
            == IEJpegAutoScale(params.OriginalWidth, params.OriginalHeight, wish.Size.width(), wish.Size.height());
    }

    const TPictureWish Wish;
    std::optional<TFileStamp> Stamp; // taken by the thread that decodes: a network volume may never answer
    TState State = Waiting; // guarded by the loader
    TZidarUdIO IO;
    bool Complete = false;
    int64_t Bytes = 0;
    std::atomic<bool> Dropped = false; // nobody wants it any more

private:
    std::promise<void> fEnd;
    const std::future<void> fEnded = fEnd.get_future();
};

TPictureLoader::TPictureLoader()
{
    IEGlobalSettings(); // has to outlive the threads
}

TPictureLoader::~TPictureLoader()
{
    {
        const std::lock_guard lock(fMutex);
        fEnding = true;
        for (const auto& picture : fPictures)
            picture->Dropped = true;
    }
    fChanged.notify_all();
    for (std::thread& thread : fThreads)
        thread.join();
}

bool TPictureLoader::Load(TIEView& view, const TPictureWish& wish, const TReasonToGiveUp& reasonToGiveUp)
{
    view.IONotify(ieftBeforeLoad);
    const std::shared_ptr<TPicture> picture = Decoded(view, wish, reasonToGiveUp);
    if (picture) {
        fError = picture->IO.Error();
        view.IEBitmap().SwitchTo(*picture->IO.IEBitmap());
        view.IO().AssignParams(picture->IO);
        view.IO().Params().JPEG_WarningTot = picture->IO.Params().JPEG_WarningTot; // which are never assigned
        view.IO().Params().JPEG_WarningCode = picture->IO.Params().JPEG_WarningCode;
    } else {
        view.IEBitmap().FreeImage();
        view.IO().Params().ResetInfo();
    }
    view.IO().Params().LoadToWidth = wish.Size.width();
    view.IO().Params().LoadToHeight = wish.Size.height();
    view.IOBitmapChanged();
    view.IOResetModified(true);
    view.IONotify(ieftAfterLoad);
    return picture && picture->Complete;
}

bool TPictureLoader::Load(TZidarUdView& view, const TPictureWish& wish, const TReasonToGiveUp& reasonToGiveUp)
{
    const bool complete = Load(static_cast<TIEView&>(view), wish, reasonToGiveUp);
    if (complete)
        OfferFullSize(view, wish);
    return complete;
}

// Nothing after giving up.
std::shared_ptr<TPictureLoader::TPicture> TPictureLoader::Decoded(
    TIEView& view, const TPictureWish& wish, const TReasonToGiveUp& reasonToGiveUp)
{
    std::shared_ptr<TPicture> picture = Take(wish);
    if (picture && !(fError = picture->Wait(reasonToGiveUp)).isEmpty())
        return nullptr;
    if (picture && picture->Serves(wish) && picture->Stamp == TFileStamp(wish.Path))
        return picture;
    picture = std::make_shared<TPicture>(wish);
    if (reasonToGiveUp) {
        std::thread([picture] { picture->Decode(); }).detach(); // it may never come back
    } else {
        picture->IO.OnProgress = view.OnProgress;
        picture->Decode();
    }
    fError = picture->Wait(reasonToGiveUp);
    return fError.isEmpty() ? picture : nullptr;
}

// The picture where it was decoded ahead, also if that is still going on.
std::shared_ptr<TPictureLoader::TPicture> TPictureLoader::Take(const TPictureWish& wish)
{
    const std::lock_guard lock(fMutex);
    const auto found = std::find_if(fPictures.begin(), fPictures.end(), [&](const auto& picture) {
        const TPictureWish& known = picture->Wish;
        return known.Path == wish.Path && known.JpegScale == wish.JpegScale && known.Upright == wish.Upright;
    });
    if (found == fPictures.end())
        return nullptr;
    const std::shared_ptr<TPicture> picture = *found;
    fPictures.erase(found);
    return picture->State == TPicture::Waiting ? nullptr : picture;
}

void TPictureLoader::DecodeAhead(const std::vector<TPictureWish>& wishes)
{
    {
        const std::lock_guard lock(fMutex);
        std::vector<std::shared_ptr<TPicture>> wanted;
        for (const TPictureWish& wish : wishes) {
            const auto known = std::find_if(fPictures.begin(), fPictures.end(),
                [&](const auto& picture) { return picture && picture->Wish == wish; });
            wanted.push_back(
                known == fPictures.end() ? std::make_shared<TPicture>(wish) : std::exchange(*known, nullptr));
        }
        for (const auto& picture : fPictures)
            if (picture)
                picture->Dropped = true;
        fPictures = std::move(wanted);
        while (fThreads.size() < Threads)
            fThreads.emplace_back([this] { Work(); });
    }
    fChanged.notify_all();
}

void TPictureLoader::Forget()
{
    DecodeAhead({});
}

// The first that waits, if the ones before it leave room for one like them.
std::shared_ptr<TPictureLoader::TPicture> TPictureLoader::NextToDecode()
{
    int64_t bytes = 0;
    for (const auto& picture : fPictures) {
        if (picture->State == TPicture::Waiting)
            return bytes == 0 || bytes + fUsualBytes <= MemoryLimit ? picture : nullptr;
        bytes += picture->State == TPicture::Done ? picture->Bytes : fUsualBytes;
    }
    return nullptr;
}

void TPictureLoader::Work()
{
    std::unique_lock lock(fMutex);
    while (!fEnding) {
        const std::shared_ptr<TPicture> picture = NextToDecode();
        if (!picture) {
            fChanged.wait(lock);
            continue;
        }
        picture->State = TPicture::Working;
        lock.unlock();
        picture->Decode();
        lock.lock();
        picture->State = TPicture::Done;
        fUsualBytes = std::max<int64_t>(picture->Bytes, 1);
        fChanged.notify_all();
    }
}

TPictureLoader& PictureLoader()
{
    static TPictureLoader loader;
    return loader;
}

void OfferFullSize(TZidarUdView& view, const TPictureWish& wish, int quarters)
{
    if (!IsReduced(view.IO().Params()))
        return;
    view.SetDetailSource([wish, quarters](const std::atomic<bool>& dropped) {
        std::unique_ptr<TIEBitmap> bitmap = ReadFullSize(wish, dropped);
        if (bitmap && quarters != 0)
            IETurnBitmap(*bitmap, quarters);
        return bitmap;
    });
}
