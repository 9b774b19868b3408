// What the status bars say about a picture.
#pragma once

#include <QString>

class TPictureView;

QString SizeText(TPictureView& view); // " -  (4000 x 3000)", of the whole photo as it is turned
QString SizeAndScaleText(TPictureView& view); // " -  (4000 x 3000) - 1:4"; 1:1 once all of the photo is read
