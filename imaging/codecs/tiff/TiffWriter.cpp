#include "imaging/codecs/jpeg/JpegCodec.h"
#include "imaging/codecs/tiff/TiffCodec.h"
#include "imaging/codecs/tiff/TiffCompress.h"
#include "imaging/codecs/tiff/TiffJpeg.h"
#include "imaging/io/annotations/ImagingAnnot.h"
#include "imaging/io/annotations/ZidarUdAnnot.h"
#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/metadata/ExifTagTables.h"
#include "imaging/io/metadata/ExifTags.h"
#include "imaging/io/metadata/MakersBytes.h"
#include "imaging/io/metadata/MetadataBlocks.h"
#include "imaging/io/metadata/Twins.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/io/streams/StreamHelpers.h"
#include "imaging/io/tiff/IfdWriter.h"
#include "imaging/io/tiff/TiffStoredPage.h"
#include "platform/ByteReader.h"
#include "platform/Streams.h"

namespace {

constexpr TIEPixelFormats Writable(ie1g, ie8p, ie8g, ie16g, ie24RGB, ie32f, ieCMYK, ie48RGB);
constexpr int64_t StripBytes = 524288; // before compression
constexpr int64_t LargestPosition = UINT32_MAX;

class TPageWriter
{
public:
    TPageWriter(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress,
        const TIETIFFStoredPage* stored)
        : fStream(stream)
        , fParams(params)
        , fProgress(progress)
        , fStored(stored)
        , fPage(bitmap, params)
    { }

    // Behind the file's header. The position of the directory, or 0 after a failure.
    uint32_t Write()
    {
        WriteDescription();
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
        WriteMetadata();
        return fIFD.WriteTo(fStream, fProgress);
    }

private:
    void WriteDescription()
    {
        if (fParams.EXIF_HasEXIFData) {
            IEWriteEXIFTags(fIFD, fParams);
        } else {
            for (const TTextTag& text : IEImageTexts)
                if (text.Tag != tagImageDescription)
                    fIFD.WriteString(text.Tag, fParams.*text.Field);
            fIFD.WriteString(tagImageDescription, fParams.TIFF_ImageDescription);
        }
        for (const int tag : { int(tagXResolution), int(tagYResolution), int(tagResolutionUnit), int(tagOrientation) })
            fIFD.Remove(tag);
        fIFD.WriteSingleRational(tagXResolution, fParams.DpiX);
        fIFD.WriteSingleRational(tagYResolution, fParams.DpiY);
        fIFD.WriteSingleShort(tagResolutionUnit, 2);
        fIFD.WriteSingleShort(tagOrientation, fParams.TIFF_Orientation);

        fIFD.WriteString(tagDocumentName, fParams.TIFF_DocumentName);
        fIFD.WriteString(tagPageName, fParams.TIFF_PageName);
        if (fParams.TIFF_XPos != 0)
            fIFD.WriteSingleRational(tagXPosition, fParams.TIFF_XPos);
        if (fParams.TIFF_YPos != 0)
            fIFD.WriteSingleRational(tagYPosition, fParams.TIFF_YPos);
        fIFD.WriteSingleLong(tagNewSubfileType, uint32_t(fParams.TIFF_NewSubfileType));
        if (fParams.TIFF_PageNumber >= 0 || fParams.TIFF_PageCount >= 0)
            fIFD.WriteMultiShort(tagPageNumber,
                std::array { std::max(fParams.TIFF_PageNumber, 0), std::max(fParams.TIFF_PageCount, 0) });
    }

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

    void WriteStrips()
    {
        const int height = fPage.Bitmap().Height(), rowsPerStrip = RowsPerStrip();
        const std::unique_ptr<TTIFFStripEncoder> encoder = IETIFFStripEncoder(fPage, fParams, fStream, fProgress);
        std::vector<uint32_t> offsets, sizes;
        fProgress.Start(height);
        for (int y = 0; y < height; ++y) {
            if (y % rowsPerStrip == 0)
                offsets.push_back(uint32_t(fStream.pos()));
            encoder->PutRow(fPage.Row(y));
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

    // Only what the reader would make the same pixels of.
    bool IsPageToWrite(const TTIFFReaderContext& stored) const
    {
        return stored.IsValid() && stored.Compression == iecompJPEG && fPage.Compression == iecompJPEG
            && stored.StripByteCounts.size() == stored.StripOffsets.size() && !stored.StripOffsets.empty()
            && stored.ImageWidth == fPage.Bitmap().Width() && stored.ImageHeight == fPage.Bitmap().Height()
            && stored.SamplesPerPixel == fPage.SamplesPerPixel() && stored.SamplesPerPixel <= 3
            && stored.MainIFD.ReadInteger(tagOrientation, 0, 1) == fParams.TIFF_Orientation
            && IETIFFJpegQuality(stored) == fParams.TIFF_JPEGQuality
            && !(fParams.InputICCProfile_Assigned() && fParams.InputICCProfile().IsApplied());
    }

    // False when there is none, or it was to be written otherwise.
    bool CopyStoredPage()
    {
        if (!fStored)
            return false;
        TIETIFFIFDReader directory(*fStored->File);
        uint64_t first = 0;
        int count = 0;
        if (!directory.ReadHeader(first) || !directory.ReadIFD(fStored->Page, first, count))
            return false;
        const TTIFFReaderContext stored(directory);
        if (!IsPageToWrite(stored))
            return false;

        std::vector<uint32_t> offsets, sizes;
        for (size_t i = 0; i < stored.StripOffsets.size(); ++i) {
            QByteArray strip(std::clamp<int64_t>(stored.StripByteCounts[i], 0, directory.BytesFrom(0)), '\0');
            if (!directory.ReadAt(uint64_t(stored.StripOffsets[i]), strip.data(), strip.size()))
                return fProgress.AbortDamaged("its pixels are incomplete");
            offsets.push_back(uint32_t(fStream.pos()));
            sizes.push_back(uint32_t(strip.size()));
            if (!IECheckedWrite(fStream, strip.constData(), strip.size(), fProgress))
                return false;
            if (fStream.pos() > LargestPosition)
                return fProgress.AbortUnsupported("TIFF pages of more than 4 GiB");
        }
        WriteStripTags(offsets, sizes, stored.StripHeight);
        if (stored.IsTiled) {
            for (const int tag : { int(tagRowsPerStrip), int(tagStripOffsets), int(tagStripByteCounts) })
                fIFD.Remove(tag);
            fIFD.WriteSingleLong(tagTileWidth, uint32_t(stored.StripWidth));
            fIFD.WriteSingleLong(tagTileLength, uint32_t(stored.StripHeight));
            fIFD.WriteMultiLong(tagTileOffsets, offsets);
            fIFD.WriteMultiLong(tagTileByteCounts, sizes);
        }
        fIFD.WriteArrayOfByte(tagJPEGTables, ttUndefined, stored.JPEGTables);
        for (const int tag : { int(tagPhotometric), int(tagPlanarConfiguration), int(tagYCbCrSubSampling) }) {
            fIFD.Remove(tag);
            const std::vector<int64_t> values = directory.ReadArrayIntegers(tag);
            if (!values.empty())
                fIFD.WriteMultiShort(tag, std::vector<int>(values.begin(), values.end()));
        }
        return true;
    }

    // A stream of its own, in one strip.
    void WriteJPEG()
    {
        if (CopyStoredPage() || fProgress.Aborted())
            return;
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

    void WriteMetadata()
    {
        QByteArray iptc = fParams.IPTC_Info->SaveToStandardBuffer(false);
        iptc.resize((iptc.size() + 3) / 4 * 4, '\0');
        fIFD.WriteArrayOfByte(tagIPTC, ttLong, iptc);
        fIFD.WriteArrayOfByte(tagXMP, ttByte, IEXMPWithComment(fParams));
        fIFD.WriteArrayOfByte(tagICCProfile, ttUndefined, ProfileToWrite());
        if (fParams.ImagingAnnot_Assigned())
            fIFD.WriteArrayOfByte(tagImagingAnnot, ttByte, fParams.ImagingAnnot().SaveToStandardBuffer());
        fIFD.WriteArrayOfByte(IEIOSettings().ObjectsTIFFTag, ttByte, fParams.ZidarUdAnnot->SaveToBuffer());
        fIFD.WriteArrayOfByte(tagPhotoshopResources, ttByte, fParams.TIFF_PhotoshopImageResources);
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
    const TIETIFFStoredPage* const fStored;
    TTIFFWriterContext fPage;
    TIETIFFIFDWriter fIFD;
};

} // namespace

void WriteTIFFStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    WriteTIFFPage(stream, bitmap, params, progress, nullptr);
}

void WriteTIFFPage(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress,
    const TIETIFFStoredPage* stored)
{
    if (bitmap.IsEmpty() || !Writable.Contains(bitmap.PixelFormat())) {
        progress.AbortUnsupported("TIFF of this pixel format");
        return;
    }
    if (stream.pos() != 0) { // offsets count from the page's own beginning
        TIEMemoryStream file;
        WriteTIFFPage(file, bitmap, params, progress, stored);
        if (!progress.Aborted())
            IECheckedWrite(stream, file.data().constData(), file.size(), progress);
        return;
    }
    IECheckedWrite(stream, "II\x2A\0\0\0\0\0", 8, progress);
    const uint32_t ifd = TPageWriter(stream, bitmap, params, progress, stored).Write();
    if (!ifd)
        return;
    char link[4];
    IEStoreLE32(link, ifd);
    if (!stream.seek(4))
        IEAbortWriting(stream, progress);
    IECheckedWrite(stream, link, 4, progress);
    stream.seek(stream.size());
}
