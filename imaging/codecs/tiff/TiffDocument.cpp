#include "imaging/codecs/tiff/TiffDocument.h"

#include "imaging/codecs/tiff/TiffCodec.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "imaging/io/tiff/TiffHandler.h"
#include "imaging/io/tiff/TiffPageWriter.h"
#include "imaging/io/tiff/TiffStoredPage.h"

namespace {

// Standing at its start; nullptr after a failure.
std::unique_ptr<QIODevice> FileOfOnePage(
    const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, const TIETIFFStoredPage* stored = nullptr)
{
    std::unique_ptr<QIODevice> file = IEMakeWorkStream(int64_t(bitmap.RowLen()) * bitmap.Height());
    WriteTIFFPage(*file, bitmap, params, progress, stored);
    if (progress.Aborted() || !(file->seek(0) || IEAbortWriting(*file, progress)))
        return nullptr;
    return file;
}

class TFrameWriter final : public TIEFrameWriter, public TIEStoredPageWriter
{
public:
    TFrameWriter(QIODevice& stream, int64_t pixelBytes)
        : fStream(stream)
        , fPixelBytes(pixelBytes)
    { }

    void AddFrame(const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress) override
    {
        Add(bitmap, params, progress, nullptr);
    }
    void AddStoredPage(
        const TIETIFFStoredPage& stored, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress) override
    {
        Add(bitmap, params, progress, &stored);
    }

private:
    void Add(const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, const TIETIFFStoredPage* stored)
    {
        constexpr int ClassicTIFF = 42, BigTIFF = 43;
        constexpr int64_t LargestClassicTIFF = int64_t(4'000) << 20;
        const bool isBig = std::exchange(params.TIFF_BigTIFF, false) || fPixelBytes > LargestClassicTIFF;
        if (!fPages)
            fPages.emplace(fStream, std::endian::little, isBig ? BigTIFF : ClassicTIFF, progress.Silent());
        const std::unique_ptr<QIODevice> page = FileOfOnePage(bitmap, params, progress, stored);
        if (page && !fPages->AddFile(*page))
            progress.Abort(fPages->Error());
    }

    QIODevice& fStream;
    const int64_t fPixelBytes;
    std::optional<TTIFFPageWriter> fPages;
};

} // namespace

std::unique_ptr<TIEFrameWriter> IEMakeTIFFFrameWriter(QIODevice& stream, const TIEFramesToWrite& frames)
{
    return std::make_unique<TFrameWriter>(stream, frames.PixelBytes);
}

int IEPutTIFFPage(QIODevice& input, QIODevice& output, const TIEBitmap& bitmap, TIOParams& params,
    TProgressRec& progress, bool replace)
{
    TIETIFFHandler file;
    if (input.size() > input.pos() && !file.ReadStream(input))
        return progress.Abort(QStringLiteral("This is no TIFF file."));
    std::unique_ptr<QIODevice> page = FileOfOnePage(bitmap, params, progress);
    if (!page)
        return 0;
    const int index = std::max(params.TIFF_ImageIndex, 0);
    if (!file.InsertWrittenPage(std::move(page), index))
        return progress.Abort(file.Error());
    if (replace)
        file.DeletePage(index + 1);
    return file.WriteStream(output, -1, progress.Silent()) ? file.PageCount() : progress.Abort(file.Error());
}
