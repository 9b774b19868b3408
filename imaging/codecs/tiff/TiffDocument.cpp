#include "imaging/codecs/tiff/TiffDocument.h"

#include "imaging/codecs/tiff/TiffCodec.h"
#include "imaging/codecs/tiff/TiffContext.h"
#include "imaging/codecs/tiff/TiffDescription.h"
#include "imaging/codecs/tiff/TiffPixels.h"
#include "imaging/io/hub/FormatRules.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "imaging/io/tiff/TiffHandler.h"
#include "imaging/io/tiff/TiffPageWriter.h"
#include "imaging/io/tiff/TiffStoredPage.h"

namespace {

// Standing at its start; nullptr after a failure.
std::unique_ptr<QIODevice> FileOfOnePage(
    const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, std::endian order)
{
    std::unique_ptr<QIODevice> file = IEMakeWorkStream(int64_t(bitmap.RowLen()) * bitmap.Height());
    WriteTIFFPage(*file, bitmap, params, progress, order);
    if (progress.Aborted() || !(file->seek(0) || IEAbortWriting(*file, progress)))
        return nullptr;
    return file;
}

bool IsJPEG(const TIOParams& params)
{
    return params.TIFF_Compression == ioTIFF_JPEG || params.TIFF_Compression == ioTIFF_OLDJPEG;
}

// Colours and levels that no bitmap holds as they are.
bool CanOnlyBeCopied(const TTIFFReaderContext& page)
{
    return page.SampleFormat != iesfUnsigned || page.BitsPerSample > 16 || page.PhotometricInterpretation >= iephCIELab
        || (page.PhotometricInterpretation == iephCMYK && page.BitsPerSample > 8);
}

// Whether somebody has chosen other options for the pixels than they are stored with.
bool WantsOtherPixels(const TTIFFDirectory& page, const TIOParams& was, TIOParams& params)
{
    const auto optionsOf = [](const TIOParams& record) {
        return std::tuple(record.TIFF_Compression, IsJPEG(record) ? record.TIFF_JPEGQuality : 0,
            record.TIFF_Compression == ioTIFF_ZIP ? record.TIFF_ZIPCompression : 0, record.TIFF_PhotometInterpret,
            record.BitsPerSample, record.SamplesPerPixel);
    };
    const TIEPixelFormat chosen = IEChosenFormat(params, ioTIFF);
    if (chosen == ieNull && optionsOf(params) == optionsOf(was))
        return false;
    TIETIFFIFDReader directory = page.Source->Data;
    uint64_t next = 0;
    directory.ReadSingleIFD(page.Position, next);
    const TTIFFReaderContext stored(directory);
    return (chosen != ieNull && chosen != IETIFFPixelFormat(stored, true))
        || (optionsOf(params) != optionsOf(was) && (IsJPEG(params) || !CanOnlyBeCopied(stored)));
}

class TFrameWriter final : public TIEFrameWriter, public TIEStoredPageWriter
{
public:
    TFrameWriter(QIODevice& stream, const TIEFramesToWrite& frames)
        : fStream(stream)
        , fPixelBytes(frames.PixelBytes)
        , fOrder(frames.IsBigEndian ? std::endian::big : std::endian::little)
    { }

    void AddFrame(const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress) override
    {
        TTIFFPageWriter& pages = Pages(std::exchange(params.TIFF_BigTIFF, false), progress);
        const std::unique_ptr<QIODevice> page = FileOfOnePage(bitmap, params, progress, fOrder);
        if (page && !pages.AddFile(*page))
            progress.Abort(pages.Error());
    }

    bool AddStoredPage(
        const TIETIFFStoredPage& stored, TIOParams& was, TIOParams& params, TProgressRec& progress) override
    {
        const TIETIFFHandler& file = fFiles.try_emplace(stored.Path, stored.Path).first->second;
        if (!file.Page(stored.Page))
            return false;
        TTIFFDirectory page = *file.Page(stored.Page);
        if (WantsOtherPixels(page, was, params))
            return false;
        IEChangeTIFFDescription(page, was, params);
        return IEConvertTIFFPage(page, fOrder) && Pages(params.TIFF_BigTIFF, progress).AddPageIfMovable(page);
    }

private:
    TTIFFPageWriter& Pages(bool wantsBig, const TProgressRec& progress)
    {
        constexpr int ClassicTIFF = 42, BigTIFF = 43;
        constexpr int64_t LargestClassicTIFF = int64_t(4'000) << 20;
        const bool isBig = wantsBig || fPixelBytes > LargestClassicTIFF;
        if (!fPages)
            fPages.emplace(fStream, fOrder, isBig ? BigTIFF : ClassicTIFF, progress.Silent());
        return *fPages;
    }

    QIODevice& fStream;
    const int64_t fPixelBytes;
    const std::endian fOrder;
    std::map<QString, TIETIFFHandler> fFiles; // that pages are copied from
    std::optional<TTIFFPageWriter> fPages;
};

} // namespace

std::unique_ptr<TIEFrameWriter> IEMakeTIFFFrameWriter(QIODevice& stream, const TIEFramesToWrite& frames)
{
    return std::make_unique<TFrameWriter>(stream, frames);
}

int IEPutTIFFPage(QIODevice& input, QIODevice& output, const TIEBitmap& bitmap, TIOParams& params,
    TProgressRec& progress, bool replace)
{
    TIETIFFHandler file;
    if (input.size() > input.pos() && !file.ReadStream(input))
        return progress.Abort(QStringLiteral("This is no TIFF file."));
    std::unique_ptr<QIODevice> page = FileOfOnePage(bitmap, params, progress, file.Order());
    if (!page)
        return 0;
    const int index = std::max(params.TIFF_ImageIndex, 0);
    if (!file.InsertWrittenPage(std::move(page), index))
        return progress.Abort(file.Error());
    if (replace)
        file.DeletePage(index + 1);
    return file.WriteStream(output, -1, progress.Silent()) ? file.PageCount() : progress.Abort(file.Error());
}
