#include "imaging/processing/fourier/FtImage.h"

#include "imaging/bitmap/Mask.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/Stages.h"
#include "imaging/processing/resample/Resample.h"

#include <bit>
#include <climits>
#include <cmath>

namespace {

std::vector<TIESpectrumOf> ChannelsOf(TIEFtImageType type)
{
    using enum TIESpectrumOf;
    if (type == ieitRGB)
        return { Red, Green, Blue };
    if (type == ieitGrayscale)
        return { Gray };
    return {};
}

TIEProgressEvent PartOf(TIEStages& stages, size_t part, size_t parts)
{
    return stages.Between(100.0 * double(part) / double(parts), 100.0 * double(part + 1) / double(parts));
}

void SetZone(TIESpectrum& spectrum, int x1, int y1, int x2, int y2, float real, float imaginary)
{
    const TIEArea zone = { x1, y1, std::min(x2, INT_MAX - 1) + 1, std::min(y2, INT_MAX - 1) + 1 };
    spectrum.Set(zone, real, imaginary, [](int, int) { return true; });
}

} // namespace

int TIEFtImage::CalcFFTImageSize(int imageWidth, int imageHeight)
{
    return int(std::bit_ceil(unsigned(std::clamp(std::max(imageWidth, imageHeight), 1, 1 << 30))));
}

QSize TIEFtImage::CalcSuitableSourceSize(int width, int height)
{
    const int longer = std::max({ width, height, 1 }), side = std::max(longer / 3, 128);
    return { int(int64_t(width) * side / longer), int(int64_t(height) * side / longer) };
}

void TIEFtImage::BuildFT(const TIEBitmap& bitmap, TIEFtImageType imageType)
{
    fSpectra.clear();
    fImageType = ieitUnknown;
    fSide = 0;
    const std::vector<TIESpectrumOf> channels = ChannelsOf(imageType);
    if (!bitmap.CheckFormat_Exception(ie24RGB) || bitmap.IsEmpty() || channels.empty())
        return;
    const int side = CalcFFTImageSize(bitmap.Width(), bitmap.Height());
    TIEStages stages(OnProgress);
    std::vector<TIESpectrum> spectra;
    for (size_t i = 0; i < channels.size(); ++i) // the way back needs room for one more
        spectra.emplace_back(side, channels.size() + 1)
            .Transform(bitmap, channels[i], PartOf(stages, i, channels.size()));
    fSpectra = std::move(spectra);
    fImageType = imageType;
    fSide = side;
    fImage = { fSpectra[0].OriginOf(bitmap), QSize(bitmap.Width(), bitmap.Height()) };
}

void TIEFtImage::Assign(const TIEFtImage& source)
{
    std::vector<TIESpectrum> spectra;
    for (const TIESpectrum& spectrum : source.fSpectra)
        std::copy(spectrum.Reals(0), spectrum.Reals(source.fSide), spectra.emplace_back(source.fSide).Reals(0));
    fSpectra = std::move(spectra);
    fImageType = source.fImageType;
    fSide = source.fSide;
    fImage = source.fImage;
    OnProgress = source.OnProgress;
}

void TIEFtImage::GetFTImage(TIEBitmap& bitmap) const
{
    if (fSpectra.empty())
        return;
    TIEBitmap picture = IEWorkBitmap(fSide, fSide, ie24RGB);
    TIESpectrum scratch(fSide);
    for (size_t i = 0; i < fSpectra.size(); ++i)
        fSpectra[i].DrawMagnitudes(picture, ChannelsOf(fImageType)[i], scratch);
    bitmap.AssignEx(picture);
}

void TIEFtImage::BuildBitmap(TIEBitmap& bitmap) const
{
    if (fSpectra.empty())
        return;
    TIEBitmap picture = IEWorkBitmap(fImage.width(), fImage.height(), ie24RGB);
    TIESpectrum scratch(fSide);
    TIEStages stages(OnProgress);
    for (size_t i = 0; i < fSpectra.size(); ++i)
        fSpectra[i].TransformBack(picture, ChannelsOf(fImageType)[i], scratch, PartOf(stages, i, fSpectra.size()));
    if (bitmap.HasAlphaChannel()) {
        bitmap.SynchronizeRGBA(true);
        IEBmpStretchTo(bitmap.AlphaChannel(), picture.AlphaChannel());
        picture.AlphaChannel().SyncFull();
    }
    bitmap.AssignEx(picture);
}

TIEComplexColor TIEFtImage::GetComplexImage(int x, int y)
{
    if (x < 0 || y < 0 || x >= fSide || y >= fSide)
        return {};
    const auto real = [&](size_t spectrum) { return fSpectra[spectrum].Reals(y) + x; };
    const auto imaginary = [&](size_t spectrum) { return fSpectra[spectrum].Imaginaries(y) + x; };
    if (fImageType == ieitGrayscale)
        return { .imag_gray = imaginary(0), .real_gray = real(0) };
    return { real(0), imaginary(0), real(2), imaginary(2), real(1), imaginary(1) };
}

int TIEFtImage::DistanceFromMiddle(int x, int y) const
{
    const double dx = x - fSide / 2, dy = y - fSide / 2;
    return int(std::sqrt(dx * dx + dy * dy));
}

void TIEFtImage::HiPass(int radius)
{
    for (TIESpectrum& spectrum : fSpectra)
        spectrum.Set({ 0, 0, fSide, fSide }, 0, 0, [&](int x, int y) { return DistanceFromMiddle(x, y) <= radius; });
}

void TIEFtImage::LoPass(int radius)
{
    for (TIESpectrum& spectrum : fSpectra)
        spectrum.Set({ 0, 0, fSide, fSide }, 0, 0, [&](int x, int y) { return DistanceFromMiddle(x, y) > radius; });
}

void TIEFtImage::ClearZone(int x1, int y1, int x2, int y2, float real, float imaginary)
{
    for (TIESpectrum& spectrum : fSpectra)
        SetZone(spectrum, x1, y1, x2, y2, real, imaginary);
}

void TIEFtImage::ClearZone(const TIEMask& mask, float real, float imaginary)
{
    for (TIESpectrum& spectrum : fSpectra)
        spectrum.Set({ mask.X1(), mask.Y1(), mask.X2() + 1, mask.Y2() + 1 }, real, imaginary,
            [&](int x, int y) { return mask.GetPixel(x, y) > 0; });
}

// One channel after the other in the same spectrum: a quarter of the memory that a TIEFtImage would take.
void IEFTClearZone(
    TIEBitmap& bitmap, int x1, int y1, int x2, int y2, bool grayScale, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception(ie24RGB) || bitmap.IsEmpty())
        return;
    TIESpectrum spectrum(TIEFtImage::CalcFFTImageSize(bitmap.Width(), bitmap.Height()));
    const QSize preview = TIEFtImage::CalcSuitableSourceSize(bitmap.Width(), bitmap.Height());
    const double scale = double(spectrum.Side()) / TIEFtImage::CalcFFTImageSize(preview.width(), preview.height());
    const std::vector<TIESpectrumOf> channels = ChannelsOf(grayScale ? ieitGrayscale : ieitRGB);
    TIEStages stages(onProgress);
    for (size_t i = 0; i < channels.size(); ++i) {
        spectrum.Transform(bitmap, channels[i], PartOf(stages, 2 * i, 2 * channels.size()));
        if (x1 <= x2 && y1 <= y2)
            SetZone(spectrum, IETrunc(x1 * scale), IETrunc(y1 * scale), IETrunc(x2 * scale), IETrunc(y2 * scale), 0, 0);
        spectrum.TransformBack(bitmap, channels[i], spectrum, PartOf(stages, 2 * i + 1, 2 * channels.size()));
    }
}
