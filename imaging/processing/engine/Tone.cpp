// Operations that change how light or dark the pixels are.
#include "imaging/processing/engine/Proc.h"

#include "imaging/processing/analysis/Averages.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/tone/AutoEqualize.h"
#include "imaging/processing/tone/Levels.h"
#include "imaging/processing/tone/Negative.h"

void TZidarUdProc::Negative(TIEChannels channels)
{
    // A palette belongs to the whole image: a part of it can't be negative alone.
    const TIEPixelFormats anyWithoutPalette = { ie1g, ie8g, ie16g, ie24RGB, ie32f, ieCMYK, ie48RGB, ieCIELab, ie32RGB };
    ProcessSelection("Negative", ieopNegative, Selected() ? anyWithoutPalette : TIEPixelFormats(),
        [&](TIEBitmap& bitmap, const TIEArea& area) {
            IENegative(bitmap, area.x1, area.y1, area.x2, area.y2, channels, OnProgress);
        });
}

void TZidarUdProc::IntensityRGBAll(int red, int green, int blue)
{
    ProcessSelection("Adjust RGB", ieopIntensityRGBAll, IEColorFormats,
        [&](TIEBitmap& bitmap, const TIEArea& area) { IEIntensityRGBAll(bitmap, area, red, green, blue, OnProgress); });
}

void TZidarUdProc::Contrast(double amount)
{
    ProcessSelection("Contrast", ieopContrast, IEColorFormats, [&](TIEBitmap& bitmap, const TIEArea& area) {
        IEContrast(bitmap, area, amount, IECalcAverageRGBAll(IEBitmap()), OnProgress);
    });
}

void TZidarUdProc::GammaCorrect(double gamma, TIEChannels channels)
{
    ProcessSelection("Gamma Correction", ieopGammaCorrect, { ie24RGB, ie48RGB, ie32RGB },
        [&](TIEBitmap& bitmap, const TIEArea& area) {
            const auto correct = bitmap.PixelFormat() == ie48RGB ? IEGammaCorrect16 : IEGammaCorrect8;
            correct(bitmap, area, gamma, channels, OnProgress);
        });
}

void TZidarUdProc::AdjustLevels(int shadow, int midTone, int highlight, int outShadow, int outHighlight)
{
    ProcessSelection("Levels", ieopAdjustLevels, IEColorFormats, [&](TIEBitmap& bitmap, const TIEArea& area) {
        IEAdjustLevels(bitmap, area, { shadow, midTone, highlight, outShadow, outHighlight }, OnProgress);
    });
}

void TZidarUdProc::Threshold(TRGB downLimit, TRGB upLimit, TRGB downValue, TRGB upValue)
{
    ProcessSelection("Threshold", ieopThreshold, IEColorFormats, [&](TIEBitmap& bitmap, const TIEArea& area) {
        IEThreshold(bitmap, area, downLimit, upLimit, downValue, upValue, OnProgress);
    });
}

void TZidarUdProc::Threshold2(int low, int high, bool red, bool green, bool blue)
{
    const auto channels = TIEChannels(red * iecRed | green * iecGreen | blue * iecBlue);
    ProcessSelection("Threshold", ieopThreshold2, IEColorFormats,
        [&](TIEBitmap& bitmap, const TIEArea& area) { IEThreshold2(bitmap, area, low, high, channels, OnProgress); });
}

void TZidarUdProc::HistEqualize(TRGB low, TRGB high)
{
    ProcessSelection("Equalization", ieopHistEqualize, IEColorFormats,
        [&](TIEBitmap& bitmap, const TIEArea& area) { IEHistEqualize(bitmap, area, low, high, OnProgress); });
}

void TZidarUdProc::HistAutoEqualize()
{
    ProcessSelection("Auto-Equalization", ieopHistAutoEqualize, { ie24RGB },
        [&](TIEBitmap& bitmap, const TIEArea& area) { IEHistAutoEqualize(bitmap, area, OnProgress); });
}
