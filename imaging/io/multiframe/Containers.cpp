// Frames from documents, videos, archives and web addresses, and into AVI files.
#include "imaging/io/multiframe/MultiFrameWork.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/sources/ArchiveSource.h"
#include "imaging/io/sources/AviWriter.h"
#include "imaging/io/sources/Download.h"
#include "imaging/io/sources/PdfSource.h"
#include "imaging/io/sources/VideoSource.h"

#include <QUrl>

bool TZidarUdMIO::LoadFromFilePDF(const QString& fileName, int width, int height, const QString& password)
{
    TIEPDFSource pages({ width, height }, password);
    const bool isPlain = width <= 0 && height <= 0 && password.isEmpty(); // then a grid may fetch pages later
    return LoadFile(fileName, ioPDF, isPlain ? nullptr : &pages);
}

bool TZidarUdMIO::LoadFromStreamPDF(QIODevice& stream, int width, int height, const QString& password)
{
    const TWork work(*this, ietLoading);
    TIEPDFSource pages({ width, height }, password);
    return LoadFrames(stream, {}, ioPDF, &pages);
}

bool TZidarUdMIO::LoadFromMediaFile(const QString& fileName)
{
    TIEVideoSource video;
    return LoadFile(fileName, ioUnknown, &video);
}

bool TZidarUdMIO::LoadFromURL(const QString& url)
{
    const TWork work(*this, ietLoading);
    TProgressRec progress = ProgressOfFrame(0, 1);
    const TIEDownload download = IEDownload(url, progress);
    return download.Stream && LoadFrames(*download.Stream, QUrl(url).toString(QUrl::RemovePassword), download.FileType);
}

// ---- Archives

bool TZidarUdMIO::LoadFromFileZIP(const QString& fileName, const QString& password)
{
    const QString file = IESplitArchivePath(fileName).File;
    TIEArchiveSource archive(file, password);
    return LoadFile(file, ioZIP, &archive);
}

bool TZidarUdMIO::LoadFromStreamZIP(QIODevice& stream, const QString& password)
{
    const TWork work(*this, ietLoading);
    TIEArchiveSource archive({}, password);
    return LoadFrames(stream, {}, ioZIP, &archive);
}

bool TZidarUdMIO::ExtractFromFileZIP(const QString& fileName, const TIEEntryChoice& entries, const QString& destFolder,
    bool useFullPath, const QString& password)
{
    const TWork work(*this, ietLoading);
    TProgressRec progress = ProgressOfFrame(0, 1);
    return TIEExtraction { entries, destFolder, useFullPath, password }.From(fileName, progress);
}

bool TZidarUdMIO::ExtractFromStreamZIP(QIODevice& stream, const TIEEntryChoice& entries, const QString& destFolder,
    bool useFullPath, const QString& password)
{
    const TWork work(*this, ietLoading);
    TProgressRec progress = ProgressOfFrame(0, 1);
    return TIEExtraction { entries, destFolder, useFullPath, password }.From(stream, progress);
}

TIEEntryChoice TZidarUdMIO::SelectedEntries() const
{
    if (!fMView)
        return -1;
    std::vector<int> entries;
    for (const int index : fMView->IOSelectedImages())
        if (const int tag = IEMBitmap()->Peek(index).Entry.Tag; tag >= 0)
            entries.push_back(tag);
    return entries;
}

// ---- AVI files

bool TZidarUdMIO::SaveToFileAVI(
    const QString& fileName, const QByteArray& codec, bool selectedOnly, const QString& wavFilename)
{
    const TWork work(*this, ietSaving);
    const std::vector<int> frames = FramesToSave(selectedOnly);
    if (frames.empty())
        return Refuse(QStringLiteral("There are no images to save."));
    const TIEMultiBitmap::TFrame& first = IEMBitmap()->Frame(0);
    const QSize size(first.Bitmap->Width(), first.Bitmap->Height());
    constexpr int UsualDelay = 100; // milliseconds, of pages that tell none; as in animations
    const double rate = 1000.0 / (first.DelayTime > 0 ? first.DelayTime : UsualDelay);
    const bool withPalette = std::ranges::all_of(
        frames, [this](int index) { return Params(index)->SamplesPerPixel == 1 && Params(index)->BitsPerSample == 8; });

    TIEAVIWriter::CheckSoundName(wavFilename);
    TIEAVIWriter writer(fileName);
    const TProgressRec progress = SilentProgress();
    if (writer.Create(size, rate, codec, wavFilename, progress) != ieaviOK)
        return false;
    for (size_t i = 0; i < frames.size() && !fAborting; ++i) {
        const TIEBitmap& bitmap = *IEMBitmap()->Frame(frames[i]).Bitmap;
        if (bitmap.IsEmpty())
            return Refuse(QStringLiteral("Image %1 is empty.").arg(frames[i] + 1));
        writer.AddFrame(bitmap, withPalette, progress);
        Report(int(i) + 1, int(frames.size()), 0);
    }
    if (fAborting)
        return false;
    Written = { writer.Close(progress), {} };
    IEMBitmap()->Filename = fileName;
    return true;
}
