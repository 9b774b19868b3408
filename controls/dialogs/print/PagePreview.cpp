#include "controls/dialogs/print/PagePreview.h"

#include "controls/commands/Occasion.h"
#include "imaging/drawing/Points.h"
#include "imaging/io/printing/PrintCanvas.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QPainter>

namespace {

constexpr int HandsRest = 700, LongWork = 400; // milliseconds: after 500 there is a window that offers to stop it

} // namespace

TPagePreview::TPagePreview(QWidget* parent)
    : QWidget(parent)
{
    setMinimumSize(300, 300);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    fTimer.setSingleShot(true);
    connect(&fTimer, &QTimer::timeout, this, &TPagePreview::Render);
}

void TPagePreview::Show(const QPageLayout& layout, const QMarginsF& margins, std::function<QImage(QSize)> render)
{
    fLayout = layout;
    fMargins = margins;
    fRender = std::move(render);
    RenderAfter(0);
}

void TPagePreview::ShowText(const QString& text)
{
    fRender = {};
    fText = text;
    update();
}

QRectF TPagePreview::PaperRect() const
{
    constexpr int Rim = 14;
    return IEFittedInto(fLayout.fullRect().size(), rect().adjusted(Rim, Rim, -Rim, -Rim)).toRect();
}

QRectF TPagePreview::PrintableRect() const
{
    return IEFitTransform(fLayout.fullRect(), PaperRect()).mapRect(fLayout.paintRect());
}

// Keys that are typed while a long document is drawn go to the window that offers to stop that.
void TPagePreview::RenderAfter(int milliseconds)
{
    fCommands = TOccasion::CommandsSoFar();
    fTimer.start(fIsSlow ? HandsRest : milliseconds);
}

// Twice as fine as the screen: the preview's resolution is a whole number, which at some 40 dots an inch is coarse.
void TPagePreview::Render()
{
    if (!fRender)
        return;
    const bool isTyping = fIsSlow && fCommands != TOccasion::CommandsSoFar();
    if (isTyping || QApplication::activeModalWidget() != window()) // which asks for the printout's name
        return RenderAfter(HandsRest);
    QElapsedTimer time;
    time.start();
    const QSize shown = (PrintableRect().size() * devicePixelRatioF()).toSize();
    try {
        fImage = fRender(2 * shown).scaled(shown, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        fText.clear();
    } catch (const std::exception& error) {
        fText = tr("This page can't be shown.\n%1").arg(QString::fromUtf8(error.what()));
    }
    fIsSlow = time.hasExpired(LongWork);
    update();
}

void TPagePreview::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), QColor(104, 106, 110));
    if (!fText.isEmpty()) {
        painter.setPen(Qt::white);
        painter.drawText(rect(), Qt::AlignCenter | Qt::TextWordWrap, fText);
        return;
    }
    painter.fillRect(PaperRect().translated(3, 3), QColor(0, 0, 0, 70));
    painter.fillRect(PaperRect(), Qt::white);
    painter.drawImage(PrintableRect().toRect(), fImage);
    const double dpi = PaperRect().width() / fLayout.fullRect(QPageLayout::Inch).width();
    painter.setPen(QPen(Qt::gray, 0, Qt::DotLine)); // the image's own dots are too fine once it is reduced
    painter.drawRect((PrintableRect() - fMargins * dpi).toRect());
}

void TPagePreview::resizeEvent(QResizeEvent*)
{
    constexpr int WhileDragging = 60; // milliseconds
    RenderAfter(fImage.isNull() ? 0 : WhileDragging);
}
