// Videos that stay open from frame to frame, for reading or for writing.
#include "imaging/io/hub/IOWork.h"
#include "imaging/io/hub/OpenVideo.h"
#include "imaging/io/sources/AviWriter.h"
#include "imaging/io/streams/StreamHelpers.h"

#include <QScopedValueRollback>

int TZidarUdIO::OpenVideo(std::unique_ptr<TIEOpenVideo>& video, const QString& fileName)
{
    const TIEIOOperation operation(*this);
    TIOParams& params = Params();
    params.ImageCount = 0;
    params.Filename = fileName;
    params.FileType = ioUnknown;
    video = std::make_unique<TIEOpenVideo>();
    video->File.setFileName(fileName);
    const QScopedValueRollback first(params.ImageIndex, 0);
    const bool isOpen = RunCodec([&](TProgressRec& progress) {
        if (IEOpenForReading(video->File, progress))
            video->Frames.Read(video->File, nullptr, params, progress);
    });
    if (!isOpen)
        video.reset();
    return params.ImageCount;
}

bool TZidarUdIO::LoadFromVideo(TIEOpenVideo* video, int frameIndex)
{
    const TIEIOOperation operation(*this);
    CheckAttachedBitmap(false);
    TProgressRec progress = Progress();
    const bool isOpen = video ? video->File.seek(0) : progress.Abort(QStringLiteral("No video is open."));
    if (!isOpen || frameIndex < 0 || frameIndex >= video->Frames.Count(video->File, progress)) {
        IEAbortNoSuchFrame(frameIndex, progress);
        DoFinishWork(ieftAfterLoad);
        return false;
    }
    Params().ImageIndex = frameIndex;
    return LoadFrame(video->Frames, video->File, video->File.fileName(), ioUnknown);
}

int TZidarUdIO::OpenAVIFile(const QString& fileName)
{
    CloseAVIFile();
    return OpenVideo(fAVI, fileName);
}

bool TZidarUdIO::LoadFromAVI(int frameIndex)
{
    if (WantsWorker() && StartWorker([=, this] { LoadFromAVI(frameIndex); }))
        return true;
    return LoadFromVideo(fAVI.get(), frameIndex);
}

void TZidarUdIO::CloseAVIFile()
{
    WaitThreads(false);
    fAVI.reset();
    const std::unique_ptr<TIEAVIWriter> writer = std::move(fAVIWriter);
    if (writer && !writer->IsSpoilt())
        writer->Close(Progress());
}

int TZidarUdIO::OpenMediaFile(const QString& fileName)
{
    const int count = OpenVideo(fMediaFile, fileName);
    if (count > 0)
        ResetModified(false);
    return count;
}

bool TZidarUdIO::LoadFromMediaFile(int frameIndex)
{
    return LoadFromVideo(fMediaFile.get(), frameIndex);
}

void TZidarUdIO::CloseMediaFile()
{
    fMediaFile.reset();
}

TIECreateAVIFileResult TZidarUdIO::CreateAVIFile(
    const QString& fileName, double rate, const QByteArray& codec, const QString& wavFilename)
{
    TIEAVIWriter::CheckSoundName(wavFilename);
    CloseAVIFile();
    const TIEIOOperation operation(*this);
    QSize size(Params().Width, Params().Height);
    if (const TIEBitmap* bitmap = IEBitmap(); bitmap && size.isEmpty())
        size = { bitmap->Width(), bitmap->Height() };
    auto writer = std::make_unique<TIEAVIWriter>(fileName);
    const TIECreateAVIFileResult result = writer->Create(size, rate, codec, wavFilename, Progress());
    if (result == ieaviOK)
        fAVIWriter = std::move(writer);
    return result;
}

bool TZidarUdIO::SaveToAVI()
{
    const TIEIOOperation operation(*this);
    const TIEBitmap& bitmap = CheckAttachedBitmap(true);
    if (!fAVIWriter)
        return Progress().Abort(QStringLiteral("No video is being written."));
    const bool withPalette = Params().SamplesPerPixel == 1 && Params().BitsPerSample == 8;
    return RunCodec([&](TProgressRec& progress) { fAVIWriter->AddFrame(bitmap, withPalette, progress); });
}
