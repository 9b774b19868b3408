// How the items of a file list look.
#include "controls/files/list/FileList.h"

#include "controls/commands/Messages.h"
#include "controls/files/disk/FileTypes.h"
#include "controls/files/transfer/FileOperations.h"
#include "controls/widgets/ThumbnailPainter.h"

#include <QHeaderView>
#include <QPaintEvent>
#include <QPainter>

namespace {

constexpr int Margin = 5; // beside the texts in columns
constexpr int Rounding = 4;
constexpr int LargestIcon = 64;
constexpr int SmallestSign = 10; // of a damaged file
constexpr int LargestSign = 28;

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
    if (fBand.isValid())
        PaintBand(painter);
}

void TFileList::PaintBand(QPainter& painter) const
{
    const QColor highlight = palette().highlight().color();
    if (fColors.BlendedBand) {
        painter.setPen(ColorOr(fColors.BandBorder, highlight));
        painter.setBrush(WithAlpha(ColorOr(fColors.BandFill, highlight), 70));
    } else {
        painter.setPen(QPen(palette().text(), 1, Qt::DotLine));
    }
    painter.drawRect(fBand.translated(-Offset()).adjusted(0, 0, -1, -1));
}

void TFileList::PaintState(QPainter& painter) const
{
    if (!fFiles)
        return;
    painter.setPen(palette().color(QPalette::PlaceholderText));
    painter.drawText(
        viewport()->rect().adjusted(12, 12, -12, -12), Qt::AlignCenter | Qt::TextWordWrap, fFiles->EmptyText());
}

TItemState TFileList::StateOf(int row) const
{
    const QModelIndex index = IndexOf(row);
    return { selectionModel()->isSelected(index), currentIndex() == index, fHotTrack && fHotRow == index,
        fDropRow == index, fFiles->Entry(row).IsCompressed };
}

void TFileList::PaintCell(QPainter& painter, int row, const QRect& cell)
{
    QRect caption = fLayout.Caption.translated(cell.topLeft());
    const bool below = fLayout.Caption.top() > fLayout.Picture.bottom();
    const QRect texts =
        below ? cell.adjusted(0, fLayout.Caption.top(), 0, 0) : cell.adjusted(fLayout.Caption.left() - 3, 0, 0, 0);
    PaintItemState(painter, *this, fColors, StateOf(row), cell, texts, Rounding);
    PaintPicture(painter, row, fLayout.Picture.translated(cell.topLeft()));
    QString name = OneLine(fFiles->Text(row, fcName));
    QFontMetrics metrics = painter.fontMetrics();
    switch (fLayout.Style) {
    case elsThumbnail:
    case elsFilmStrip:
        if (!fLayout.HideCaption)
            painter.drawText(caption, Qt::AlignHCenter | Qt::AlignVCenter | Qt::TextSingleLine,
                ShortName(metrics, name, caption.width()));
        break;
    case elsIcon: {
        bool fits = metrics.horizontalAdvance(name) <= caption.width();
        painter.drawText(caption, Qt::AlignHCenter | Qt::AlignTop | Qt::TextWrapAnywhere,
            fits ? name : ShortName(metrics, name, caption.width() * 2 - 20));
        break;
    }
    case elsTile: {
        int line = metrics.height();
        painter.drawText(caption, Qt::AlignLeft | Qt::AlignVCenter, ShortName(metrics, name, caption.width()));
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
        painter.drawText(
            caption, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextSingleLine, ShortName(metrics, name, caption.width()));
    }
}

void TFileList::PaintRow(QPainter& painter, int row, const QRect& cell)
{
    const int indent = IndentOf(row);
    const bool nameFirst = NameLeft() == 0 && !fHeader->isSectionHidden(fcName);
    const QRect texts = cell.adjusted(nameFirst ? indent + fLayout.Caption.left() - 3 : 0, 0, 0, 0);
    painter.setOpacity(AppearanceOf(row) * (IsCut(fFiles->Entry(row).Id) ? 0.55 : 1));
    PaintItemState(painter, *this, fColors, StateOf(row), cell, texts);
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
            PaintPicture(painter, row, fLayout.Picture.translated(left + indent, cell.top()));
            if (const QRect mark = ExpandMarkRect(row); !mark.isEmpty())
                PaintExpandMark(painter, *this, fColors, mark.center(), fFiles->IsExpanded(row));
            painter.restore();
            text.setLeft(left + indent + fLayout.Caption.left());
        }
        if (text.width() <= 0)
            continue;
        Qt::Alignment side = column == fcSize ? Qt::AlignRight : Qt::AlignLeft;
        const QString value = OneLine(fFiles->Text(row, column));
        const auto cut = value.startsWith(u'/') ? Qt::ElideMiddle : Qt::ElideRight; // most paths begin alike
        painter.drawText(text, int(side) | Qt::AlignVCenter | Qt::TextSingleLine,
            column == fcName ? ShortName(metrics, value, text.width()) : metrics.elidedText(value, cut, text.width()));
    }
    painter.setOpacity(1);
}

void TFileList::PaintPicture(QPainter& painter, int row, const QRect& area) const
{
    const TFileEntry& entry = fFiles->Entry(row);
    const TThumbnail* made =
        ShowsThumbnails(fLayout.Style) && !entry.IsFolder ? fThumbnails.Find(WishOf(row)) : nullptr;
    const Qt::Alignment standing =
        fLayout.Style == elsThumbnail || fLayout.Style == elsFilmStrip ? Qt::AlignBottom : Qt::AlignVCenter;
    QRect place;
    if (made && !made->Image.isNull()) {
        place = PaintThumbnail(painter, made->Image, area, standing, palette());
        if (OnItemThumbnailDraw)
            OnItemThumbnailDraw(painter, entry, place);
    } else {
        int edge = std::min({ area.width(), area.height(), LargestIcon });
        place = QStyle::alignedRect(Qt::LeftToRight, Qt::AlignHCenter | standing, { edge, edge }, area);
        bool waiting = ShowsThumbnails(fLayout.Style) && !made && !entry.IsFolder && !entry.IsBroken;
        const qreal opacity = painter.opacity();
        painter.setOpacity(entry.IsHidden || waiting ? opacity / 2 : opacity);
        FileTypeIcon(*entry.Type).paint(&painter, place);
        painter.setOpacity(opacity);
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
    const int before = IndentOf(row) + fLayout.Caption.left() - 3;
    return QRect(fHeader->sectionViewportPosition(fcName) + before, cell.top(), fHeader->sectionSize(fcName) - before,
        cell.height());
}
