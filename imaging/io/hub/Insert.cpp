// Putting the image into an existing file, beside the frames or pages that are there.
#include "imaging/codecs/gif/GifCodec.h"
#include "imaging/codecs/pcx/PcxCodec.h"
#include "imaging/io/hub/IOWork.h"

int TZidarUdIO::InsertToFileGIF(const QString& fileName)
{
    return PutIntoFile(fileName, IEInsertToFileGIF);
}

int TZidarUdIO::ReplaceFileGIF(const QString& fileName)
{
    return PutIntoFile(fileName, IEReplaceInFileGIF);
}

int TZidarUdIO::InsertToFileDCX(const QString& fileName)
{
    return PutIntoFile(fileName, IEInsertToFileDCX);
}

int TZidarUdIO::PutIntoFile(const QString& fileName, TFrameWriter put)
{
    const TIEIOOperation operation(*this);
    const TIEBitmap& bitmap = CheckAttachedBitmap(true);
    const TIEIOWork work(*this, ieftBeforeOther);
    int count = 0;
    RunCodec([&](TProgressRec& progress) { count = put(fileName, bitmap, Params(), progress); });
    if (fAborting && fError.isEmpty() && !fStopped)
        fError = QStringLiteral("The image could not be put into the file.");
    return fAborting ? 0 : count;
}
