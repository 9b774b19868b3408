#include "tests/imaging/processing/engine/EveryOperation.h"

#include "imaging/processing/analysis/Compare.h"
#include "imaging/processing/analysis/Histogram.h"
#include "imaging/processing/colour/ReduceColors.h"
#include "imaging/processing/filters/Median.h"
#include "tests/support/Pictures.h"

namespace {

using enum TReach;
using P = TZidarUdProc&;

constexpr TRGB Dark = { 40, 50, 60 }, Light = { 200, 190, 180 };

TIEBitmap PlaneFor(P proc)
{
    return NoisyPicture(proc.IEBitmap().Width(), proc.IEBitmap().Height(), ie8g);
}

const TEveryOperation ToneOperations = {
    { "Negative", Selection, [](P proc) { proc.Negative(); } },
    { "IntensityRGBAll", Selection, [](P proc) { proc.IntensityRGBAll(300, 5, -300); } },
    { "Contrast", Selection, [](P proc) { proc.Contrast(20); } },
    { "GammaCorrect", Selection, [](P proc) { proc.GammaCorrect(2, iecRed | iecBlue); } },
    { "AdjustLevels", Selection, [](P proc) { proc.AdjustLevels(10, 90, 240); } },
    { "Threshold", Selection, [](P proc) { proc.Threshold(Dark, Light, Light, Dark); } },
    { "Threshold2", Selection, [](P proc) { proc.Threshold2(20, 200, true, false, true); } },
    { "HistEqualize", Selection, [](P proc) { proc.HistEqualize(Dark, Light); } },
    { "HistAutoEqualize", Selection, [](P proc) { proc.HistAutoEqualize(); } },

    { "HSLvar", Selection, [](P proc) { proc.HSLvar(30, 20, -10); } },
    { "HSVvar", Selection, [](P proc) { proc.HSVvar(-500, 20, -10); } },
    { "ConvertToGray", Selection, [](P proc) { proc.ConvertToGray(); } },
    { "ConvertToSepia", Selection, [](P proc) { proc.ConvertToSepia(); } },
    { "Merge", Selection, [](P proc) { proc.Merge(NoisyPicture(5, 4, ie8g), 30); }, MakesPictures | Directed },
    { "MergeWithMask", Selection, [](P proc) { proc.Merge(PlaneFor(proc), PlaneFor(proc)); },
        MakesPictures | Directed },
    { "CastColorRange", Selection, [](P proc) { proc.CastColorRange(Dark, Light, Dark); } },
    { "MatchHSVRange", Selection, [](P proc) { proc.MatchHSVRange(0, 180, 0, 99, 0, 99, true, Dark, true, Light); } },

    { "GetChannels", Nothing,
        [](P proc) {
            TIEBitmap a, b, c, d;
            proc.GetRGBChannel(&a, &b, &c, &d, ie8g);
            EXPECT_TRUE(proc.GetRGBChannel(0) && proc.GetHSVChannel(1) && proc.GetCMYKChannels(-1));
        } },
    { "SetChannel", WholeImage, [](P proc) { proc.SetFromRGBChannels(iecGreen, PlaneFor(proc)); },
        MakesPictures | Directed },
    { "SetChannels", WholeImage,
        [](P proc) { proc.SetFromRGBChannels(NoisyPicture(4, 3, ie8g), NoisyPicture(4, 3), NoisyPicture(4, 3, ie1g)); },
        MakesPictures | Directed },
    { "ConvertToColors", WholeImage, [](P proc) { proc.ConvertTo(3); } },
    { "ConvertToDithered", WholeImage, [](P proc) { proc.ConvertTo(4, ieDithering); }, Directed },
    { "ConvertToTwoColors", WholeImage, [](P proc) { proc.ConvertToPalette(2, {}, ieThreshold); } },
    { "ConvertToFixedPalette", WholeImage, [](P proc) { proc.ConvertTo(ie8p, ieptFixedHalftone27, iedtSpiral4x4); },
        Directed },
    { "ConvertToBits", WholeImage, [](P proc) { proc.ConvertTo(ie1g, ieptFixedBW, iedtErrorDiffusion); }, Directed },
    { "ConvertToBWOrdered", WholeImage, [](P proc) { proc.ConvertToBWOrdered(true); }, Directed },
    { "ConvertToBWThreshold", WholeImage, [](P proc) { proc.ConvertToBWThreshold(-2, true); } },
    { "ConvertTo24Bit", WholeImage, [](P proc) { proc.ConvertTo24Bit(); }, MayChangeNothing },

    { "Blur", Selection, [](P proc) { proc.Blur(1.5); } },
    { "Convolve", Selection, [](P proc) { proc.Convolve(std::vector(21, 0.5), 3, 7, 0.1); } },
    { "ApplyFilterPreset", Selection, [](P proc) { proc.ApplyFilterPreset(3); }, Directed },
    { "MedianFilter", Selection, [](P proc) { proc.MedianFilter(3, 4); }, Directed }, // the first of equals
    { "MedianEdges", Selection, [](P proc) { proc.MedianFilter(3, 3, 50, 50, 1, 50, mfEdgeExtract); } },
    { "WallisFilter", Selection, [](P proc) { proc.WallisFilter(); } },

    // Guesses by the first of equally even corners, and removes noise in windows without a middle.
    { "RemoveChromaKey", Selection, [](P proc) { proc.RemoveChromaKey(-1, -1, 0.2, 30, 3, 2, true); }, Directed },
    { "SetTransparentColors", Selection, [](P proc) { proc.SetTransparentColors(Dark, Light, 0); } },
    { "Clear", WholeImage, [](P proc) { proc.Clear(); } },
    { "ClearSel", Selection, [](P proc) { proc.ClearSel(true, 9); }, MayChangeNothing },
    { "CropSel", WholeImage, [](P proc) { proc.CropSel(false, clWhite); }, MayChangeNothing },
    { "CropSelToAlpha", WholeImage, [](P proc) { proc.CropSel(true); }, MayChangeNothing },
    { "PaintPenMarker", WholeImage, [](P proc) { proc.PaintPenMarker(0, 0, 30, clWhite, clBlack, 200); },
        WithoutUndo | Directed | Uncovers },

    { "Statistics", Nothing,
        [](P proc) {
            EXPECT_FALSE(proc.GetHistogram(hkGray | hkHue).empty());
            for (const int samples : { 0, 100, TZidarUdProc::BorderSamples })
                proc.CalcAverageRGB(samples);
            EXPECT_GE(proc.CalcStdDev(), 0);
            EXPECT_GT(proc.CalcImageNumColors(), 0);
            EXPECT_LE(proc.CalcImageTransparency(), 100);
            TRGB colors[2];
            EXPECT_GT(proc.CalcImagePalette(colors, 2), 0);
            EXPECT_GT(proc.GetDominantColor(colors[0]), 0);
            double tolerance = -1;
            proc.GuessChromaKeyColor(&tolerance);
            EXPECT_TRUE(tolerance >= 0 && tolerance <= 3);
            EXPECT_EQ(proc.CompareWith(proc.IEBitmap(), nullptr, true, 0.3, iecwColorMetric), 1);
            proc.ReadHiddenText();
        } },
    { "WriteHiddenText", WholeImage, [](P proc) { proc.WriteHiddenText("abc"); } },
    { "ClearHiddenText", WholeImage, [](P proc) { proc.ClearHiddenText(); }, TwoUndoEntries | Directed },
};

} // namespace
