#include "imaging/codecs/jpeg/JpegCodec.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/deepjpeg/DeepJpegReader.h"
#include "imaging/codecs/jpeg/JpegMetadata.h"
#include "imaging/codecs/jpeg/JpegProfile.h"
#include "imaging/codecs/jpeg/JpegSegments.h"
#include "imaging/io/annotations/ZidarUdAnnot.h"
#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/blocks/MarkerList.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/io/metadata/ExtendedXmp.h"
#include "imaging/io/metadata/MetadataBlocks.h"
#include "imaging/io/metadata/RowColors.h"
#include "imaging/io/metadata/XmpBlock.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "platform/Streams.h"

#include <cmath>

namespace {

constexpr int RowsPerRead = 16;
constexpr int PreviewSize = 300; // stands in for a missing EXIF thumbnail

int ToDpi(double resolution, int unit)
{
    const double dpi = unit == 3 ? resolution * 2.54 : resolution;
    return dpi >= 0 && dpi <= 65535 ? int(dpi) : 0;
}

// One image on its way from the stream into the bitmap.
class TImageRead
{
public:
    TImageRead(TIEGenericJPEG& engine, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress,
        const TJpegReadOptions& options)
        : fEngine(engine)
        , fBitmap(bitmap)
        , fParams(params)
        , fProgress(progress)
        , fOptions(options)
    { }

    void ReadHeader(QIODevice& stream)
    {
        fEngine.Decomp_SetupReadStream(stream);
        fEngine.Decomp_SaveMarkers(iejmCOM, 0xFFFF);
        for (int marker = iejmAPP0; marker <= iejmAPP15; ++marker)
            fEngine.Decomp_SaveMarkers(marker, 0xFFFF);
        fEngine.Decomp_ReadHeader(true);
        TakeResolution();
        TakeMarkers();
        if (fOptions.ReadICC)
            IEJpegReadICCProfile(fParams);
        if (fOptions.LoadMetadata && fParams.GetMetaData) {
            TakeMetadata();
            TakeInteropProfile();
        }
        TakeColors();
        TakeSize();
    }

    bool DecodeRows()
    {
        if (TargetFormat() == ieNull)
            return fProgress.AbortUnsupported("JPEG with this number of components");
        // Also a reduced image is decoded from all blocks; those of a progressive one are kept, as words.
        const int bits = IEBitsPerPixel(TargetFormat()) * (fParams.JPEG_Progressive ? 2 : 1);
        if (!IEClaimDecoded(fParams.OriginalWidth, fParams.OriginalHeight, bits, fProgress))
            return false;
        fEngine.Decomp_StartDecompress();
        fParams.Width = fEngine.Decomp_GetOutputWidth();
        fParams.Height = fEngine.Decomp_GetOutputHeight();
        if (!fParams.JPEG_Part.isNull() && !GoToPart())
            return fProgress.AbortDamaged("it has no such part");
        if (!fBitmap.Allocate(fParams.Width, fParams.Height, TargetFormat()))
            return fProgress.AbortNoMemory();
        const int rows = fOptions.MaxRows < 0 ? fParams.Height : std::min(fOptions.MaxRows, fParams.Height);
        fProgress.Start(rows);
        if (fEngine.Decomp_GetOutColorSpace() == iejcCMYK && fBitmap.PixelFormat() == ie24RGB)
            DecodeCMYKRows(rows);
        else
            DecodeIntoBitmap(rows);
        fProgress.Step(fRowsDone);
        return fRowsDone == rows || fProgress.AbortDamaged("its pixels are incomplete");
    }

    int RowsDone() const { return fRowsDone; }

    // Also for the part of an image that could be decoded.
    void Finish()
    {
        if (fRowsDone == 0)
            return;
        FinishColors();
        if (fHasOrientation && fParams.JPEG_EnableAdjustOrientation)
            IETurnUpright(fBitmap, fParams);
    }

private:
    void TakeResolution()
    {
        const int unit = fEngine.Decomp_GetDensityUnit();
        if (unit > 2)
            return;
        const double scale = unit == 2 ? 2.54 : 1;
        fParams.DpiX = int(fEngine.Decomp_GetXDensity() * scale);
        fParams.DpiY = int(fEngine.Decomp_GetYDensity() * scale);
    }

    // As far as one segment holds it.
    static bool JoinExif(TIEMarkerList& markers, const TIEJpegMarker& marker)
    {
        const int last = markers.Count() - 1;
        return marker.Id == iejmAPP1 && IEIsExifContinuation(marker.Data) && last >= 0
            && markers.MarkerType(last) == iejmAPP1 && IEIsExifData(markers.MarkerData(last))
            && markers.SetMarker(
                last, iejmAPP1, markers.MarkerData(last) + marker.Data.sliced(IEExifHeader.size()).toByteArray());
    }

    void TakeMarkers()
    {
        TIEMarkerList& markers = *fParams.JPEG_MarkerList;
        markers.Clear();
        bool first = true; // the JFIF header, which a writer makes anew
        for (const TIEJpegMarker& marker : fEngine.Decomp_GetMarkerList()) {
            if ((marker.Id != iejmAPP0 || !first) && !JoinExif(markers, marker))
                markers.AddMarker(marker.Id, marker.Data.toByteArray());
            first = first && marker.Id != iejmAPP0;
        }
    }

    // The first marker of a type whose data `take` accepts.
    template <typename Take> bool TakeFirst(uint8_t type, const Take& take)
    {
        const TIEMarkerList& markers = *fParams.JPEG_MarkerList;
        for (int i = 0; i < markers.Count(); ++i)
            if (markers.MarkerType(i) == type && take(markers.MarkerData(i)))
                return true;
        return false;
    }

    void TakeMetadata()
    {
        if (!IEJpegReadIPTC(fParams))
            TakeFirst(
                iejmAPP13, [&](const QByteArray& data) { return fParams.IPTC_Info->LoadFromStandardBuffer(data); });
        const int dpiX = fParams.DpiX, dpiY = fParams.DpiY;
        fHasOrientation =
            TakeFirst(iejmAPP1, [&](const QByteArray& data) { return IELoadEXIFFromBuffer(data, fParams, true); });
        const bool useExif = fHasOrientation && dpiX == 1 && dpiY == 1;
        fParams.DpiX = useExif ? ToDpi(fParams.EXIF_XResolution, fParams.EXIF_ResolutionUnit) : dpiX;
        fParams.DpiY = useExif ? ToDpi(fParams.EXIF_YResolution, fParams.EXIF_ResolutionUnit) : dpiY;
        TakeFirst(iejmAPP1, [&](const QByteArray& data) { return IEReadXMPFromBuffer(data, fParams); });
        IEJpegTakeExtendedXMP(*fParams.JPEG_MarkerList, fParams);
        TakeFirst(iejmAPP1, [&](const QByteArray& data) { return fParams.ZidarUdAnnot->LoadFromBuffer(data); });
    }

    // Cameras mark the Adobe colour space this way, without storing a profile. Some programs leave the mark behind when
    // they make sRGB of it.
    void TakeInteropProfile()
    {
        constexpr int sRGB = 1;
        if (fParams.EXIF_InteropIndex == "R03" && fParams.EXIF_ColorSpace != sRGB && fOptions.ReadICC
            && !fParams.InputICCProfile_Assigned() && IEIOSettings().EXIFInteroperabilityIndexUsage != ieiiIgnore)
            fParams.InputICCProfile().Assign_AdobeRGB1998();
    }

    void TakeColors()
    {
        struct TColors
        {
            TIOJPEGColorspace Stored;
            int Samples;
            TIEJpegColors Output;
        };
        static constexpr TColors Colors[] = {
            { ioJPEG_YCbCr, 0, iejcUnknown },
            { ioJPEG_GRAYLEV, 1, iejcGray },
            { ioJPEG_RGB, 3, iejcRGB },
            { ioJPEG_YCbCr, 3, iejcRGB },
            { ioJPEG_CMYK, 4, iejcCMYK },
            { ioJPEG_YCbCrK, 4, iejcCMYK },
        };
        const TIEJpegColors stored = fEngine.Decomp_GetJpegColorSpace();
        fParams.ImageCount = 1;
        fParams.BitsPerSample = 8;
        if (stored != iejcUnknown) {
            fParams.JPEG_ColorSpace = Colors[stored].Stored;
            fParams.SamplesPerPixel = Colors[stored].Samples;
        }
        TIEJpegColors output = Colors[stored].Output;
        if (output == iejcGray && !fOptions.NativePixelFormat)
            output = iejcRGB;
        if (stored == iejcYCbCr && fOptions.RawColor)
            output = iejcYCbCr;
        fEngine.Decomp_SetOutColorSpace(output);
        fParams.ColorMap.clear();
        fParams.JPEG_Progressive = fEngine.Decomp_GetProgressiveMode();
        if (stored == iejcYCbCr) {
            const QSize block = fEngine.Decomp_GetColorBlock();
            const int pixels = block.width() * block.height();
            fParams.JPEG_CromaSubsampling = pixels <= 1 ? ioJPEG_NONE : pixels == 2 ? ioJPEG_MEDIUM : ioJPEG_HIGH;
        }
    }

    void TakeSize()
    {
        const int width = fEngine.Decomp_GetImageWidth(), height = fEngine.Decomp_GetImageHeight();
        constexpr int Scales[] = { 0, 1, 2, 4, 8 };
        const int scale = fParams.JPEG_Scale == ioJPEG_AUTOCALC
            ? IEJpegAutoScale(width, height, fParams.LoadToWidth, fParams.LoadToHeight)
            : Scales[fParams.JPEG_Scale];
        fParams.Width = fParams.OriginalWidth = width;
        fParams.Height = fParams.OriginalHeight = height;
        fParams.JPEG_ScaleUsed = scale;
        fEngine.Decomp_SetDCTMethod(fParams.JPEG_DCTMethod);
        fEngine.Decomp_SetScale(1, scale);
    }

    TIEPixelFormat TargetFormat() const
    {
        switch (fEngine.Decomp_GetOutColorSpace()) {
        case iejcGray:
            return ie8g;
        case iejcCMYK:
            return fOptions.NativePixelFormat ? ieCMYK : ie24RGB;
        case iejcUnknown:
            return ieNull; // nothing that could be shown
        default:
            return ie24RGB;
        }
    }

    void FinishColors()
    {
        if (fEngine.Decomp_GetOutColorSpace() == iejcYCbCr) // the caller makes colours of them
            return;
        IEFinishColors(fBitmap, fParams);
        if (!fParams.InputICCProfile_Assigned() || !fParams.InputICCProfile().IsApplied())
            return;
        fParams.JPEG_MarkerList->DeleteMarkerInstances(iejmAPP2);
        if (IEIOSettings().EXIFInteroperabilityIndexUsage == ieiiApplyAndReset) {
            fParams.EXIF_InteropIndex.clear();
            fParams.EXIF_InteropVersion.clear();
        }
    }

    bool GoToPart()
    {
        const QRect part = fParams.JPEG_Part & QRect(0, 0, fParams.Width, fParams.Height);
        if (part.isEmpty())
            return false;
        int left = part.left(), width = part.width();
        fEngine.Decomp_CropScanline(left, width);
        fEngine.Decomp_SkipScanlines(part.top());
        fParams.JPEG_Part = { left, part.top(), width, part.height() };
        fParams.Width = width;
        fParams.Height = part.height();
        return true;
    }

    void DecodeIntoBitmap(int rows)
    {
        const bool invert = fEngine.Decomp_GetOutColorSpace() == iejcCMYK && fOptions.InvertCMYK;
        int read = 1;
        while (fRowsDone < rows && read > 0 && fProgress.Step(fRowsDone)) {
            uint8_t* next[RowsPerRead];
            const int wanted = std::min(RowsPerRead, rows - fRowsDone);
            for (int i = 0; i < wanted; ++i)
                next[i] = fBitmap.Scanline(fRowsDone + i);
            read = fEngine.Decomp_ReadScanlines(next, wanted);
            for (int i = 0; i < read && invert; ++i)
                Invert(next[i], size_t(fParams.Width) * 4);
            fRowsDone += read;
        }
    }

    void DecodeCMYKRows(int rows)
    {
        std::vector<uint8_t> row(size_t(fParams.Width) * 4);
        uint8_t* next[] = { row.data() };
        while (fRowsDone < rows && fProgress.Step(fRowsDone) && fEngine.Decomp_ReadScanlines(next, 1) == 1) {
            if (fOptions.InvertCMYK)
                Invert(row.data(), row.size());
            IEConvertDecodedRow(row.data(), iecmsCMYK, fBitmap.Scanline<TRGB>(fRowsDone), fParams.Width, fParams);
            ++fRowsDone;
        }
    }

    static void Invert(uint8_t* bytes, size_t count)
    {
        for (size_t i = 0; i < count; ++i)
            bytes[i] = uint8_t(~bytes[i]);
    }

    TIEGenericJPEG& fEngine;
    TIEBitmap& fBitmap;
    TIOParams& fParams;
    TProgressRec& fProgress;
    const TJpegReadOptions& fOptions;
    bool fHasOrientation = false;
    int fRowsDone = 0;
};

// The thumbnail of the EXIF data in place of the image, which keeps its own size in the record.
bool ReadThumbnail(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    const qint64 begin = stream.pos();
    params.EXIF_Bitmap.reset();
    TJpegReadOptions options;
    options.GetInfoOnly = true;
    options.LoadMetadata = true;
    options.ReadICC = false;
    TIEJpegReader().Read(stream, bitmap, params, progress, options);
    stream.seek(begin);
    if (progress.Aborted() || !params.EXIF_Bitmap || params.EXIF_Bitmap->IsEmpty())
        return false;
    bitmap.AssignEx(*params.EXIF_Bitmap);
    params.SetOrientationApplied(); // a thumbnail is kept upright
    return true;
}

void ReadMetadataOnly(const QByteArray& file, TIOParams& params)
{
    TIEBlockStream stream(file);
    TIEBitmap none;
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    TIEJpegReader().Read(stream, none, params, progress, { .GetInfoOnly = true, .LoadMetadata = true });
}

} // namespace

int IEJpegAutoScale(int width, int height, int loadToWidth, int loadToHeight)
{
    if (loadToWidth <= 0 || loadToHeight <= 0 || width <= 0 || height <= 0)
        return 1;
    const double fit = std::min(double(loadToWidth) / width, double(loadToHeight) / height);
    const int fittedWidth = std::min(loadToWidth, std::max(1, int(std::lround(width * fit))));
    const int fittedHeight = std::min(loadToHeight, std::max(1, int(std::lround(height * fit))));
    for (const int scale : { 8, 4, 2 })
        if (width / scale >= fittedWidth && height / scale >= fittedHeight)
            return scale;
    return 1;
}

int TIEJpegReader::Read(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, const TJpegReadOptions& options)
{
    params.JPEG_WarningTot = 0;
    params.JPEG_WarningCode = 0;
    const qint64 begin = IEFindJpegSOI(stream);
    if (!fEngine)
        fEngine = IECreateJpegEngine();
    if (begin < 0 || !stream.seek(begin) || !fEngine) {
        fEngine ? progress.AbortDamaged("it doesn't begin as JPEG data does")
                : progress.AbortUnsupported("its engine is switched off");
        return 0;
    }
    fEngine->CreateErrorManager(progress);
    TImageRead image(*fEngine, bitmap, params, progress, options);
    bool complete = false;
    try {
        if (!fHasTables) {
            fEngine->Decomp_CreateDecompress();
            if (options.TablesStream && options.TablesStream != &stream && !options.GetInfoOnly) {
                fEngine->Decomp_SetupReadStream(*options.TablesStream);
                fEngine->Decomp_ReadHeader(false);
            }
            fHasTables = true;
        }
        image.ReadHeader(stream);
        if (!options.GetInfoOnly && image.DecodeRows()) {
            fEngine->Decomp_FinishDecompress();
            complete = true;
        }
    } catch (const EIEJpegException&) {
        progress.AbortDamaged("its JPEG data can't be decoded");
    }
    image.Finish();
    params.JPEG_WarningTot = fEngine->GetNumWarnings();
    if (params.JPEG_WarningTot)
        params.JPEG_WarningCode = fEngine->GetErrMsgCode();
    if (!complete) { // the engine stands in the middle of an image
        fEngine.reset();
        fHasTables = false;
    }
    return image.RowsDone();
}

void ReadJpegStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly)
{
    const TIEBudgetScope budget(stream, progress);
    if (const QByteArray ordinary = IEDeepJpegAsOrdinary(stream); !ordinary.isEmpty()) {
        ReadMetadataOnly(ordinary, params);
        ReadDeepJpegStream(stream, bitmap, params, params.NativePixelFormat, progress, paramsOnly);
        if (params.JPEG_EnableAdjustOrientation && params.EXIF_HasEXIFData && !paramsOnly && !bitmap.IsEmpty())
            IETurnUpright(bitmap, params);
        return;
    }
    TJpegReadOptions options;
    options.GetInfoOnly = paramsOnly;
    options.LoadMetadata = true;
    options.NativePixelFormat = params.NativePixelFormat;
    if (!params.JPEG_GetExifThumbnail || paramsOnly) {
        TIEJpegReader().Read(stream, bitmap, params, progress, options);
        return;
    }
    if (ReadThumbnail(stream, bitmap, params, progress) || progress.Aborted())
        return;
    const bool preview = params.JPEG_Scale == ioJPEG_FULLSIZE;
    if (preview) {
        params.LoadToWidth = params.LoadToHeight = PreviewSize;
        params.JPEG_Scale = ioJPEG_AUTOCALC;
    }
    TIEJpegReader().Read(stream, bitmap, params, progress, options);
    if (preview) {
        params.JPEG_Scale = ioJPEG_FULLSIZE;
        params.Width = params.OriginalWidth;
        params.Height = params.OriginalHeight;
    }
}

bool IsJpegStream(QIODevice& stream)
{
    return IEFindJpegSOI(stream) >= 0;
}
