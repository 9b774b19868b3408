// The JPEG engine over libjpeg-turbo.
#pragma once

#include "imaging/io/libjpeg/JpegEngine.h"
#include "imaging/io/libjpeg/JpegManagers.h"
#include "imaging/io/libjpeg/JpegTransform.h"

class TIENativeJPEG final : public TIEGenericJPEG
{
public:
    TIENativeJPEG() = default;
    TIENativeJPEG(const TIENativeJPEG&) = delete;
    TIENativeJPEG& operator=(const TIENativeJPEG&) = delete;
    ~TIENativeJPEG() override;

    using TIEGenericJPEG::CreateErrorManager;
    void CreateErrorManager(const TProgressRec& work) override;
    void DisableAbortings() override { fErrors.Work = {}; }
    int GetNumWarnings() const override { return int(fErrors.num_warnings); }
    int GetErrMsgCode() const override { return fErrors.LastCode; }

    void Decomp_CreateDecompress() override;
    void Decomp_DestroyDecompress() override;
    void Decomp_SetupReadStream(QIODevice& stream) override;
    void Decomp_SaveMarkers(int markerCode, unsigned lengthLimit) override;
    void Decomp_ReadHeader(bool requireImage) override;
    std::vector<TIEJpegMarker> Decomp_GetMarkerList() const override;
    TIEJpegColors Decomp_GetJpegColorSpace() const override;
    QSize Decomp_GetColorBlock() const override;
    bool Decomp_GetProgressiveMode() const override { return fIn.progressive_mode; }
    int Decomp_GetImageWidth() const override { return int(fIn.image_width); }
    int Decomp_GetImageHeight() const override { return int(fIn.image_height); }
    int Decomp_GetDensityUnit() const override { return fIn.density_unit; }
    int Decomp_GetXDensity() const override { return fIn.X_density; }
    int Decomp_GetYDensity() const override { return fIn.Y_density; }
    void Decomp_SetOutColorSpace(TIEJpegColors colors) override;
    TIEJpegColors Decomp_GetOutColorSpace() const override;
    void Decomp_SetDCTMethod(int method) override { fIn.dct_method = J_DCT_METHOD(method); }
    void Decomp_SetScale(int numerator, int denominator) override;
    void Decomp_StartDecompress() override;
    void Decomp_CropScanline(int& first, int& count) override;
    void Decomp_SkipScanlines(int count) override;
    int Decomp_GetOutputWidth() const override { return int(fIn.output_width); }
    int Decomp_GetOutputHeight() const override { return int(fIn.output_height); }
    int Decomp_GetOutputScanline() const override { return int(fIn.output_scanline); }
    int Decomp_ReadScanlines(uint8_t** rows, int count) override;
    void Decomp_FinishDecompress() override;

    void Comp_CreateCompress() override;
    void Comp_DestroyCompress() override;
    void Comp_SetupWriteStream(QIODevice& stream) override;
    void Comp_SetImageSize(int width, int height) override;
    void Comp_SetInColorSpace(TIEJpegColors colors) override;
    void Comp_SetDefaults() override;
    void Comp_SetColorSpace(TIEJpegColors colors) override;
    void Comp_SetDensity(int unit, int x, int y) override;
    void Comp_SetDCTMethod(int method) override { fOut.dct_method = J_DCT_METHOD(method); }
    void Comp_SetOptimizeCoding(bool optimize) override { fOut.optimize_coding = optimize; }
    void Comp_SetSmoothingFactor(int factor) override { fOut.smoothing_factor = factor; }
    void Comp_SetQuality(int quality, bool baseline) override;
    void Comp_SetSampleFactor(int component, int horizontal, int vertical) override;
    void Comp_SetWriteJFIFHeader(bool write) override { fOut.write_JFIF_header = write; }
    void Comp_SimpleProgression() override;
    void Comp_StartCompress(bool writeAllTables) override;
    void Comp_WriteMarker(int markerCode, QByteArrayView data) override;
    int Comp_GetNextScanlineIndex() const override { return int(fOut.next_scanline); }
    int Comp_WriteScanlines(const uint8_t* const* rows, int count) override;
    void Comp_FinishCompress() override;

    void JCopyMarkersSetup(TIEJpegCopyMarkers option) override;
    void CreateTransformOption(
        TIEJpegTransform transform, bool trim, bool forceGrayscale, int x, int y, int width, int height) override;
    void JTransformRequestWorkspace() override;
    void ReadCoefficients() override;
    void CopyCriticalParameters() override;
    void JTransformAdjustParameters() override;
    void WriteCoefficients() override;
    void JCopyMarkersExecute() override;
    void JTransformExecuteTransformation() override;
    QSize JTransformTrimmed() const override;

private:
    template <typename Call> auto Guarded(const Call& call);
    [[noreturn]] void ThrowError() const;

    TJpegErrorManager fErrors;
    TJpegWatch fWatch;
    jpeg_decompress_struct fIn = {};
    jpeg_compress_struct fOut = {};
    std::unique_ptr<TJpegSource> fSource;
    std::unique_ptr<TJpegDestination> fDestination;
    TJpegTransformOption fTransform;
    jvirt_barray_ptr* fCoefficients = nullptr;
};
