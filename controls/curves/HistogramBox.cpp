#include "controls/curves/HistogramBox.h"

#include "imaging/bitmap/Bitmap.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QLabel>
#include <QPainter>

namespace {

constexpr size_t Levels = 256;

constexpr struct
{
    THistogramContent Kind;
    uint32_t THistogramItem::*Count;
    QRgb Color;
} Channels[] = { { hkGray, &THistogramItem::Gray, 0x808080 }, { hkRed, &THistogramItem::R, 0xE5393B },
    { hkGreen, &THistogramItem::G, 0x2FA84F }, { hkBlue, &THistogramItem::B, 0x3B7DF0 } };

void PaintChannel(QPainter& painter, const QRectF& room, std::span<const double> heights, THistogramStyle style,
    QColor color, bool alone)
{
    const double step = room.width() / Levels;
    QPolygonF line;
    for (size_t level = 0; level < Levels; level++) {
        const double x = room.left() + step * double(level), y = room.bottom() - room.height() * heights[level];
        if (style == hsBars)
            line << QPointF(x, y) << QPointF(x + step, y);
        else
            line << QPointF(x + step / 2, y);
    }
    painter.setRenderHint(QPainter::Antialiasing, style != hsBars);
    if (style != hsBars) {
        painter.setPen(color);
        painter.drawPolyline(line);
    }
    if (style == hsLines)
        return;
    color.setAlpha(style == hsBars && alone ? 255 : 110);
    painter.setPen(Qt::NoPen);
    painter.setBrush(color);
    painter.drawPolygon(line << room.bottomRight() << room.bottomLeft());
}

} // namespace

THistogramBox::THistogramBox(QWidget* parent)
    : QWidget(parent)
{
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
}

TIEHistogram THistogramBox::Count(const TIEBitmap& bitmap)
{
    if (bitmap.IsEmpty())
        return {};
    if (bitmap.PixelFormat() == ie24RGB || bitmap.PixelFormat() == ie32RGB)
        return IEHistogram(bitmap, IEAreaOrWhole(bitmap, {}), AllHistogramChannels);
    TIEBitmap colors;
    colors.Assign(bitmap);
    colors.SetPixelFormat(ie24RGB);
    return IEHistogram(colors, IEAreaOrWhole(colors, {}), AllHistogramChannels);
}

void THistogramBox::SetHistogram(TIEHistogram histogram)
{
    fHistogram = std::move(histogram);
    update();
}

void THistogramBox::SetHistogramKind(THistogramKind kind)
{
    fKind = kind;
    update();
}

void THistogramBox::SetHistogramStyle(THistogramStyle style)
{
    fStyle = style;
    update();
}

QRectF THistogramBox::PaintScales(QPainter& painter, uint32_t most) const
{
    constexpr int Gap = 5, RampHeight = 6;
    const int line = fontMetrics().height();
    const QString top = QString::number(most);
    const QRectF room =
        rect().adjusted(fontMetrics().horizontalAdvance(top) + 2 * Gap, Gap, -Gap, -line - RampHeight - Gap);
    QLinearGradient ramp(room.topLeft(), room.topRight()); // from black to white
    painter.fillRect(QRectF(room.left(), room.bottom() + 2, room.width(), RampHeight), ramp);
    painter.setPen(palette().color(QPalette::Text));
    const QRectF counts(0, room.top(), room.left() - Gap, room.height());
    painter.drawText(counts, Qt::AlignRight | Qt::AlignTop, top);
    painter.drawText(counts, Qt::AlignRight | Qt::AlignBottom, "0");
    const QRectF levels(room.left(), height() - line - 1, room.width(), line);
    painter.drawText(levels, Qt::AlignLeft, "0");
    painter.drawText(levels, Qt::AlignHCenter, "128");
    painter.drawText(levels, Qt::AlignRight, "255");
    return room;
}

void THistogramBox::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), palette().base());
    if (fHistogram.size() < Levels) {
        painter.setPen(palette().color(QPalette::PlaceholderText));
        painter.drawText(rect(), Qt::AlignCenter, tr("No picture"));
        return;
    }
    uint32_t most = 1;
    for (const auto& channel : Channels)
        if (fKind & channel.Kind)
            most = std::max(most, std::ranges::max(fHistogram, {}, channel.Count).*channel.Count);
    const QRectF room = PaintScales(painter, most);
    for (const auto& channel : Channels) {
        if (!(fKind & channel.Kind))
            continue;
        std::array<double, Levels> heights;
        for (size_t level = 0; level < Levels; level++)
            heights[level] = double(fHistogram[level].*channel.Count) / most;
        PaintChannel(painter, room, heights, fStyle, channel.Color, fKind == channel.Kind);
    }
}

THistogramPane::THistogramPane(QWidget* parent)
    : QWidget(parent)
    , fBox(new THistogramBox)
    , fChannelComboBox(new QComboBox)
    , fStyleComboBox(new QComboBox)
{
    fBox->setObjectName("HistogramBox1");
    fChannelComboBox->setObjectName("ChannelComboBox");
    fChannelComboBox->addItems({ tr("RGB (Gray)"), tr("Red"), tr("Green"), tr("Blue"), tr("All") });
    fStyleComboBox->setObjectName("StyleComboBox");
    fStyleComboBox->addItems({ tr("Bars"), tr("Lines"), tr("Filled Lines") });
    connect(fChannelComboBox, &QComboBox::currentIndexChanged, fBox, [this](int index) {
        fBox->SetHistogramKind(
            index < std::ssize(Channels) ? THistogramKind(Channels[index].Kind) : AllHistogramChannels);
    });
    connect(fStyleComboBox, &QComboBox::currentIndexChanged, fBox,
        [this](int index) { fBox->SetHistogramStyle(THistogramStyle(index)); });
    Reset();

    auto* lists = new QHBoxLayout;
    lists->addWidget(new QLabel(tr("Channel:")));
    lists->addWidget(fChannelComboBox);
    lists->addSpacing(12);
    lists->addWidget(new QLabel(tr("Style:")));
    lists->addWidget(fStyleComboBox);
    lists->addStretch();
    auto* layout = new QVBoxLayout(this);
    layout->addLayout(lists);
    layout->addWidget(fBox, 1);
}

void THistogramPane::Reset()
{
    fChannelComboBox->setCurrentIndex(fChannelComboBox->count() - 1);
    fStyleComboBox->setCurrentIndex(hsLines);
}
