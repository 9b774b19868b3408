// Going from frame to frame.
#include "imaging/io/hub/FrameCache.h"

#include "imaging/io/hub/IOWork.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/streams/FileNotes.h"

namespace {

void ReadAll(TIEFrameCache& frames, QIODevice& stream, const TIOParams& options, TProgressRec& progress)
{
    const qint64 start = stream.pos();
    for (int i = 0, count = 1; i < count && !progress.Aborted(); ++i) {
        auto params = std::make_shared<TIOParams>();
        params->Assign(options);
        params->ImageIndex = i;
        auto bitmap = std::make_unique<TIEBitmap>();
        stream.seek(start);
        frames.Reader->Read(stream, *bitmap, *params, progress);
        count = params->ImageCount;
        frames.All.Add(std::move(bitmap));
        frames.All.Frame(i).Params = params;
    }
}

} // namespace

TIEFrameCache::TIEFrameCache(const QString& path, const TFileStamp& stamp, std::unique_ptr<TIEFrameReader> reader)
    : Reader(std::move(reader))
    , fPath(path)
    , fStamp(stamp)
{ }

// Those of the frame before, as long as nobody writes to the file.
std::shared_ptr<TIEFileNotes> TZidarUdIO::NotesOfFile()
{
    const bool isFurtherFrame = fSeeking || Params().ImageIndex > 0;
    const TFileStamp stamp = isFurtherFrame ? Params().FileStamp : TFileStamp();
    if (!isFurtherFrame || !fNotes || stamp != fNotesStamp)
        fNotes = std::make_shared<TIEFileNotes>();
    fNotesStamp = stamp;
    return fNotes;
}

// Of GIF animations.
void TZidarUdIO::ReadCachedFrame(QIODevice& stream, const QString& fileName, TIEBitmap& bitmap, TProgressRec& progress)
{
    TIOParams& params = Params();
    const bool worthKeeping =
        GIFFrameCaching >= iefcAlways || (GIFFrameCaching == iefcAuto && (fSeeking || params.ImageIndex > 0));
    if (fileName.isEmpty() || params.GIF_RAWLoad || !worthKeeping) {
        fFrameCache.reset();
        IEFileFormatInfoOf(ioGIF)->ReadFunction(stream, bitmap, params, progress, false);
        if (params.GIF_RAWLoad && fView && !bitmap.IsEmpty())
            fView->IOMoveCurrentLayer(params.GIF_XPos, params.GIF_YPos);
        return;
    }
    if (!fFrameCache || !fFrameCache->IsOf(fileName, params.FileStamp))
        fFrameCache =
            std::make_unique<TIEFrameCache>(fileName, params.FileStamp, IECodecSlotsOf(ioGIF).MakeFrameReader());
    if (GIFFrameCaching != iefcAllFrames || !fView) {
        fFrameCache->Reader->Read(stream, bitmap, params, progress);
    } else {
        TIEMultiBitmap& all = fFrameCache->All;
        if (all.IsEmpty())
            ReadAll(*fFrameCache, stream, params, progress);
        const int index = std::clamp(params.ImageIndex, 0, all.Count() - 1);
        bitmap.AssignEx(*all.Frame(index).Bitmap);
        params.Assign(*all.Frame(index).Params);
        params.ImageCount = all.Count();
    }
    if (params.ImageCount < 2 || progress.Aborted())
        fFrameCache.reset();
}
