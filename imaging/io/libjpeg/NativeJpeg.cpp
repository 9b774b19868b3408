#include "imaging/io/libjpeg/NativeJpeg.h"

#include "imaging/io/settings/IOSettings.h"

#include <QScopeGuard>

#include <jerror.h>
#include <string>
#include <unistd.h>

namespace {

// The engine's colour numbers are the library's own, but for the order of RGB pixels in memory.
J_COLOR_SPACE PixelColors(TIEJpegColors colors)
{
    return colors == iejcRGB ? JCS_EXT_BGR : J_COLOR_SPACE(colors);
}

int ComponentCount(TIEJpegColors colors)
{
    constexpr int Counts[] = { 1, 1, 3, 3, 4, 4 };
    return Counts[colors];
}

// The coefficients of a progressive image are kept whole: a header must not claim all memory of the machine.
long MemoryLimit()
{
    return sysconf(_SC_PHYS_PAGES) / 2 * sysconf(_SC_PAGESIZE);
}

} // namespace

std::unique_ptr<TIEGenericJPEG> IECreateJpegEngine()
{
    if (IEIOSettings().ActiveJPEGEngine == ieenNone)
        return nullptr;
    return std::make_unique<TIENativeJPEG>();
}

bool IENativeJpegAvailable()
{
    return true;
}

// Runs a call of the library. Its errors jump back to here and leave as exceptions; whatever lies between, `call`
// included, must not own anything.
template <typename Call> auto TIENativeJPEG::Guarded(const Call& call)
{
    if (setjmp(fErrors.Return))
        ThrowError();
    return call();
}

void TIENativeJPEG::ThrowError() const
{
    const std::string number = " (#" + std::to_string(fErrors.LastCode + 1) + ")";
    if (fErrors.LastCode == IEJpegCancelled)
        throw EIEJpegException("Aborted");
    throw EIEJpegException(
        (fErrors.LastCode == JERR_SOF_UNSUPPORTED ? "Unsupported JPEG process" : "JPEG Corrupted") + number);
}

TIENativeJPEG::~TIENativeJPEG()
{
    Comp_DestroyCompress();
    Decomp_DestroyDecompress();
}

void TIENativeJPEG::CreateErrorManager(const TProgressRec& work)
{
    fErrors.Work = work.Silent();
}

// ---- Reading

void TIENativeJPEG::Decomp_CreateDecompress()
{
    fIn.err = &fErrors;
    Guarded([&] { jpeg_create_decompress(&fIn); });
    fIn.progress = &fWatch;
    fIn.mem->max_memory_to_use = MemoryLimit();
}

void TIENativeJPEG::Decomp_DestroyDecompress()
{
    jpeg_destroy_decompress(&fIn);
    fSource.reset();
}

void TIENativeJPEG::Decomp_SetupReadStream(QIODevice& stream)
{
    if (!fSource)
        fSource = std::make_unique<TJpegSource>();
    fSource->Attach(fIn, stream);
}

void TIENativeJPEG::Decomp_SaveMarkers(int markerCode, unsigned lengthLimit)
{
    Guarded([&] { jpeg_save_markers(&fIn, markerCode, lengthLimit); });
}

void TIENativeJPEG::Decomp_ReadHeader(bool requireImage)
{
    fErrors.FirstMarker = nullptr;
    fErrors.IsReadingHeader = true;
    const auto end = qScopeGuard([this] {
        fErrors.IsReadingHeader = false;
        if (fErrors.FirstMarker)
            fIn.marker_list = fErrors.FirstMarker;
    });
    Guarded([&] { jpeg_read_header(&fIn, requireImage); });
}

std::vector<TIEJpegMarker> TIENativeJPEG::Decomp_GetMarkerList() const
{
    std::vector<TIEJpegMarker> markers;
    for (const jpeg_marker_struct* marker = fIn.marker_list; marker; marker = marker->next)
        markers.push_back({ marker->marker, QByteArrayView(marker->data, marker->data_length) });
    return markers;
}

TIEJpegColors TIENativeJPEG::Decomp_GetJpegColorSpace() const
{
    return fIn.jpeg_color_space <= JCS_YCCK ? TIEJpegColors(fIn.jpeg_color_space) : iejcUnknown;
}

void TIENativeJPEG::Decomp_SetOutColorSpace(TIEJpegColors colors)
{
    fIn.out_color_space = PixelColors(colors);
}

TIEJpegColors TIENativeJPEG::Decomp_GetOutColorSpace() const
{
    return fIn.out_color_space == JCS_EXT_BGR ? iejcRGB : TIEJpegColors(fIn.out_color_space);
}

void TIENativeJPEG::Decomp_SetScale(int numerator, int denominator)
{
    fIn.scale_num = unsigned(numerator);
    fIn.scale_denom = unsigned(denominator);
}

void TIENativeJPEG::Decomp_StartDecompress()
{
    Guarded([&] { jpeg_start_decompress(&fIn); });
}

void TIENativeJPEG::Decomp_CropScanline(int& first, int& count)
{
    JDIMENSION x = JDIMENSION(first), width = JDIMENSION(count);
    Guarded([&] { jpeg_crop_scanline(&fIn, &x, &width); });
    first = int(x);
    count = int(width);
}

void TIENativeJPEG::Decomp_SkipScanlines(int count)
{
    Guarded([&] { jpeg_skip_scanlines(&fIn, JDIMENSION(count)); });
}

int TIENativeJPEG::Decomp_ReadScanlines(uint8_t** rows, int count)
{
    return Guarded([&] { return int(jpeg_read_scanlines(&fIn, rows, JDIMENSION(count))); });
}

// The library's own end would decode all scans that still follow, for nobody.
void TIENativeJPEG::Decomp_FinishDecompress()
{
    Guarded([&] { jpeg_abort_decompress(&fIn); });
}

// ---- Writing

void TIENativeJPEG::Comp_CreateCompress()
{
    fOut.err = &fErrors;
    Guarded([&] { jpeg_create_compress(&fOut); });
    fOut.progress = &fWatch;
}

void TIENativeJPEG::Comp_DestroyCompress()
{
    jpeg_destroy_compress(&fOut);
    fDestination.reset();
}

void TIENativeJPEG::Comp_SetupWriteStream(QIODevice& stream)
{
    if (!fDestination)
        fDestination = std::make_unique<TJpegDestination>();
    fDestination->Attach(fOut, stream);
}

void TIENativeJPEG::Comp_SetImageSize(int width, int height)
{
    fOut.image_width = JDIMENSION(width);
    fOut.image_height = JDIMENSION(height);
}

void TIENativeJPEG::Comp_SetInColorSpace(TIEJpegColors colors)
{
    fOut.in_color_space = PixelColors(colors);
    fOut.input_components = ComponentCount(colors);
}

void TIENativeJPEG::Comp_SetDefaults()
{
    Guarded([&] { jpeg_set_defaults(&fOut); });
}

void TIENativeJPEG::Comp_SetColorSpace(TIEJpegColors colors)
{
    Guarded([&] { jpeg_set_colorspace(&fOut, J_COLOR_SPACE(colors)); });
}

void TIENativeJPEG::Comp_SetDensity(int unit, int x, int y)
{
    fOut.density_unit = UINT8(unit);
    fOut.X_density = UINT16(x);
    fOut.Y_density = UINT16(y);
}

void TIENativeJPEG::Comp_SetQuality(int quality, bool baseline)
{
    Guarded([&] { jpeg_set_quality(&fOut, quality, baseline); });
}

void TIENativeJPEG::Comp_SetSampleFactor(int component, int horizontal, int vertical)
{
    fOut.comp_info[component].h_samp_factor = horizontal;
    fOut.comp_info[component].v_samp_factor = vertical;
}

void TIENativeJPEG::Comp_SimpleProgression()
{
    Guarded([&] { jpeg_simple_progression(&fOut); });
}

void TIENativeJPEG::Comp_StartCompress(bool writeAllTables)
{
    Guarded([&] { jpeg_start_compress(&fOut, writeAllTables); });
}

void TIENativeJPEG::Comp_WriteMarker(int markerCode, QByteArrayView data)
{
    Guarded([&] {
        jpeg_write_marker(
            &fOut, markerCode, reinterpret_cast<const JOCTET*>(data.data()), static_cast<unsigned>(data.size()));
    });
}

int TIENativeJPEG::Comp_WriteScanlines(const uint8_t* const* rows, int count)
{
    return Guarded([&] { return int(jpeg_write_scanlines(&fOut, const_cast<JSAMPARRAY>(rows), JDIMENSION(count))); });
}

void TIENativeJPEG::Comp_FinishCompress()
{
    Guarded([&] { jpeg_finish_compress(&fOut); });
}

// ---- Transforming

void TIENativeJPEG::JCopyMarkersSetup(TIEJpegCopyMarkers option)
{
    Guarded([&] {
        if (option != jcCopyNone)
            jpeg_save_markers(&fIn, iejmCOM, 0xFFFF);
        if (option == jcCopyAll)
            for (int marker = iejmAPP0; marker <= iejmAPP15; ++marker)
                jpeg_save_markers(&fIn, marker, 0xFFFF);
    });
}

QSize TIENativeJPEG::Decomp_GetColorBlock() const
{
    if (fIn.num_components < 3)
        return { 1, 1 };
    const jpeg_component_info& color = fIn.comp_info[1];
    return { fIn.max_h_samp_factor / color.h_samp_factor, fIn.max_v_samp_factor / color.v_samp_factor };
}

void TIENativeJPEG::CreateTransformOption(
    TIEJpegTransform transform, bool trim, bool forceGrayscale, int x, int y, int width, int height)
{
    fTransform = TJpegTransformOption();
    fTransform.Trim = trim;
    fTransform.Transform = transform;
    fTransform.ForceGrayscale = forceGrayscale;
    fTransform.Cut = { x, y, width, height };
}

void TIENativeJPEG::JTransformRequestWorkspace()
{
    Guarded([&] { IEJpegRequestWorkspace(fIn, fTransform); });
}

void TIENativeJPEG::ReadCoefficients()
{
    Guarded([&] { fCoefficients = jpeg_read_coefficients(&fIn); });
}

void TIENativeJPEG::CopyCriticalParameters()
{
    Guarded([&] { jpeg_copy_critical_parameters(&fIn, &fOut); });
}

void TIENativeJPEG::JTransformAdjustParameters()
{
    Guarded([&] { IEJpegAdjustParameters(fIn, fOut, fTransform); });
}

void TIENativeJPEG::WriteCoefficients()
{
    fOut.write_JFIF_header &= fIn.saw_JFIF_marker; // a camera's file begins with its EXIF block
    Guarded([&] { jpeg_write_coefficients(&fOut, fTransform.Workspace); });
}

void TIENativeJPEG::JCopyMarkersExecute()
{
    Guarded([&] {
        for (const jpeg_marker_struct* marker = fIn.marker_list; marker; marker = marker->next) {
            // The compressor has written these two itself.
            const bool isJFIF =
                marker->marker == iejmAPP0 && marker->data_length >= 5 && std::memcmp(marker->data, "JFIF", 5) == 0;
            const bool isAdobe =
                marker->marker == iejmAPP14 && marker->data_length >= 5 && std::memcmp(marker->data, "Adobe", 5) == 0;
            // It lists pictures behind this one, which aren't copied.
            const bool isMPF =
                marker->marker == iejmAPP2 && marker->data_length >= 4 && std::memcmp(marker->data, "MPF", 4) == 0;
            if (!isMPF && !(isJFIF && fOut.write_JFIF_header) && !(isAdobe && fOut.write_Adobe_marker))
                jpeg_write_marker(&fOut, marker->marker, marker->data, marker->data_length);
        }
    });
}

void TIENativeJPEG::JTransformExecuteTransformation()
{
    Guarded([&] { IEJpegExecuteTransform(fIn, fCoefficients, fTransform); });
}

QSize TIENativeJPEG::JTransformTrimmed() const
{
    return fTransform.Transform == iejtCut
        ? QSize(0, 0)
        : QSize(int(fIn.image_width) - fTransform.Region.Width, int(fIn.image_height) - fTransform.Region.Height);
}
