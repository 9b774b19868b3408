// Putting the image into an existing file, beside the frames or pages that are there.
#include "imaging/io/hub/FormatRules.h"
#include "imaging/io/hub/IOWork.h"
#include "imaging/io/metadata/TrueRecord.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/streams/Rewrite.h"

namespace {

bool Rewrite(const QString& fileName, const TProgressRec& progress, const TIERewriter& rewrite)
{
    return IERewriteFile(fileName, progress, rewrite);
}

bool Rewrite(QIODevice& stream, const TProgressRec& progress, const TIERewriter& rewrite)
{
    stream.seek(0);
    return IERewriteStream(stream, progress, rewrite);
}

} // namespace

template <typename Target> int TZidarUdIO::PutFrame(Target& target, int fileType, bool replace)
{
    using TKept = std::conditional_t<std::is_const_v<Target>, QString, std::reference_wrapper<Target>>;
    const auto again = [=, this, kept = TKept(target)] { PutFrame<Target>(kept, fileType, replace); };
    if (WantsWorker() && StartWorker(again, fileType, ieftBeforeOther))
        return -1;
    const TIEIOOperation operation(*this);
    TIEBitmap& bitmap = CheckAttachedBitmap(true);
    const TIEIOWork work(*this, ieftBeforeOther);
    int count = 0;
    RunCodec([&](TProgressRec& progress) {
        TIEBitmap copy;
        const TIEBitmap* image = IEPrepareToWrite(bitmap, copy, fileType, Params(), AutoConvertFormat, progress);
        if (!image)
            return;
        const std::unique_ptr<TIOParams> record = IETrueRecord(Params(), *image);
        const auto put = [&](QIODevice& input, QIODevice& output) {
            count = IECodecSlotsOf(fileType).PutFrame(input, output, *image, *record, progress, replace);
            return count > 0;
        };
        if (!Rewrite(target, progress, put))
            progress.Abort(QStringLiteral("The image could not be put into the file."));
    });
    return fAborting ? 0 : count;
}

int TZidarUdIO::InsertToFileGIF(const QString& fileName)
{
    return PutFrame(fileName, ioGIF, false);
}

int TZidarUdIO::ReplaceFileGIF(const QString& fileName)
{
    return PutFrame(fileName, ioGIF, true);
}

int TZidarUdIO::InsertToFileDCX(const QString& fileName)
{
    return PutFrame(fileName, ioDCX, false);
}

int TZidarUdIO::InsertToFileTIFF(const QString& fileName)
{
    return PutFrame(fileName, ioTIFF, false);
}

int TZidarUdIO::ReplaceFileTIFF(const QString& fileName)
{
    return PutFrame(fileName, ioTIFF, true);
}

int TZidarUdIO::InsertToStreamTIFF(QIODevice& stream)
{
    return PutFrame(stream, ioTIFF, false);
}

int TZidarUdIO::ReplaceStreamTIFF(QIODevice& stream)
{
    return PutFrame(stream, ioTIFF, true);
}
