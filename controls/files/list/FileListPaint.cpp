// How the items of a file list look.
#include "controls/files/list/FileList.h"

#include "controls/commands/Messages.h"
#include "controls/files/disk/FileTypes.h"

#include <QHeaderView>
#include <QPaintEvent>
#include <QPainter>

namespace {

constexpr int Margin = 5; // beside the texts in columns
constexpr int Rounding = 4;
constexpr int LargestIcon = 64;
constexpr int SmallestSign = 10; // of a damaged file
constexpr int LargestSign = 28;

QColor WithAlpha(QColor color, int alpha)
{
    color.setAlpha(alpha);
    return color;
}

QRect Centered(QSize size, const QRect& area)
{
    return QRect(area.x() + (area.width() - size.width()) / 2, area.y() + (area.height() - size.height()) / 2,
        size.width(), size.height());
}

} // namespace

void TFileList::paintEvent(QPaintEvent* event)
{
    QPainter painter(viewport());
    if (Count() == 0) {
        PaintState(painter);
        return;
    }
    if (fLayout.Count != Count())
        updateGeometries();
    auto [first, last] = fLayout.RowsIn(event->rect().translated(Offset()));
    for (int row = first; row <= last; ++row) {
        QRect cell = fLayout.CellRect(row).translated(-Offset());
        if (!cell.intersects(event->rect()))
            continue;
        if (ShowsColumns(fLayout.Style))
            PaintRow(painter, row, cell);
        else
            PaintCell(painter, row, cell);
    }
    if (fBand.isValid()) {
        QColor color = palette().highlight().color();
        painter.setPen(color);
        painter.setBrush(WithAlpha(color, 50));
        painter.drawRect(fBand.translated(-Offset()).adjusted(0, 0, -1, -1));
    }
}

void TFileList::PaintState(QPainter& painter) const
{
    QString text;
    if (!fFiles || fFiles->State() == fsReading)
        return;
    if (fFiles->State() == fsMissing)
        text = tr("This folder no longer exists.");
    else if (fFiles->State() == fsNoAccess)
        text = tr("You may not look into this folder.");
    else if (!fFiles->Folder().isEmpty())
        text = tr("Nothing to show here.");
    painter.setPen(palette().color(QPalette::PlaceholderText));
    painter.drawText(viewport()->rect().adjusted(12, 12, -12, -12), Qt::AlignCenter | Qt::TextWordWrap, text);
}

QPalette::ColorGroup TFileList::ColorGroup() const
{
    return hasFocus() || IsEditing() ? QPalette::Active : QPalette::Inactive;
}

// Selected, current, hovered or about to take a drop. Answers whether the texts stand on the highlight colour.
bool TFileList::PaintCellState(QPainter& painter, int row, const QRect& cell) const
{
    QModelIndex index = IndexOf(row);
    bool selected = selectionModel()->isSelected(index) || fDropRow == index;
    QColor highlight = palette().color(ColorGroup(), QPalette::Highlight);
    bool inRows = ShowsColumns(fLayout.Style);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing, !inRows);
    painter.setPen(Qt::NoPen);
    auto fill = [&](const QColor& color) {
        painter.setBrush(color);
        if (inRows)
            painter.drawRect(cell);
        else
            painter.drawRoundedRect(cell, Rounding, Rounding);
    };
    if (selected)
        fill(highlight);
    else if (fHotTrack && fHotRow == index)
        fill(WithAlpha(highlight, 50));
    if (!selected && hasFocus() && currentIndex() == index) {
        painter.setBrush(Qt::NoBrush);
        painter.setPen(QPen(highlight, 1, inRows ? Qt::DotLine : Qt::SolidLine));
        QRectF border = QRectF(cell).adjusted(0.5, 0.5, -0.5, -0.5);
        painter.drawRoundedRect(border, inRows ? 0 : Rounding, inRows ? 0 : Rounding);
    }
    painter.restore();
    painter.setPen(palette().color(ColorGroup(), selected ? QPalette::HighlightedText : QPalette::Text));
    return selected;
}

void TFileList::PaintCell(QPainter& painter, int row, const QRect& cell)
{
    PaintCellState(painter, row, cell);
    PaintPicture(painter, row, fLayout.Picture.translated(cell.topLeft()));
    QRect caption = fLayout.Caption.translated(cell.topLeft());
    QString name = OneLine(fFiles->Text(row, fcName));
    QFontMetrics metrics = painter.fontMetrics();
    switch (fLayout.Style) {
    case elsThumbnail:
    case elsFilmStrip:
        if (!fLayout.HideCaption)
            painter.drawText(caption, Qt::AlignHCenter | Qt::AlignVCenter | Qt::TextSingleLine,
                metrics.elidedText(name, Qt::ElideMiddle, caption.width()));
        break;
    case elsIcon: {
        bool fits = metrics.horizontalAdvance(name) <= caption.width();
        painter.drawText(caption, Qt::AlignHCenter | Qt::AlignTop | Qt::TextWrapAnywhere,
            fits ? name : metrics.elidedText(name, Qt::ElideMiddle, caption.width() * 2 - 20));
        break;
    }
    case elsTile: {
        int line = metrics.height();
        painter.drawText(
            caption, Qt::AlignLeft | Qt::AlignVCenter, metrics.elidedText(name, Qt::ElideMiddle, caption.width()));
        painter.setOpacity(0.75);
        for (int column : { fcType, fcSize }) {
            caption.translate(0, line);
            painter.drawText(caption, Qt::AlignLeft | Qt::AlignVCenter,
                metrics.elidedText(fFiles->Text(row, column), Qt::ElideRight, caption.width()));
        }
        painter.setOpacity(1);
        break;
    }
    default:
        painter.drawText(caption, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextSingleLine,
            metrics.elidedText(name, Qt::ElideMiddle, caption.width()));
    }
}

void TFileList::PaintRow(QPainter& painter, int row, const QRect& cell)
{
    PaintCellState(painter, row, cell);
    QFontMetrics metrics = painter.fontMetrics();
    for (int column = 0; column < fHeader->count(); ++column) {
        if (fHeader->isSectionHidden(column))
            continue;
        int left = fHeader->sectionViewportPosition(column);
        int width = fHeader->sectionSize(column);
        if (left > viewport()->width() || left + width < 0)
            continue;
        QRect text(left + Margin, cell.top(), width - 2 * Margin, cell.height());
        if (column == fcName) {
            painter.save();
            painter.setClipRect(QRect(left, cell.top(), width, cell.height()), Qt::IntersectClip);
            PaintPicture(painter, row, fLayout.Picture.translated(left, cell.top()));
            painter.restore();
            text.setLeft(left + fLayout.Caption.left());
        }
        if (text.width() <= 0)
            continue;
        Qt::Alignment side = column == fcSize ? Qt::AlignRight : Qt::AlignLeft;
        painter.drawText(text, int(side) | Qt::AlignVCenter | Qt::TextSingleLine,
            metrics.elidedText(
                OneLine(fFiles->Text(row, column)), column == fcName ? Qt::ElideMiddle : Qt::ElideRight, text.width()));
    }
}

void TFileList::PaintPicture(QPainter& painter, int row, const QRect& area) const
{
    const TFileEntry& entry = fFiles->Entry(row);
    const TThumbnail* made =
        ShowsThumbnails(fLayout.Style) && !entry.IsFolder ? fThumbnails.Find(WishOf(row)) : nullptr;
    QRect place;
    if (made && !made->Image.isNull()) {
        qreal ratio = devicePixelRatioF();
        QSize size = (QSizeF(made->Image.size()) / ratio).toSize();
        if (size.width() > area.width() || size.height() > area.height())
            size.scale(area.size(), Qt::KeepAspectRatio); // made for another size, until the right one comes
        place = Centered(size, area);
        painter.setRenderHint(QPainter::SmoothPixmapTransform, size * ratio != made->Image.size());
        painter.drawImage(place, made->Image);
        if (OnItemThumbnailDraw)
            OnItemThumbnailDraw(painter, entry, place);
    } else {
        int edge = std::min({ area.width(), area.height(), LargestIcon });
        place = Centered({ edge, edge }, area);
        bool waiting = ShowsThumbnails(fLayout.Style) && !made && !entry.IsFolder && !entry.IsBroken;
        painter.setOpacity(entry.IsHidden || waiting ? 0.5 : 1);
        FileTypeIcon(*entry.Type).paint(&painter, place);
        painter.setOpacity(1);
    }
    if (entry.IsBroken || (made && !made->Error.isEmpty())) {
        int edge = std::clamp(std::min(place.width(), place.height()) * 3 / 8, SmallestSign, LargestSign);
        QIcon::fromTheme(QStringLiteral("emblem-error"), QIcon::fromTheme(QStringLiteral("dialog-error")))
            .paint(&painter, QRect(place.right() - edge + 1, place.bottom() - edge + 1, edge, edge));
    }
}

int TFileList::NameLeft() const
{
    return ShowsColumns(fLayout.Style) ? fHeader->sectionPosition(fcName) : 0;
}

QRect TFileList::NameRect(int row) const
{
    QRect cell = fLayout.CellRect(row).translated(-Offset());
    if (!ShowsColumns(fLayout.Style))
        return fLayout.Caption.translated(cell.topLeft());
    int left = fHeader->sectionViewportPosition(fcName);
    return QRect(left + fLayout.Caption.left() - 3, cell.top(),
        fHeader->sectionSize(fcName) - fLayout.Caption.left() + 3, cell.height());
}
