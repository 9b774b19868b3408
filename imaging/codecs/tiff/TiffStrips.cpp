#include "imaging/codecs/tiff/TiffStrips.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/codecs/fax/Fax.h"
#include "imaging/codecs/tiff/TiffDecompress.h"
#include "imaging/codecs/tiff/TiffJpeg.h"
#include "imaging/codecs/tiff/TiffPixels.h"

#include <mutex>

namespace {

constexpr size_t PieceBytes = 256 << 10; // of data that needs no decoding

struct TPiece
{
    int Strip;
    int FirstRow; // in the strip
    int Rows;
};

// Whole strips; large ones that aren't compressed in smaller pieces, which the processor's cache can hold.
std::vector<TPiece> CutPage(const TTIFFReaderContext& page)
{
    const bool isDivisible = page.Compression == iecompNone && !page.IsSubSampled();
    std::vector<TPiece> pieces;
    for (int strip = 0; strip < page.StripsInPlane(); ++strip) {
        const int rows = page.RowsOfStrip(strip);
        const int step = isDivisible ? int(std::max<size_t>(1, PieceBytes / page.RowBytes())) : rows;
        for (int row = 0; row < rows; row += step)
            pieces.push_back({ strip, row, std::min(step, rows - row) });
    }
    return pieces;
}

// What the threads share.
struct TPageRead
{
    const TTIFFReaderContext& Page;
    TIEBitmap& Target;
    TIOParams& Params;
    TProgressRec& Progress;
    std::mutex Stream;
    std::atomic<int> RowsDone = 0;
    std::atomic<bool> IsComplete = true;
};

// Kept between strips. Large ones come from where bitmaps have their memory, which is quicker than taking it anew.
class TRowBuffer
{
public:
    // With the bytes of the strip before, or nothing when there is no such memory.
    std::span<uint8_t> Take(size_t size)
    {
        if (size > fStore.Size() && !fStore.Allocate(size, ieMemory))
            return {};
        fUsed = size;
        return { fStore.Data(), size };
    }
    uint8_t* At(size_t offset) { return fStore.Data() + offset; }
    void ClearFrom(size_t offset)
    {
        if (offset < fUsed)
            std::memset(At(offset), 0, fUsed - offset);
    }

private:
    TIEPixelStore fStore;
    size_t fUsed = 0;
};

class TStripReader
{
public:
    TStripReader(TPageRead& read, bool reportsProgress)
        : fRead(read)
        , fPage(read.Page)
        , fReportsProgress(reportsProgress)
        , fPixels(read.Page, read.Target, read.Params)
        , fPlanes(size_t(read.Page.Planes()))
    {
        if (fPage.IsJPEG())
            fJPEG.emplace(fPage);
    }

    bool Read(const TPiece& piece) // false: stopped
    {
        if (fPage.Compression == iecompJPEG && !fPage.IsPlanar())
            ReadJPEG(piece);
        else
            ReadSamples(piece);
        const int done = fRead.RowsDone += piece.Rows;
        return fReportsProgress ? fRead.Progress.Step(done / fPage.StripsAcross()) : !fRead.Progress.Aborted();
    }

private:
    struct TPlace
    {
        int X, Y, Width, Rows; // in the image
    };
    TPlace PlaceOf(const TPiece& piece) const
    {
        const int x = piece.Strip % fPage.StripsAcross() * fPage.StripWidth;
        const int y = piece.Strip / fPage.StripsAcross() * fPage.StripHeight + piece.FirstRow;
        return { x, y, std::min(fPage.StripWidth, fPage.ImageWidth - x),
            std::clamp(fPage.ImageHeight - y, 0, piece.Rows) };
    }

    // Where the data of a piece lies, and how many bytes of it there are at most.
    std::pair<uint64_t, size_t> FindData(const TPiece& piece, int plane, size_t rawBytes) const
    {
        const size_t index = size_t(piece.Strip) + size_t(plane) * size_t(fPage.StripsInPlane());
        if (index >= fPage.StripOffsets.size())
            return {};
        const uint64_t offset = uint64_t(fPage.StripOffsets[index]) + uint64_t(piece.FirstRow) * fPage.RowBytes();
        auto size = uint64_t(fPage.MainIFD.BytesFrom(offset));
        // Without a length the data may reach to the end of the file. Those of uncompressed strips are often wrong.
        const int64_t length = index < fPage.StripByteCounts.size() ? fPage.StripByteCounts[index] : 0;
        if (length > 0 && fPage.Compression != iecompNone)
            size = std::min(size, uint64_t(length));
        return { offset, size_t(std::min<uint64_t>(size, rawBytes)) };
    }

    size_t ReadBytes(uint64_t offset, void* to, size_t size)
    {
        const std::lock_guard lock(fRead.Stream);
        return fPage.MainIFD.ReadAt(offset, to, int64_t(size)) ? size : 0;
    }

    bool ReadData(const TPiece& piece, int plane, size_t rawBytes)
    {
        const auto [offset, size] = FindData(piece, plane, 2 * rawBytes + 65536); // compression may fail to compress
        fData.resize(qsizetype(size));
        return size > 0 && ReadBytes(offset, fData.data(), size) == size;
    }

    // The number of bytes that could be decoded.
    size_t ReadPlane(const TPiece& piece, int plane)
    {
        const size_t size = fPage.StripBytes(piece.Rows);
        const bool isPlain = fPage.Compression == iecompNone;
        if (!isPlain && !ReadData(piece, plane, size))
            return 0;
        const std::span<uint8_t> rows = fPlanes[size_t(plane)].Take(size);
        if (rows.empty())
            return 0;
        if (isPlain) {
            const auto [offset, there] = FindData(piece, plane, size);
            const size_t read = ReadBytes(offset, rows.data(), there);
            if (fPage.FillOrder == 2)
                IEReverseBits(rows.data(), read);
            return read;
        }
        return fPage.Compression == iecompJPEG ? DecodeJPEGPlane(rows) : IEDecompressTIFF(fPage, fData, rows);
    }

    size_t DecodeJPEGPlane(std::span<uint8_t> rows)
    {
        bool isComplete = false;
        const TIEBitmap& strip = fJPEG->Decode(fData, fRead.Progress.Silent(), isComplete);
        const size_t width = fPage.RowBytes();
        const size_t count = std::min(rows.size() / width, size_t(strip.Height()));
        if (strip.PixelFormat() != ie8g || size_t(strip.Width()) < width)
            return 0;
        for (size_t y = 0; y < count; ++y)
            std::memcpy(&rows[width * y], strip.Scanline(int(y)), width);
        return width * count;
    }

    void ReadSamples(const TPiece& piece)
    {
        const size_t expected = fPage.StripBytes(piece.Rows);
        size_t decoded = expected;
        for (int plane = 0; plane < fPage.Planes(); ++plane)
            decoded = std::min(decoded, ReadPlane(piece, plane));
        // A few missing bytes at the end are a common fault.
        const size_t rowBytes = fPage.RowBytes();
        if (decoded + rowBytes <= expected || decoded == 0)
            fRead.IsComplete = false;
        const TPlace place = PlaceOf(piece);
        if (fPage.IsSubSampled()) {
            WriteSubSampled(place, decoded);
            return;
        }
        const int rows = int(std::min<size_t>(size_t(place.Rows), (decoded + rowBytes - 1) / rowBytes));
        if (rows > 0 && decoded < expected)
            for (TRowBuffer& plane : fPlanes)
                plane.ClearFrom(decoded);
        for (int row = 0; row < rows; ++row)
            fPixels.WriteRow(TakeRow(size_t(row) * rowBytes), place.X, place.Y + row, place.Width);
    }

    const uint8_t* TakeRow(size_t at)
    {
        const bool isPlain = fPage.Compression == iecompJPEG;
        for (TRowBuffer& plane : fPlanes)
            if (!isPlain)
                IEUndoTIFFPredictor(fPage, plane.At(at), fScratch);
        return fPage.IsPlanar() ? JoinPlanes(at) : fPlanes[0].At(at);
    }

    // Makes a row as if the samples of each pixel lay together.
    const uint8_t* JoinPlanes(size_t at)
    {
        const size_t count = fPlanes.size(), width = size_t(fPage.StripWidth), bits = size_t(fPage.BitsPerSample);
        fRow.assign((count * width * bits + 7) / 8, 0);
        const auto join = [&]<typename T>(T) {
            T* to = reinterpret_cast<T*>(fRow.data());
            for (size_t plane = 0; plane < count; ++plane) {
                const T* from = reinterpret_cast<const T*>(fPlanes[plane].At(at));
                for (size_t i = 0; i < width; ++i)
                    to[i * count + plane] = from[i];
            }
        };
        if (bits == 8)
            join(uint8_t());
        else if (bits == 16)
            join(uint16_t());
        else if (bits == 32)
            join(uint32_t());
        else if (bits == 64)
            join(uint64_t());
        else
            for (size_t plane = 0; plane < count; ++plane)
                for (size_t i = 0; i < width * bits; ++i) {
                    const size_t to = (i / bits * count + plane) * bits + i % bits;
                    const int bit = fPlanes[plane].At(at)[i / 8] >> (7 - i % 8) & 1;
                    fRow[to / 8] = uint8_t(fRow[to / 8] | bit << (7 - to % 8));
                }
        return fRow.data();
    }

    // Blocks with a brightness for each of their pixels, then the colour of them all.
    void WriteSubSampled(const TPlace& place, size_t decoded)
    {
        const int across = fPage.YCbCrSubSampling[0], down = fPage.YCbCrSubSampling[1];
        const size_t blockBytes = size_t(across * down + 2);
        const size_t blocks = size_t(fPage.StripWidth + across - 1) / size_t(across);
        fRow.resize(blocks * size_t(across) * 3);
        for (int row = 0; row < place.Rows; ++row) {
            const size_t first = size_t(row / down) * blocks * blockBytes;
            if (first + blocks * blockBytes > decoded)
                return;
            const uint8_t* block = fPlanes[0].At(first);
            uint8_t* to = fRow.data();
            for (size_t i = 0; i < blocks; ++i, block += blockBytes)
                for (int x = 0; x < across; ++x) {
                    *to++ = block[row % down * across + x];
                    *to++ = block[blockBytes - 2];
                    *to++ = block[blockBytes - 1];
                }
            fPixels.WriteRow(fRow.data(), place.X, place.Y + row, place.Width);
        }
    }

    void ReadJPEG(const TPiece& piece)
    {
        const TPlace place = PlaceOf(piece);
        bool isComplete = false;
        if (ReadData(piece, 0, fPage.StripBytes(piece.Rows))) {
            const bool isOnly = fReportsProgress && fPage.StripsInPlane() == 1;
            const TIEBitmap& strip =
                fJPEG->Decode(fData, isOnly ? fRead.Progress : fRead.Progress.Silent(), isComplete);
            const int rows = std::min(place.Rows, strip.Height()), width = std::min(place.Width, strip.Width());
            const bool fits = fJPEG->HasColors() ? fRead.Target.PixelFormat() == ie24RGB
                                                 : strip.ChannelCount() == fPage.SamplesPerPixel;
            for (int row = 0; row < rows && fits; ++row)
                if (fJPEG->HasColors())
                    fPixels.WriteBGR(strip.Scanline<TRGB>(row), place.X, place.Y + row, width);
                else
                    fPixels.WriteRow(strip.Scanline(row), place.X, place.Y + row, width);
            isComplete = isComplete && fits && rows == place.Rows;
        }
        if (!isComplete)
            fRead.IsComplete = false;
    }

    TPageRead& fRead;
    const TTIFFReaderContext& fPage;
    const bool fReportsProgress;
    TTIFFPixelWriter fPixels;
    std::optional<TTIFFJPEGStrips> fJPEG;
    QByteArray fData; // as stored
    std::vector<TRowBuffer> fPlanes; // decompressed
    std::vector<uint8_t> fRow;
    std::vector<uint8_t> fScratch;
};

int ThreadsFor(const TTIFFReaderContext& page, TIOParams& params)
{
    // The transform of a colour profile belongs to one thread.
    const bool isManaged =
        params.EnableCMS && (params.InputICCProfile_Assigned() || params.DefaultICCProfile_Assigned());
    return isManaged ? 1 : IEGlobalSettings().ImageProcThreads(int64_t(page.ImageWidth) * page.ImageHeight);
}

} // namespace

void IEReadTIFFStrips(const TTIFFReaderContext& page, TIEBitmap& target, TIOParams& params, TProgressRec& progress)
{
    const std::vector<TPiece> pieces = CutPage(page);
    TPageRead read { page, target, params, progress, {}, {}, {} };
    read.IsComplete = true;
    progress.Start(page.ImageHeight);
    const int threads = std::min(ThreadsFor(page, params), int(pieces.size()));
    std::atomic<size_t> next = 0;
    TIEThreadPool::RunStripes(threads, threads, [&](int, int, int thread) {
        TStripReader reader(read, thread == 0);
        for (size_t i; (i = next++) < pieces.size() && reader.Read(pieces[i]);) { }
    });
    if (!read.IsComplete)
        progress.AbortDamaged("its pixels are incomplete");
    progress.Step(page.ImageHeight);
}
