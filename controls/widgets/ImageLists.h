// Lists of icons from the program's resources.
#pragma once

#include <QImage>

#include <functional>

class TIEBitmap;

// Any other effect but 0 shifts the hue by so many degrees.
constexpr int IEImageListGray = -999, IEImageListDarkGray = -998, IEImageListLightGray = -990;
constexpr int IEImageListRainbow = -997; // each image in another hue

using TIEImageListCallback = std::function<void(int id, TIEBitmap& image)>; // may change the image
void IERegisterImageListCallback(TIEImageListCallback callback); // for all lists made from now on; at start only

// The PNG resources ":/<namePrefix><id>", `newSize` pixels square (0: `size`): resampled where `smooth`, else in the
// middle of that square. One that is missing gives a transparent image, so that the others keep their indexes.
QList<QImage> IEFillImageListFromResources(int firstId, int lastId, int size, int newSize = 0, int effect = 0,
    const TIEImageListCallback& callback = {}, bool smooth = true, const QString& namePrefix = {});
