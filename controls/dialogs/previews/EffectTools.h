// What ties the parameters of an effect to the picture and to each other: marks and dragging on the source, values that
// follow others.
#pragma once

#include "controls/dialogs/previews/PreviewPane.h"
#include "imaging/processing/effects/ImageEffect.h"

// Brings the parameters of the effect's operation in line with each other and with the image; what differs from
// `before` is what the user wants.
void SettleEffect(TIEImageEffect& effect, const TIEImageEffect& before, QSize image);

bool HasTool(const TIEImageEffect& effect); // dragging on the source changes it
QString HintFor(const TIEImageEffect& effect);
void DragTool(TIEImageEffect& effect, const TIEBitmap& source, const TPaneDrag& drag); // on it as it was at the press
void PaintTool(QPainter& painter, const TIEImageEffect& effect, QSize image);
