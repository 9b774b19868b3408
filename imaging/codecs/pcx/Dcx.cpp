// Several PCX images in one file: a mark, the position of each, and 0 at the end of the list.
#include "imaging/codecs/pcx/PcxCodec.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "platform/ByteReader.h"

#include <QBuffer>

namespace {

constexpr uint32_t Mark = 0x3ADE68B1;
constexpr int MostPages = 1024;

struct TPages
{
    std::vector<qint64> Begins;
    qint64 End = 0; // of the file

    // False: no such file, or a page lies outside it. Positions count from where the stream stands, which is kept.
    bool Read(QIODevice& stream)
    {
        const QByteArray head = stream.peek(4 * (MostPages + 1));
        End = stream.size() - stream.pos();
        if (head.size() < 4 || IELoadLE32(head.constData()) != Mark)
            return false;
        for (qsizetype i = 4; i + 4 <= head.size() && IELoadLE32(head.constData() + i) != 0; i += 4)
            Begins.push_back(IELoadLE32(head.constData() + i));
        return std::ranges::all_of(Begins, [this](qint64 begin) { return begin < End; });
    }

    // Up to the next page behind it, which needn't be the next of the list.
    qint64 Size(size_t page) const
    {
        qint64 end = End;
        for (const qint64 begin : Begins)
            if (begin > Begins[page])
                end = std::min(end, begin);
        return end - Begins[page];
    }
};

QByteArray ReadPage(QIODevice& stream, const TPages& pages, size_t page)
{
    const qint64 start = stream.pos();
    stream.seek(start + pages.Begins[page]);
    const QByteArray content = stream.read(pages.Size(page));
    stream.seek(start);
    return content;
}

bool WritePages(QIODevice& stream, const std::vector<QByteArray>& pages, const TProgressRec& progress)
{
    if (pages.size() > MostPages)
        return progress.AbortUnsupported("DCX with more than 1,024 pages");
    QByteArray file(qsizetype(4 * (pages.size() + 2)), '\0');
    IEStoreLE32(file.data(), Mark);
    for (size_t i = 0; i < pages.size(); i++) {
        if (file.size() > UINT32_MAX)
            return progress.AbortUnsupported("DCX of more than 4 GiB");
        IEStoreLE32(file.data() + 4 * (i + 1), uint32_t(file.size()));
        file += pages[i];
    }
    return !progress.Aborted() && IECheckedWrite(stream, file.constData(), file.size(), progress);
}

QByteArray MakePage(const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    QBuffer page;
    page.open(QIODevice::WriteOnly);
    WritePCXStream(page, bitmap, params, progress);
    return page.data();
}

class TFrameWriter : public TIEFrameWriter
{
public:
    explicit TFrameWriter(QIODevice& stream)
        : fStream(stream)
    { }

    void AddFrame(const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress) override
    {
        fPages.push_back(MakePage(bitmap, params, progress));
    }
    void Finish(TProgressRec& progress) override { WritePages(fStream, fPages, progress); }

private:
    QIODevice& fStream;
    std::vector<QByteArray> fPages;
};

} // namespace

bool IsDCXStream(QIODevice& stream)
{
    return TPages().Read(stream);
}

int IEDCXGetPageCount(QIODevice& stream)
{
    TPages pages;
    return pages.Read(stream) ? int(pages.Begins.size()) : 0;
}

void ReadDCXStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    const TIEBudgetScope budget(stream, progress);
    TPages pages;
    if (!pages.Read(stream) || pages.Begins.empty()) {
        progress.AbortDamaged("its list of pages can't be read");
        return;
    }
    const int count = int(pages.Begins.size());
    params.ImageIndex = std::clamp(params.ImageIndex, 0, count - 1);
    QByteArray content = ReadPage(stream, pages, size_t(params.ImageIndex));
    QBuffer page(&content);
    page.open(QIODevice::ReadOnly);
    ReadPCXStream(page, bitmap, params, progress, paramsOnly);
    params.ImageCount = count;
}

void WriteDCXStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    WritePages(stream, { MakePage(bitmap, params, progress) }, progress);
}

std::unique_ptr<TIEFrameWriter> IEMakeDCXFrameWriter(QIODevice& stream, const TIEFramesToWrite&)
{
    return std::make_unique<TFrameWriter>(stream);
}

int IEPutDCXPage(QIODevice& input, QIODevice& output, const TIEBitmap& bitmap, TIOParams& params,
    TProgressRec& progress, bool replace)
{
    TPages old;
    if (input.size() > input.pos() && !old.Read(input))
        return progress.Abort(QStringLiteral("This is no DCX file."));
    std::vector<QByteArray> pages;
    for (size_t i = 0; i < old.Begins.size(); i++) {
        pages.push_back(ReadPage(input, old, i));
        if (pages.back().size() != old.Size(i)) // it would be lost with the old file
            return progress.AbortDamaged("a page can't be read");
    }
    auto at = pages.begin() + std::clamp<ptrdiff_t>(params.ImageIndex, 0, ptrdiff_t(pages.size()));
    if (replace && at != pages.end())
        at = pages.erase(at);
    pages.insert(at, MakePage(bitmap, params, progress));
    return WritePages(output, pages, progress) ? int(pages.size()) : 0;
}
