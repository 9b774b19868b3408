#include "imaging/codecs/tiff/TiffPages.h"

#include "imaging/io/tiff/TiffHandler.h"

#include <set>

namespace {

int Write(TIETIFFHandler& file, const QString& fileName, const TProgressRec& progress)
{
    if (file.WriteFile(fileName, -1, progress))
        return file.PageCount();
    progress.Abort();
    return 0;
}

} // namespace

int IEDeleteTIFFPage(const QString& fileName, int index, const TProgressRec& progress)
{
    return IEDeleteTIFFPages(fileName, std::span(&index, 1), progress);
}

int IEDeleteTIFFPages(const QString& fileName, std::span<const int> pages, const TProgressRec& progress)
{
    TIETIFFHandler file(fileName);
    const int before = file.PageCount();
    const std::set<int, std::greater<>> fromTheEnd(pages.begin(), pages.end());
    for (const int page : fromTheEnd)
        file.DeletePage(page);
    return before > 0 && file.PageCount() == before ? before : Write(file, fileName, progress);
}

int IEMoveTIFFPage(const QString& fileName, int from, int to, const TProgressRec& progress)
{
    TIETIFFHandler file(fileName);
    if (!file.MovePage(from, to)) {
        progress.Abort();
        return 0;
    }
    return from == to ? file.PageCount() : Write(file, fileName, progress);
}
