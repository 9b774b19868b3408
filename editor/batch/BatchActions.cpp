#include "editor/batch/BatchActions.h"

#include "editor/processing/ProcessingCommands.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/processing/colour/Dither.h"
#include "imaging/processing/engine/Proc.h"
#include "suite/metadata/ClearMetadata.h"

#include <QScopedValueRollback>

namespace {

using TProc = TZidarUdProc&;

constexpr std::pair<TBatchAction, const char*> MenuActions[] = { { baRotateCW, "RotateCW1" },
    { baRotateCCW, "RotateCCW1" }, { baGrayscale, "Grayscale1" }, { baNegative, "Negative1" }, { baSepia, "Sepia1" },
    { baAutoLuminosity, "Autoluminosity1" }, { baAutoSharpness, "Autosharpness1" }, { baAutoEqualize, "Autoequalize1" },
    { baAutoWhiteBalance, "AutoWhiteBalance1" }, { baGrayWorld, "AutoWhiteBalanceGrayWorld1" } };

TBatchStep OnPixels(const QString& caption, std::function<void(TProc)> operation)
{
    return { caption, [operation = std::move(operation)](TProc proc, TIOParams&) { operation(proc); } };
}

// A file takes its depth from the pixel format.
void ReduceToPalette(TProc proc, int count)
{
    std::vector<TRGB> palette(size_t(count), TRGB {});
    proc.ConvertToPalette(count, palette, ieOrdered);
    const QScopedValueRollback oneEntry(proc.AutoUndo, false);
    proc.ConvertTo(ie8p, palette, iedtSolid);
}

} // namespace

const QStringList& TBatchActions::Names()
{
    static const QStringList names = { "Rotate CW", "Rotate CCW", "Resize Image", "Brightness/Contrast",
        "Gamma Correction", "Blur/Sharpen", "HSL", "Grayscale", "Negative", "Sepia", "Change Image Colors",
        "Auto Luminosity", "Auto Sharpness", "Auto Equalize", "Auto White Balance", "Auto White Balance (Gray World)",
        "Lossless Transform", "Metadata" };
    return names;
}

std::vector<TBatchStep> TBatchActions::StepsOf(TBatchAction action) const
{
    for (const auto& [own, command] : MenuActions)
        if (own == action) {
            const TProcessingOperation operation = ProcessingOperation(command);
            return { OnPixels(operation.UndoCaption, operation.Run) };
        }
    switch (action) {
    case baResize:
        return { ResizeStep() };
    case baBrightnessContrast:
        return BrightnessSteps();
    case baGamma: {
        const auto channels = TIEChannels((fRed ? iecRed : 0) | (fGreen ? iecGreen : 0) | (fBlue ? iecBlue : 0));
        return { OnPixels(tr("Gamma Correction"),
            [gamma = fGammaTenths / 10.0, channels](TProc proc) { proc.GammaCorrect(gamma, channels); }) };
    }
    case baBlurSharpen:
        if (!fSharpens)
            return { OnPixels(tr("Blur"), [radius = fBlur.Value()](TProc proc) { proc.Blur(radius); }) };
        return { OnPixels(tr("Sharpen"), [amplitude = fAmplitude.Value(), size = fWindowSize.Value()](TProc proc) {
            proc.Sharpen(amplitude, size);
        }) };
    case baHSL:
        return { OnPixels(tr("HSL"), [h = fHue.Value(), s = fSaturation.Value(), l = fLuminosity.Value()](TProc proc) {
            proc.HSLvar(h, s, l);
        }) };
    case baColors:
        return { ColorsStep() };
    case baMetadata:
        return MetadataSteps();
    default:
        return {};
    }
}

TBatchStep TBatchActions::ResizeStep() const
{
    struct TSide
    {
        int Value, Unit;
        int Of(int whole) const { return PixelsOf(Value, Unit, whole); }
        int Following(int other, int whole) const
        {
            return Unit == suPercent ? Of(other) : IERound(double(other) * Value / whole);
        }
    };
    const TSide width { fWidth, fWidthUnit }, height { fHeight, fHeightUnit };
    const bool byHeight = fAspectRatio && fByHeight, byWidth = fAspectRatio && !byHeight;
    const auto resize = [=, filter = TResampleFilter(fFilter.Value())](TProc proc) {
        const int w = proc.IEBitmap().Width(), h = proc.IEBitmap().Height();
        const QSize size(
            byHeight ? height.Following(w, h) : width.Of(w), byWidth ? width.Following(h, w) : height.Of(h));
        if (!size.isEmpty())
            proc.Resample(size.width(), size.height(), filter);
    };
    return OnPixels(tr("Resize Image"), resize);
}

std::vector<TBatchStep> TBatchActions::BrightnessSteps() const
{
    std::vector<TBatchStep> steps;
    if (const int by = fBrightness == Increase ? fAmount : -fAmount; fBrightness != NoChange)
        steps.push_back(OnPixels(tr("Brightness"), [by](TProc proc) { proc.IntensityRGBAll(by, by, by); }));
    if (const int by = fContrast == Increase ? fAmount : -fAmount; fContrast != NoChange)
        steps.push_back(OnPixels(tr("Contrast"), [by](TProc proc) { proc.Contrast(by); }));
    return steps;
}

TBatchStep TBatchActions::ColorsStep() const
{
    static constexpr struct
    {
        const char* Caption;
        int Bits, Samples;
        bool IsGray;
    } Depths[] = { { "Black & White", 1, 1, false }, { "16 Shades of Gray", 4, 1, true },
        { "256 Shades of Gray", 8, 1, true }, { "16 Color", 4, 1, false }, { "256 Color", 8, 1, false },
        { "True Color", 8, 3, false }, { "32 bit Color", 8, 4, false } };
    const auto depth = Depths[fColors];
    return { tr(depth.Caption), [depth](TProc proc, TIOParams& params) {
                if (depth.IsGray)
                    proc.ConvertToGray();
                if (depth.Bits == 1)
                    proc.ConvertToBWOrdered(false);
                else if (depth.Samples == 1)
                    ReduceToPalette(proc, 1 << depth.Bits);
                else if (depth.Samples == 3)
                    proc.ConvertTo24Bit();
                params.BitsPerSample = depth.Bits;
                params.SamplesPerPixel = depth.Samples;
            } };
}

std::vector<TBatchStep> TBatchActions::MetadataSteps() const
{
    if (const auto part = TMetadataPart(fMetadata.Value()); fMetadata <= mpAll)
        return { { {}, [part](TProc, TIOParams& params) { ClearMetadata(params, part); },
            [part](const QString& path) { ClearMetadataInFile(IEFileAt(path), part); } } };
    if (fMetadata.Items[fMetadata].isEmpty())
        return {};
    const auto update = [](TProc, TIOParams& params) { // the orientation is 1 since the picture was read
        params.UpdateEXIFThumbnail(ThumbnailEdge, ThumbnailEdge, rfTriangle, true);
    };
    return { { {}, update } };
}
