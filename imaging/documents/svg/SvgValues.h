// The values of attributes and style properties: SVG 1.1, chapters 4 and 7. What can't be read gives the default.
#pragma once

#include "imaging/bitmap/Pixels.h"

#include <QRectF>
#include <QString>
#include <QTransform>

#include <optional>
#include <vector>

// Takes numbers from the front of a text. They need no separator where their form tells them apart: "0.5.5-1".
class TIESVGScanner
{
public:
    explicit TIESVGScanner(QStringView text)
        : fText(text)
    { }

    std::optional<double> Number();
    std::optional<double> Flag(); // the one digit 0 or 1
    QChar Next(); // after the separators; null at the end
    void Skip() { ++fAt; }
    QStringView Rest() const { return fText.mid(fAt); }
    qsizetype Position() const { return fAt + 1; }

private:
    QStringView fText;
    qsizetype fAt = 0;
};

struct TIESVGColor
{
    TColor Color = clNone;
    double Opacity = 1;
};

std::vector<double> IESVGReadNumbers(QStringView text); // up to the first thing that is none
double IESVGReadLength(QStringView text, double hundredPercent, double fallback = 0); // pixels
double IESVGReadFontSize(QStringView text, double fallback); // a percentage is one of `fallback`
double IESVGReadOpacity(QStringView text, double fallback); // 0 to 1
std::optional<TIESVGColor> IESVGReadColor(QStringView text);
QTransform IESVGReadTransforms(QStringView list); // its last item acts first

std::optional<QRectF> IESVGReadViewBox(QStringView text);
// Puts the box into the viewport as a preserveAspectRatio attribute says.
QTransform IESVGFitViewBox(const QRectF& viewBox, const QRectF& viewport, QStringView preserveAspectRatio);
double IESVGStrokeFactor(const QTransform& transform); // the mean of its two scales
