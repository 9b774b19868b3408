#include "imaging/io/params/IOParams.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/blocks/MarkerList.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/params/ExifValues.h"
#include "imaging/io/params/MultiParams.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/tiff/TagsHandler.h"

#include <QTemporaryFile>

TEST(IOParams, NewRecord)
{
    const TIOParams params;
    EXPECT_EQ(params.BitsPerSample, 8);
    EXPECT_EQ(params.SamplesPerPixel, 3);
    EXPECT_EQ(params.DpiX, 300);
    EXPECT_EQ(params.EXIF_YResolution, 300);
    EXPECT_EQ(params.JPEG_Quality, 80);
    EXPECT_EQ(params.ImageQuality, 0.8);
    EXPECT_EQ(params.TIFF_Orientation, 1);
    EXPECT_EQ(params.EXIF_Orientation, 0);
    EXPECT_EQ(params.TGA_Date, QDate::currentDate().startOfDay());
    EXPECT_EQ(params.ContainsInfo(), 0);
}

TEST(IOParams, TakesTheProcessDefaults)
{
    const TIOParamDefaults before = IEIOParamDefaults();
    IEIOParamDefaults().JPEG_Quality = 93;
    IEIOParamDefaults().EnableAdjustOrientation = true;
    TIOParams params;
    EXPECT_EQ(params.TIFF_JPEGQuality, 93);
    EXPECT_EQ(params.ImageQuality, 0.93);
    EXPECT_TRUE(params.JPEG_EnableAdjustOrientation);
    IEIOParamDefaults() = before;
    params.SetDefaultParams();
    EXPECT_EQ(params.JPEG_Quality, 80);
    EXPECT_FALSE(params.TIFF_EnableAdjustOrientation);
}

TEST(IOParams, AttachedToBitmapFollowsItsSizeAndKeepsItsResolution)
{
    TIEBitmap bitmap(40, 30);
    TIOParams params(&bitmap);
    EXPECT_EQ(params.Width, 40);
    EXPECT_EQ(params.Height, 30);
    params.UpdateDpi(96, 96);
    EXPECT_TRUE(bitmap.Allocate(50, 20));
    params.SetDefaultParams();
    EXPECT_EQ(params.Width, 50);
    EXPECT_EQ(params.DpiX, 96);
    EXPECT_EQ(params.EXIF_XResolution, 96);
}

TEST(IOParams, ImpossibleResolutionsBecomeTheDefault)
{
    TIOParams params;
    const double infinity = std::numeric_limits<double>::infinity();
    for (const double dpi : { 1.0, 0.0, 1e30, infinity }) {
        params.UpdateDpi(72, 72);
        params.UpdateDpi(dpi, -1);
        EXPECT_EQ(params.DpiX, 300) << dpi;
        EXPECT_EQ(params.DpiY, 72) << dpi;
        EXPECT_EQ(params.EXIF_XResolution, 300) << dpi;
        EXPECT_EQ(params.EXIF_YResolution, 72) << dpi;
    }
    params.UpdateDpi(std::nan(""), 150);
    EXPECT_EQ(params.DpiX, 300);
    EXPECT_EQ(params.DpiY, 150);
    params.SetEXIF_XResolution(72.5);
    EXPECT_EQ(params.DpiX, 72);
    EXPECT_EQ(params.EXIF_XResolution, 72.5);
    params.SetEXIF_XResolution(0);
    EXPECT_EQ(params.EXIF_XResolution, 300);
    params.DpiX = 96; // as a reader does
    params.UpdateDpi(dpiCheckValidity);
    EXPECT_EQ(params.EXIF_XResolution, 96);
}

TEST(IOParams, ImageQualityTakesPercentages)
{
    TIOParams params;
    struct
    {
        double Written, Stored;
        int Jpeg;
    } cases[] = { { 85, 0.85, 85 }, { 2, 1, 100 }, { 0.5, 0.5, 50 }, { -1, 0, 0 }, { 500, 1, 100 } };
    for (const auto& c : cases) {
        params.SetImageQuality(c.Written);
        EXPECT_EQ(params.ImageQuality, c.Stored);
        EXPECT_EQ(params.JPEG_Quality, c.Jpeg);
        EXPECT_EQ(params.DICOM_JPEGQuality, c.Jpeg);
    }
}

TEST(IOParams, SharedValuesHaveOnePlace)
{
    TIOParams params, copy;
    params.ImageIndex = 3;
    params.GIF_ImageCount = 7;
    copy.Assign(params);
    EXPECT_EQ(copy.TIFF_ImageIndex, 3);
    EXPECT_EQ(copy.CUR_ImageIndex, 3);
    EXPECT_EQ(copy.ImageCount, 7);
}

TEST(IOParams, DelayTimeFollowsTheFormat)
{
    TIOParams params;
    params.FileType = ioGIF;
    params.SetImageDelayTime(75);
    EXPECT_EQ(params.GIF_DelayTime, 7);
    EXPECT_EQ(params.ImageDelayTime(), 70);
    params.FileType = ioPNG;
    EXPECT_EQ(params.ImageDelayTime(), 0);
}

TEST(IOParams, AssignCopiesEverythingAndSharesNothing)
{
    TIOParams source;
    source.EXIF_Make = "Maker";
    IESetExifNumber(source, &TIOParams::EXIF_FNumber, 2.8);
    source.EXIF_Bitmap = std::make_unique<TIEBitmap>(16, 12);
    source.EXIF_MakerNote->ReadFromBufferUnparse("note", 0);
    source.IPTC_Info->AddStringItem(2, 120, "caption");
    source.JPEG_MarkerList->AddMarker(0xE5, "data");
    source.InputICCProfile().LoadFromBuffer("profile");
    source.ColorMap = { { 1, 2, 3 } };
    source.XMP_Info = QByteArray("<x:xmpmeta xmlns:x='adobe:ns:meta/'><a>text</a></x:xmpmeta>").append(3, '\0');
    source.Dict().Insert("Key", QString("value"));
    auto file = std::make_unique<QTemporaryFile>();
    ASSERT_TRUE(file->open());
    file->write(QByteArray(3'000'000, 'x') + "end");
    source.TIFF_PhotoshopImageSourceData = std::move(file);

    auto copy = std::make_unique<TIOParams>();
    copy->OutputICCProfile();
    copy->Assign(source);
    source.ResetInfo();
    source.Dict().Clear();

    EXPECT_EQ(copy->EXIF_Make, "Maker");
    EXPECT_TRUE(IEHasExifTag(*copy, 0x829D));
    ASSERT_TRUE(copy->EXIF_Bitmap);
    EXPECT_EQ(copy->EXIF_Bitmap->Width(), 16);
    EXPECT_EQ(copy->EXIF_MakerNote->UnparsedData(), "note");
    EXPECT_EQ(copy->IPTC_Info->StringItem(0), "caption");
    EXPECT_EQ(copy->JPEG_MarkerList->MarkerData(0), "data");
    EXPECT_EQ(copy->InputICCProfile().Raw(), "profile");
    EXPECT_FALSE(copy->OutputICCProfile_Assigned());
    EXPECT_EQ(copy->ColorMap.at(0), (TRGB { 1, 2, 3 }));
    EXPECT_EQ(copy->Dict().GetString("Key"), "value");
    EXPECT_EQ(copy->Dict().GetString("XMP/x:xmpmeta/a"), "text");
    QIODevice* stream = copy->TIFF_PhotoshopImageSourceData.get();
    ASSERT_TRUE(stream);
    EXPECT_EQ(stream->size(), 3'000'003);
    EXPECT_EQ(stream->readAll().last(3), "end");
}

TEST(IOParams, ResetInfoClearsOnlyTheChosenKinds)
{
    const auto fill = [](TIOParams& params) {
        params.ResetInfo();
        params.EXIF_HasEXIFData = true;
        params.XMP_Info = "<x/>";
        params.TIFF_DocumentName = "name";
        params.IPTC_Info->AddStringItem(2, 5, "title");
        params.JPEG_MarkerList->AddMarker(0xE1, QByteArray("Exif\0\0II", 8));
        params.JPEG_MarkerList->AddMarker(0xE2, "ICC_PROFILE");
        params.JPEG_MarkerList->AddMarker(0xFE, "comment");
        params.InputICCProfile();
    };
    constexpr TIEMetaInfoItems All = ierEXIF | ierXMP | ierOtherTextMeta | ierIPTC | ierJPEGMarkers | ierICC;
    TIOParams params;
    for (const int item : { ierEXIF, ierXMP, ierOtherTextMeta, ierIPTC, ierJPEGMarkers, ierICC }) {
        fill(params);
        EXPECT_EQ(params.ContainsInfo(), All);
        params.ResetInfo(item);
        EXPECT_EQ(params.ContainsInfo(), All & ~item) << item;
    }
    fill(params);
    params.ResetInfo(ierJPEGMarkers);
    ASSERT_EQ(params.JPEG_MarkerList->Count(), 1);
    EXPECT_EQ(params.JPEG_MarkerList->MarkerType(0), 0xE2);
    params.ResetInfo();
    EXPECT_EQ(params.ContainsInfo(), 0);
}

TEST(IOParams, ResetEXIF)
{
    TIOParams params;
    params.UpdateDpi(150, 200);
    params.SetOrientation(6);
    params.JPEG_MarkerList->AddMarker(0xE1, "http://ns.adobe.com/xap/1.0/");
    params.JPEG_MarkerList->AddMarker(0xE1, QByteArray("Exif\0\0II", 8));
    IESetExifNumber(params, &TIOParams::EXIF_Flash, 1);
    params.ResetEXIF();
    EXPECT_EQ(params.EXIF_XResolution, 150);
    EXPECT_EQ(params.EXIF_YResolution, 200);
    EXPECT_EQ(params.EXIF_Orientation, 0);
    EXPECT_EQ(params.TIFF_Orientation, 6);
    EXPECT_TRUE(params.EXIF_Tags.empty());
    ASSERT_EQ(params.JPEG_MarkerList->Count(), 1);
    EXPECT_TRUE(params.JPEG_MarkerList->MarkerData(0).startsWith("http"));
}

TEST(IOParams, LoadingForASmallDisplayTakesThumbnails)
{
    TIOParams params;
    params.OptimizeLoadingParams(100, 100);
    EXPECT_TRUE(params.GetThumbnail && params.JPEG_GetExifThumbnail && params.RAW_GetEmbeddedJpeg);
    EXPECT_EQ(params.JPEG_Scale, ioJPEG_AUTOCALC);
    params.OptimizeLoadingParams(1920, 1080);
    EXPECT_FALSE(params.GetThumbnail || params.RAW_HalfSize || params.IEN_GetThumbnail);
    EXPECT_EQ(params.RAW_EmbeddedJpegMinWidth, 1920);
    params.OptimizeLoadingParams(0, 0);
    EXPECT_FALSE(params.AutoScaleImport || params.RAW_GetEmbeddedJpeg);
    EXPECT_EQ(params.JPEG_Scale, ioJPEG_FULLSIZE);
    EXPECT_EQ(params.J2000_Reduce, 0);
}

TEST(IOParams, CompressionInfoLeavesTheRest)
{
    TIOParams source, params;
    source.TIFF_Compression = ioTIFF_LZW;
    source.PNG_Compression = 9;
    source.JPEG_Progressive = true;
    source.PDF_PaperWidth = 100;
    source.DpiX = 72;
    source.TIFF_DocumentName = "name";
    params.AssignCompressionInfo(source, false);
    EXPECT_EQ(params.TIFF_Compression, ioTIFF_LZW);
    EXPECT_EQ(params.PNG_Compression, 9);
    EXPECT_TRUE(params.JPEG_Progressive);
    EXPECT_EQ(params.PDF_PaperWidth, 595);
    EXPECT_EQ(params.DpiX, 300);
    EXPECT_EQ(params.TIFF_DocumentName, "");
    params.AssignCompressionInfo(source);
    EXPECT_EQ(params.PDF_PaperWidth, 100);
}

TEST(IOParams, BitDepthOfAFormat)
{
    TIOParams params;
    params.UpdateBitDepth(ieCMYK, ioTIFF);
    EXPECT_EQ(params.SamplesPerPixel, 4);
    EXPECT_EQ(params.TIFF_PhotometInterpret, ioTIFF_CMYK);
    EXPECT_EQ(params.TIFF_JPEGColorSpace, ioJPEG_CMYK);
    params.UpdateBitDepth(ie48RGB, ioGIF);
    EXPECT_EQ(params.BitsPerSample, 8);
    EXPECT_EQ(params.SamplesPerPixel, 3);
}

TEST(IOParams, FiveValuesMakeEXIFData)
{
    TIOParams params;
    params.EXIF_Make = params.EXIF_Model = params.EXIF_Software = "text";
    params.EXIF_FocalLength = 0.4; // counts as none
    params.EXIF_MeteringMode = 5;
    params.CheckHasEXIFData();
    EXPECT_FALSE(params.EXIF_HasEXIFData);
    SetEXIF_GPSLatitude(params, -33.5);
    params.CheckHasEXIFData();
    EXPECT_TRUE(params.EXIF_HasEXIFData);
}

TEST(IOParams, ThumbnailOfTheAttachedImage)
{
    for (const TIEPixelFormat format : { ie1g, ie8p, ie16g, ie24RGB, ie32RGB, ie48RGB })
        for (const TResampleFilter filter : { rfNone, rfTriangle }) {
            TIEBitmap image(400, 300, format);
            image.Palette()[5] = { 255, 255, 255 };
            image.Fill(clWhite);
            TIOParams params(&image);
            params.UpdateEXIFThumbnail(160, 160, filter, true);
            EXPECT_EQ(params.EXIF_Bitmap->Width(), 160);
            EXPECT_EQ(params.EXIF_Bitmap->Height(), 120);
            EXPECT_EQ(params.EXIF_Bitmap->PixelFormat(), ie24RGB);
            EXPECT_EQ(params.EXIF_Bitmap->GetPixels(80, 60), (TRGB { 255, 255, 255 }))
                << int(format) << ' ' << int(filter);
        }
    TIOParams alone;
    alone.UpdateEXIFThumbnail(160, 160, rfTriangle, true);
    EXPECT_TRUE(alone.EXIF_Bitmap->IsEmpty());
}

TEST(IOParams, ReadsFilesThroughTheirCodec)
{
    constexpr int Type = 5000;
    IERegisterFileFormat({ .FileType = Type,
        .FullName = "Frames",
        .Extensions = "FRM",
        .ReadFunction = [](QIODevice& stream, TIEBitmap&, TIOParams& params, TProgressRec& progress, bool paramsOnly) {
            EXPECT_TRUE(paramsOnly);
            const QByteArray frames = stream.readAll();
            if (params.ImageIndex >= frames.size() || frames[params.ImageIndex] == '!')
                return progress.Abort();
            params.ImageCount = int(frames.size());
            params.Width = frames[params.ImageIndex];
        } });
    TIOParams params;
    params.ImageIndex = 1;
    EXPECT_TRUE(params.Read(QByteArrayView("abc"), Type));
    EXPECT_EQ(params.Width, 'b');
    EXPECT_EQ(params.ImageCount, 3);
    EXPECT_FALSE(params.Read(QByteArrayView("a!c"), Type));
    EXPECT_FALSE(params.Read(QString("/no/such/file.frm"), true));

    TIOMultiParams frames;
    EXPECT_TRUE(frames.Read(QByteArrayView("abc"), Type));
    ASSERT_EQ(frames.Count(), 3);
    EXPECT_EQ(frames.Params(2)->Width, 'c');
    EXPECT_FALSE(frames.Read(QByteArrayView("ab!"), Type));
    IEUnregisterFileFormat(Type);
}
