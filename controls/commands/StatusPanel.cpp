#include "controls/commands/StatusPanel.h"

#include "controls/commands/Messages.h"

#include <QPainter>
#include <QStatusBar>

TStatusPanel::TStatusPanel(QWidget* parent)
    : QLabel(parent)
{
    setTextFormat(Qt::PlainText);
}

void TStatusPanel::SetText(const QString& text, const QString& tail)
{
    fTailSize = tail.size();
    setText(OneLine(text + tail));
}

QSize TStatusPanel::sizeHint() const
{
    return { minimumWidth(), contentsMargins().top() + fontMetrics().height() + 2 + contentsMargins().bottom() };
}

QSize TStatusPanel::minimumSizeHint() const
{
    return sizeHint();
}

QString TStatusPanel::ShownText() const
{
    const QFontMetrics metrics = fontMetrics();
    const int room = contentsRect().width();
    const QString tail = text().right(fTailSize);
    const int roomForHead = room - metrics.horizontalAdvance(tail);
    if (roomForHead < room / 5)
        return metrics.elidedText(text(), Qt::ElideMiddle, room);
    return metrics.elidedText(text().chopped(tail.size()), Qt::ElideMiddle, roomForHead) + tail;
}

void TStatusPanel::paintEvent(QPaintEvent*)
{
    QPainter(this).drawText(contentsRect(), int(alignment()) | Qt::TextSingleLine, ShownText());
}

bool TStatusPanel::event(QEvent* event)
{
    if (event->type() == QEvent::ToolTip)
        setToolTip(ShownText() == text() ? QString() : PlainToolTip(text()));
    return QLabel::event(event);
}

TStatusPanel* AddStatusPanel(QStatusBar& bar, int width, int stretch, const QString& longest)
{
    constexpr int Margin = 4;
    auto* panel = new TStatusPanel;
    panel->setContentsMargins(Margin, 0, Margin, 0);
    panel->setMinimumWidth(std::max(width, panel->fontMetrics().horizontalAdvance(longest) + 2 * Margin));
    bar.addWidget(panel, stretch);
    return panel;
}
