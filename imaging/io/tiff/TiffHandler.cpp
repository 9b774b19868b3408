#include "imaging/io/tiff/TiffHandler.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "imaging/io/tiff/TiffPageWriter.h"
#include "platform/SafeFile.h"

#include <QFile>

namespace {

std::shared_ptr<const TTIFFSource> OpenFile(const QString& fileName)
{
    auto file = std::make_unique<QFile>(fileName);
    return IEOpenForReading(*file) ? IEOpenTIFF(std::move(file)) : nullptr;
}

} // namespace

// ---- Files

void TIETIFFHandler::Clear()
{
    TIETIFFHandler empty;
    empty.OnProgress = std::move(OnProgress);
    empty.OnFinishWork = std::move(OnFinishWork);
    *this = std::move(empty);
}

bool TIETIFFHandler::Read(const std::shared_ptr<const TTIFFSource>& source)
{
    Clear();
    if (!source)
        return false;
    TProgressRec progress;
    progress.OnProgress = OnProgress;
    fPages = IEReadTIFFPages(source, false, progress);
    fOrder = source->Order();
    fVersion = source->Version;
    if (OnFinishWork)
        OnFinishWork();
    return true;
}

bool TIETIFFHandler::ReadFile(const QString& fileName)
{
    return Read(OpenFile(fileName));
}

bool TIETIFFHandler::ReadStream(QIODevice& stream)
{
    return Read(IEOpenTIFF(stream, stream.pos()));
}

bool TIETIFFHandler::ReadBlock(const QByteArray& block)
{
    return Read(IEOpenTIFF(block));
}

int TIETIFFHandler::Place(int pageIndex) const
{
    return pageIndex < 0 || pageIndex > PageCount() ? PageCount() : pageIndex;
}

bool TIETIFFHandler::Insert(const std::shared_ptr<const TTIFFSource>& source, int pageIndex, bool convert)
{
    if (!source)
        return false;
    std::vector<TTIFFDirectory> pages = IEReadTIFFPages(source);
    if (fPages.empty()) {
        fOrder = source->Order();
        fVersion = source->Version;
    } else if (source->Order() != fOrder) {
        if (!convert)
            throw EIEException("BigEndian files cannot be merged with LittleEndian content");
        for (TTIFFDirectory& page : pages)
            if (!IEConvertTIFFPage(page, fOrder)) {
                fError = QStringLiteral("An image with more than 8 bits for each colour can't join this file.");
                return false;
            }
    }
    fPages.insert(
        fPages.begin() + Place(pageIndex), std::move_iterator(pages.begin()), std::move_iterator(pages.end()));
    return !pages.empty();
}

bool TIETIFFHandler::InsertTIFFFile(const QString& fileName, int pageIndex)
{
    return Insert(OpenFile(fileName), pageIndex);
}

bool TIETIFFHandler::InsertTIFFStream(QIODevice& stream, int pageIndex)
{
    return Insert(IEOpenTIFF(stream, stream.pos()), pageIndex);
}

bool TIETIFFHandler::InsertTIFFBlock(const QByteArray& block, int pageIndex)
{
    return Insert(IEOpenTIFF(block), pageIndex);
}

bool TIETIFFHandler::WriteFile(const QString& fileName, int page, const TProgressRec& progress)
{
    TSafeFile file(fileName);
    if (file.Open() && !WriteStream(file.Device(), page, progress) && file.Error().isEmpty())
        return false;
    const bool written = file.Error().isEmpty() && file.Commit();
    fError = file.Error();
    return written;
}

bool TIETIFFHandler::WriteStream(QIODevice& stream, int page, const TProgressRec& progress)
{
    const bool isSingle = Page(page) != nullptr;
    const int first = isSingle ? page : 0, end = isSingle ? page + 1 : PageCount();
    TTIFFPageWriter writer(stream, fOrder, fVersion, progress);
    TProgressRec reporting = progress;
    if (!reporting.OnProgress)
        reporting.OnProgress = OnProgress;
    reporting.Start(end - first);
    bool written = first < end && reporting.Step(0);
    for (int i = first; i < end && written; ++i)
        written = writer.AddPage(fPages[size_t(i)]) && reporting.Step(i + 1 - first);
    fError = first < end ? writer.Error() : QStringLiteral("A file needs at least one page.");
    if (!isSingle && OnFinishWork)
        OnFinishWork();
    return written && !progress.Aborted();
}

// ---- Pages

const TTIFFDirectory* TIETIFFHandler::Page(int pageIndex) const
{
    return pageIndex >= 0 && pageIndex < PageCount() ? &fPages[size_t(pageIndex)] : nullptr;
}

bool TIETIFFHandler::DeletePage(int pageIndex)
{
    if (!Page(pageIndex))
        return false;
    fPages.erase(fPages.begin() + pageIndex);
    return true;
}

bool TIETIFFHandler::MovePage(int curIndex, int newIndex)
{
    if (!Page(curIndex) || !Page(newIndex))
        return false;
    const auto from = fPages.begin() + curIndex, to = fPages.begin() + newIndex;
    if (from < to)
        std::rotate(from, from + 1, to + 1);
    else
        std::rotate(to, from, from + 1);
    return true;
}

bool TIETIFFHandler::ExchangePage(int index1, int index2)
{
    if (!Page(index1) || !Page(index2))
        return false;
    std::swap(fPages[size_t(index1)], fPages[size_t(index2)]);
    return true;
}

int TIETIFFHandler::InsertPage(int pageIndex)
{
    const int place = Place(pageIndex);
    fPages.emplace(fPages.begin() + place)->IsChanged = true;
    return place;
}

int TIETIFFHandler::InsertPage(int pageIndex, const TIETIFFHandler& source, int sourcePage)
{
    const TTIFFDirectory* page = source.Page(sourcePage);
    if (fPages.empty()) {
        fOrder = source.fOrder;
        fVersion = source.fVersion;
    }
    if (!page || source.fOrder != fOrder)
        return -1;
    const int place = Place(pageIndex);
    fPages.insert(fPages.begin() + place, TTIFFDirectory(*page));
    return place;
}

bool TIETIFFHandler::InsertWrittenPage(std::unique_ptr<QIODevice> file, int pageIndex)
{
    return Insert(IEOpenTIFF(std::move(file)), pageIndex, true);
}
