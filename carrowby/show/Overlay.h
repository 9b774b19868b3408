// The line of information that is drawn into a picture.
#pragma once

#include <QImage>

class QWidget;
struct TCarrowbyOptions;

void DrawImageInfo(QImage& picture, const QString& text, const TCarrowbyOptions& options, const QColor& background);

QWidget* MakeMaskEditor(TCarrowbyOptions& options); // the mask, and the button that inserts tags
