#include "imaging/io/multiframe/MultiFrameIO.h"

#include "imaging/io/hub/IO.h"
#include "imaging/io/multiframe/MultiFrameWork.h"
#include "platform/Streams.h"

TZidarUdMIO::TZidarUdMIO()
    : fOwnFrames(std::make_unique<TIEMultiBitmap>())
    , fIEMBitmap(fOwnFrames.get())
{ }

TZidarUdMIO::TZidarUdMIO(TIEMultiBitmap& frames)
    : fIEMBitmap(&frames)
{ }

TZidarUdMIO::TZidarUdMIO(TIEIOMView& view)
    : fMView(&view)
{ }

QString TZidarUdMIO::ZidarUdVersion()
{
    return TZidarUdIO::ZidarUdVersion();
}

void TZidarUdMIO::SetAttachedMView(TIEIOMView* view)
{
    if (view == fMView && IEMBitmap())
        return;
    fMView = view;
    fOwnFrames = view ? nullptr : std::make_unique<TIEMultiBitmap>();
    fIEMBitmap = fOwnFrames.get();
}

void TZidarUdMIO::SetAttachedIEMBitmap(TIEMultiBitmap* frames)
{
    if (!frames && fMView)
        return;
    fMView = nullptr;
    fIEMBitmap = frames;
    if (frames != fOwnFrames.get())
        fOwnFrames.reset();
}

TIEMultiBitmap* TZidarUdMIO::IEMBitmap() const
{
    return fMView ? &fMView->IOFrames() : fIEMBitmap;
}

TIOMultiParams& TZidarUdMIO::ParamsList()
{
    TIEMultiBitmap* const frames = IEMBitmap();
    if (!frames || frames->IsEmpty())
        return fParamsList;
    // The frames hold the records, and whoever moves a frame moves its record: the list only shares them.
    std::vector<std::shared_ptr<TIOParams>> records;
    for (int i = 0; i < frames->Count(); ++i)
        records.push_back(frames->Record(i));
    fParamsList.Share(std::move(records));
    for (int i = 0; i < frames->Count(); ++i)
        if (!frames->Peek(i).Params)
            frames->Peek(i).Params = fParamsList.SharedParams(i);
    return fParamsList;
}

TIOParams* TZidarUdMIO::Params(int index)
{
    TIEMultiBitmap* const frames = IEMBitmap();
    const bool isThere = frames && index >= 0 && index < frames->Count() && frames->Record(index);
    return isThere ? frames->Record(index).get() : ParamsList().Params(index);
}

void TZidarUdMIO::Update()
{
    if (fMView)
        fMView->IOFramesChanged();
}

void TZidarUdMIO::SetProgressTask(TIETask task)
{
    fProgressTask = task;
    if (fMView)
        fMView->SetIOTask(task);
}

TProgressRec TZidarUdMIO::SilentProgress()
{
    TProgressRec progress(fAborting);
    progress.Failure = &fFailure;
    return progress;
}

TProgressRec TZidarUdMIO::ProgressOfFrame(int frame, int count)
{
    TProgressRec progress = SilentProgress();
    progress.OnProgress = [=, this](int percent) { Report(frame, count, percent); };
    return progress;
}

void TZidarUdMIO::Report(int frame, int count, int percent)
{
    if (OnProgress)
        OnProgress(int((int64_t(frame) * 100 + percent) / std::max(count, 1)));
}

// ---- Records alone

namespace {

// A list doesn't say why it ends early: a hub that is asked for the next frame does.
bool TellWhy(const TIOMultiParams& records, const TProgressRec& progress, const std::function<bool(TZidarUdIO&)>& read)
{
    TZidarUdIO io;
    io.Params().SetImageIndex(records.Count());
    return !read(io) && progress.Abort(io.Error(), io.Failure().Kind);
}

} // namespace

bool TZidarUdMIO::ReadParams(const std::function<bool(TIOMultiParams&)>& read)
{
    const TWork work(*this, ietLoading);
    TIOMultiParams records;
    if (!read(records))
        return Refuse(QStringLiteral("The image data can't be read."));
    TIEMultiBitmap* const frames = IEMBitmap();
    for (int i = 0; frames && i < std::min(frames->Count(), records.Count()); ++i)
        frames->Peek(i).Params = records.SharedParams(i);
    fParamsList = std::move(records);
    return true;
}

bool TZidarUdMIO::ParamsFromFile(const QString& fileName, int fileType)
{
    return ReadParams([&](TIOMultiParams& records) {
        return records.Read(fileName, fileType) || TellWhy(records, SilentProgress(), [&](TZidarUdIO& io) {
            return io.ParamsFromFile(fileName, fileType);
        });
    });
}

bool TZidarUdMIO::ParamsFromFile(const QString& fileName, bool useExtension)
{
    return ReadParams([&](TIOMultiParams& records) {
        return records.Read(fileName, useExtension) || TellWhy(records, SilentProgress(), [&](TZidarUdIO& io) {
            return io.ParamsFromFile(fileName, useExtension);
        });
    });
}

bool TZidarUdMIO::ParamsFromStream(QIODevice& stream, int fileType)
{
    const qint64 start = stream.pos();
    return ReadParams([&](TIOMultiParams& records) {
        return records.Read(stream, fileType) || TellWhy(records, SilentProgress(), [&](TZidarUdIO& io) {
            return stream.seek(start) && io.ParamsFromStream(stream, fileType);
        });
    });
}

bool TZidarUdMIO::ParamsFromBuffer(QByteArrayView buffer, int fileType)
{
    TIEBlockStream stream(buffer);
    return ParamsFromStream(stream, fileType);
}
