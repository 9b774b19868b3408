// Pages of PDF files, entries of archives, web addresses and resources.
#include "imaging/io/hub/FrameCache.h"
#include "imaging/io/hub/IOWork.h"
#include "imaging/io/sources/ArchiveSource.h"
#include "imaging/io/sources/Download.h"
#include "imaging/io/sources/PdfSource.h"
#include "imaging/io/streams/StreamHelpers.h"

#include <QScopedValueRollback>

// ---- PDF

bool TZidarUdIO::LoadFromFilePDF(const QString& fileName, int width, int height, const QString& password)
{
    if (WantsWorker() && StartWorker([=, this] { LoadFromFilePDF(fileName, width, height, password); }))
        return true;
    const TIEIOOperation operation(*this);
    QFile file(fileName);
    TIEPDFSource pages({ width, height }, password);
    return Open(file) && LoadFrame(pages, file, fileName, ioPDF);
}

bool TZidarUdIO::LoadFromStreamPDF(QIODevice& stream, int width, int height, const QString& password)
{
    if (WantsWorker() && StartWorker([=, this, &stream] { LoadFromStreamPDF(stream, width, height, password); }))
        return true;
    const TIEIOOperation operation(*this);
    TIEPDFSource pages({ width, height }, password);
    return LoadFrame(pages, stream, {}, ioPDF);
}

bool TZidarUdIO::LoadFrame(TIEContainerReader& source, QIODevice& stream, const QString& fileName, int fileType)
{
    return LoadPicture(fileName, fileType, stream.size() - stream.pos(),
        [&](TIEBitmap& bitmap, TProgressRec& progress) { source.Read(stream, bitmap, Params(), progress); });
}

// ---- Archives

bool TZidarUdIO::LoadFromFileZIP(const QString& fileName, int fileIndex, const QString& password)
{
    if (WantsWorker() && StartWorker([=, this] { LoadFromFileZIP(fileName, fileIndex, password); }))
        return true;
    const TIEIOOperation operation(*this);
    const TIEArchivePath path = IESplitArchivePath(fileName);
    QFile file(path.File);
    if (!Open(file))
        return false;
    const TFileStamp& stamp = Params().FileStamp;
    if (!fArchiveCache || !fArchiveCache->IsOf(path.File, stamp) || !password.isEmpty())
        fArchiveCache =
            std::make_unique<TIEFrameCache>(path.File, stamp, std::make_unique<TIEArchiveSource>(path.File, password));
    return LoadEntry(static_cast<TIEArchiveSource&>(*fArchiveCache->Reader), file, fileName, path.Entry, fileIndex);
}

bool TZidarUdIO::LoadFromStreamZIP(QIODevice& stream, int fileIndex, const QString& password)
{
    const TIEIOOperation operation(*this);
    TIEArchiveSource archive({}, password);
    return LoadEntry(archive, stream, {}, {}, fileIndex);
}

bool TZidarUdIO::LoadEntry(
    TIEArchiveSource& archive, QIODevice& stream, const QString& fileName, const QString& entry, int fileIndex)
{
    return LoadPicture(fileName, ioUnknown, stream.size(), [&](TIEBitmap& bitmap, TProgressRec& progress) {
        if (!progress.Report(0) || !archive.Count(stream, progress))
            return;
        const int index = entry.isEmpty() ? fileIndex : archive.Archive().IndexOf(entry, progress);
        if (index >= 0)
            Params().ImageIndex = index;
        if (!progress.Aborted())
            archive.Read(stream, bitmap, Params(), progress);
    });
}

bool TZidarUdIO::Extract(const std::function<void(TProgressRec&)>& extract)
{
    const TIEIOOperation operation(*this);
    const TIEIOWork work(*this, ieftBeforeLoad);
    return RunCodec(extract);
}

bool TZidarUdIO::ExtractFromFileZIP(const QString& fileName, const TIEEntryChoice& entries, const QString& destFolder,
    bool useFullPath, const QString& password)
{
    const TIEExtraction extraction { entries, destFolder, useFullPath, password };
    return Extract([&](TProgressRec& progress) { extraction.From(fileName, progress); });
}

bool TZidarUdIO::ExtractFromStreamZIP(QIODevice& stream, const TIEEntryChoice& entries, const QString& destFolder,
    bool useFullPath, const QString& password)
{
    const TIEExtraction extraction { entries, destFolder, useFullPath, password };
    return Extract([&](TProgressRec& progress) { extraction.From(stream, progress); });
}

// ---- Web addresses

bool TZidarUdIO::LoadFromURL(const QString& url)
{
    if (WantsWorker() && StartWorker([=, this] { LoadFromURL(url); }))
        return true;
    const TIEIOOperation operation(*this);
    DoStartWork(ieftBeforeLoad);
    TIEDownload download;
    if (!RunCodec([&](TProgressRec& progress) { download = IEDownload(url, progress); }))
        return Refuse();
    try {
        return LoadFromStream(*download.Stream, download.FileType) || (download.FileType && Refuse());
    } catch (...) {
        Refuse(); // the end of what was begun above
        throw;
    }
}

// ---- Resources

bool TZidarUdIO::LoadFromResource(
    const QString& modulePath, const QString& resourceType, const QString& resourceName, int fileType)
{
    return LoadResource(modulePath, fileType, [&](const auto& all) { return all.Find(resourceType, resourceName); });
}

bool TZidarUdIO::LoadFromResource(const QString& modulePath, TIEResourceType resourceType, int index, int fileType)
{
    return LoadResource(modulePath, fileType, [&](const auto& all) { return all.Find(resourceType, index); });
}

template <typename Finder> bool TZidarUdIO::LoadResource(const QString& modulePath, int fileType, const Finder& find)
{
    const TIEIOOperation operation(*this);
    QFile file(modulePath);
    if (!IEOpenForReading(file, Progress()))
        return Refuse();
    const uchar* const bytes = file.map(0, file.size());
    const TIEResourceExtractor resources(QByteArrayView(bytes, bytes ? file.size() : 0));
    const TIEResourceExtractor::TResource* const resource = find(resources);
    if (!resource)
        return Refuse(QStringLiteral("The file holds no such resource."));

    // These three are stored without the header by which they would be recognised.
    const TIEResourceType kind = resource->Kind;
    const int bareType = kind == ietrBitmap ? ioBMP : kind == ietrIcon ? ioICO : kind == ietrCursor ? ioCUR : ioUnknown;
    const QScopedValueRollback isBare(Params().IsResource, bareType != ioUnknown);
    return LoadFromBuffer(resource->Data, fileType ? fileType : bareType);
}
