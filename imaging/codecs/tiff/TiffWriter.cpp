#include "imaging/codecs/jpeg/JpegCodec.h"
#include "imaging/codecs/tiff/TiffCodec.h"
#include "imaging/codecs/tiff/TiffCompress.h"
#include "imaging/codecs/tiff/TiffDescription.h"
#include "imaging/codecs/tiff/TiffJpeg.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/metadata/ExifTagTables.h"
#include "imaging/io/metadata/MakersBytes.h"
#include "imaging/io/metadata/MetadataBlocks.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "imaging/io/tiff/IfdWriter.h"
#include "platform/Streams.h"

namespace {

constexpr TIEPixelFormats Writable(ie1g, ie8p, ie8g, ie16g, ie24RGB, ie32f, ieCMYK, ie48RGB);
constexpr int64_t StripBytes = 524288; // before compression
constexpr int64_t LargestPosition = UINT32_MAX;

class TPageWriter
{
public:
    TPageWriter(
        QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, std::endian order)
        : fStream(stream)
        , fParams(params)
        , fProgress(progress)
        , fPage(bitmap, params)
        , fIFD(order)
    { }

    // Behind the file's header. The position of the directory, or 0 after a failure.
    uint32_t Write()
    {
        IEDescribeTIFFPage(fIFD, fParams);
        if (const QByteArray makers = IEMakersBytes(fParams); !makers.isEmpty()) {
            IECheckedWrite(fStream, makers.constData(), makers.size(), fProgress);
            fIFD.LeaveMovables();
        }
        WriteLayout();
        if (fPage.Kind == TTIFFWriterContext::JPEG)
            WriteJPEG();
        else
            WriteStrips();
        if (fProgress.Aborted())
            return 0;
        WriteLargeData();
        return fIFD.WriteTo(fStream, fProgress);
    }

private:
    void WriteLayout()
    {
        fIFD.WriteSingleLong(tagImageWidth, uint32_t(fPage.Bitmap().Width()));
        fIFD.WriteSingleLong(tagImageLength, uint32_t(fPage.Bitmap().Height()));
        const std::vector<int> bits(size_t(fPage.SamplesPerPixel()), fPage.BitsPerSample);
        fIFD.WriteMultiShort(tagBitsPerSample, bits);
        fIFD.WriteSingleShort(tagCompression, fPage.Compression);
        fIFD.WriteSingleShort(tagPhotometric, fPage.Photometric);
        fIFD.WriteSingleShort(tagSamplesPerPixel, fPage.SamplesPerPixel());
        fIFD.WriteSingleShort(tagPlanarConfiguration, 1);
        if (fPage.Bitmap().PixelFormat() == ie32f && fPage.Kind == TTIFFWriterContext::Samples)
            fIFD.WriteMultiShort(tagSampleFormat, std::vector<int>(bits.size(), iesfFloat));
        if (fPage.HasAlpha)
            fIFD.WriteSingleShort(tagExtraSamples, 2); // the colours aren't multiplied by it
        if (fPage.Predictor != 1)
            fIFD.WriteSingleShort(tagPredictor, fPage.Predictor);
        if (fPage.Photometric == iephPalette)
            WriteColorMap();
        if (fPage.IsFax()) {
            fIFD.WriteSingleShort(tagFillOrder, fParams.TIFF_FillOrder == 2 ? 2 : 1);
            fIFD.WriteSingleShort(tagCleanFaxData, 0);
        }
        // Only the options of its own group: libtiff warns of the others.
        if (fPage.Compression == iecompCCITTG3)
            fIFD.WriteSingleLong(tagT4Options, uint32_t(fPage.T4Options));
        if (fPage.Compression == iecompCCITTG4)
            fIFD.WriteSingleLong(tagT6Options, 0);
    }

    void WriteColorMap()
    {
        const size_t count = size_t(1) << fPage.BitsPerSample;
        std::vector<int> values(3 * count);
        for (size_t i = 0; i < count; ++i) {
            values[i] = fPage.Palette[i].r * 257;
            values[i + count] = fPage.Palette[i].g * 257;
            values[i + 2 * count] = fPage.Palette[i].b * 257;
        }
        fIFD.WriteMultiShort(tagColorMap, values);
    }

    int RowsPerStrip() const
    {
        const TIEBitmap& bitmap = fPage.Bitmap();
        if (fPage.Compression == iecompOldDeflate)
            return bitmap.Height();
        const int64_t count = fParams.TIFF_StripCount > 0
            ? fParams.TIFF_StripCount
            : std::max<int64_t>(1, int64_t(bitmap.Height()) * int64_t(bitmap.RowLen()) / StripBytes);
        return int(std::max<int64_t>(1, bitmap.Height() / count));
    }

    // In the byte order of the file.
    const uint8_t* Row(int y)
    {
        const uint8_t* const row = fPage.Row(y);
        const int size = fPage.BitsPerSample / 8;
        if (size < 2 || fIFD.Order() == std::endian::native)
            return row;
        fSwapped.assign(row, row + fPage.RowBytes());
        for (auto sample = fSwapped.begin(); sample != fSwapped.end(); sample += size)
            std::reverse(sample, sample + size);
        return fSwapped.data();
    }

    void WriteStrips()
    {
        const int height = fPage.Bitmap().Height(), rowsPerStrip = RowsPerStrip();
        const std::unique_ptr<TTIFFStripEncoder> encoder = IETIFFStripEncoder(fPage, fParams, fStream, fProgress);
        std::vector<uint32_t> offsets, sizes;
        fProgress.Start(height);
        for (int y = 0; y < height; ++y) {
            if (y % rowsPerStrip == 0)
                offsets.push_back(uint32_t(fStream.pos()));
            encoder->PutRow(Row(y));
            if ((y + 1) % rowsPerStrip == 0 || y + 1 == height) {
                encoder->EndStrip();
                sizes.push_back(uint32_t(fStream.pos() - offsets.back()));
                if (fStream.pos() > LargestPosition)
                    fProgress.AbortUnsupported("TIFF pages of more than 4 GiB");
            }
            if (!fProgress.Step(y + 1))
                return;
        }
        WriteStripTags(offsets, sizes, rowsPerStrip);
    }

    void WriteStripTags(const std::vector<uint32_t>& offsets, const std::vector<uint32_t>& sizes, int rowsPerStrip)
    {
        fIFD.WriteSingleLong(tagRowsPerStrip, uint32_t(rowsPerStrip));
        fIFD.WriteMultiLong(tagStripOffsets, offsets);
        fIFD.WriteMultiLong(tagStripByteCounts, sizes);
    }

    // A stream of its own, in one strip.
    void WriteJPEG()
    {
        TIOParams params;
        params.JPEG_Quality = fParams.TIFF_JPEGQuality;
        params.JPEG_ColorSpace =
            fParams.TIFF_JPEGColorSpace == ioJPEG_YCbCrK ? ioJPEG_RGB : fParams.TIFF_JPEGColorSpace;
        params.JPEG_CromaSubsampling = ioJPEG_HIGH; // 2 x 2, as the tag below says
        if (fPage.Compression == iecompOldJPEG) {
            WriteOldJPEG(params);
            return;
        }
        const int64_t start = fStream.pos();
        if (fPage.Photometric == iephCMYK)
            WriteJpegStream(fStream, AmountsOfInk(), params, fProgress);
        else
            WriteJpegStream(fStream, fPage.Bitmap(), params, fProgress);
        WriteStripTags({ uint32_t(start) }, { uint32_t(fStream.pos() - start) }, fPage.Bitmap().Height());
        if (fStream.pos() > LargestPosition)
            fProgress.AbortUnsupported("TIFF pages of more than 4 GiB");
        if (fPage.Photometric == iephYCbCr)
            fIFD.WriteMultiShort(tagYCbCrSubSampling, std::array { 2, 2 });
    }

    // The strip begins within the stream, where its header ends.
    void WriteOldJPEG(TIOParams& params)
    {
        TIEMemoryStream jpeg;
        WriteJpegStream(jpeg, fPage.Bitmap(), params, fProgress);
        const QByteArray& data = jpeg.data();
        const auto start = uint32_t(fStream.pos()), size = uint32_t(data.size());
        const auto scan = uint32_t(std::max<qsizetype>(0, data.indexOf("\xFF\xDA")));
        if (fStream.pos() + data.size() > LargestPosition)
            fProgress.AbortUnsupported("TIFF pages of more than 4 GiB");
        IECheckedWrite(fStream, data.constData(), data.size(), fProgress);
        fIFD.WriteSingleShort(tagJPEGProc, 1);
        fIFD.WriteSingleLong(tagJPEGData, start);
        fIFD.WriteSingleLong(tagJPEGDataLength, size);
        fIFD.WriteMultiShort(tagYCbCrSubSampling, std::array { 2, 2 });
        WriteStripTags({ start + scan }, { size - scan }, fPage.Bitmap().Height());
    }

    // In TIFF pages 0 is no ink, in JPEG files and those of the old style 255.
    TIEBitmap AmountsOfInk() const
    {
        TIEBitmap inks;
        inks.AssignEx(fPage.Bitmap());
        inks.RemoveAlphaChannel(true, clWhite);
        if (!inks.SetPixelFormat(ieCMYK))
            fProgress.AbortNoMemory();
        for (int y = 0; y < inks.Height(); ++y)
            for (uint8_t& ink : std::span(inks.Scanline(y), size_t(inks.Width()) * 4))
                ink = uint8_t(~ink);
        return inks;
    }

    void WriteLargeData()
    {
        fIFD.WriteArrayOfByte(tagICCProfile, ttUndefined, ProfileToWrite());
        if (fParams.TIFF_PhotoshopImageSourceData && fParams.TIFF_PhotoshopImageSourceData->size() > 0)
            fIFD.WriteStream(
                fStream, tagPhotoshopSourceData, ttUndefined, *fParams.TIFF_PhotoshopImageSourceData, fProgress);
    }

    // Inks that were mixed for this file have another than the picture that they were made of.
    QByteArray ProfileToWrite() const
    {
        const TIEBitmap& pixels = fPage.Bitmap();
        const bool areInks = fPage.Photometric == iephCMYK && pixels.PixelFormat() == ieCMYK;
        return areInks && pixels.ColorProfile ? pixels.ColorProfile->Raw() : IEProfileToWrite(fParams, Colors());
    }

    QByteArrayView Colors() const
    {
        return fPage.Photometric == iephCMYK       ? "CMYK"
            : fPage.Photometric == iephCIELab      ? "Lab "
            : fPage.Photometric <= iephBlackIsZero ? "GRAY"
                                                   : "RGB ";
    }

    QIODevice& fStream;
    TIOParams& fParams;
    TProgressRec& fProgress;
    TTIFFWriterContext fPage;
    TIETIFFIFDWriter fIFD;
    std::vector<uint8_t> fSwapped;
};

} // namespace

void WriteTIFFStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    WriteTIFFPage(stream, bitmap, params, progress, std::endian::little);
}

void WriteTIFFPage(
    QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, std::endian order)
{
    if (bitmap.IsEmpty() || !Writable.Contains(bitmap.PixelFormat())) {
        progress.AbortUnsupported("TIFF of this pixel format");
        return;
    }
    if (stream.pos() != 0) { // offsets count from the page's own beginning
        TIEMemoryStream file;
        WriteTIFFPage(file, bitmap, params, progress, order);
        if (!progress.Aborted())
            IECheckedWrite(stream, file.data().constData(), file.size(), progress);
        return;
    }
    IECheckedWrite(stream, IETIFFHeader(order, 0).constData(), 8, progress);
    const uint32_t ifd = TPageWriter(stream, bitmap, params, progress, order).Write();
    if (!ifd)
        return;
    if (!stream.seek(0))
        IEAbortWriting(stream, progress);
    IECheckedWrite(stream, IETIFFHeader(order, ifd).constData(), 8, progress);
    stream.seek(stream.size());
}
