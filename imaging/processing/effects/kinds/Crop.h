#pragma once

#include "imaging/drawing/Shapes.h"
#include "imaging/processing/effects/PreviewEffect.h"

#include <QSize>

class TIEImageEffect;

constexpr TPreviewEffect peCrop { 17 };

struct TCropEffect
{
    static const TIEEffectKind Kind;

    int Crop_Left = 0, Crop_Top = 0, Crop_Right = 0, Crop_Bottom = 0; // margins; negative ones are added
    TColor Crop_BackgroundColor = clBlack;
    TIEShape Crop_Shape = iesRectangle;
    double Crop_LockAspectRatio = -1; // width by height that the dialog keeps; -1 or 0: none
    QSize Crop_Room, Crop_Fitted; // of the dialog: into what the last proportion was fitted, and what came of it
};

QRect IECroppedRect(const TIEImageEffect& effect, QSize image); // before negative margins are added
