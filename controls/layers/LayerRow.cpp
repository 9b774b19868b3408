#include "controls/layers/LayerRow.h"

#include "controls/commands/Messages.h"
#include "controls/layers/LayerChange.h"
#include "controls/widgets/ThumbnailPainter.h"
#include "imaging/layers/LayerRendering.h"
#include "imaging/layers/LayerTitle.h"

#include <QPainter>

namespace {

enum TRole : int { InfoRole = Qt::UserRole, ThumbnailRole, VisibleRole, LockedRole };

constexpr int Side = 48, Gap = 4, ButtonSide = 24;

// From a few of its pixels, however many it has.
QImage SampledPixels(const TIEBitmap& bitmap, int side)
{
    constexpr int Samples = 3;
    const QSize all(bitmap.Width(), bitmap.Height()),
        size = all.scaled(side, side, Qt::KeepAspectRatio).expandedTo({ 1, 1 });
    QImage image(size * Samples, QImage::Format_ARGB32);
    std::vector<uint8_t> alpha(size_t(all.width()));
    for (int y = 0; y < image.height(); ++y) {
        const int row = int(int64_t(y) * all.height() / image.height());
        bitmap.CopyAlphaRow(row, alpha.data());
        for (int x = 0; x < image.width(); ++x) {
            const int column = int(int64_t(x) * all.width() / image.width());
            const TRGB color = bitmap.GetPixels(column, row);
            image.setPixel(x, y, qRgba(color.r, color.g, color.b, alpha[size_t(column)]));
        }
    }
    return image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

QImage Drawn(const TIELayer& layer, int side)
{
    const QRectF bounds = layer.ContentBounds();
    const double scale = (side - 4) / std::max({ bounds.width(), bounds.height(), 1.0 });
    const auto plain = layer.Clone();
    if (int& width = IEOutlineWidth(*plain); width > 0) // it would vanish
        width = std::max(width, int(1 / scale));
    QImage image(side, side, QImage::Format_ARGB32_Premultiplied);
    image.fill(0);
    QPainter painter(&image);
    painter.translate(side / 2.0, side / 2.0);
    painter.scale(scale, scale);
    painter.translate(-bounds.center());
    plain->Draw(painter);
    return image;
}

// Gray, so that white lines show as well as black ones.
QImage OnChessboard(QImage image, int square)
{
    image.convertTo(QImage::Format_ARGB32_Premultiplied);
    QPainter painter(&image);
    painter.setCompositionMode(QPainter::CompositionMode_DestinationOver);
    for (int y = 0; y < image.height(); y += square)
        for (int x = 0; x < image.width(); x += square)
            painter.fillRect(
                x, y, square, square, (x + y) / square % 2 ? QColor(170, 170, 170) : QColor(200, 200, 200));
    return image;
}

} // namespace

void TIELayerRow::Describe(QListWidgetItem& row, const TIELayer& layer, int index)
{
    const QString title = tr("%1 (%2)").arg(
        OneLine(IELayerTitle(layer, index)), layer.IsMask ? tr("Mask") : IELayerKindToStr(layer.Kind()));
    const QRect rect = layer.Rect().toRect();
    const QString info = tr("%1 x %2 at %3, %4").arg(rect.width()).arg(rect.height()).arg(rect.x()).arg(rect.y());
    row.setText(title);
    row.setToolTip(PlainToolTip(title + u'\n' + info + u'\n' + tr("Double-click for font, colors and more")));
    row.setData(InfoRole, info);
    row.setData(VisibleRole, layer.Visible);
    row.setData(LockedRole, layer.Locked || index == 0);
}

void TIELayerRow::Depict(QListWidgetItem& row, const TIELayer& layer, double pixelRatio)
{
    const int side = int((Side - 2) * pixelRatio);
    const bool hasPixels = layer.Bitmap() && !layer.Bitmap()->IsEmpty();
    row.setData(
        ThumbnailRole, OnChessboard(hasPixels ? SampledPixels(*layer.Bitmap(), side) : Drawn(layer, side), side / 8));
}

QRect TIELayerRow::ButtonRect(const QRect& row, TIELayerMView::TButton button)
{
    return { row.right() - ButtonSide, row.center().y() + (button == TIELayerMView::Eye ? -ButtonSide : 0) + 1,
        ButtonSide, ButtonSide };
}

QSize TIELayerRow::sizeHint(const QStyleOptionViewItem& option, const QModelIndex&) const
{
    return { 3 * Side, std::max(Side, 2 * option.fontMetrics.height()) + 2 * Gap };
}

void TIELayerRow::paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const
{
    const bool isSelected = option.state & QStyle::State_Selected;
    const bool isVisible = index.data(VisibleRole).toBool(), isLocked = index.data(LockedRole).toBool();
    painter->save();
    if (isSelected) { // as a tint, on which the icons stay visible
        QColor tint = option.palette.color(QPalette::Active, QPalette::Highlight);
        tint.setAlpha(option.state & QStyle::State_Active ? 110 : 70);
        painter->fillRect(option.rect, tint);
    }
    if (const auto* list = qobject_cast<const QAbstractItemView*>(option.widget); list && list->currentIndex() == index)
        painter->fillRect(option.rect.adjusted(0, 0, 3 - option.rect.width(), 0), option.palette.highlight());
    const auto paintButton = [&](TIELayerMView::TButton button, const char* icon, bool isStrong) {
        painter->setOpacity(isStrong ? 1 : 0.35);
        QIcon::fromTheme(icon).paint(painter, ButtonRect(option.rect, button).adjusted(4, 4, -4, -4));
    };
    paintButton(TIELayerMView::Eye, isVisible ? "view-visible" : "view-hidden", isVisible);
    paintButton(TIELayerMView::Lock, isLocked ? "object-locked" : "object-unlocked", isLocked);

    painter->setOpacity(isVisible ? 1 : 0.45);
    const QRect picture(option.rect.x() + Gap, option.rect.center().y() - Side / 2 + 1, Side, Side);
    if (const auto thumbnail = index.data(ThumbnailRole).value<QImage>(); !thumbnail.isNull())
        PaintThumbnail(*painter, thumbnail, picture, Qt::AlignCenter, option.palette);
    QRect line(picture.right() + 2 * Gap, picture.center().y() - option.fontMetrics.height(),
        option.rect.width() - Side - ButtonSide - 3 * Gap, option.fontMetrics.height());
    painter->setPen(option.palette.color(QPalette::Text));
    for (const QString& text : { index.data().toString(), index.data(InfoRole).toString() }) {
        painter->drawText(line, Qt::AlignLeft, option.fontMetrics.elidedText(text, Qt::ElideRight, line.width()));
        painter->setOpacity(painter->opacity() * 0.7);
        line.translate(0, line.height());
    }
    painter->restore();
}
