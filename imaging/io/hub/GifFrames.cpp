// GIF animations: going from frame to frame.
#include "imaging/io/hub/GifFrames.h"

#include "imaging/codecs/gif/GifCodec.h"
#include "imaging/io/hub/IOWork.h"

namespace {

void ReadAll(TIEGIFFrames& frames, QIODevice& stream, const TIOParams& options, TProgressRec& progress)
{
    const qint64 start = stream.pos();
    for (int i = 0, count = 1; i < count && !progress.Aborted(); ++i) {
        auto params = std::make_shared<TIOParams>();
        params->Assign(options);
        params->ImageIndex = i;
        auto bitmap = std::make_unique<TIEBitmap>();
        stream.seek(start);
        frames.Reader.Read(stream, *bitmap, *params, progress);
        count = params->ImageCount;
        frames.All.Add(std::move(bitmap));
        frames.All.Frame(i).Params = params;
    }
}

} // namespace

TIEGIFFrames::TIEGIFFrames(const QFileInfo& file)
    : fPath(file.absoluteFilePath())
    , fTime(file.lastModified())
    , fSize(file.size())
{ }

bool TIEGIFFrames::IsOf(const QFileInfo& file) const
{
    return file.absoluteFilePath() == fPath && file.lastModified() == fTime && file.size() == fSize;
}

void TZidarUdIO::ReadGIF(QIODevice& stream, const QString& fileName, TIEBitmap& bitmap, TProgressRec& progress)
{
    TIOParams& params = Params();
    const bool worthKeeping = GIFFrameCaching >= iefcAlways || (GIFFrameCaching == iefcAuto && params.ImageIndex > 0);
    if (fileName.isEmpty() || params.GIF_RAWLoad || !worthKeeping) {
        fGIFFrames.reset();
        ReadGIFStream(stream, bitmap, params, progress);
        return;
    }
    const QFileInfo file(fileName);
    if (!fGIFFrames || !fGIFFrames->IsOf(file))
        fGIFFrames = std::make_unique<TIEGIFFrames>(file);
    if (GIFFrameCaching != iefcAllFrames || !fView) {
        fGIFFrames->Reader.Read(stream, bitmap, params, progress);
    } else {
        TIEMultiBitmap& all = fGIFFrames->All;
        if (all.IsEmpty())
            ReadAll(*fGIFFrames, stream, params, progress);
        const int index = std::clamp(params.ImageIndex, 0, all.Count() - 1);
        bitmap.AssignEx(*all.Frame(index).Bitmap);
        params.Assign(*all.Frame(index).Params);
        params.ImageCount = all.Count();
    }
    if (params.ImageCount < 2 || progress.Aborted())
        fGIFFrames.reset();
}
