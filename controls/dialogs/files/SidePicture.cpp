#include "controls/dialogs/files/SidePicture.h"

#include "controls/widgets/ThumbnailPainter.h"

#include <QPainter>

namespace {

constexpr QSize LeastSize { 270, 120 };
constexpr int Margin = 6;

} // namespace

TSidePicture::TSidePicture(QWidget* parent)
    : QWidget(parent)
{
    setObjectName("SidePicture");
    setMinimumSize(LeastSize);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
}

void TSidePicture::ShowPicture(const QImage& image, const QStringList& lines)
{
    fImage = image;
    fLines = lines;
    update();
}

QSize TSidePicture::DeviceBox() const
{
    const int edge = std::max(width(), LeastSize.width()) - 2 * Margin;
    return QSize(edge, edge) * devicePixelRatioF();
}

void TSidePicture::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    const QRect inner = rect().adjusted(Margin, Margin, -Margin, -Margin);
    const QString text = fLines.join('\n');
    if (fImage.isNull()) {
        painter.setPen(palette().color(QPalette::PlaceholderText));
        painter.drawText(inner, Qt::AlignCenter | Qt::TextWordWrap, text);
        return;
    }
    const int below = text.isEmpty() ? 0 : fontMetrics().boundingRect(inner, Qt::TextWordWrap, text).height() + Margin;
    const QRect place = PaintThumbnail(painter, fImage, inner.adjusted(0, 0, 0, -below), Qt::AlignVCenter, palette());
    painter.drawText(
        QRect(inner.left(), place.bottom() + Margin, inner.width(), below), Qt::AlignHCenter | Qt::TextWordWrap, text);
}
