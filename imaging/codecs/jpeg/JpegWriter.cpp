#include "imaging/codecs/jpeg/JpegCodec.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/codecs/jpeg/JpegProfile.h"
#include "imaging/io/blocks/MarkerList.h"
#include "imaging/io/metadata/MetadataBlocks.h"
#include "imaging/io/metadata/RowColors.h"
#include "imaging/io/params/IOParams.h"

namespace {

constexpr int RowsPerWrite = 16;

struct TColors
{
    TIEJpegColors Input;
    TIEJpegColors Stored;
};
constexpr TColors Colors[] = {
    { iejcRGB, iejcRGB }, // ioJPEG_RGB
    { iejcRGB, iejcGray }, // ioJPEG_GRAYLEV
    { iejcRGB, iejcYCbCr }, // ioJPEG_YCbCr
    { iejcCMYK, iejcCMYK }, // ioJPEG_CMYK
    { iejcCMYK, iejcYCCK }, // ioJPEG_YCbCrK
};

void Configure(TIEGenericJPEG& engine, const TIOParams& params)
{
    constexpr int Samplings[][2] = { { 2, 1 }, { 2, 2 }, { 1, 1 } }; // medium, high, none
    const TIEGlobalSettings& settings = IEGlobalSettings();
    engine.Comp_SetDefaults();
    engine.Comp_SetColorSpace(Colors[params.JPEG_ColorSpace].Stored);
    engine.Comp_SetDensity(1, std::min(params.DpiX > 0 ? params.DpiX : settings.DefaultDpiX, 65535),
        std::min(params.DpiY > 0 ? params.DpiY : settings.DefaultDpiY, 65535));
    engine.Comp_SetDCTMethod(params.JPEG_DCTMethod);
    engine.Comp_SetOptimizeCoding(params.JPEG_OptimalHuffman);
    engine.Comp_SetSmoothingFactor(std::clamp(params.JPEG_Smooth, 0, 100));
    engine.Comp_SetQuality(params.JPEG_Quality, true);
    if (params.JPEG_ColorSpace == ioJPEG_YCbCr) {
        const auto& [horizontal, vertical] = Samplings[params.JPEG_CromaSubsampling];
        engine.Comp_SetSampleFactor(0, horizontal, vertical);
        engine.Comp_SetSampleFactor(1, 1, 1);
        engine.Comp_SetSampleFactor(2, 1, 1);
    }
    if (params.JPEG_ColorSpace == ioJPEG_CMYK)
        engine.Comp_SetWriteJFIFHeader(true);
    if (params.JPEG_Progressive)
        engine.Comp_SimpleProgression();
}

void WriteMarkers(TIEGenericJPEG& engine, TIOParams& params)
{
    const TIEJpegColors stored = Colors[params.JPEG_ColorSpace].Stored;
    const bool isInk = stored == iejcCMYK || stored == iejcYCCK;
    const bool fits = !IEProfileToWrite(params, stored == iejcGray ? "GRAY" : isInk ? "CMYK" : "RGB ").isEmpty();
    if (fits)
        IEJpegAddICCMarkers(params);
    const bool dropsProfile = !fits && params.InputICCProfile_Assigned();
    TIEMarkerList& markers = *params.JPEG_MarkerList;
    markers.Sort();
    for (int i = 0; i < markers.Count(); ++i) {
        const bool isLeftOut =
            markers.MarkerType(i) == iejmAPP2 && dropsProfile && markers.MarkerData(i).startsWith("ICC_PROFILE");
        if (markers.MarkerType(i) != iejmAPP14 && !isLeftOut) // the engine writes APP14 itself
            engine.Comp_WriteMarker(markers.MarkerType(i), markers.MarkerData(i));
    }
}

void WriteRows(TIEGenericJPEG& engine, const TIEBitmap& bitmap, TProgressRec& progress)
{
    const int height = bitmap.Height();
    progress.Start(height);
    int done = 0;
    while (done < height && progress.Step(done)) {
        const uint8_t* rows[RowsPerWrite];
        const int count = std::min(RowsPerWrite, height - done);
        for (int i = 0; i < count; ++i)
            rows[i] = bitmap.Scanline(done + i);
        done += engine.Comp_WriteScanlines(rows, count);
    }
    progress.Step(done);
}

void WriteAsCMYK(TIEGenericJPEG& engine, const TIEBitmap& bitmap, TProgressRec& progress)
{
    std::vector<TCMYK> row(size_t(bitmap.Width()));
    const uint8_t* rows[] = { reinterpret_cast<const uint8_t*>(row.data()) };
    progress.Start(bitmap.Height());
    for (int y = 0; y < bitmap.Height() && progress.Step(y); ++y) {
        ConvertColorFunction(bitmap.Scanline(y), iecmsBGR, row.data(), iecmsCMYK, bitmap.Width(), nullptr);
        engine.Comp_WriteScanlines(rows, 1);
    }
    progress.Step(bitmap.Height());
}

} // namespace

void WriteJpegStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress)
{
    const std::unique_ptr<TIEGenericJPEG> engine = IECreateJpegEngine();
    if (!engine || bitmap.IsEmpty()) {
        progress.Abort(engine ? QStringLiteral("The image is empty.") : QStringLiteral("JPEG is switched off."));
        return;
    }
    const TColors& colors = Colors[params.JPEG_ColorSpace];
    const bool asCMYK = colors.Input == iejcCMYK && bitmap.PixelFormat() == ieCMYK;
    const bool asGray = colors.Stored == iejcGray && bitmap.PixelFormat() == ie8g;
    const bool asItIs = (asCMYK || asGray) && !bitmap.HasAlphaChannel();
    TIEBitmap converted;
    const TIEBitmap* source = &bitmap;
    if (!asItIs && (bitmap.PixelFormat() != ie24RGB || bitmap.HasAlphaChannel())) {
        converted.AssignEx(bitmap);
        converted.RemoveAlphaChannel(true, clWhite);
        if (!converted.SetPixelFormat(ie24RGB)) {
            progress.AbortNoMemory();
            return;
        }
        source = &converted;
    }
    try {
        engine->CreateErrorManager(progress);
        engine->Comp_CreateCompress();
        engine->Comp_SetupWriteStream(stream);
        engine->Comp_SetImageSize(bitmap.Width(), bitmap.Height());
        engine->Comp_SetInColorSpace(asItIs && asGray ? iejcGray : colors.Input);
        Configure(*engine, params);
        engine->Comp_StartCompress(true);
        WriteMarkers(*engine, params);
        if (colors.Input == iejcCMYK && !asItIs)
            WriteAsCMYK(*engine, *source, progress);
        else
            WriteRows(*engine, *source, progress);
        if (!progress.Aborted())
            engine->Comp_FinishCompress();
    } catch (const EIEJpegException&) {
        progress.Abort(QStringLiteral("The JPEG encoder failed."));
    }
}
