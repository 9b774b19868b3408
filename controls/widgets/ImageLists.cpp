#include "controls/widgets/ImageLists.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/processing/engine/Proc.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/resample/Resample.h"

#include <vector>

namespace {

std::vector<TIEImageListCallback> registeredCallbacks;

void Recolor(TIEBitmap& image, int effect, int index)
{
    constexpr int FirstHue = -160, HueStep = 27, HueRound = 333;
    TZidarUdProc proc(image);
    if (effect == IEImageListGray || effect == IEImageListDarkGray || effect == IEImageListLightGray) {
        proc.HSLvar(0, -100, effect == IEImageListGray ? -5 : effect == IEImageListDarkGray ? -20 : 10);
    } else if (effect == IEImageListRainbow) {
        int hue = FirstHue + index * HueStep;
        while (hue > 180)
            hue -= HueRound;
        proc.HSLvar(hue, 0, 0);
    } else if (effect != 0) {
        proc.HSLvar(effect, 0, 0);
    }
}

} // namespace

void IERegisterImageListCallback(TIEImageListCallback callback)
{
    registeredCallbacks.push_back(std::move(callback));
}

QList<QImage> IEFillImageListFromResources(int firstId, int lastId, int size, int newSize, int effect,
    const TIEImageListCallback& callback, bool smooth, const QString& namePrefix)
{
    const int side = newSize > 0 ? newSize : size;
    QList<QImage> list;
    for (int id = firstId; id <= lastId; ++id) {
        TIEBitmap image(QImage(QStringLiteral(":/") + namePrefix + QString::number(id), "PNG")
                            .convertToFormat(QImage::Format_ARGB32));
        if (image.IsEmpty())
            IECheckMemory(image.Allocate(side, side, ie32RGB, clBlack, 0) || side < 1);
        else if (smooth && (image.Width() != side || image.Height() != side))
            IEResampleBitmapInPlace(image, IEGlobalSettings().DefaultResampleFilter, side, side);
        else
            image.Resize(side, side, clBlack, 0, iehCenter, ievCenter);
        Recolor(image, effect, id - firstId);
        if (callback)
            callback(id, image);
        for (const TIEImageListCallback& registered : registeredCallbacks)
            registered(id, image);
        list.append(image.ToQImage().copy().convertToFormat(QImage::Format_ARGB32));
    }
    return list;
}
