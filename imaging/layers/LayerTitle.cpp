#include "imaging/layers/LayerTitle.h"

#include "imaging/layers/TextLayer.h"

#include <QObject>

QString IELayerTitle(const TIELayer& layer, int index)
{
    constexpr int Longest = 200;
    const auto* const text = dynamic_cast<const TIETextLayer*>(&layer);
    if (!layer.Name.isEmpty())
        return layer.Name;
    if (text && !text->Text.trimmed().isEmpty())
        return text->Text.simplified().left(Longest);
    return index == 0 ? QObject::tr("Background") : QObject::tr("Layer %1").arg(index);
}
