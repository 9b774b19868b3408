#include "imaging/io/sources/ContainerReader.h"

#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/StreamHelpers.h"

void TIEStreamWindow::LookAt(QIODevice& stream)
{
    fStream = &stream;
    fStart = stream.pos();
    fSize = stream.size() - fStart;
    if (!isOpen())
        open(ReadOnly | Unbuffered);
}

qint64 TIEStreamWindow::readData(char* data, qint64 size)
{
    if (pos() >= fSize)
        return 0;
    return fStream->seek(fStart + pos()) ? fStream->read(data, size) : -1;
}

int TIEContainerReader::Count(QIODevice& stream, TProgressRec& progress)
{
    fWindow.LookAt(stream);
    if (fCount > 0)
        return fCount;
    const qint64 start = stream.pos();
    fCount = Open(fWindow, progress);
    stream.seek(start);
    if (fCount < 1)
        progress.AbortDamaged("it holds no picture");
    if (progress.Aborted())
        fCount = 0;
    return fCount;
}

void TIEContainerReader::Read(QIODevice& stream, TIEBitmap* bitmap, TIOParams& params, TProgressRec& progress)
{
    params.ImageCount = Count(stream, progress);
    if (params.ImageIndex >= 0 && params.ImageIndex < params.ImageCount)
        ReadFrame(params.ImageIndex, bitmap, params, progress);
    else if (params.ImageCount > 0)
        IEAbortNoSuchFrame(params.ImageIndex, progress);
}
