// How the image view shows layers.
#include "controls/imageview/ImageView.h"

#include <QPainter>

QSize TZidarUdView::PageSize() const
{
    if (LayersCount() == 1 && IsBackgroundPlain())
        return fPicture.SizeOf(BackgroundBitmap());
    const QRect page = IEPageRect(Layers()), area = page.isEmpty() ? LayersRect() : page;
    return QSize(area.right() + 1, area.bottom() + 1).expandedTo({ 0, 0 });
}

bool TZidarUdView::IsBackgroundPlain() const
{
    const TIEImageLayer* const image = IEAsImageLayer(*Layers().front());
    return image && image->IsPlain() && IEIsDrawn(*image) && image->TotalOpacity() == 1
        && image->Rect().topLeft().isNull() && !IEMaskOf(Layers(), 0);
}

QTransform TZidarUdView::SelectionTransform() const
{
    const TIEImageLayer* const image = IEAsImageLayer(CurrentLayer().Bitmap() ? CurrentLayer() : *Layers().front());
    return image && !CurrentBitmap().IsEmpty() ? image->BitmapTransform() * fPicture.CopyToPhoto() : QTransform();
}

void TZidarUdView::ShowLayers()
{
    if (fGeometry.ImageSize() != PageSize()) {
        fGeometry.SetImageSize(PageSize());
        RedrawPicture();
    }
    GeometryChanged();
    Q_EMIT PictureChange();
}

QImage TZidarUdView::Overview(double scale)
{
    if (!BringUpToDate() || IsEmpty())
        return {};
    QImage picture((QSizeF(PageSize()) * scale).toSize().expandedTo({ 1, 1 }), QImage::Format_ARGB32_Premultiplied);
    picture.fill(0);
    const bool hasPicture = IsBackgroundPlain() && !IEPageRect(Layers()).isEmpty();
    if (hasPicture)
        fPicture.Draw(picture, {}, picture.rect(), scale, rfFastLinear, true);
    if (fShowsLayers) {
        TIELayerCompositor compositor;
        compositor.Follow(Layers(), scale);
        compositor.Draw(Layers(), hasPicture ? 1 : 0, picture, {}, picture.rect());
    }
    return picture;
}

// Layers are blended with what lies below them, not with the chessboard: so first on their own.
void TZidarUdView::DrawLayers(QPainter& painter, const QRect& area)
{
    const QPoint origin = fGeometry.ShownRect().topLeft();
    const QRect page = IsEmpty() ? QRect() : fGeometry.ShownRect() & area;
    const bool hasPicture = IsBackgroundPlain() && !IEPageRect(Layers()).isEmpty();
    QImage layers(area.size(), QImage::Format_ARGB32_Premultiplied);
    if (layers.isNull())
        return;
    if (!hasPicture || page != area)
        layers.fill(0);
    if (hasPicture)
        fPicture.Draw(layers, page.topLeft() - area.topLeft(), page.translated(-origin), fGeometry.Scale(),
            fBufferFilter, fBufferFilter != fZoomFilter);
    try {
        if (fShowsLayers)
            fCompositor.Draw(
                Layers(), hasPicture ? 1 : 0, layers, area.topLeft() - origin, fBuffer.rect().translated(-origin));
    } catch (const std::exception&) { // without memory the rest stays unseen; painting can't report
    }
    if (!hasPicture || fPicture.HasAlpha())
        DrawChessboard(painter, page);
    painter.drawImage(area.topLeft(), layers);
}
