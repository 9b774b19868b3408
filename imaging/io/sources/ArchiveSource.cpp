#include "imaging/io/sources/ArchiveSource.h"

#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"
#include "platform/Streams.h"

#include <QScopedValueRollback>

TIEArchiveSource::TIEArchiveSource(const QString& fileName, const QString& password)
    : fFileName(fileName)
    , fPassword(password)
{ }

int TIEArchiveSource::Open(QIODevice& stream, TProgressRec& progress)
{
    return fArchive.Open(stream, fFileName, fPassword, progress) ? int(fArchive.Entries().size()) : 0;
}

void TIEArchiveSource::ReadFrame(int index, TIEBitmap* bitmap, TIOParams& params, TProgressRec& progress)
{
    params.Width = params.Height = params.OriginalWidth = params.OriginalHeight = params.FileType = 0;
    if (!bitmap)
        return;
    if (index != fUnpacked) {
        std::optional<QByteArray> content = fArchive.Unpack(index, progress);
        if (!content)
            return;
        fContent = std::move(*content);
        fUnpacked = index;
    }
    const QString& path = fArchive.Entries()[size_t(index)].Path;
    TIEBlockStream stream(fContent);
    params.FileType = IEFileTypeOfFile(stream, path, ieftContentFirst);
    const TIEFileFormatInfo* const format = IEFileFormatInfoOf(params.FileType);
    if (!format || !format->ReadFunction || params.FileType == ioZIP) {
        progress.Abort(QStringLiteral("\"%1\" in the archive is not a known image format.").arg(path), iefkUnsupported);
        return;
    }
    const QScopedValueRollback entry(params.ImageIndex, 0), entries(params.ImageCount);
    format->ReadFunction(stream, *bitmap, params, progress, false);
}

void TIEArchiveSource::CompleteFrame(TIEMultiBitmap::TFrame& frame)
{
    const TIEArchiveEntry& entry = fArchive.Entries()[size_t(fUnpacked)];
    frame.Name = frame.Params->Filename = entry.Path;
    frame.Entry = { fUnpacked, entry.Size, entry.Created, entry.Modified };
}
