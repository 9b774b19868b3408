#include "controls/imageview/PictureLoader.h"

#include "controls/commands/Messages.h"
#include "controls/imageview/ImageView.h"
#include "controls/widgets/ProgressWindow.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/codecs/jpeg/JpegCodec.h"
#include "imaging/io/hub/EqualizeDPI.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/metadata/SeenPictures.h"
#include "imaging/io/params/Resolution.h"
#include "imaging/io/streams/MemoryTurn.h"
#include "imaging/processing/geometry/Orientation.h"
#include "imaging/processing/geometry/Rotate.h"
#include "imaging/processing/resample/Resample.h"
#include "imaging/view/View.h"
#include "platform/Drives.h"
#include "platform/EndOfProgram.h"
#include "platform/FileId.h"
#include "platform/OpenFolder.h"
#include "platform/SeekableFile.h"
#include "platform/Volumes.h"

#include <QFileInfo>

#include <future>

namespace {

constexpr size_t Threads = 2;
constexpr int64_t MemoryLimit = int64_t(80) << 20; // bytes of pictures that nobody has asked for yet

} // namespace

struct TPictureLoader::TPicture
{
    enum TState : uint8_t { Waiting, Working, Done };

    explicit TPicture(const TPictureWish& wish)
        : Wish(wish)
    { }

    // `mayTryAgain` is asked after a failure for want of memory.
    void Decode(
        const std::atomic<bool>& stopped, const std::function<bool()>& mayTryAgain = [] { return false; })
    {
        IO.OnProgress = [this, &stopped, report = IO.OnProgress](int percent) {
            if (stopped)
                IO.Abort();
            else if (report)
                report(percent);
        };
        try {
            Complete = Read() || (IO.Failure().Kind == iefkNoMemory && mayTryAgain() && Read());
        } catch (const std::exception&) { // too little memory to turn it
            Complete = false;
        }
        IO.OnProgress = {};
        Bytes = int64_t(IO.IEBitmap()->RowLen()) * IO.IEBitmap()->Height();
        const TFile read { Wish.Path, IO.Params().FileId };
        fEnd.set_value(); // from now on it may be shown
        if (!stopped && VolumeOf(read.Path).IsNetwork)
            IENoteSeen(read);
    }
    // Beside other pictures.
    void DecodeInTurn(const std::atomic<bool>& stopped)
    {
        TIEMemoryTurn turn(stopped);
        Decode(stopped, [&] { return turn.WaitForOthers(); });
    }
    // What takes much memory isn't worth it before somebody asks.
    void DecodeAhead()
    {
        const TIEMemoryTurn turn(Dropped, TIEMemoryTurn::Shared() / 8);
        const TIEOnlyLooking looking;
        Decode(Dropped);
    }
    void LookAt(const TPhotoLook& look, bool onlyParts, const std::atomic<bool>& stopped)
    {
        fPhoto = look.Part.isEmpty() ? nullptr : TPhotoFile::CopyOf(IO.Params(), Wish).File;
        if (fPhoto && (fPhoto->GivesParts() || !onlyParts))
            fPhoto->ReadFor(look, stopped);
    }
    // False when it was stopped first. Some formats' libraries don't hear of that: then they go on for nobody.
    bool WaitForEnd(const std::atomic<bool>& stopped)
    {
        constexpr std::chrono::milliseconds LookAgain(50);
        while (fEnded.wait_for(LookAgain) != std::future_status::ready)
            if (stopped) {
                Dropped = true;
                return false;
            }
        return true;
    }
    bool Read()
    {
        TIOParams& params = IO.Params();
        if (Wish.Frame == 0) {
            params.SetWidth(Wish.Size.width());
            params.SetHeight(Wish.Size.height());
            params.JPEG_Scale = Wish.JpegScale;
            params.RAW_HalfSize = Wish.RawInHalf;
        }
        params.SetImageIndex(Wish.Frame);
        IO.SetBackground(Wish.Background);
        bool complete = IO.LoadFromFile(Wish.Path, true);
        if (const int count = params.ImageCount; !complete && count > 0 && Wish.Frame >= count) { // it had more
            params.SetImageIndex(count - 1);
            complete = IO.LoadFromFile(Wish.Path, true);
        }
        if (Wish.InShape && IEHasOblongPixels(params)) {
            if (params.JPEG_ScaleUsed > 1) {
                params.JPEG_Scale = ioJPEG_FULLSIZE;
                complete = IO.LoadFromFile(Wish.Path, true);
            }
            MakePixelsSquare();
        }
        if (Wish.Upright)
            IEApplyEXIFOrientation(*IO.IEBitmap(), params.EXIF_Orientation);
        if (Wish.Quarters)
            IETurnBitmap(*IO.IEBitmap(), Wish.Quarters);
        return complete;
    }
    // Each stored one stays in sight. The record keeps the file's size, which people are told.
    void MakePixelsSquare()
    {
        TIOParams& params = IO.Params();
        TIEBitmap& bitmap = *IO.IEBitmap();
        const QSize size = IESizeInSquarePixels({ bitmap.Width(), bitmap.Height() }, params);
        if (!IEMayBeEqualized(size))
            return;
        bitmap.SetPixelFormat(ie24RGB);
        IEResampleBitmapInPlace(bitmap, IEGlobalSettings().DefaultResampleFilter, size.width(), size.height());
        params.DpiX = params.DpiY = std::max(params.DpiX, params.DpiY);
    }
    // The same picture decoded for another size often comes out the same. One that was too much to decode ahead may
    // succeed alone, and one from before a change of the colour settings has other colours.
    bool Serves(const TPictureWish& wish) const
    {
        const TIOParams& params = IO.Params();
        if (IO.Failure().Kind == iefkNoMemory || params.EnableCMS != IEGlobalSettings().EnableCMS)
            return false;
        return Wish.Size == wish.Size || wish.JpegScale != ioJPEG_AUTOCALC || params.FileType != ioJPEG
            || params.JPEG_ScaleUsed
            == IEJpegAutoScale(params.OriginalWidth, params.OriginalHeight, wish.Size.width(), wish.Size.height());
    }

    const TPictureWish Wish;
    TState State = Waiting; // guarded by the loader, as what is there of the photo:
    TPhotoLook Look;
    TZidarUdIO IO;
    bool Complete = false;
    int64_t Bytes = 0;
    std::atomic<bool> Dropped = false; // nobody wants it any more

private:
    std::shared_ptr<TPhotoFile> fPhoto; // holds what was read ahead of it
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

bool TPictureLoader::Load(TIEView& view, const TPictureWish& wish)
{
    const std::atomic<bool> never = false;
    std::shared_ptr<TPicture> picture = DecodedAhead(wish, never);
    if (!picture) {
        picture = std::make_shared<TPicture>(wish);
        picture->IO.OnProgress = view.OnProgress;
        picture->Decode(never);
    }
    return Show(view, picture);
}

bool TPictureLoader::Load(TZidarUdView& view, const TPictureWish& wish)
{
    std::shared_ptr<TPicture> picture;
    const auto decode = [&](TWorker& worker) { picture = Decode(wish, worker.StopFlag()); };
    if (WaitWithProgress(&view, QObject::tr("Loading %1").arg(OneLine(QFileInfo(wish.Path).fileName())), decode))
        return Show(view, picture);
    view.Blank();
    fError = QObject::tr("It was stopped.");
    return false;
}

std::shared_ptr<TPictureLoader::TPicture> TPictureLoader::Decode(
    const TPictureWish& wish, const std::atomic<bool>& stopped, const TPhotoLook& look)
{
    std::shared_ptr<TPicture> picture = DecodedAhead(wish, stopped);
    if (picture || stopped)
        return picture;
    picture = std::make_shared<TPicture>(wish);
    try {
        std::thread([picture] {
            const TBusyThread busy;
            picture->DecodeInTurn(picture->Dropped);
        }).detach();
    } catch (const std::system_error&) { // the system starts no more threads
        picture->DecodeInTurn(stopped);
    }
    if (!picture->WaitForEnd(stopped))
        return nullptr;
    picture->LookAt(look, false, stopped);
    return picture;
}

bool TPictureLoader::IsEmpty(const TPicture& picture)
{
    return picture.IO.IEBitmap()->IsEmpty();
}

const TIOParams& TPictureLoader::RecordOf(const TPicture& picture)
{
    return picture.IO.Params();
}

bool TPictureLoader::Show(TIEView& view, const std::shared_ptr<TPicture>& picture)
{
    view.IONotify(ieftBeforeLoad);
    fError = picture->IO.Error();
    view.CurrentBitmap().SwitchTo(*picture->IO.IEBitmap());
    view.CurrentBitmap().TakeMeaningOf(*picture->IO.IEBitmap());
    TIOParams& params = view.IO().Params();
    view.IO().AssignParams(picture->IO);
    params.JPEG_WarningTot = picture->IO.Params().JPEG_WarningTot; // which are never assigned
    params.JPEG_WarningCode = picture->IO.Params().JPEG_WarningCode;
    params.LoadToWidth = picture->Wish.Size.width();
    params.LoadToHeight = picture->Wish.Size.height();
    view.IOBitmapChanged();
    view.IOResetModified(true);
    view.IONotify(ieftAfterLoad);
    return picture->Complete;
}

bool TPictureLoader::Show(TZidarUdView& view, const std::shared_ptr<TPicture>& picture)
{
    view.ExpectPhoto(TPhotoFile::CopyOf(picture->IO.Params(), picture->Wish));
    return Show(static_cast<TIEView&>(view), picture);
}

bool IsAsRead(const QString& path, const TFileStamp& read, const TFileStamp& now)
{
    const auto tellsTimeLate = [&path] {
        return !DriveOf(TOpenFolder(QFile::encodeName(QFileInfo(path).path())).Handle()).WritesAtOnce;
    };
    return now == read && ((now.Time != 0 && read.Time != 0) || !tellsTimeLate());
}

// Nothing when it wasn't, or has become another file since.
std::shared_ptr<TPictureLoader::TPicture> TPictureLoader::DecodedAhead(
    const TPictureWish& wish, const std::atomic<bool>& stopped)
{
    std::shared_ptr<TPicture> picture = Take(wish);
    const bool serves = picture && picture->WaitForEnd(stopped) && picture->Serves(wish)
        && IsAsRead(wish.Path, picture->IO.Params().FileStamp, IEStampOfFile(wish.Path));
    return serves ? picture : nullptr;
}

// The picture where it was decoded ahead, also if that is still going on.
std::shared_ptr<TPictureLoader::TPicture> TPictureLoader::Take(const TPictureWish& wish)
{
    const std::lock_guard lock(fMutex);
    const auto found = std::find_if(fPictures.begin(), fPictures.end(), [&](const auto& picture) {
        const TPictureWish& known = picture->Wish;
        return known.Path == wish.Path && known.JpegScale == wish.JpegScale && known.Upright == wish.Upright
            && known.Quarters == wish.Quarters && known.RawInHalf == wish.RawInHalf && known.Frame == wish.Frame
            && known.InShape == wish.InShape;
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
        while (!fPictures.empty() && fThreads.size() < Threads)
            fThreads.emplace_back([this] { Work(); });
    }
    fChanged.notify_all();
}

void TPictureLoader::LookAhead(const TPhotoLook& look)
{
    {
        const std::lock_guard lock(fMutex);
        fLook = look;
    }
    fChanged.notify_all();
}

void TPictureLoader::Forget()
{
    DecodeAhead({});
    LookAhead({});
}

// The first that waits, if the ones before it leave room for one like them, or that is looked at elsewhere now.
std::shared_ptr<TPictureLoader::TPicture> TPictureLoader::NextToWorkOn()
{
    int64_t bytes = 0;
    for (const auto& picture : fPictures) {
        if (picture->State == TPicture::Waiting)
            return bytes == 0 || bytes + fUsualBytes <= MemoryLimit ? picture : nullptr;
        if (picture->State == TPicture::Done && picture->Look != fLook)
            return picture;
        bytes += picture->State == TPicture::Done ? picture->Bytes : fUsualBytes;
    }
    return nullptr;
}

void TPictureLoader::Work()
{
    std::unique_lock lock(fMutex);
    while (!fEnding) {
        const std::shared_ptr<TPicture> picture = NextToWorkOn();
        if (!picture) {
            fChanged.wait(lock);
            continue;
        }
        const bool isNew = std::exchange(picture->State, TPicture::Working) == TPicture::Waiting;
        const TPhotoLook look = picture->Look = fLook;
        lock.unlock();
        {
            const TBusyThread busy;
            if (isNew)
                picture->DecodeAhead();
            picture->LookAt(look, true, picture->Dropped);
        }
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
