// How a frame grid looks.
#include "controls/framegrid/FrameGrid.h"

#include "controls/commands/Messages.h"
#include "controls/files/browser/FileViewLook.h"
#include "controls/widgets/ThumbnailPainter.h"

#include <QDeadlineTimer>
#include <QHelpEvent>
#include <QPainter>
#include <QScrollBar>
#include <QStyle>
#include <QToolTip>

namespace {

constexpr QSize SmallestThumb { 16, 16 }, LargestThumb { 4096, 4096 };
constexpr int TextMilliseconds = 6; // of one paint, for frames that aren't read yet
constexpr int Rounding = 4;
constexpr int Margin = 12;
constexpr int IconEdge = 64;
constexpr int SignEdge = 24;

void SetExtent(QScrollBar& bar, int whole, int inView, int pitch)
{
    bar.setRange(0, std::max(whole - inView, 0));
    bar.setPageStep(inView);
    bar.setSingleStep(std::max(pitch / 4, 1));
}

} // namespace

void TZidarUdMView::SetThumbSize(QSize size)
{
    fThumbSize = size.expandedTo(SmallestThumb).boundedTo(LargestThumb);
    Arrange();
    ScrollTo(SelectedImage());
}

void TZidarUdMView::SetGridWidth(int columns)
{
    fGridWidth = std::max(columns, -1);
    Arrange();
    ScrollTo(SelectedImage());
}

void TZidarUdMView::SetTextBackground(const QColor& color)
{
    fTextBackground = color;
    viewport()->update();
}

void TZidarUdMView::SetSelectionFrame(const QColor& color, int width)
{
    fSelectionColor = color;
    fSelectionWidth = width;
    viewport()->update();
}

void TZidarUdMView::SetStretchSmall(bool stretch)
{
    fThumbnails.StretchSmall = stretch;
    Update();
}

void TZidarUdMView::SetEmptyText(const QString& text)
{
    fEmptyText = text;
    viewport()->update();
}

void TZidarUdMView::Update()
{
    fThumbnails.Clear();
    Arrange();
}

void TZidarUdMView::UpdateImage(int index)
{
    fThumbnails.Forget(IdOf(index));
    viewport()->update();
}

void TZidarUdMView::UnlockPaint()
{
    if (--fPaintLock > 0)
        return;
    Arrange();
    ScrollTo(SelectedImage());
}

// ---- Places

void TZidarUdMView::Arrange()
{
    if (fPaintLock > 0)
        return;
    const TFrameTexts first = ImageTexts(0);
    const auto isUsed = [&](QString TFrameTexts::*line) {
        const auto hasIt = [&](const TFrameTexts& texts) { return !(texts.*line).isEmpty(); };
        return hasIt(first) || std::any_of(fTexts.cbegin(), fTexts.cend(), hasIt);
    };
    // The count of columns must not depend on whether they need a scroll bar.
    const int width =
        maximumViewportSize().width() - style()->pixelMetric(QStyle::PM_ScrollBarExtent, nullptr, this) - 1;
    fLayout = TFrameLayout({ ImageCount(), fThumbSize, fGridWidth, width, fontMetrics().height() + 2,
        isUsed(&TFrameTexts::Top), isUsed(&TFrameTexts::Info), isUsed(&TFrameTexts::Bottom) });
    const QSize extent = DisplayMode() == mdGrid ? fLayout.Extent() : QSize(0, 0);
    SetExtent(*horizontalScrollBar(), extent.width(), viewport()->width(), fLayout.Pitch.width());
    SetExtent(*verticalScrollBar(), extent.height(), viewport()->height(), fLayout.Pitch.height());
    viewport()->update();
}

QPoint TZidarUdMView::Offset() const
{
    return { horizontalScrollBar()->value(), verticalScrollBar()->value() };
}

QRect TZidarUdMView::ImageRect(int index) const
{
    if (DisplayMode() == mdSingle)
        return index == VisibleFrame() ? viewport()->rect().adjusted(Margin, Margin, -Margin, -Margin) : QRect();
    return Has(index) ? fLayout.CellRect(index).translated(-Offset()) : QRect();
}

int TZidarUdMView::ImageAtPos(QPoint position) const
{
    const int index = DisplayMode() == mdSingle ? VisibleFrame() : fLayout.IndexAt(position + Offset());
    return Has(index) ? index : -1;
}

QSize TZidarUdMView::DeviceBox() const
{
    const QSize box = DisplayMode() == mdGrid ? fThumbSize : ImageRect(VisibleFrame()).size();
    return box.expandedTo(SmallestThumb) * devicePixelRatioF();
}

QSize TZidarUdMView::sizeHint() const
{
    const int around = style()->pixelMetric(QStyle::PM_ScrollBarExtent, nullptr, this) + 2 * frameWidth() + 1;
    const TFrameLayout one({ 1, fThumbSize, 0, 0, fontMetrics().height(), true, true, true });
    return { one.Pitch.width() * std::max(fGridWidth, 1) + around, 2 * one.Pitch.height() };
}

void TZidarUdMView::resizeEvent(QResizeEvent*)
{
    const int columns = fLayout.Columns;
    Arrange();
    if (columns != fLayout.Columns)
        ScrollTo(SelectedImage());
}

void TZidarUdMView::changeEvent(QEvent* event)
{
    QAbstractScrollArea::changeEvent(event);
    if (event->type() == QEvent::FontChange || event->type() == QEvent::StyleChange)
        Arrange();
}

bool TZidarUdMView::viewportEvent(QEvent* event)
{
    if (event->type() != QEvent::ToolTip)
        return QAbstractScrollArea::viewportEvent(event);
    const auto* help = static_cast<QHelpEvent*>(event);
    const int index = ImageAtPos(help->pos());
    const TFrameTexts texts = ImageTexts(index);
    const auto* picture = fThumbnails.Find(IdOf(index));
    QStringList lines { texts.Top, texts.Info,
        texts.Bottom.isEmpty() ? ImageFileName(index).section('/', -1) : texts.Bottom,
        picture ? picture->Error : QString() };
    lines.removeAll(QString());
    QToolTip::showText(
        help->globalPos(), lines.isEmpty() ? QString() : PlainToolTip(lines.join('\n')), viewport(), ImageRect(index));
    return true;
}

// ---- Painting

void TZidarUdMView::paintEvent(QPaintEvent*)
{
    if (fLayout.Count != ImageCount())
        Arrange();
    QPainter painter(viewport());
    if (ImageCount() == 0 || fLayout.Count != ImageCount()) {
        painter.setPen(palette().color(QPalette::PlaceholderText));
        painter.drawText(viewport()->rect().adjusted(Margin, Margin, -Margin, -Margin),
            Qt::AlignCenter | Qt::TextWordWrap, fPaintLock > 0 ? tr("Loading...") : fEmptyText);
    } else if (DisplayMode() == mdSingle) {
        fThumbnails.Want({ VisibleFrame(), (VisibleFrame() + 1) % ImageCount() }, DeviceBox());
        PaintPicture(painter, VisibleFrame(), ImageRect(VisibleFrame()), Qt::AlignVCenter);
    } else {
        const QRect view = viewport()->rect().translated(Offset());
        const std::vector<int> inView = fLayout.IndexesIn(view);
        std::vector<int> wanted = inView;
        const QRect ahead = fGridWidth == 0 ? view.translated(view.width(), 0) : view.translated(0, view.height());
        std::ranges::copy(fLayout.IndexesIn(ahead), std::back_inserter(wanted));
        fThumbnails.Want(wanted, DeviceBox());
        const QDeadlineTimer patience(TextMilliseconds);
        for (const int index : inView)
            PaintFrame(painter, index, !patience.hasExpired() || IsSizeKnown(index));
    }
}

// Texts tend to name the size, and to look that up in a long file takes time: they may come with the picture.
bool TZidarUdMView::IsSizeKnown(int index) const
{
    return !fFrames.Peek(index).Source || fThumbnails.Find(IdOf(index)) || fSourceSizes.contains(IdOf(index));
}

void TZidarUdMView::PaintFrame(QPainter& painter, int index, bool withTexts)
{
    const QRect cell = ImageRect(index);
    const bool isSelected = IsSelected(index);
    const QRect below = fLayout.Info.top() < cell.height() ? cell.adjusted(0, fLayout.Info.top(), 0, 0) : QRect();
    PaintItemState(
        painter, *this, {}, { .Selected = isSelected, .Current = IdOf(index) == fCurrent }, cell, below, Rounding);
    const Qt::Alignment standing = below.isEmpty() ? Qt::AlignVCenter : Qt::AlignBottom;
    const QRect area = fLayout.Picture.translated(cell.topLeft());
    const QRect place = PaintPicture(painter, index, area, standing);
    if (withTexts)
        PaintTexts(painter, index, cell.topLeft(), place.top() - area.top());
    if (!isSelected || !fSelectionColor.isValid())
        return;
    const qreal half = fSelectionWidth / 2.0;
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(fSelectionColor, fSelectionWidth));
    painter.drawRoundedRect(QRectF(cell).adjusted(half, half, -half, -half), Rounding, Rounding);
    painter.restore();
}

// The top text keeps close to its picture, which begins `drop` below the top of its box.
void TZidarUdMView::PaintTexts(QPainter& painter, int index, QPoint corner, int drop)
{
    const bool onGround = fTextBackground.isValid() && !IsSelected(index);
    const TFrameTexts texts = ImageTexts(index);
    const auto draw = [&](const QRect& line, const QString& text) {
        if (text.isEmpty() || line.isEmpty())
            return;
        if (onGround) {
            painter.fillRect(line.translated(corner), fTextBackground);
            painter.setPen(fTextBackground.lightness() > 127 ? Qt::black : Qt::white);
        }
        painter.drawText(line.translated(corner), Qt::AlignCenter | Qt::TextSingleLine,
            ShortName(painter.fontMetrics(), OneLine(text), line.width()));
    };
    draw(fLayout.Info, texts.Info);
    draw(fLayout.Bottom, texts.Bottom);
    painter.setPen(palette().text().color()); // the selection's strong colour doesn't reach up here
    draw(fLayout.Top.translated(0, drop), texts.Top);
}

QRect TZidarUdMView::PaintPicture(QPainter& painter, int index, const QRect& area, Qt::Alignment standing)
{
    const auto* picture = fThumbnails.Find(IdOf(index));
    QRect place;
    if (picture && !picture->Image.isNull()) {
        place = PaintThumbnail(painter, picture->Image, area, standing, palette());
    } else {
        const int edge = std::min({ area.width(), area.height(), IconEdge });
        place = QStyle::alignedRect(Qt::LeftToRight, Qt::AlignHCenter | standing, { edge, edge }, area);
        painter.setOpacity(picture ? 1 : 0.5);
        QIcon::fromTheme(QStringLiteral("image-x-generic")).paint(&painter, place);
        painter.setOpacity(1);
    }
    if (picture && !picture->Error.isEmpty())
        QIcon::fromTheme(QStringLiteral("emblem-error"), QIcon::fromTheme(QStringLiteral("dialog-error")))
            .paint(
                &painter, QRect(place.bottomRight() - QPoint(SignEdge - 1, SignEdge - 1), QSize(SignEdge, SignEdge)));
    return place;
}
