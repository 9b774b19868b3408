// Four tone curves, each a natural cubic spline through its points: what the curve control edits and the effect
// applies.
#pragma once

#include "imaging/processing/pixels/PixelMaps.h"

#include <QPoint>
#include <QString>

#include <vector>

enum TIECurveChannel : uint8_t { ieccRGB, ieccRed, ieccGreen, ieccBlue };
constexpr size_t IECurveChannelCount = 4;

class TIEColorCurves
{
public:
    static constexpr int MostPoints = 32;
    // X is the level that comes in and Y the one that goes out, both 0 to 255. At least two; X rises strictly.
    using TPoints = std::vector<QPoint>;

    TIEColorCurves() { ResetAllCurves(); }
    bool operator==(const TIEColorCurves&) const = default;

    const TPoints& Points(TIECurveChannel channel) const { return fPoints[channel]; }
    QPoint GetCurvePoint(TIECurveChannel channel, int index) const { return fPoints[channel].at(size_t(index)); }
    int GetCurvePointCount(TIECurveChannel channel) const { return int(fPoints[channel].size()); }
    const TIELevelTable& Table(TIECurveChannel channel) const { return fLut[channel]; }
    bool CurveSpecified() const; // some channel has more than two points, or doesn't run from level 0 to level 255

    // ---- Editing. Points are held within 0 to 255.
    void ResetChannelCurve(TIECurveChannel channel);
    void ResetAllCurves();
    // Answers its index; it replaces a point of the same X. -1 when the curve is full.
    int AddCurvePoint(TIECurveChannel channel, QPoint point);
    bool DeleteCurvePoint(TIECurveChannel channel, int index); // false for the two ends
    // X stays as it is unless the new one lies between the neighbours'.
    void MoveCurvePoint(TIECurveChannel channel, int index, QPoint to);
    int FindCurvePoint(TIECurveChannel channel, QPoint near, int reach) const; // the first within reach, or -1
    static QString AddRefusedText() { return QStringLiteral("You cannot add more than %1 points").arg(MostPoints); }
    static QString DeleteRefusedText() { return QStringLiteral("You cannot delete the first and last points."); }

    // ---- Stored forms. Failures raise EIEException and leave the curves as they were.
    QString WriteCurveToStr() const; // "0,0,255,255|0,0,128,200,255,255|…"
    void ReadCurveFromStr(const QString& text); // channels that it doesn't reach keep their points
    void LoadCurveFromFile(const QString& acvFileName);
    void SaveCurveToFile(const QString& acvFileName) const;

    // Each colour's own curve, then that of all colours. For ie24RGB, ie32RGB and ie48RGB; others stay as they are.
    void ApplyCurve(TIEBitmap& bitmap) const;

private:
    void SetPoints(size_t channel, TPoints points);

    std::array<TPoints, IECurveChannelCount> fPoints;
    std::array<TIELevelTable, IECurveChannelCount> fLut;
};

// What is drawn behind the curves, by channel; that of ieccRGB counts the mean of the three. All 0 for other formats.
using TIECurveHistograms = std::array<std::array<int, 256>, IECurveChannelCount>;
[[nodiscard]] TIECurveHistograms IECurveHistograms(const TIEBitmap& bitmap);
