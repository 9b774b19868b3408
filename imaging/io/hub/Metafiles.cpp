// Importing a metafile in a size of the caller's, and drawing one over the picture.
#include "imaging/io/hub/IOWork.h"
#include "imaging/io/metafile/MetafileImport.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/io/streams/StreamHelpers.h"

#include <QFile>

bool TZidarUdIO::ImportMetafile(const QString& fileName, int width, int height, bool maintainAR)
{
    const TColor background = IEIOSettings().EMFBackgroundColor;
    return ImportMetafile(
        fileName, width, height, background == clNone, background == clNone ? clWhite : background, maintainAR);
}

bool TZidarUdIO::ImportMetafile(
    const QString& fileName, int width, int height, bool withAlpha, TColor backgroundFill, bool maintainAR)
{
    if (WantsWorker()
        && StartWorker([=, this] { ImportMetafile(fileName, width, height, withAlpha, backgroundFill, maintainAR); }))
        return true;
    const TIEIOOperation operation(*this);
    QFile file(fileName);
    if (!Open(file))
        return false;
    return Import(TIEMetafile(file, Progress()), fileName, { width, height, withAlpha, backgroundFill, maintainAR });
}

bool TZidarUdIO::ImportMetafile(
    QIODevice& stream, int width, int height, bool withAlpha, TColor backgroundFill, bool maintainAR)
{
    const TIEIOOperation operation(*this);
    return ImportMetafile(TIEMetafile(stream, Progress()), width, height, withAlpha, backgroundFill, maintainAR);
}

bool TZidarUdIO::ImportMetafile(
    const TIEMetafile& meta, int width, int height, bool withAlpha, TColor backgroundFill, bool maintainAR)
{
    const TIEIOOperation operation(*this);
    return Import(meta, {}, { width, height, withAlpha, backgroundFill, maintainAR });
}

bool TZidarUdIO::ImportMetafile(
    const TMetafile& meta, int width, int height, bool withAlpha, TColor backgroundFill, bool maintainAR)
{
    const TIEIOOperation operation(*this);
    return width != 0 && height != 0
        && Import(meta, {}, { width, height, withAlpha, backgroundFill, maintainAR, false });
}

bool TZidarUdIO::Import(const TIEMetafile& meta, const QString& fileName, TIEMetafileImport import)
{
    if (!meta.CheckNotEmpty(Progress()))
        return Refuse();
    if (import.Width == 0 && import.Height == 0)
        return false;
    import.LastResort = Background();
    return LoadPicture(fileName, ioUnknown, meta.FileSize(),
        [&](TIEBitmap& bitmap, TProgressRec& progress) { IEImportMetafile(meta, import, bitmap, Params(), progress); });
}

void TZidarUdIO::MergeMetafile(const QString& fileName, int x, int y, int width, int height)
{
    const TIEIOOperation operation(*this);
    if (width == 0 || height == 0 || !IEBitmap())
        return DoFinishWork(ieftAfterOther);
    RunWork(ieftBeforeOther, [&](TProgressRec& progress) {
        QFile file(fileName);
        if (!IEOpenForReading(file, progress))
            return;
        TIEDecodingBudget budget(file.size());
        progress.Budget = &budget;
        IEMergeMetafile(TIEMetafile(file, progress), CheckAttachedBitmap(false), x, y, width, height, progress);
        CheckAttachedBitmap(false).Change.Pixels = true;
        Update();
    });
}
