// Tone, colour, filters and statistics.
#include "benchmarks/support/Operations.h"
#include "imaging/processing/analysis/Histogram.h"
#include "imaging/processing/colour/ReduceColors.h"

namespace {

using P = TZidarUdProc&;
constexpr TRGB Dark = { 40, 50, 60 }, Light = { 200, 190, 180 };

const TTimedOperations Operations = {
    { "SaveUndo", 3, [](P proc) { proc.SaveUndo(); } },
    { "Negative", 3, [](P proc) { proc.Negative(); } },
    { "GammaCorrect", 3, [](P proc) { proc.GammaCorrect(2.2); } },
    { "Contrast", 3, [](P proc) { proc.Contrast(20); } },
    { "ConvertToGray", 3, [](P proc) { proc.ConvertToGray(); } },
    { "ConvertToSepia", 3, [](P proc) { proc.ConvertToSepia(); } },
    { "CastColorRange", 3, [](P proc) { proc.CastColorRange(Dark, Light, Dark); } },
    { "SetTransparentColors", 3, [](P proc) { proc.SetTransparentColors(Dark, Light, 0); } },
    { "ConvertToBWOrdered", 3, [](P proc) { proc.ConvertToBWOrdered(); } },
    { "ConvertToBWThreshold", 3, [](P proc) { proc.ConvertToBWThreshold(128); } },
    { "HSLvar", 12, [](P proc) { proc.HSLvar(30, 20, -10); } },
    { "HSVvar", 12, [](P proc) { proc.HSVvar(30, 20, -10); } },
    { "MatchHSVRange", 12, [](P proc) { proc.MatchHSVRange(0, 180, 0, 99, 0, 99, true, Dark, false, Light); } },
    { "RemoveChromaKey", 12, [](P proc) { proc.RemoveChromaKey(10, 10, 0.2); } },
    { "GetHistogram", 2, [](P proc) { proc.GetHistogram(hkRed | hkGreen | hkBlue | hkGray); } },
    { "ApplyFilter", 6, [](P proc) { proc.ApplyFilterPreset(8); } },
    { "Convolve/3", 6, [](P proc) { proc.Convolve(std::vector(9, 1.0), 3, 3, 1.0 / 9); } },
    { "Blur/3", 10, [](P proc) { proc.Blur(3); } },
    { "Blur/12", 40, [](P proc) { proc.Blur(12); } },
    { "MedianFilter/3", 25, [](P proc) { proc.MedianFilter(3, 3); } },
    { "MedianFilter/5", 0, [](P proc) { proc.MedianFilter(); } },
    { "WallisFilter", 0, [](P proc) { proc.WallisFilter(); } },
    { "HistAutoEqualize", 0, [](P proc) { proc.HistAutoEqualize(); } },
    { "Merge", 0, [](P proc) { proc.Merge(MakePhoto(600, 400, 4), 50); } },
    { "Merge/beyond", 0, [](P proc) { proc.Merge(MakePhoto(600, 400, 4), 150); } },
    { "ConvertTo/256", 0, [](P proc) { proc.ConvertTo(256); } },
    { "ConvertTo/256/dithered", 0, [](P proc) { proc.ConvertTo(256, ieDithering); } },
    { "CalcImageNumColors", 0, [](P proc) { proc.CalcImageNumColors(); } },
    { "CompareWith", 0, [](P proc) { proc.CompareWith(proc.IEBitmap()); } },
};

} // namespace
