// Operations that bend the picture, or put others into it.
#include "imaging/processing/engine/Proc.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/compose/Join.h"
#include "imaging/processing/compose/Projection.h"
#include "imaging/processing/distort/BumpMap.h"
#include "imaging/processing/distort/Lens.h"
#include "imaging/processing/distort/Wave.h"
#include "imaging/processing/pixels/PixelMaps.h"

void TZidarUdProc::BumpMapping(int lightX, int lightY, int lampX, int lampY, int keptPercent, TRGB color)
{
    ProcessSelection("Bump Map", ieopBumpMapping, ie24RGB, [&](TIEBitmap& bitmap, const TIEArea& area) {
        IEBumpMapping(bitmap, lightX, lightY, lampX, lampY, keptPercent, color, area, OnProgress);
    });
}

void TZidarUdProc::Lens(int cx, int cy, int width, int height, double refraction)
{
    ProcessSelection("Lens", ieopLens, ie24RGB,
        [&](TIEBitmap& bitmap, const TIEArea&) { IELens(bitmap, cx, cy, width, height, refraction, OnProgress); });
}

void TZidarUdProc::Wave(int amplitude, int waveLength, int phase, bool reflective)
{
    ProcessSelection("Wave", ieopWave, IEWaveFormats, [&](TIEBitmap& bitmap, const TIEArea&) {
        IEWave(bitmap, amplitude, waveLength, phase, reflective, OnProgress);
    });
}

void TZidarUdProc::RadialStretch(
    const TIERadialPolynomial& red, const TIERadialPolynomial& green, const TIERadialPolynomial& blue)
{
    ProcessSelection("Radial Stretch", ieopRadialStretch, ie24RGB,
        [&](TIEBitmap& bitmap, const TIEArea&) { IERadialStretch(bitmap, red, green, blue, OnProgress); });
}

void TZidarUdProc::PerspectiveDraw(
    const TIEBitmap& source, const TIEQuadCoords& quad, int alphaMin, int alphaMax, bool mergeAlpha)
{
    CheckNotChannel();
    ProcessSelection("Perspective Draw", ieopPerspectiveDraw, ie24RGB, [&](TIEBitmap& bitmap, const TIEArea&) {
        TIEBitmap card = source;
        IECheckMemory(card.IsEmpty() || card.SetPixelFormat(ie24RGB));
        IEPerspectiveDraw(card, bitmap, quad, alphaMin, alphaMax, mergeAlpha);
    });
}

TIEQuadCoords TZidarUdProc::ProjectDraw(
    const TIEBitmap& source, const TIECardPose& pose, int specularAlphaMin, int specularAlphaMax, bool mergeAlpha)
{
    TIECardPose card = pose;
    if (!source.IsEmpty()) {
        const double scale = std::min(double(pose.Width) / source.Width(), double(pose.Height) / source.Height());
        const auto fitted = [scale](int side, int room) { return std::max(std::min(IERound(side * scale), room), 1); };
        card.Width = fitted(source.Width(), pose.Width);
        card.Height = fitted(source.Height(), pose.Height);
    }
    return ProjectCard(source, card, specularAlphaMin, specularAlphaMax, mergeAlpha);
}

TIEQuadCoords TZidarUdProc::ProjectDraw(const TIEBitmap& source, double scale, const TIECardPose& pose,
    int specularAlphaMin, int specularAlphaMax, bool mergeAlpha)
{
    TIECardPose card = pose;
    card.Width = IERound(source.Width() * scale);
    card.Height = IERound(source.Height() * scale);
    return ProjectCard(source, card, specularAlphaMin, specularAlphaMax, mergeAlpha);
}

TIEQuadCoords TZidarUdProc::ProjectCard(
    const TIEBitmap& source, const TIECardPose& card, int specularAlphaMin, int specularAlphaMax, bool mergeAlpha)
{
    CheckNotChannel();
    TIEQuadCoords quad;
    ProcessSelection("Project Draw", ieopProjectDraw, ie24RGB, [&](TIEBitmap& bitmap, const TIEArea&) {
        IEProjectDraw(source, bitmap, card, specularAlphaMin, specularAlphaMax, quad, iepmComputeAndDraw, mergeAlpha);
    });
    return quad;
}

void TZidarUdProc::MakeTile(int columns, int rows)
{
    ProcessWholeImage(
        "Tile Image", ieopMakeTile, ietUnknown, [&](TIEBitmap& bitmap) { IEMakeTile(bitmap, columns, rows); });
}

int TZidarUdProc::JoinBitmaps(const TIEBitmap* source1, const TIEBitmap* source2, bool joinVertically,
    TColor background, bool stripOverlap, double minEquality, bool exhaustive, double coverage)
{
    const TIEOverlapSearch search { minEquality, exhaustive, coverage };
    int overlap = 0;
    ProcessWholeImage({}, { ieopNoUndo, iehpInStep }, ietUnknown, [&](TIEBitmap& bitmap) {
        overlap = IEJoinBitmaps(bitmap, source1 ? *source1 : bitmap, source2 ? *source2 : bitmap, joinVertically,
            OrBackground(background), stripOverlap ? &search : nullptr, OnProgress);
    });
    return overlap;
}
