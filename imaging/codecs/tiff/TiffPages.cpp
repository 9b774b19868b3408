#include "imaging/codecs/tiff/TiffPages.h"

#include "imaging/io/streams/Rewrite.h"
#include "imaging/io/tiff/TiffHandler.h"

#include <set>

namespace {

int Write(TIETIFFHandler& file, const QString& fileName, const TProgressRec& progress)
{
    return file.WriteFile(fileName, -1, progress) ? file.PageCount() : progress.Abort(file.Error());
}

// False: it is a TIFF file, and has none of them.
bool Delete(TIETIFFHandler& file, std::span<const int> pages)
{
    const int before = file.PageCount();
    const std::set<int, std::greater<>> fromTheEnd(pages.begin(), pages.end());
    for (const int page : fromTheEnd)
        file.DeletePage(page);
    return before == 0 || file.PageCount() < before;
}

} // namespace

int IEDeleteTIFFPageFile(const QString& fileName, int index, const TProgressRec& progress)
{
    return IEDeleteTIFFPages(fileName, std::span(&index, 1), progress);
}

int IEDeleteTIFFPages(const QString& fileName, std::span<const int> pages, const TProgressRec& progress)
{
    TIETIFFHandler file(fileName);
    return Delete(file, pages) ? Write(file, fileName, progress) : file.PageCount();
}

int IEDeleteTIFFPage(QIODevice& stream, int index, const TProgressRec& progress)
{
    return IEDeleteTIFFPages(stream, std::span(&index, 1), progress);
}

int IEDeleteTIFFPages(QIODevice& stream, std::span<const int> pages, const TProgressRec& progress)
{
    const qint64 start = stream.pos();
    TIETIFFHandler file(stream);
    stream.seek(start);
    const auto write = [&](QIODevice&, QIODevice& output) {
        return file.WriteStream(output, -1, progress) || progress.Abort(file.Error());
    };
    return !Delete(file, pages) || IERewriteStream(stream, progress, write) ? file.PageCount() : 0;
}
