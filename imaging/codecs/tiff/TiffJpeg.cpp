#include "imaging/codecs/tiff/TiffJpeg.h"

#include "imaging/codecs/jpeg/JpegQuality.h"
#include "imaging/codecs/jpeg/JpegSegments.h"
#include "imaging/io/metadata/ExifTagTables.h"
#include "platform/ByteReader.h"
#include "platform/Streams.h"

namespace {

constexpr int64_t LargestStream = 1 << 30;

// A record whose flag belongs to one strip, so that a damaged one doesn't end the others.
class TStripProgress
{
public:
    explicit TStripProgress(const TProgressRec& page)
        : Record(fFailed,
            [this, &page](int percent) {
                if (page.OnProgress)
                    page.OnProgress(percent);
                if (page.Aborted())
                    fFailed = true;
            })
        , fPage(page)
    {
        Record.Failure = &fFailure;
        Record.Budget = page.Budget;
    }
    ~TStripProgress()
    {
        if (fFailure.Kind != iefkNone && fFailure.Kind != iefkDamaged) // the others would fare alike
            fPage.Abort(fFailure.Reason, fFailure.Kind);
    }
    bool Failed() const { return fFailed; }

private:
    std::atomic<bool> fFailed = false;

public:
    TProgressRec Record;

private:
    const TProgressRec& fPage;
    TIEFailure fFailure;
};

} // namespace

TTIFFJPEGStrips::TTIFFJPEGStrips(const TTIFFReaderContext& page)
    : fPage(page)
{
    fParams.JPEG_Scale = ioJPEG_FULLSIZE;
    fParams.JPEG_EnableAdjustOrientation = false;
}

const TIEBitmap& TTIFFJPEGStrips::Decode(QByteArrayView data, const TProgressRec& progress, bool& isComplete)
{
    const bool hasTables = !fPage.JPEGTables.isEmpty();
    TIEBlockStream stream(data), tables(fPage.JPEGTables);
    TStripProgress strip(progress);
    TJpegReadOptions options;
    options.TablesStream = hasTables ? &tables : nullptr;
    // With tables for the page the strips don't tell their colours.
    options.RawColor = hasTables && fPage.PhotometricInterpretation == iephRGB;
    options.ReadICC = false;
    options.NativePixelFormat = true;
    fStrip.FreeImage();
    const int rows = fReader.Read(stream, fStrip, fParams, strip.Record, options);
    isComplete = !strip.Failed() && rows == fStrip.Height();
    fHasColors = fStrip.PixelFormat() == ie24RGB && !(options.RawColor && fParams.JPEG_ColorSpace != ioJPEG_RGB);
    return fStrip;
}

int IETIFFJpegQuality(const TTIFFReaderContext& page)
{
    constexpr int64_t BeforeTables = 4096;
    if (page.Compression != iecompJPEG)
        return -1;
    QByteArray begin = page.JPEGTables;
    if (begin.isEmpty() && !page.StripOffsets.empty() && !page.StripByteCounts.empty()) {
        begin.resize(std::clamp<int64_t>(page.StripByteCounts.front(), 0, BeforeTables));
        if (!page.MainIFD.ReadAt(uint64_t(page.StripOffsets.front()), begin.data(), begin.size()))
            return -1;
    }
    TIEBlockStream stream(begin);
    return EstimateJpegQualityOfStream(stream);
}

// ---- Old style

namespace {

class TOldJPEG
{
public:
    TOldJPEG(const TTIFFReaderContext& page, TIEBitmap& target, TProgressRec& progress)
        : fPage(page)
        , fFile(page.MainIFD)
        , fTarget(target)
        , fProgress(progress)
    {
        fHeader = fFile.ReadInteger(tagJPEGData, 0, 0);
        fHeaderLength = fFile.ReadInteger(tagJPEGDataLength, 0, 0);
    }

    void Read()
    {
        const int64_t start = fHeader > 0 ? fHeader : StripOffset(0);
        if (ReadWhole(Bytes(start, LargestStream)) || ReadStrips())
            return;
        fProgress.AbortDamaged("its JPEG data can't be decoded");
    }

private:
    int64_t StripOffset(size_t strip) const
    {
        return strip < fPage.StripOffsets.size() ? fPage.StripOffsets[strip] : 0;
    }

    QByteArray Bytes(int64_t offset, int64_t length) const
    {
        if (offset <= 0 || length <= 0)
            return {};
        QByteArray bytes(qsizetype(std::min(length, fFile.BytesFrom(uint64_t(offset)))), Qt::Uninitialized);
        return fFile.ReadAt(uint64_t(offset), bytes.data(), bytes.size()) ? bytes : QByteArray();
    }

    // The rows that could be decoded.
    int Decode(const QByteArray& stream, TIEBitmap& bitmap) const
    {
        if (!stream.startsWith("\xFF\xD8"))
            return 0;
        TIEBlockStream block(stream);
        TStripProgress progress(fProgress);
        TIOParams params;
        params.JPEG_Scale = ioJPEG_FULLSIZE;
        params.JPEG_EnableAdjustOrientation = false;
        TJpegReadOptions options;
        options.ReadICC = false;
        return TIEJpegReader().Read(block, bitmap, params, progress.Record, options);
    }

    void Put(const TIEBitmap& image, int x, int y, int rows)
    {
        image.CopyRectTo(fTarget, 0, 0, x, y, std::min(image.Width(), fPage.ImageWidth - x),
            std::min(rows, fPage.ImageHeight - y), false);
    }

    // Most writers have the whole stream in one place.
    bool ReadWhole(const QByteArray& stream)
    {
        TIEBitmap image;
        const int rows = Decode(stream, image);
        if (image.Width() < fPage.ImageWidth || image.Height() < fPage.ImageHeight || rows == 0)
            return false;
        Put(image, 0, 0, rows);
        if (rows < fPage.ImageHeight)
            fProgress.AbortDamaged("its pixels are incomplete");
        return true;
    }

    // Others have a header for all strips or tiles, or only the tables.
    bool ReadStrips()
    {
        const QByteArray header = Bytes(fHeader, fHeaderLength);
        fProgress.Start(fPage.StripsInPlane());
        int decoded = 0;
        for (int strip = 0; strip < fPage.StripsInPlane() && size_t(strip) < fPage.StripOffsets.size(); ++strip) {
            const int rows = fPage.RowsOfStrip(strip);
            const int64_t length =
                size_t(strip) < fPage.StripByteCounts.size() ? fPage.StripByteCounts[size_t(strip)] : LargestStream;
            QByteArray stream = header.isEmpty() ? HeaderFromTables(rows) : header;
            if (strip > 0 && !header.isEmpty())
                stream += ScanHeader();
            stream += Bytes(StripOffset(size_t(strip)), length);
            stream += "\xFF\xD9";
            TIEBitmap image;
            const int there = std::min(Decode(stream, image), rows);
            if (there > 0)
                Put(image, strip % fPage.StripsAcross() * fPage.StripWidth,
                    strip / fPage.StripsAcross() * fPage.StripHeight, there);
            decoded += there > rows / 2;
            if (!fProgress.Step(strip + 1))
                break;
        }
        return decoded == fPage.StripsInPlane();
    }

    // The segment that begins the first strip.
    QByteArray ScanHeader() const
    {
        const QByteArray length = Bytes(StripOffset(0) + 2, 2);
        return length.size() == 2 ? Bytes(StripOffset(0), IELoadBE16(length.constData()) + 2) : QByteArray();
    }

    QByteArray HeaderFromTables(int rows) const
    {
        QByteArray header("\xFF\xD8");
        const auto add = [&header](uint8_t marker, const QByteArray& content) {
            char bytes[4] = { char(0xFF), char(marker) };
            IEStoreBE16(bytes + 2, uint16_t(content.size() + 2));
            header.append(bytes, 4).append(content);
        };
        const auto twoBytes = [](int value) { return QByteArray().append(char(value >> 8)).append(char(value)); };
        const int components = std::min(fPage.SamplesPerPixel, 4);
        const int sampling = fPage.PhotometricInterpretation == iephYCbCr
            ? fPage.YCbCrSubSampling[0] << 4 | fPage.YCbCrSubSampling[1]
            : 0x11;
        QByteArray frame = QByteArray(1, 8) + twoBytes(rows) + twoBytes(fPage.StripWidth) + char(components);
        QByteArray scan(1, char(components));
        for (int i = 0; i < components; ++i) {
            const char id = char(i);
            add(0xDB, id + Bytes(fFile.ReadInteger(tagJPEGQTables, i, 0), 64));
            add(0xC4, id + CodeTable(fFile.ReadInteger(tagJPEGDCTables, i, 0)));
            add(0xC4, char(0x10 | i) + CodeTable(fFile.ReadInteger(tagJPEGACTables, i, 0)));
            frame.append(char(i + 1)).append(char(i == 0 ? sampling : 0x11)).append(id);
            scan.append(char(i + 1)).append(char(i << 4 | i));
        }
        add(0xC0, frame);
        add(0xDA, scan + QByteArray("\0\x3F\0", 3));
        return header;
    }

    // 16 counts, and as many symbols as they add up to.
    QByteArray CodeTable(int64_t offset) const
    {
        const QByteArray counts = Bytes(offset, 16);
        int sum = 0;
        for (const char count : counts)
            sum += uint8_t(count);
        return counts + Bytes(offset + 16, std::min(sum, 256));
    }

    const TTIFFReaderContext& fPage;
    const TIETIFFIFDReader& fFile;
    TIEBitmap& fTarget;
    TProgressRec& fProgress;
    int64_t fHeader = 0;
    int64_t fHeaderLength = 0;
};

} // namespace

void IEReadOldJpegTIFF(const TTIFFReaderContext& page, TIEBitmap& target, TProgressRec& progress)
{
    TOldJPEG(page, target, progress).Read();
}
