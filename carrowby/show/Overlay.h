// The line of information that is drawn into a picture.
#pragma once

#include <QImage>

class QWidget;
struct TCarrowbyOptions;

// In a corner of `area`, the part of the picture that is on the screen.
void DrawImageInfo(
    QImage& picture, const QRect& area, const QString& text, const TCarrowbyOptions& options, const QColor& background);

QWidget* MakeMaskEditor(TCarrowbyOptions& options); // the mask, and the button that inserts tags
