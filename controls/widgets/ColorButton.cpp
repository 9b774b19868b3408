#include "controls/widgets/ColorButton.h"

#include "controls/commands/InnerLoop.h"
#include "platform/ColorText.h"

#include <QColorDialog>
#include <QPainter>

QColor ShownColor(int32_t color)
{
    const int32_t value = IEResolveColor(color == clDefault ? clWindowText : color);
    return { value & 0xff, value >> 8 & 0xff, value >> 16 & 0xff };
}

TColorButton::TColorButton(const QString& title, QWidget* parent)
    : QPushButton(parent)
{
    setAutoDefault(false);
    setIconSize({ 44, 14 });
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    connect(this, &QPushButton::clicked, this, [this, title] {
        if (const QColor chosen =
                WaitForAnswer([&] { return QColorDialog::getColor(ShownColor(fColor), this, title); });
            chosen.isValid())
            SetSelectedColor(chosen.red() | chosen.green() << 8 | chosen.blue() << 16);
    });
    ShowColor();
}

void TColorButton::SetSelectedColor(int32_t color)
{
    if (std::exchange(fColor, color) == color)
        return;
    ShowColor();
    Q_EMIT ColorChange(color);
}

void TColorButton::ShowColor()
{
    QPixmap sample(iconSize());
    sample.fill(Qt::gray);
    QPainter(&sample).fillRect(sample.rect().adjusted(1, 1, -1, -1), ShownColor(fColor));
    setIcon(sample);
    const bool ofDesktop = fColor == clDefault || fColor < 0;
    setToolTip(ofDesktop ? tr("The desktop's color") : ShownColor(fColor).name());
}
