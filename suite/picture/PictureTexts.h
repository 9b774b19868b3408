// What the status bars say about a picture.
#pragma once

#include <QSize>
#include <QString>

class TIOParams;

int UsedScale(const TIOParams& params); // 1, 2, 4 or 8: how much smaller it was loaded
QSize StoredSize(const TIOParams& params); // of the picture in its file
QString SizeText(const TIOParams& params); // " -  (4000 x 3000)"
QString SizeAndScaleText(const TIOParams& params); // " -  (4000 x 3000) - 1:4"
