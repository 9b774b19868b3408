#include "imaging/bitmap/SavedSelection.h"

#include <QDataStream>

void TIESavedSelection::SaveToStream(QIODevice& stream) const
{
    QDataStream data(&stream);
    data << Selected << quint32(Outline.size());
    for (const QPoint point : Outline)
        data << point;
    Mask.SaveToStream(stream);
}

bool TIESavedSelection::LoadFromStream(QIODevice& stream, QSize size, bool moveToAdapt)
{
    QDataStream data(&stream);
    quint32 count = 0;
    data >> Selected >> count;
    Outline.clear();
    while (Outline.size() < count && data.status() == QDataStream::Ok)
        data >> Outline.emplace_back();
    if (data.status() != QDataStream::Ok || !Mask.LoadFromStream(stream))
        return false;
    if (Mask.IsEmpty() || QSize(Mask.Width(), Mask.Height()) == size)
        return true;

    TIEMask adapted;
    if (!adapted.AllocateBits(size.width(), size.height(), Mask.BitsPerPixel()))
        return false;
    const int dx = moveToAdapt ? std::min(0, size.width() - 1 - Mask.X2()) : 0;
    const int dy = moveToAdapt ? std::min(0, size.height() - 1 - Mask.Y2()) : 0;
    for (int y = Mask.Y1(); y <= Mask.Y2(); ++y)
        for (int x = Mask.X1(); x <= Mask.X2(); ++x)
            adapted.SetPixel(x + dx, y + dy, Mask.GetPixel(x, y));
    for (QPoint& point : Outline)
        point += QPoint(dx, dy);
    Mask = std::move(adapted);
    return true;
}
