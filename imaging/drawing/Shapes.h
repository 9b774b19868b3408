// The catalogue of vector shapes, and their outlines.
#pragma once

#include "imaging/drawing/Points.h"

#include <QRegion>
#include <QString>

// The ordinals are stored in files.
// clang-format off
enum TIEShape : uint8_t {
    iesEllipse, iesHalfEllipse, iesQuarterEllipse, iesEllipseSegment, iesRectangle, iesRoundRect, iesTriangle,
    iesCorner, iesDiamond, iesPentagon, iesHexagon, iesHeptagon, iesOctagon, iesCustomShape, iesStar5, iesStar6,
    iesCustomStar, iesArrowLeft, iesArrowRight, iesArrowUp, iesArrowDown, iesArrowLeftRight, iesArrowUpDown,
    iesArrowNW, iesArrowNE, iesArrowSW, iesArrowSE, iesFatArrowLeft, iesFatArrowRight, iesFatArrowUp, iesFatArrowDown,
    iesShootingArrowNW, iesShootingArrowNE, iesShootingArrowSW, iesShootingArrowSE, iesLightningLeft,
    iesLightningRight, iesExplosion, iesCustomExplosion, iesCross, iesHeart, iesDoubleHeart, iesCloud, iesMoon,
    iesSpeechBubbleLeftInShort, iesSpeechBubbleLeftOutShort, iesSpeechBubbleRightInShort,
    iesSpeechBubbleRightOutShort, iesSpeechBubbleLeftInLong, iesSpeechBubbleLeftOutLong, iesSpeechBubbleRightInLong,
    iesSpeechBubbleRightOutLong, iesThoughtBubbleLeft, iesThoughtBubbleRight, iesShield, iesBadge, iesNamePlate,
    iesFrame, iesNarrowFrame, iesFatFrame, iesCircularFrame, iesPinLeft, iesPinRight, iesMarker, iesRainDrop,
    iesBanner, iesFemale, iesMale, iesMusic, iesPower, iesSmile, iesRainbow, iesCandy, iesSun, iesBrooch, iesCog,
    iesCog2, iesCustomCog, iesAsterisk, iesCustomAsterisk, iesClover, iesFlower, iesFlower2, iesCustomFlower,
    iesRadiance, iesCustomRadiance, iesCustomRadiance2, iesSplat, iesCrown, iesEnvelope, iesHandPointLeft,
    iesHandPointRight, iesTagLeft, iesTagRight, iesTagUp, iesTagDown, iesTag2Left, iesTag2Right, iesTag2Up,
    iesTag2Down, iesChevronLeft, iesChevronRight, iesChevronUp, iesChevronDown, iesSimpleArrowLeft,
    iesSimpleArrowRight, iesSimpleArrowUp, iesSimpleArrowDown, iesSimpleArrowNW, iesSimpleArrowNE, iesSimpleArrowSW,
    iesSimpleArrowSE, iesFlag, iesDinosaur, iesPineTree, iesPalmTree, iesBalloon, iesGladiator, iesLink, iesEarth,
    iesMagnifyingGlass, iesZoomIn, iesZoomOut, iesPan
};
// clang-format on

constexpr int IEShapeCount = iesPan + 1;

enum TIEShapeAspectMode : uint8_t {
    iesaStretch,
    iesaAlways, // square where the shape has no ratio of its own
    iesaWherePreferred
};

QString IEShapeToStr(TIEShape shape);
double IEShapePreferredAspectRatio(TIEShape shape); // width by height; 0: none

// The outline from the first to the last pixel of the rectangle, turned clockwise; it may hold break markers.
// `keepAspect` counts where the angle is no multiple of 90. `shapeModifier` is the count of corners or spokes of the
// custom kinds, the degrees of a segment, and 1 for the other lightning. Round features are round in a rectangle of
// `aspectRatio`; 1 stands for this one's own.
TIEDPointArray IEGetShapePoints(TIEShape shape, int left, int top, int width, int height, int angle = 0,
    bool keepAspect = false, int shapeModifier = 0, double aspectRatio = 1);
std::vector<QPoint> IEGetShapeIntPoints(TIEShape shape, int left, int top, int width, int height, int angle = 0,
    bool keepAspect = false, int shapeModifier = 0, double aspectRatio = 1);

// The upright outline that touches all four edges of `box`, for drawing at any scale. `curving` as in IECurvedPathOf.
QPainterPath IEShapePath(TIEShape shape, const QRectF& box, int shapeModifier = 0, int curving = 0);
// Where in the shape there is room for text, in fractions of its box.
QRectF IEShapeTextArea(TIEShape shape);

// Makes it the largest rectangle of the turned shape's ratio in its middle.
void IEAdjustRectToShapeAspect(QRect& rect, TIEShape shape, TIEShapeAspectMode mode, int angle = 0);

// Here the angle counts counter-clockwise.
QRegion IECreateShapeRegion(TIEShape shape, int left, int top, int width, int height,
    TIEShapeAspectMode aspectMode = iesaStretch, int angle = 0, int shapeModifier = 0);
QRegion IECreateShapeRegionRect(TIEShape shape, const QRect& rect, TIEShapeAspectMode aspectMode = iesaStretch,
    int angle = 0, int shapeModifier = 0);
