// The fields in their order, each with the version that brought it.
#include "imaging/io/annotations/ZidarUdAnnot.h"
#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/blocks/MarkerList.h"
#include "imaging/io/dicom/DicomTags.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/paramstream/ParamForm.h"
#include "platform/CopyRange.h"
#include "platform/Streams.h"
#include "platform/TextFile.h"

#include <cmath>

namespace {

template <typename Object> void Nested(TParamForm& form, Object& object)
{
    form.Check(form.IsReading ? object.LoadFromStream(form.Stream) : object.SaveToStream(form.Stream));
}

// One that raises the error itself.
template <typename Object> void Raising(TParamForm& form, Object& object)
{
    form.IsReading ? object.LoadFromStream(form.Stream) : object.SaveToStream(form.Stream);
}

void Profile(TParamForm& form, TIEICC& profile)
{
    form.Check(form.IsReading ? profile.LoadFromStream(form.Stream, false) : profile.SaveToStream(form.Stream, false));
}

void LargeBlock(TParamForm& form, std::unique_ptr<QIODevice>& block)
{
    constexpr int LargestInMemory = (1 << 20) - 1;
    form.Check(form.IsReading || !block || block->size() <= INT32_MAX);
    int size = block ? int(block->size()) : 0;
    form.Count(size, 1);
    if (!form.IsReading) {
        form.Check(size == 0 || IECopyRange(*block, 0, form.Stream, size));
        return;
    }
    block.reset();
    if (size == 0)
        return;
    if (size > LargestInMemory)
        block = std::make_unique<TIETemporaryFileStream>();
    else
        block = std::make_unique<TIEMemoryStream>();
    const qint64 start = form.Stream.pos();
    form.Check(IECopyRange(form.Stream, start, *block, size) && block->seek(0) && form.Stream.seek(start + size));
}

// Days since 30 December 1899, by the clock on the wall.
void Date(TParamForm& form, QDateTime& date)
{
    constexpr double MillisecondsADay = 86'400'000, LastDay = 2'958'465;
    const QDateTime origin(QDate(1899, 12, 30), QTime(0, 0), Qt::UTC);
    double days = double(origin.msecsTo(QDateTime(date.date(), date.time(), Qt::UTC))) / MillisecondsADay;
    form(days);
    if (!form.IsReading)
        return;
    const QDateTime read = origin.addMSecs(std::abs(days) <= LastDay ? std::llround(days * MillisecondsADay) : 0);
    date = read == origin ? QDateTime() : QDateTime(read.date(), read.time());
}

void CountAndDelay(TParamForm& form, int since, int& count, double& delay)
{
    form.Since(since, count);
    form.Since(45, delay);
    if (form.Version >= since && form.Version < 45)
        delay = form.Read<int32_t>();
}

void Common(TParamForm& form, TIOParams& p)
{
    form.Since(13200, p.Filename);
    if (form.Version < 13200)
        p.Filename = IEDecode8Bit(form.Read<QByteArray>());
    form.Since(2, p.FileType);
    if (form.Version < 2)
        p.FileType = form.Read<uint8_t>();
    form(p.BitsPerSample, p.SamplesPerPixel, p.Width, p.Height);
    form.Since(100, p.LoadToWidth, p.LoadToHeight, p.AutoScaleImport);
    form(p.DpiX, p.DpiY);
    int colors = int(p.ColorMap.size());
    form.Count(colors, sizeof(TRGB));
    p.ColorMap.resize(size_t(colors));
    for (TRGB& color : p.ColorMap)
        form(color);
    form.Since(25, p.ImageIndex, p.ImageCount, p.GetThumbnail);
    form.Since(80, p.GetMetaData);
    form.Since(38, p.EnableAdjustOrientation);
    form.Since(44, p.IsResource);
}

void TIFF(TParamForm& form, TIOParams& p)
{
    form.Ordinal(p.TIFF_Compression, ioTIFF_UNKNOWN);
    form(p.TIFF_ImageIndex);
    form.Ordinal(p.TIFF_PhotometInterpret, ioTIFF_CIELAB);
    form(p.TIFF_PlanarConf);
    form.Since(47, p.TIFF_NewSubfileType);
    form(p.TIFF_XPos, p.TIFF_YPos, p.TIFF_DocumentName, p.TIFF_ImageDescription, p.TIFF_PageName);
    form(p.TIFF_PageNumber, p.TIFF_PageCount);
    form.Since(4, p.TIFF_ImageCount);
    form.Since(6, p.TIFF_Orientation);
    form.Since(10, p.TIFF_JPEGQuality);
    form.Ordinal(p.TIFF_JPEGColorSpace, ioJPEG_YCbCrK, 16);
    form.Since(26, p.TIFF_FillOrder);
    form.Since(30, p.TIFF_ZIPCompression);
    form.Since(31, p.TIFF_SubIndex);
    form.Ordinal(p.TIFF_ByteOrder, ioLittleEndian, 32);
    form.Since(40, p.TIFF_GetTile);
    form.Since(46, p.TIFF_StripCount);
    form.Since(51, p.TIFF_BigTIFF);
    form.Since(90, p.TIFF_Normalize32fImages);
    form.Since(50, p.TIFF_PhotoshopImageResources);
    if (form.Version >= 50)
        LargeBlock(form, p.TIFF_PhotoshopImageSourceData);
}

void GIF(TParamForm& form, TIOParams& p)
{
    form(p.GIF_Version, p.GIF_ImageIndex, p.GIF_XPos, p.GIF_YPos, p.GIF_DelayTime, p.GIF_FlagTranspColor);
    form(p.GIF_TranspColor, p.GIF_Interlaced, p.GIF_WinWidth, p.GIF_WinHeight, p.GIF_Background, p.GIF_Ratio);
    form.Since(4, p.GIF_ImageCount);
    form.Since(9, p.GIF_Comments);
    form.Ordinal(p.GIF_Action, ioGIF_RestorePrev, 12);
    form.Since(49, p.GIF_RAWLoad);
}

void JPEG(TParamForm& form, TIOParams& p)
{
    form.Ordinal(p.JPEG_ColorSpace, ioJPEG_YCbCrK);
    form(p.JPEG_Quality);
    form.Ordinal(p.JPEG_DCTMethod, ioJPEG_FLOAT);
    form(p.JPEG_OptimalHuffman, p.JPEG_Smooth, p.JPEG_Progressive);
    form.Ordinal(p.JPEG_Scale, ioJPEG_EIGHTH, 1);
    if (form.Version >= 4)
        Nested(form, *p.JPEG_MarkerList);
    form.Since(7, p.OriginalWidth, p.OriginalHeight);
    form.Since(20, p.JPEG_EnableAdjustOrientation, p.JPEG_GetExifThumbnail);
    form.Ordinal(p.JPEG_CromaSubsampling, ioJPEG_NONE, 39);
}

void JPEG2000(TParamForm& form, TIOParams& p)
{
    form.Ordinal(p.J2000_ColorSpace, ioJ2000_YCbCr, 8);
    form.Since(8, p.J2000_Rate);
    form.Ordinal(p.J2000_ScalableBy, ioJ2000_Resolution, 8);
    form.Since(83, p.J2000_SubSamplingH, p.J2000_SubSamplingV, p.J2000_Reduce, p.J2000_Quality);
}

void PCXAndBMP(TParamForm& form, TIOParams& p)
{
    form(p.PCX_Version);
    form.Ordinal(p.PCX_Compression, ioPCX_RLE);
    form.Ordinal(p.BMP_Version, ioBMP_V5);
    form.Ordinal(p.BMP_Compression, ioBMP_RLE);
    form.Since(28, p.BMP_HandleTransparency);
}

void Icons(TParamForm& form, TIOParams& p)
{
    if (form.Version == 0) {
        TIEFormReader(form.Stream).Bytes(16);
        p.ICO_ImageIndex = p.CUR_XHotSpot = p.CUR_YHotSpot = 0;
        return;
    }
    form(p.ICO_ImageIndex);
    form.Since(3, p.ICO_Background);
    for (QSize& size : p.ICO_Sizes)
        form.Since(11, size.rwidth(), size.rheight());
    for (int& bits : p.ICO_BitCount)
        form.Since(11, bits);
    form.Ordinal(p.ICO_Format, ieifPNG, 87);
    form(p.CUR_ImageIndex, p.CUR_XHotSpot, p.CUR_YHotSpot);
    form.Since(3, p.CUR_Background);
}

void PNG(TParamForm& form, TIOParams& p)
{
    form(p.PNG_Interlaced, p.PNG_Background);
    form.Ordinal(p.PNG_Filter, ioPNG_FILTER_ALL);
    form(p.PNG_Compression);
    form.Since(23, p.PNG_TextKeys, p.PNG_TextValues);
}

void DICOM(TParamForm& form, TIOParams& p)
{
    if (form.Version >= 37) {
        if (form.IsReading)
            p.DICOM_Tags().Clear();
        Raising(form, p.DICOM_Tags());
    }
    form.Since(48, p.DICOM_WindowCenterOffset);
    form.Ordinal(p.DICOM_Range, iedrSetBlackWhite, 48);
    TIEDicomCompression compression = p.DICOM_Compression();
    form.Ordinal(compression, iedcMPEG, 50);
    if (form.IsReading && form.Version >= 50)
        p.SetDICOM_Compression(compression);
    form.Since(50, p.DICOM_JPEGQuality, p.DICOM_J2000Rate);
    form.Since(52, p.DICOM_RescaleIntercept, p.DICOM_RescaleSlope);
    form.Since(62, p.DICOM_WindowCenter, p.DICOM_WindowWidth);
    form.Since(91, p.DICOM_ContainsImage);
}

void PSDAndQuality(TParamForm& form, TIOParams& p)
{
    form.Since(27, p.PSD_LoadLayers);
    form.Since(34, p.PSD_ReplaceLayers);
    form.Since(36, p.PSD_HasPremultipliedAlpha);
    form.Since(51, p.PSD_LargeDocumentFormat, p.PSD_SelectLayer);
    form.Since(76, p.PSD_HasMergedImage);
    form.Since(41, p.ImageQuality, p.Lossless);
}

void TGA(TParamForm& form, TIOParams& p)
{
    if (form.Version < 3)
        return;
    form(p.TGA_XPos, p.TGA_YPos, p.TGA_Compressed, p.TGA_Descriptor, p.TGA_Author);
    Date(form, p.TGA_Date);
    form(p.TGA_ImageName, p.TGA_Background, p.TGA_AspectRatio, p.TGA_Gamma, p.TGA_GrayLevel);
}

void IPTCAndAVI(TParamForm& form, TIOParams& p)
{
    if (form.Version >= 4)
        Nested(form, *p.IPTC_Info);
    if (form.Version < 13200)
        form.Since(5, p.PXM_Comments);
    CountAndDelay(form, 6, p.AVI_FrameCount, p.AVI_FrameDelayTime);
}

void Documents(TParamForm& form, TIOParams& p)
{
    form.Since(14, p.PS_PaperWidth, p.PS_PaperHeight);
    form.Ordinal(p.PS_Compression, ioPS_JPEG, 14);
    form.Since(14, p.PS_Title, p.PDF_PaperWidth, p.PDF_PaperHeight);
    form.Since(76, p.PDF_PageMargin);
    form.Ordinal(p.PDF_Compression, ioPDF_LZW, 14);
    for (QString* text :
        { &p.PDF_Title, &p.PDF_Author, &p.PDF_Subject, &p.PDF_Keywords, &p.PDF_Creator, &p.PDF_Producer }) {
        form.Since(101, *text);
        if (form.Version >= 15 && form.Version < 101)
            *text = IEDecode8Bit(form.Read<QByteArray>());
    }
    form.Since(101, p.PDF_CreateDate, p.PDF_ModifyDate);
    if (form.Version >= 18 && form.Version < 115)
        form.Read<int32_t>();
}

void AnnotationsAndProfiles(TParamForm& form, TIOParams& p)
{
    if (form.Version >= 51)
        Raising(form, *p.ZidarUdAnnot);
    if (form.Version >= 17) {
        Profile(form, p.InputICCProfile());
        Profile(form, p.OutputICCProfile());
    }
    if (form.Version >= 33)
        Profile(form, p.DefaultICCProfile());
}

void CameraRaw(TParamForm& form, TIOParams& p)
{
    if (form.Version < 18)
        return;
    form(p.RAW_HalfSize, p.RAW_Gamma);
    form.Since(76, p.RAW_GammaToeSlope);
    form(p.RAW_Bright);
    form.Since(76, p.RAW_AutoBright);
    form.Ordinal(p.RAW_Highlight, ieRAWHighlightRebuild7, 76);
    form(p.RAW_RedScale, p.RAW_BlueScale);
    form.Ordinal(p.RAW_Interpolation, ieRAWInterpolationDCB, 76);
    form(p.RAW_QuickInterpolate, p.RAW_UseAutoWB, p.RAW_UseCameraWB, p.RAW_FourColorRGB);
    form.Ordinal(p.RAW_OutputColorSpace, iercsXYZ, 80);
    form.Since(80, p.RAW_GetEmbeddedJpeg);
    for (double& multiplier : p.RAW_UserWhiteBalance)
        form.Since(80, multiplier);
    form.Since(91, p.RAW_EmbeddedJpegMinWidth, p.RAW_EmbeddedJpegMinHeight);
    form.Ordinal(p.RAW_EmbeddedJpegLoading, ierlWICScaled, 91);
    form(p.RAW_Camera, p.RAW_GetExifThumbnail);
    form.Since(22, p.RAW_AutoAdjustColors);
    if (form.Version < 13200)
        form.Since(35, p.RAW_ExtraParams);
    form.Since(103, p.RAW_FallbackToEmbeddedJpeg);
}

void MediaAndRawBitmaps(TParamForm& form, TIOParams& p)
{
    CountAndDelay(form, 21, p.MEDIAFILE_FrameCount, p.MEDIAFILE_FrameDelayTime);
    form.Ordinal(p.BMPRAW_ChannelOrder, coBGR, 23);
    form.Ordinal(p.BMPRAW_Planes, plPlanar, 23);
    form.Since(23, p.BMPRAW_RowAlign, p.BMPRAW_HeaderSize);
    form.Ordinal(p.BMPRAW_DataFormat, dfTextHex, 42);
}

void LayersAndCodec(TParamForm& form, TIOParams& p)
{
    form.Since(70, p.IEN_Compression, p.IEN_Description, p.IEN_LayerCount, p.IEN_Version, p.IEN_GetThumbnail);
    form.Since(81, p.IEN_StoreBackground);
    form.Since(13100, p.IEN_SaveAsVersion);
    form.Since(70, p.SVG_ImageCompression);
    form.Since(82, p.WIC_CodecInfo.Name, p.WIC_CodecInfo.Author, p.WIC_CodecInfo.Version);
}

} // namespace

void IETransferParamFields(TParamForm& form, TIOParams& params)
{
    for (const auto group : { Common, TIFF, GIF, JPEG, JPEG2000, PCXAndBMP, Icons, PNG, DICOM, PSDAndQuality, TGA,
             IPTCAndAVI, Documents, AnnotationsAndProfiles, CameraRaw, MediaAndRawBitmaps, LayersAndCodec })
        group(form, params);
}
