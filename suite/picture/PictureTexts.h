// What the status bars say about a picture.
#pragma once

#include <QSize>
#include <QString>

class TIOParams;
class TZidarUdView;

QSize StoredSize(const TIOParams& params); // of the picture in its file
QString SizeText(const TIOParams& params); // " -  (4000 x 3000)"
QString SizeAndScaleText(TZidarUdView& view); // " -  (4000 x 3000) - 1:4"; 1:1 once all of the photo is read
