#include "imaging/codecs/tiff/TiffCompress.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/codecs/fax/Fax.h"
#include "imaging/codecs/lzw/Lzw.h"
#include "imaging/codecs/packbits/PackBits.h"
#include "imaging/io/params/IOParams.h"
#include "platform/ByteReader.h"

#include <QIODevice>

#include <zlib.h>

namespace {

class TPlainStrips final : public TTIFFStripEncoder
{
public:
    TPlainStrips(QIODevice& stream, const TProgressRec& progress, size_t rowBytes)
        : fStream(stream)
        , fProgress(progress)
        , fRowBytes(rowBytes)
    { }
    void PutRow(const uint8_t* row) override { IECheckedWrite(fStream, row, qint64(fRowBytes), fProgress); }

private:
    QIODevice& fStream;
    const TProgressRec& fProgress;
    const size_t fRowBytes;
};

class TFaxStrips final : public TTIFFStripEncoder
{
public:
    TFaxStrips(const TTIFFWriterContext& page, const TIOParams& params, QIODevice& stream, const TProgressRec& progress)
        : fMake(
            [&page, &stream, &progress, fillOrder = params.TIFF_FillOrder](std::optional<TIECCITTEncoder>& encoder) {
                const TIECCITTCoding coding = page.Compression == iecompCCITTRLE ? ieccRLE
                    : page.Compression == iecompCCITTG4                          ? ieccG4
                    : page.T4Options                                             ? ieccG32D
                                                                                 : ieccG31D;
                encoder.emplace(stream, progress, page.Bitmap().Width(), coding, fillOrder);
            })
    { }
    void PutRow(const uint8_t* row) override
    {
        if (!fEncoder)
            fMake(fEncoder);
        fEncoder->EncodeRow(row);
    }
    void EndStrip() override
    {
        fEncoder->Finish();
        fEncoder.reset();
    }

private:
    std::function<void(std::optional<TIECCITTEncoder>&)> fMake;
    std::optional<TIECCITTEncoder> fEncoder;
};

class TLZWStrips final : public TTIFFStripEncoder
{
public:
    TLZWStrips(QIODevice& stream, const TProgressRec& progress, size_t rowBytes)
        : fStream(stream)
        , fProgress(progress)
        , fRowBytes(rowBytes)
    { }
    void PutRow(const uint8_t* row) override
    {
        if (!fEncoder)
            fEncoder.emplace(fStream, fProgress, ielzwTIFF);
        fEncoder->Encode({ row, fRowBytes });
    }
    void EndStrip() override
    {
        fEncoder->Finish();
        fEncoder.reset();
    }

private:
    QIODevice& fStream;
    const TProgressRec& fProgress;
    const size_t fRowBytes;
    std::optional<TIELZWEncoder> fEncoder;
};

class TPackBitsStrips final : public TTIFFStripEncoder
{
public:
    TPackBitsStrips(QIODevice& stream, const TProgressRec& progress, size_t rowBytes)
        : fStream(stream)
        , fProgress(progress)
        , fRowBytes(rowBytes)
    { }

    void PutRow(const uint8_t* row) override
    {
        fPacked.resize(0);
        IEPackBits({ row, fRowBytes }, fPacked);
        IECheckedWrite(fStream, fPacked.constData(), fPacked.size(), fProgress);
    }

private:
    QIODevice& fStream;
    const TProgressRec& fProgress;
    const size_t fRowBytes;
    QByteArray fPacked;
};

// One zlib stream, whose blocks are compressed by several threads.
class TDeflateStrips final : public TTIFFStripEncoder
{
public:
    TDeflateStrips(QIODevice& stream, const TProgressRec& progress, size_t rowBytes, int effort)
        : fStream(stream)
        , fProgress(progress)
        , fRowBytes(rowBytes)
        , fLevel(effort == 0    ? Z_BEST_SPEED
                  : effort == 2 ? Z_BEST_COMPRESSION
                                : Z_DEFAULT_COMPRESSION)
    { }

    void PutRow(const uint8_t* row) override
    {
        fPending.insert(fPending.end(), row, row + fRowBytes);
        if (fPending.size() >= BlockSize * BlocksAtOnce)
            PutBlocks(false);
    }

    void EndStrip() override
    {
        PutBlocks(true);
        char sum[4];
        IEStoreBE32(sum, uint32_t(fSum));
        IECheckedWrite(fStream, sum, 4, fProgress);
        fSum = adler32(0, nullptr, 0);
        fHasBegun = false;
    }

private:
    static constexpr size_t BlockSize = 1 << 20;
    static constexpr size_t BlocksAtOnce = 8;

    void PutBlocks(bool isLast)
    {
        if (!fHasBegun)
            IECheckedWrite(fStream, "\x78\x9C", 2, fProgress); // deflate with a window of 32 KiB
        fHasBegun = true;
        const size_t count = std::max<size_t>(1, (fPending.size() + BlockSize - 1) / BlockSize);
        std::vector<std::vector<uint8_t>> blocks(count);
        std::vector<uLong> sums(count);
        const auto sizeOf = [&](size_t i) { return std::min(BlockSize, fPending.size() - i * BlockSize); };
        const int threads = IEGlobalSettings().ImageProcThreads(int64_t(fPending.size()));
        TIEThreadPool::RunStripes(int(count), threads, [&](int first, int end, int) {
            for (size_t i = size_t(first); i < size_t(end); ++i) {
                const uint8_t* data = fPending.data() + i * BlockSize;
                sums[i] = adler32(adler32(0, nullptr, 0), data, uInt(sizeOf(i)));
                blocks[i] = Deflate(data, sizeOf(i), isLast && i + 1 == count);
            }
        });
        for (size_t i = 0; i < count; ++i) {
            fSum = adler32_combine(fSum, sums[i], long(sizeOf(i)));
            IECheckedWrite(fStream, blocks[i].data(), qint64(blocks[i].size()), fProgress);
        }
        fPending.clear();
    }

    std::vector<uint8_t> Deflate(const uint8_t* data, size_t size, bool isLast) const
    {
        z_stream state = {};
        std::vector<uint8_t> packed;
        if (deflateInit2(&state, fLevel, Z_DEFLATED, -MAX_WBITS, 9, Z_DEFAULT_STRATEGY) != Z_OK) {
            fProgress.AbortNoMemory();
            return packed;
        }
        packed.resize(deflateBound(&state, uLong(size)) + 16);
        state.next_in = const_cast<Bytef*>(data);
        state.avail_in = uInt(size);
        state.next_out = packed.data();
        state.avail_out = uInt(packed.size());
        // A flushed block ends with a whole byte, where the next one can follow.
        const int result = deflate(&state, isLast ? Z_FINISH : Z_SYNC_FLUSH);
        if (result != (isLast ? Z_STREAM_END : Z_OK) || state.avail_in > 0)
            fProgress.Abort(QStringLiteral("The pixels could not be compressed."));
        packed.resize(state.total_out);
        deflateEnd(&state);
        return packed;
    }

    QIODevice& fStream;
    const TProgressRec& fProgress;
    const size_t fRowBytes;
    const int fLevel;
    std::vector<uint8_t> fPending;
    uLong fSum = adler32(0, nullptr, 0);
    bool fHasBegun = false;
};

} // namespace

std::unique_ptr<TTIFFStripEncoder> IETIFFStripEncoder(
    const TTIFFWriterContext& page, const TIOParams& params, QIODevice& stream, const TProgressRec& progress)
{
    const size_t rowBytes = page.RowBytes();
    switch (page.Compression) {
    case iecompCCITTRLE:
    case iecompCCITTG3:
    case iecompCCITTG4:
        return std::make_unique<TFaxStrips>(page, params, stream, progress);
    case iecompLZW:
        return std::make_unique<TLZWStrips>(stream, progress, rowBytes);
    case iecompPackBits:
        return std::make_unique<TPackBitsStrips>(stream, progress, rowBytes);
    case iecompOldDeflate:
        return std::make_unique<TDeflateStrips>(stream, progress, rowBytes, params.TIFF_ZIPCompression);
    default:
        return std::make_unique<TPlainStrips>(stream, progress, rowBytes);
    }
}
